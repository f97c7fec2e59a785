/*
 * Writes the control files that tell dvdauthor how titles, pages and buttons lead to one another.
 * Each title becomes a titleset with its chapter pages, and the main menus get two dispatching
 * chains in front. Pages numbers program chains as it writes them, while ChainOf works out the
 * same numbers for jumps, so both must count alike: one chain for a page and one more for its
 * intro. What follows a film travels through register g0: the film's end sets it to NextTitle's
 * result and calls the first dispatcher, which jumps on from there.
 */
#include "disc/author/CommandScheme.h"

#include <algorithm>
#include <cstdio>
#include <limits>
#include <utility>

namespace {

constexpr int home = 3;  // the program chain of the main page, after the two that only dispatch
constexpr int titlesInFirstDispatcher = 60;  // a program chain holds 128 commands

std::string Number(int value) { return std::to_string(value); }

// The program chain that a page begins with: an intro is one of its own.
int ChainOf(const DiscMenu& menu, int page, int first) {
  // first is the chain of page 1. With an intro on page 1 and none on page 2, page 3 of the main
  // menu begins at 3 + 2 + 1 = 6. A page that has an intro is entered through it.
  for (int i = 0; i < page - 1; ++i) first += menu.pages[static_cast<size_t>(i)].intro.empty() ? 1 : 2;
  return first;
}

bool HasPage(const DiscMenu& menu, int page) {
  return page >= 1 && page <= static_cast<int>(menu.pages.size());
}

// The button that a page opens on: its first film's, which may have been made after the others.
int FirstButton(const DiscPage& page) {
  // Sorts behind any real title, so buttons without a film lose to those with one. If no button
  // shows a film, min_element returns the first; on a page without buttons it returns the end,
  // which is also the beginning, so the result is 1 there too.
  constexpr std::pair noFilm(std::numeric_limits<int>::max(), 0);
  const auto first = std::ranges::min_element(page.buttons, {}, [&](const DiscButton& button) {
    return button.ShowsFilm() ? std::pair(button.title, button.chapter) : noFilm;
  });
  return static_cast<int>(first - page.buttons.begin()) + 1;
}

std::string Chain(const std::string& entry, const std::string& content) {
  return "<pgc" + (entry.empty() ? "" : " entry=\"" + entry + "\"") + ">" + content + "</pgc>\n";
}

std::string Control(const DiscStandard& standard, const std::string& content) {
  return std::string("<dvdauthor format=\"") + standard.Name() + "\">\n" + content + "</dvdauthor>\n";
}

}  // namespace

int CCommandScheme::NextTitle(int title) const {
  // A disc without menus has no page to return to, so it loops over its titles whatever the
  // settings say. 0 stands for the main page. With three titles, title 3 is followed by 0 under
  // pmAll and by 1 under pmLoopAll.
  switch (HasMenus() ? project_.settings.playback : pmLoopAll) {
    case pmAll:
      return title < TitleCount() ? title + 1 : 0;
    case pmLoopAll:
      return title < TitleCount() ? title + 1 : 1;
    case pmLoopTitle:
      return title;
    default:
      return 0;
  }
}

// ownTitle is 0 for a button of the main menus, otherwise the title whose chapter pages hold it. A
// target that doesn't exist, or that this place may not name, becomes a jump to the main page, so
// each button gets a valid command.
std::string CCommandScheme::Command(const DiscButton& button, int ownTitle) const {
  const std::string toHome = "jump vmgm menu " + Number(home) + ";";
  const bool hasTitle = button.title >= 1 && button.title <= TitleCount();
  switch (button.code) {
    case daPlay:
    case daPlayTitle:
      return hasTitle && ownTitle == 0 ? "jump title " + Number(button.title) + ";" : toHome;
    case daPlayChapter: {  // only reachable from the title's own pages
      if (!hasTitle || button.title != ownTitle) return toHome;
      const int chapter = chapters_[static_cast<size_t>(ownTitle) - 1].NumberOf(button.chapter);
      // Inside a titleset titles are counted from 1 again, and each set here has just one, so this
      // is title 1 whatever ownTitle is.
      return "jump title 1 chapter " + Number(chapter) + ";";
    }
    case daChapterPages:
      if (!hasTitle || ownTitle != 0) return toHome;
      return project_.titles[static_cast<size_t>(button.title) - 1].menu.pages.empty()
                 ? "jump title " + Number(button.title) + ";"
                 : "jump titleset " + Number(button.title) + " menu;";
    default:
      break;
  }
  // A button that names its own title means one of that title's chapter pages, whose chains count
  // from 1. Other page numbers are those of the main menu, which count from home.
  if (button.title != 0 && button.title == ownTitle) {
    const DiscMenu& own = project_.titles[static_cast<size_t>(ownTitle) - 1].menu;
    return HasPage(own, button.menu) ? "jump menu " + Number(ChainOf(own, button.menu, 1)) + ";" : toHome;
  }
  if (!HasPage(project_.menu, button.menu)) return toHome;
  return "jump vmgm menu " + Number(ChainOf(project_.menu, button.menu, home)) + ";";
}

