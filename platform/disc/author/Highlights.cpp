/*
 * Turns the button pictures of a page into subpictures and writes a spumux control file for each
 * stream. Each state is reduced to one colour, the three are checked against the limit of a
 * subpicture, and a wide page is then written twice, at full height and letterboxed. Button
 * numbers and arrow links are the same in both streams; only the pictures and places move.
 */
#include "disc/author/Highlights.h"

#include <QFile>
#include <QImage>
#include <algorithm>
#include <set>
#include <tuple>
#include <utility>

#include "KavroBased/Files.h"
#include "KavroBased/service/Exception.h"
#include "platform/ButtonLinks.h"

namespace {

using States = std::vector<QImage>;  // normal, selected, pressed

// A subpicture has 4 colours for all states together. So each state gets one, with a hard edge.
QImage Reduce(const std::string& path, const DiscStandard& standard) {
  const QSize size(DiscStandard::width, standard.height);
  if (path.empty()) {
    QImage none(size, QImage::Format_ARGB32);
    none.fill(Qt::transparent);
    return none;
  }
  QImage picture(QString::fromStdString(path));
  if (picture.isNull()) Throw(e_FileOperation, "Can't read the button picture " + path);
  picture = picture.convertToFormat(QImage::Format_ARGB32).scaled(size);  // without smoothing

  QRgb colour = 0;
  const auto each = [&](auto change) {
    for (int y = 0; y < size.height(); ++y) {
      auto* line = reinterpret_cast<QRgb*>(picture.scanLine(y));
      std::for_each(line, line + size.width(), change);
    }
  };
  // Finds the most opaque pixel, the first one if several are equal. Its colour becomes that of
  // the whole state.
  each([&](QRgb& pixel) {
    if (qAlpha(pixel) > qAlpha(colour)) colour = pixel;
  });
  // Pixels at least half as opaque as the strongest keep the colour: if that has alpha 200, 100
  // stays and 99 is cleared. The test against 0 keeps an entirely transparent picture empty.
  each([&](QRgb& pixel) { pixel = qAlpha(pixel) > 0 && 2 * qAlpha(pixel) >= qAlpha(colour) ? colour : 0; });
  return picture;
}

bool FitsSubpicture(const States& states) {
  // A pixel of a subpicture has one of four values, and each value has a colour per state. So what
  // counts is how many different triples of normal, selected and pressed occur, not how many
  // colours.
  std::set<std::tuple<QRgb, QRgb, QRgb>> combinations;
  for (int y = 0; y < states[0].height(); ++y) {
    const auto line = [&](int state) {
      return reinterpret_cast<const QRgb*>(states[state].constScanLine(y));
    };
    for (int x = 0; x < states[0].width(); ++x) combinations.emplace(line(0)[x], line(1)[x], line(2)[x]);
  }
  return combinations.size() <= 4;
}

// A wide page on a narrow screen: three quarters of the height, black above and below.
QImage Letterbox(const QImage& wide) {
  QImage narrow(wide.size(), wide.format());
  narrow.fill(Qt::transparent);
  const int height = wide.height();
  for (int y = 0; y < height * 3 / 4; ++y)
    std::copy_n(wide.constScanLine(y * 4 / 3), wide.bytesPerLine(), narrow.scanLine(y + height / 8));
  return narrow;
}

std::vector<ButtonPlace> Letterbox(std::vector<ButtonPlace> wide, int height) {
  // The first that shows this line of the wide picture or one below it.
  const auto line = [&](int y) { return height / 8 + (std::clamp(y, 0, height) * 3 + 3) / 4; };
  for (ButtonPlace& button : wide) button.top = line(button.top), button.bottom = line(button.bottom);
  return wide;
}

std::string ButtonElement(int number, const ButtonPlace& button, const ButtonLinks& links,
                          const DiscStandard& standard) {
  // Its last column and its last pair of lines belong to it, and must be on the screen.
  const int left = std::clamp(button.left, 0, DiscStandard::width - 3);
  const int right = std::clamp(button.right, left + 2, DiscStandard::width - 1);
  const int top = std::clamp(button.top, 0, standard.height - 4);
  const int bottom = std::clamp(button.bottom, top + 2, standard.height - 2);
  const auto value = [](const char* name, int whole) {
    return std::string(" ") + name + "=\"" + std::to_string(whole) + "\"";
  };
  // Links count from 0, spumux from 1. The numbers must agree with the button names in the
  // dvdauthor control file, which follow the same order of page.buttons.
  return "<button" + value("name", number) + value("x0", left) + value("y0", top) + value("x1", right) +
         value("y1", bottom) + value("up", links[aUp] + 1) + value("down", links[aDown] + 1) +
         value("left", links[aLeft] + 1) + value("right", links[aRight] + 1) + "/>\n";
}

}  // namespace

std::vector<std::string> WriteHighlights(const DiscPage& page, const DiscStandard& standard,
                                         const std::string& folder, const std::string& name) {
  if (page.buttons.empty()) return {};
  States wide = {Reduce(page.normal, standard), Reduce(page.hover, standard), Reduce(page.down, standard)};
  // A pressed button stays marked while the player looks for what it leads to.
  if (wide[2] == Reduce("", standard)) wide[2] = wide[1];
  // Three states of one colour each can make up to eight combinations, but two make four at most.
  // Giving up the normal picture therefore always suffices, and the selection stays visible.
  if (!FitsSubpicture(wide)) wide[0].fill(Qt::transparent);

  const std::vector<ButtonPlace> places(page.buttons.begin(), page.buttons.end());
  // Worked out once from the wide places, so that the arrows lead the same way on both kinds of
  // screen.
  const std::vector<ButtonLinks> links = LinkButtons(places);
  std::vector<std::string> controls;
  // The full stream must come first: the caller uses a file's position in the result as its
  // subpicture stream number.
  for (const bool letterbox : {false, true}) {
    if (letterbox && !standard.isWide) break;
    const std::string stream = name + (letterbox ? "-letterbox" : "-full");
    std::string control = std::string("<subpictures format=\"") + (standard.isPal ? "PAL" : "NTSC") +
                          "\"><stream>\n<spu start=\"00:00:00.00\" force=\"yes\"";
    constexpr const char* attributes[] = {"image", "highlight", "select"};
    for (size_t i = 0; i < wide.size(); ++i) {
      const std::string file = stream + "-" + attributes[i] + ".png";
      const QImage picture = letterbox ? Letterbox(wide[i]) : wide[i];
      if (!picture.save(QString::fromStdString(folder + "/" + file)))
        Throw(e_FileOperation, "Can't write the button picture " + folder + "/" + file);
      control += std::string(" ") + attributes[i] + "=\"" + file + "\"";
    }
    control += ">\n";
    const std::vector<ButtonPlace> marked =
        KeepApart(letterbox ? Letterbox(places, standard.height) : places);
    for (int i = 0; i < std::ssize(links); ++i)
      control += ButtonElement(i + 1, marked[i], links[i], standard);
    KavroBased::replace_file(folder + "/" + stream + ".xml", control + "</spu></stream></subpictures>\n");
    controls.push_back(stream + ".xml");
  }
  return controls;
}
