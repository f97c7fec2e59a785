/*
 * Follows a disc's menus depth first from the page that comes up first, and checks that buttons
 * lead to the colour they show. The constructor does the whole walk: Explore goes through the
 * buttons of a page not seen before, and Press follows one of them, returning to Explore if it
 * opens another page. Each step starts a new player and presses its way again from the beginning,
 * so nothing carries over from one button to the next. What was found stays in films and pages.
 */
#pragma once

#include <deque>
#include <map>
#include <set>

#include "platform/disc/author/DiscPlayer.h"

// Presses every button on every page of a disc. Its films and chapters are each of one colour, so that a
// thumbnail can be held against what it leads to.
class CExplorer {
 public:
  // colours: names as Qt and ffmpeg know them.
  CExplorer(std::string disc, std::vector<std::string> colours)
      : disc_(std::move(disc)), colours_(std::move(colours)) {
    Explore({});
  }

  std::set<std::string> films;  // the colours of all that was played
  // By titleset and sector, which together tell one page from another.
  std::map<std::pair<int, unsigned>, MenuScreen> pages;

  // The first name whose three channels differ by less than 40 in sum, or "" if none does or the
  // point is outside. Green is (0,128,0), so (10,120,12) differs by 30 and passes.
  std::string Colour(const QImage& picture, const QPoint& at) const {
    if (!picture.valid(at)) return "";
    const QColor seen = picture.pixelColor(at);
    for (const std::string& name : colours_) {
      const QColor colour(name.c_str());
      if (std::abs(seen.red() - colour.red()) + std::abs(seen.green() - colour.green()) +
              std::abs(seen.blue() - colour.blue()) <
          40)
        return name;
    }
    return "";
  }

 private:
  using Keys = std::vector<int>;

  void Explore(const Keys& way) {
    CDiscPlayer player(disc_);
    for (const int button : way) player.Press(button);
    const MenuScreen page = player.Menu();
    // Ends the recursion: pages lead back to each other, and a known one isn't walked again.
    if (!pages.try_emplace({page.titleset, page.sector}, page).second) return;
    EXPECT_FALSE(page.buttons.empty());
    for (size_t i = 0; i < page.buttons.size(); ++i) {
      const MenuScreen::Button& button = page.buttons[i];
      EXPECT_TRUE(IsMarked(button)) << Name(way) << " button " << i + 1;
      Keys further = way;
      further.push_back(static_cast<int>(i) + 1);
      Press(further, Colour(page.picture, button.place.center()));
    }
  }

  void Press(const Keys& way, const std::string& promised) {
    CDiscPlayer player(disc_);
    for (const int button : way) player.Press(button);
    const QImage screen = player.Screen();
    if (player.Title() == 0) {
      EXPECT_TRUE(promised.empty() || Shows(way, promised)) << Name(way) << " should show " << promised;
      return Explore(way);
    }
    const std::string film = Colour(screen, screen.rect().center());
    films.insert(film);
    // On the main page that is "Play"; on others the template has aged the colours away.
    const bool asPromised = promised.empty() ? way.size() > 1 || player.Title() == 1 : film == promised;
    // Where nothing was promised, a button of the first page has to play title 1, while further in
    // any title will do.
    EXPECT_TRUE(asPromised) << Name(way) << " plays title " << player.Title() << ", " << film
                            << " instead of " << promised;
    player.PressMenuKey();
    player.Screen();
    EXPECT_EQ(player.Title(), 0) << Name(way) << " and the Menu key";
  }

  // A page keeps a promise if at least one of its buttons shows the colour.
  bool Shows(const Keys& way, const std::string& colour) const {
    CDiscPlayer player(disc_);
    for (const int button : way) player.Press(button);
    const MenuScreen page = player.Menu();
    return std::any_of(page.buttons.begin(), page.buttons.end(), [&](const MenuScreen::Button& button) {
      return Colour(page.picture, button.place.center()) == colour;
    });
  }

  // Selecting a button must draw more than 20 clearly opaque pixels within its place, or a viewer
  // couldn't tell where he is.
  static bool IsMarked(const MenuScreen::Button& button) {
    int marked = 0;
    for (int y = button.place.top(); y <= button.place.bottom(); ++y)
      for (int x = button.place.left(); x <= button.place.right(); ++x)
        marked += qAlpha(button.selected.pixel(x, y)) > 100;
    return marked > 20;
  }

  static std::string Name(const Keys& way) {
    std::string name = "pressed";
    for (const int button : way) name.append(" ").append(std::to_string(button));
    return name;
  }

  const std::string disc_;
  const std::vector<std::string> colours_;
};