std::string CCommandScheme::MenuStreams() const {
  // Where there is no page to take the resolution from, dvdauthor would write reserved values.
  const std::string streams = std::string("<video format=\"") + standard_.Name() + "\" aspect=\"" +
                              standard_.Aspect() + "\" resolution=\"" + Number(standard_.width) + "x" +
                              Number(standard_.height) + "\"";
  // The stream ids follow the order in which WriteHighlights returns its control files: full
  // first, letterbox second.
  if (!standard_.isWide) return streams + "/>\n";
  // Wide pages are also shown letterboxed, where the highlights lie elsewhere.
  return streams +
         " widescreen=\"nopanscan\"/>\n"
         "<subpicture><stream id=\"0\" mode=\"widescreen\"/><stream id=\"1\" "
         "mode=\"letterbox\"/></subpicture>\n";
}

std::string CCommandScheme::Pages(const DiscMenu& menu, const std::vector<PageVideos>& videos,
                                  int ownTitle) const {
  std::string chains;
  // Has to start where Command lets ChainOf start, or buttons would lead to the wrong pages.
  int chain = ownTitle == 0 ? home : 1;
  for (size_t i = 0; i < menu.pages.size(); ++i) {
    std::string entry = i > 0 ? "" : ownTitle == 0 ? "title" : "root";
    if (!videos[i].intro.empty()) {
      chains += Chain(
          entry, "<vob file=\"" + videos[i].intro + "\"/><post>jump menu " + Number(++chain) + ";</post>");
      // The entry belongs to the page's first chain. Once the intro has it, the loop must not
      // claim it again.
      entry.clear();
    }
    // The player's button register holds the number times 1024, so button 2 is set as 2048. The
    // loop's end jumps to the cell and not to the chain, so this doesn't run again and the
    // viewer's selection stays.
    std::string loop = "<pre>button=" + Number(FirstButton(menu.pages[i]) * 1024) + ";</pre><vob file=\"" +
                       videos[i].loop + "\"/>\n";
    int number = 0;
    for (const DiscButton& button : menu.pages[i].buttons)
      loop += "<button name=\"" + Number(++number) + "\">" + Command(button, ownTitle) + "</button>\n";
    chains += Chain(entry, loop + "<post>jump cell 1;</post>");
    ++chain;
  }
  return chains;
}

std::string CCommandScheme::ForTitle(int title, const std::vector<PageVideos>& pages) const {
  const DiscMenu& menu = project_.titles[static_cast<size_t>(title) - 1].menu;
  // The remote's Menu key leads to a titleset's root.
  const std::string menus =
      menu.pages.empty() ? Chain("root", "<pre>g0=0; jump vmgm menu 1;</pre>") : Pages(menu, pages, title);
  std::string times;
  for (const double ms : chapters_[static_cast<size_t>(title) - 1].times) {
    // A little into the picture: what is rounded down to the one before would begin a group too early.
    char text[32];
    // The first chapter is written as a whole second, so one at 0 ms gives 0.000; a later one at
    // 61240 ms gives 61.245.
    std::snprintf(text, sizeof text, "%s%d.%03d", times.empty() ? "" : ",", static_cast<int>(ms + 5) / 1000,
                  times.empty() ? 0 : static_cast<int>(ms + 5) % 1000);
    times += text;
  }
  // A title can't jump to a menu, it can only call one. So the film's end leaves the next title in
  // g0 and calls the first dispatcher.
  return Control(standard_, "<titleset>\n<menus>\n" + MenuStreams() + menus +
                                "</menus>\n<titles>\n<video format=\"" + standard_.Name() + "\" aspect=\"" +
                                standard_.Aspect() + "\"" +
                                (standard_.isWide ? " widescreen=\"nopanscan\"" : "") + "/>\n" +
                                Chain("", "<vob file=\"-\" chapters=\"" + times + "\"/><post>g0=" +
                                              Number(NextTitle(title)) + "; call vmgm menu 1;</post>") +
                                "</titles>\n</titleset>\n");
}

std::string CCommandScheme::ForMainMenus(const std::vector<PageVideos>& pages) const {
  // For title 75 the first chain finds no match and goes on to the second, which has it. A g0 that
  // matches no title ends at the main page.
  std::string dispatch = "if (g0 eq 0) jump menu " + Number(home) + ";", rest;
  for (int title = 1; title <= TitleCount(); ++title)
    (title <= titlesInFirstDispatcher ? dispatch : rest) +=
        " if (g0 eq " + Number(title) + ") jump title " + Number(title) + ";";
  const std::string firstPlay = project_.firstPlay == 1 ? "jump title 1;" : "g0=0; jump menu 1;";
  // The order gives the chains their numbers: dispatchers 1 and 2, then home. Without menus a
  // chain that starts title 1 takes the place of home, so jumps there still arrive.
  return Control(standard_, "<vmgm>\n<fpc>" + firstPlay + "</fpc>\n<menus>\n" + MenuStreams() +
                                Chain("", "<pre>" + dispatch + " jump menu 2;</pre>") +
                                Chain("", "<pre>" + rest + " jump menu " + Number(home) + ";</pre>") +
                                (HasMenus() ? Pages(project_.menu, pages, 0)
                                            : Chain("title", "<pre>jump title 1;</pre>")) +
                                "</menus>\n</vmgm>\n");
}
