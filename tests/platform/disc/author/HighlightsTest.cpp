#include "DiscMaker.h"
#include "DiscPlayer.h"

using namespace AVBased;

namespace {

class Highlights : public CDiscMaker, public testing::WithParamInterface<const char*> {};

// How many lines are marked down the middle of a button, in its upper and in its lower half.
std::pair<int, int> CountLines(const MenuScreen::Button& button) {
  const QPoint middle = button.place.center();
  std::pair<int, int> lines;
  for (int y = button.place.top(); y <= button.place.bottom(); ++y)
    if (qAlpha(button.selected.pixel(middle.x(), y)) > 0) ++(y < middle.y() ? lines.first : lines.second);
  return lines;
}

TEST_P(Highlights, HaveAllLinesOfTheirFrames) {
  constexpr int thickness = 8;  // of which a narrow screen has three quarters
  SetProfile(GetParam(), "16:9");
  std::vector<Button> buttons;
  for (int i = 0; i < 6; ++i) buttons.push_back({8, 0, 1, 0, {40 + i * 110, 100 + i, 100, 80 + 2 * i}});
  const QRect touching[] = {{40, 301, 100, 60}, {40, 361, 100, 60}},
              overlapping[] = {{200, 301, 100, 60}, {200, 351, 100, 60}};
  for (const auto& pair : {touching, overlapping})
    for (int i = 0; i < 2; ++i) buttons.push_back({8, 0, 1, 0, pair[i]});
  ISetDiscMenuPGC* page = AddPage(setter_->GetVMG()->GetMenuDomain(), 30, buttons);
  QImage frames(720, height_, QImage::Format_ARGB32);
  frames.fill(Qt::transparent);
  QPainter painter(&frames);
  for (const Button& button : buttons)
    for (const int top : {button.place.top(), button.place.bottom() + 1 - thickness})
      painter.fillRect(button.place.left(), top, button.place.width(), thickness, Qt::yellow);
  painter.end();
  frames.save(QString::fromStdString(Path("frames.png")));
  page->SetHighlightPictures("", Path("frames.png").c_str(), "", 0, 0, -1);
  AddTitle(Timeline(Film(100, 1)));
  ASSERT_EQ(Build("frames").state, tsFinished) << GetKavroException()->GetExceptionMsg();

  for (const bool narrow : {false, true}) {
    const MenuScreen screen = CDiscPlayer(Output() + "/frames").Menu(narrow);
    ASSERT_EQ(screen.buttons.size(), buttons.size());
    const int wanted = narrow ? thickness * 3 / 4 : thickness;
    for (size_t i = 0; i < 6; ++i)
      EXPECT_EQ(CountLines(screen.buttons[i]), std::pair(wanted, wanted)) << i << (narrow ? ", narrow" : "");
    // Lines go in pairs, also where one of them is the last of a button and the other the first of the next.
    const MenuScreen::Button &upper = screen.buttons[6], &lower = screen.buttons[7];
    EXPECT_LE(upper.place.bottom(), lower.place.top());
    EXPECT_NEAR(CountLines(upper).second, wanted, 1);
    EXPECT_NEAR(CountLines(lower).first, wanted, 1);
    EXPECT_LT(screen.buttons[8].place.bottom(), screen.buttons[9].place.top());
  }
}

INSTANTIATE_TEST_SUITE_P(Disc, Highlights, testing::Values("PAL", "NTSC"),
                         [](const auto& standard) { return std::string(standard.param); });

}  // namespace
