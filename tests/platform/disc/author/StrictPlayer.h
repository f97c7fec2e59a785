#pragma once

#include <algorithm>
#include <cstdint>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>
#include <vector>

// The least player that the standards allow, reading a finished VOB: each pack comes at the time that it
// states, each picture and each block of sound leaves its buffer at once when it is due. It knows nothing of
// the encoder. Times are seconds.
class CStrictPlayer {
 public:
  static constexpr double highestRate = 10'080'000;                    // bit/s
  static constexpr size_t pictureRoom = 232 * 1024, soundRoom = 4096;  // bytes

  struct Stream {
    std::string bytes;
    double late = -1;  // the most that a unit was; not above 0 when all came in time
    size_t fullest = 0, units = 0;
  };

  CStrictPlayer(const std::string& path, double pictureRate) {
    std::ifstream file(path, std::ios::binary);
    double before = -1;
    for (std::string pack(packSize, 0); file.read(pack.data(), packSize);) {
      const double time = ClockOf(pack);
      fastest = std::max(fastest, packSize * 8 / std::max(time - before, 1e-9));
      before = time;
      Read(pack, time);
    }
    Play(pictures, pictureArrivals_, PictureEnds(), 1 / pictureRate);
    Play(sound, soundArrivals_, SoundEnds(), 1536 / 48000.0);
  }

  // The bytes that follow each start code of this number in the pictures.
  std::vector<std::string_view> Headers(uint8_t code) const {
    std::vector<std::string_view> headers;
    const std::string_view all = pictures.bytes;
    const std::string start{0, 0, 1, static_cast<char>(code)};
    for (size_t at = 0; (at = all.find(start, at)) != all.npos;) headers.push_back(all.substr(at += 4));
    return headers;
  }

  static int64_t Bits(std::string_view bytes, size_t first, size_t count) {
    int64_t value = 0;
    for (size_t i = first; i < first + count; ++i) value = value << 1 | (bytes.at(i / 8) >> (7 - i % 8) & 1);
    return value;
  }

  Stream pictures, sound;
  double fastest = 0;  // bit/s from one pack to the next

 private:
  static constexpr size_t packSize = 2048;

  struct Arrivals {
    struct Pack {
      double time;
      size_t end;  // in the stream's bytes
    };
    std::vector<Pack> packs;
    double firstDue = -1;
  };

  // 33 bits, with a marker after the first 3 and the next 15.
  static double Ticks(std::string_view bytes, size_t first) {
    return static_cast<double>(Bits(bytes, first, 3) << 30 | Bits(bytes, first + 4, 15) << 15 |
                               Bits(bytes, first + 20, 15));
  }
  static double ClockOf(std::string_view pack) {
    return (Ticks(pack, 34) + static_cast<double>(Bits(pack, 70, 9)) / 300) / 90000;
  }

  void Read(std::string_view pack, double time) {
    for (pack.remove_prefix(14 + Bits(pack, 109, 3)); pack.size() >= 6 && Bits(pack, 0, 24) == 1;) {
      const int64_t id = Bits(pack, 24, 8);
      const std::string_view packet = pack.substr(6, Bits(pack, 32, 16));
      pack.remove_prefix(6 + packet.size());
      if (id != 0xE0 && id != 0xBD) continue;
      std::string_view content = packet.substr(3 + Bits(packet, 16, 8));
      const bool isSound = id == 0xBD;
      if (isSound && Bits(content, 0, 8) != 0x80) continue;  // highlights
      if (isSound) content.remove_prefix(4);
      Arrivals& arrivals = isSound ? soundArrivals_ : pictureArrivals_;
      const int64_t stamps = Bits(packet, 8, 2);  // 2: when it is shown; 3: and when it is decoded
      if (arrivals.firstDue < 0 && stamps >= 2)
        arrivals.firstDue = Ticks(packet, stamps == 3 ? 68 : 28) / 90000;
      arrivals.packs.push_back({time, (isSound ? sound : pictures).bytes.append(content).size()});
    }
  }

  // A picture ends where the headers of the next begin.
  std::vector<size_t> PictureEnds() const {
    std::vector<size_t> ends;
    const std::string_view all = pictures.bytes, start("\0\0\1", 3);
    bool inSlices = false;
    for (size_t at = 0; (at = all.find(start, at)) < all.size() - 4 && all.size() > 4; at += 3) {
      const auto code = static_cast<uint8_t>(all[at + 3]);
      const bool isSlice = code >= 0x01 && code <= 0xAF;
      if (inSlices && !isSlice) ends.push_back(at);
      inSlices = isSlice;
    }
    ends.push_back(all.size());
    return ends;
  }

  std::vector<size_t> SoundEnds() const {
    constexpr size_t kbits[] = {32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384, 448};
    std::vector<size_t> ends;
    for (size_t at = 0; at + 5 < sound.bytes.size();)
      ends.push_back(at += 4 * kbits[Bits(sound.bytes, at * 8 + 34, 5) % std::size(kbits)]);
    return ends;
  }

  static void Play(Stream& stream, const Arrivals& arrivals, const std::vector<size_t>& ends, double length) {
    stream.units = ends.size();
    const auto due = [&](size_t unit) { return arrivals.firstDue + static_cast<double>(unit) * length; };
    size_t complete = 0, gone = 0;  // units
    for (const Arrivals::Pack& pack : arrivals.packs) {
      const double arrived = pack.time + packSize * 8 / highestRate;
      for (; complete < ends.size() && ends[complete] <= pack.end; ++complete)
        stream.late = std::max(stream.late, arrived - due(complete));
      while (gone < complete && due(gone) <= arrived) ++gone;
      stream.fullest = std::max(stream.fullest, pack.end - (gone > 0 ? ends[gone - 1] : 0));
    }
  }

  Arrivals pictureArrivals_, soundArrivals_;
};
