/*
 * Builds one disc with a menu page for each layout of buttons, then reads the pages back through
 * the player and checks where the arrows lead. From each button one must be able to reach the
 * others, whatever their places, and chosen arrows must lead to the neighbour one would expect.
 * The pages are linked through their last buttons, so the player visits them in the order of the
 * table.
 */
#include "DiscMaker.h"
#include "DiscPlayer.h"

using namespace AVBased;

namespace {

// Buttons as people may leave them.
struct Layout {
  const char* name;
  std::vector<QRect> places;
  // Each entry is a button, a direction out of ^ v < > and the button it must lead to, counted
  // from 1. An empty string asks only that all buttons can be reached.
  std::string arrows;  // some that must lead where one would look, as "1>2"
};

// Fills row by row: in a grid of 3 columns, button 5 has i = 4 and lies at 150, 124.
std::vector<QRect> Grid(int columns, int rows) {
  std::vector<QRect> places;
  for (int i = 0; i < columns * rows; ++i)
    places.emplace_back(40 + i % columns * 110, 40 + i / columns * 84, 100, 60);
  return places;
}

// Runs clockwise from the top: of 12 buttons the first lies at 330, 60 and the fourth at 580, 260.
std::vector<QRect> Ring(int count) {
  std::vector<QRect> places;
  for (int i = 0; i < count; ++i)
    places.emplace_back(330 + static_cast<int>(250 * std::sin(i * 2 * M_PI / count)),
                        260 - static_cast<int>(200 * std::cos(i * 2 * M_PI / count)), 60, 40);
  return places;
}

// Each button is 100x60 but only 60 further right and 50 further down, so neighbours share a
// corner of 40x10.
std::vector<QRect> Diagonal(int count) {
  std::vector<QRect> places;
  for (int i = 0; i < count; ++i) places.emplace_back(40 + i * 60, 40 + i * 50, 100, 60);
  return places;
}

// The upper left corner stays, so the button grows to the right and downwards: the first of a
// grid, doubled, covers 200x120 and lies over its neighbours.
std::vector<QRect> Enlarged(std::vector<QRect> places, size_t button, int factor) {
  places[button].setSize(places[button].size() * factor);
  return places;
}

std::set<int> ReachedFrom(int button, const MenuScreen& screen) {
  std::set<int> reached{button};
  // Follows the arrows of the known buttons until a pass finds no new one. Button numbers count
  // from 1 and the vector from 0; a number that is no button makes at() throw, which fails the
  // test.
  for (size_t before = 0; before != reached.size();) {
    before = reached.size();
    for (const int from : std::set(reached))
      for (const int to : screen.buttons.at(static_cast<size_t>(from) - 1).arrows) reached.insert(to);
  }
  return reached;
}

// What lies in a button's place is marked with it. That of a neighbour it only touches shouldn't be.
bool TouchesANeighbour(const MenuScreen& screen) {
  for (const MenuScreen::Button& one : screen.buttons)
    for (const MenuScreen::Button& other : screen.buttons) {
      const QSize shared = (one.place & other.place).size();
      const QSize smaller = one.place.size().boundedTo(other.place.size());
      if (shared.width() > 2 && shared.height() > 2 &&
          (3 * shared.width() < smaller.width() || 3 * shared.height() < smaller.height()))
        return true;
    }
  return false;
}

class Arrows : public CDiscMaker, public testing::WithParamInterface<const char*> {};

TEST_P(Arrows, LeadToEveryButtonHoweverTheyLie) {
  const std::vector<Layout> layouts = {
      {"one alone", Grid(1, 1), "1^1 1v1 1<1 1>1"},
      {"a line pushed over the one above",
       {{72, 346, 160, 48}, {72, 386, 160, 48}, {72, 460, 160, 48}},
       "1v2 2v3 3^2 2^1"},
      {"a picture out of its row",
       {{40, 40, 100, 60}, {150, 57, 100, 60}, {260, 40, 100, 60}, {150, 124, 100, 60}},
       "1>2 2>3 3<2 2<1 2v4 4^2"},
      {"a picture over its neighbours", Enlarged(Grid(3, 2), 0, 2), "1>2 2>3 3<2 2v5 5^2 4>5"},
      {"a line pushed aside",
       {{94, 200, 160, 40}, {200, 245, 160, 40}, {94, 290, 160, 40}},
       "1v2 2v3 3^2 2^1 2<1"},
      {"a picture pushed out of its row",
       {{72, 430, 118, 45}, {206, 470, 126, 45}, {348, 430, 144, 45}},
       "1>2 2>3 3<2 2<1"},
      {"a far one a little higher than the near one",
       {{100, 100, 120, 40}, {500, 190, 120, 40}, {230, 205, 120, 40}},
       "1v3 3>2 2<3"},
      {"three under a wide one, the middle a little lower",
       {{100, 100, 500, 50}, {100, 200, 150, 90}, {275, 206, 150, 90}, {450, 200, 150, 90}},
       "1v3 2^1 3^1 4^1 2>3 3>4"},
      {"a bar of page buttons under the pictures",
       {{68, 103, 180, 157},
        {270, 103, 180, 157},
        {472, 103, 180, 157},
        {68, 282, 180, 157},
        {270, 282, 180, 157},
        {472, 282, 180, 157},
        {72, 467, 36, 52},
        {612, 467, 36, 52}},
       "7>8 8<7 7^4 8^6 4v7 6v8"},
      {"upon each other",
       {{200, 200, 100, 60}, {200, 200, 100, 60}, {200, 200, 100, 60}, {400, 200, 100, 60}},
       ""},
      {"one in the other",
       {{40, 40, 600, 400}, {100, 100, 300, 200}, {150, 150, 100, 60}, {340, 240, 1, 1}},
       ""},
      {"off the page",
       {{-300, -200, 100, 60}, {800, 600, 100, 60}, {300, 700, 100, 60}, {300, 200, 100, 60}},
       ""},
      {"tiny", {{100, 100, 1, 1}, {101, 100, 1, 1}, {100, 101, 1, 1}, {719, 575, 1, 1}}, ""},
      {"a ring", Ring(12), "1>2 4v5 7<8 10^11"},
      {"a diagonal", Diagonal(9), "1v2 1>2 9^8 9<8"},
      {"as many as a wide page takes", Grid(6, 3), "1>2 6v12 12<11 13^7"},
      {"as many as a page takes", Grid(6, 6), "1>2 6v12 12<11 31^25"},
  };
  const bool wide = GetParam() == std::string("16:9");
  SetProfile("PAL", GetParam());
  ISetDiscMenu* menu = setter_->GetVMG()->GetMenuDomain();
  int pages = 0;
  for (const Layout& layout : layouts) {
    // Page numbers serve as indexes into the table later on, so layouts left out must stand at its
    // end. Of those listed, only the last, with 36 buttons, is over 18.
    if (wide && layout.places.size() > 18) continue;
    // The last button turns the page.
    std::vector<Button> buttons;
    for (const QRect& place : layout.places) buttons.push_back({8, 0, 1, 0, place});
    // The first page gets a link to menu 2, the second to menu 3 and so on.
    buttons.back() = {7, 0, ++pages + 1, 0, layout.places.back()};
    AddPage(menu, 30, buttons);
  }
  AddTitle(Timeline(Film(100, 1)));
  ASSERT_EQ(Build("arrows").state, tsFinished) << GetKavroException()->GetExceptionMsg();

  CDiscPlayer player(Output() + "/arrows");
  unsigned sector = 0;
  for (int page = 0; page < pages; ++page) {
    const Layout& layout = layouts[static_cast<size_t>(page)];
    SCOPED_TRACE(layout.name);
    const size_t count = layout.places.size();
    // A wide disc is read twice, with narrow off and on, and a 4:3 disc once.
    for (int narrow = 0; narrow <= wide; ++narrow) {
      const MenuScreen screen = player.Menu(narrow);
      // The sector must grow from page to page, which shows that the press at the end of the loop
      // really led on. The second reading of the same page is exempt.
      EXPECT_TRUE(narrow || page == 0 || screen.sector > sector) << "another page";
      sector = screen.sector;
      ASSERT_EQ(screen.buttons.size(), count);
      EXPECT_FALSE(TouchesANeighbour(screen));
      for (const MenuScreen::Button& button : screen.buttons)
        EXPECT_TRUE(screen.picture.rect().contains(button.place));
      for (size_t button = 1; button <= count; ++button)
        EXPECT_EQ(ReachedFrom(static_cast<int>(button), screen).size(), count) << "from " << button;
      std::istringstream arrows(layout.arrows);
      int from = 0, to = 0;
      // Reading skips the spaces, so "1>2 2>3" gives 1, '>', 2 and then 2, '>', 3, and an empty
      // string ends the loop at once. The place of the sign in "^v<>" is its index in the button's
      // arrows: '>' is 3.
      for (char arrow; arrows >> from >> arrow >> to;)
        EXPECT_EQ(screen.buttons[static_cast<size_t>(from) - 1].arrows[std::string("^v<>").find(arrow)], to)
            << from << arrow << to;
    }
    player.Press(static_cast<int>(count));
  }
}

INSTANTIATE_TEST_SUITE_P(Disc, Arrows, testing::Values("4:3", "16:9"),
                         [](const auto& shape) { return shape.index == 0 ? "Narrow" : "Wide"; });

}  // namespace
