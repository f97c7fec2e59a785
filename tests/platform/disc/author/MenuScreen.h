#pragma once

#include <dvdread/nav_types.h>

#include <QImage>
#include <QRect>
#include <array>
#include <cstdint>
#include <string>
#include <vector>

// A page of a disc's menu as a player shows it.
struct MenuScreen {
  struct Button {
    QRect place;
    QImage selected, pressed;  // what marks it, over the whole screen
    std::vector<int> arrows;   // where the keys up, down, left and right lead from it; from 1
  };
  int titleset = 0;  // where it stands on the disc
  unsigned sector = 0;
  QImage picture;  // in the disc's own pixels
  std::vector<Button> buttons;
  int chosen = 0;  // when the page opens; from 1
};

// Draws the marks of a menu's buttons: one shape for them all, in which each button colours its own place.
class CHighlights {
 public:
  // film: the sectors of the page, from its beginning on. colours: the page's palette. stream: 0, or 1 for a
  // wide page on a narrow screen.
  CHighlights(const std::string& film, const std::array<uint32_t, 16>& colours, int stream)
      : colours_(colours), stream_(stream) {
    for (size_t sector = 0; sector + 2048 <= film.size(); sector += 2048)
      if (Append(reinterpret_cast<const uint8_t*>(film.data()) + sector)) break;
    if (!data_.empty()) Decode();
  }

  QImage Draw(const QRect& place, uint32_t colouring, QSize size) const {
    QImage picture(size, QImage::Format_ARGB32);
    picture.fill(Qt::transparent);
    const QRect seen = place & area_ & picture.rect();
    for (int y = seen.top(); y <= seen.bottom(); ++y)
      for (int x = seen.left(); x <= seen.right(); ++x) {
        const int code = codes_[static_cast<size_t>((y - area_.top()) * area_.width() + x - area_.left())];
        const int alpha = colouring >> (4 * code) & 15;
        const uint32_t colour = colours_[colouring >> (16 + 4 * code) & 15];
        picture.setPixel(x, y, Rgb(colour >> 16 & 255, colour >> 8 & 255, colour & 255, alpha * 17));
      }
    return picture;
  }

 private:
  static QRgb Rgb(int luma, int red, int blue, int alpha) {
    const double y = 1.164 * (luma - 16), r = red - 128, b = blue - 128;
    const auto part = [](double value) { return std::clamp(static_cast<int>(value), 0, 255); };
    return qRgba(part(y + 1.596 * r), part(y - 0.813 * r - 0.391 * b), part(y + 2.018 * b), alpha);
  }

  // Collects the first subpicture of the stream. True: it is complete.
  bool Append(const uint8_t* sector) {
    for (size_t at = 14; at + 9 < 2048 && sector[at] == 0 && sector[at + 1] == 0 && sector[at + 2] == 1;) {
      const size_t end = at + 6 + static_cast<size_t>(sector[at + 4] << 8 | sector[at + 5]);
      const size_t data = at + 9 + sector[at + 8];
      if (sector[at + 3] == 0xBD && end <= 2048 && sector[data] == 0x20 + stream_)
        data_.insert(data_.end(), sector + data + 1, sector + end);
      at = end;
    }
    return data_.size() >= 4 && data_.size() >= Word(0);
  }

  size_t Word(size_t at) const {
    return at + 1 < data_.size() ? static_cast<size_t>(data_[at] << 8 | data_[at + 1]) : 0;
  }

  void Decode() {
    size_t lines[2] = {};
    for (size_t at = Word(2) + 4; at < data_.size() && data_[at] != 0xFF;) {
      const auto* p = data_.data() + at + 1;
      if (data_[at] == 5)
        area_ = {QPoint(p[0] << 4 | p[1] >> 4, p[3] << 4 | p[4] >> 4),
                 QPoint((p[1] & 15) << 8 | p[2], (p[4] & 15) << 8 | p[5])};
      if (data_[at] == 6) lines[0] = Word(at + 1), lines[1] = Word(at + 3);
      constexpr size_t lengths[] = {1, 1, 1, 3, 3, 7, 5};
      at += data_[at] < 7 ? lengths[data_[at]] : data_.size();
    }
    codes_.resize(static_cast<size_t>(area_.width() * area_.height()));
    for (size_t field = 0; field < 2; ++field) {
      size_t nibble = lines[field] * 2;
      const auto next = [&] {
        const uint8_t byte = nibble / 2 < data_.size() ? data_[nibble / 2] : 0;
        return nibble++ % 2 ? byte & 15 : byte >> 4;
      };
      for (int y = static_cast<int>(field); y < area_.height(); y += 2) {
        for (int x = 0; x < area_.width();) {
          int run = next();
          for (int least = 4; run < least && least <= 64; least *= 4) run = run << 4 | next();
          const int length = run >> 2 ? std::min(run >> 2, area_.width() - x) : area_.width() - x;
          std::fill_n(codes_.begin() + y * area_.width() + x, length, static_cast<uint8_t>(run & 3));
          x += length;
        }
        nibble += nibble % 2;
      }
    }
  }

  std::array<uint32_t, 16> colours_;
  int stream_;
  std::vector<uint8_t> data_, codes_;
  QRect area_;
};
