/*
 * Builds a disc image from a script for each combination of parameters and checks it from three
 * sides. lsdvd reports the titles and the format, CExplorer collects the films that the menus lead
 * to, and CDiscPlayer shows what plays first and what follows. The parts about menus are skipped
 * when there are no menu levels.
 */
#include "road/Explorer.h"
#include "road/Road.h"

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;

// Every standard, shape and menu depth, with all templates and playback modes in turn.
class EveryKindOfDisc : public Road,
                        public testing::WithParamInterface<std::tuple<const char*, const char*, int>> {};

TEST_P(EveryKindOfDisc, ShowsItsFilmsAndLeadsToThem) {
  const auto& [standard, aspect, levels] = GetParam();
  // Counts the cases run in this process, from 0. The levels repeat every 3 cases and the
  // templates and modes every 4, so in a full run of 12 each level meets each template and mode
  // once.
  static int number = -1;
  ++number;
  const char* const templates[] = {"stillwater", "paper-garden", "matinee", "kite-day"};
  const char* const modes[] = {"single", "all", "loop-all", "loop-one"};
  const std::string mode = modes[number % 4];
  // The parameters are C strings; the std::string makes this compare the text and not the
  // pointers.
  const bool wide = aspect == std::string("16:9"), pal = standard == std::string("pal");

  // Nine titles, more than a page holds, the first with three chapters.
  const std::vector<std::string> colours = {"red",  "lime",   "blue",   "yellow", "cyan",  "magenta",
                                            "teal", "purple", "orange", "olive",  "maroon"};
  std::string script = std::string("standard ") + standard + "\naspect " + aspect + "\nmenu " +
                       std::to_string(levels) + "\ntemplate " + templates[number % 4] + "\nplayback " + mode +
                       "\nremark " + (number % 2 ? "on" : "off") + "\nlabel Disc\ntarget iso\n";
  for (size_t i = 0; i < colours.size(); ++i) {
    // The first three films come before any title line and share title 1. The other eight get a
    // title each, which makes nine.
    if (i > 2) script += "title " + colours[i] + "\n";
    script += "import " + Film(colours[i]) + "\n";
  }
  ASSERT_THAT(Walk(script + "run\n"), EndsWith("\nfinished\n"));

  const std::string disc = Output() + "/Disc.iso";
  const std::string seen = Read("lsdvd -x -c '" + disc + "' 2>&1");
  // Title 1 lasts as long as its three films of about 3 seconds. The texts stop at the point, so
  // fractions of a second don't matter.
  EXPECT_THAT(seen, AllOf(HasSubstr("Title: 01, Length: 00:00:09."),
                          HasSubstr("Title: 09, Length: 00:00:03."), HasSubstr("Chapters: 03"),
                          HasSubstr(pal ? "FPS: 25.00, Format: PAL" : "FPS: 29.97, Format: NTSC"),
                          HasSubstr(wide ? "Aspect ratio: 16/9" : "Aspect ratio: 4/3"),
                          HasSubstr(pal ? "Height: 576" : "Height: 480")));

  if (levels > 0) {
    const CExplorer explorer(disc, colours);
    const std::set<std::string> chapters(colours.begin(), colours.end()), titles = [&] {
      // Lime and blue are the second and third chapters of title 1. Only three levels lead to
      // them; with two, the menus reach just the first film of each title.
      std::set<std::string> firsts = chapters;
      firsts.erase("lime");
      firsts.erase("blue");
      return firsts;
    }();
    EXPECT_EQ(explorer.films, levels == 3 ? chapters : titles);
  }

  CDiscPlayer player(disc);
  if (levels > 0) player.Press(1);  // "Play"
  EXPECT_FALSE(player.Screen().isNull());
  EXPECT_EQ(player.Title(), 1);
  player.WatchToEnd();
  player.Screen();
  // Without menus title 2 follows in every mode. With them the mode decides: case 4 is pal, 16:9,
  // two levels and "single", so 0 is expected after title 1.
  EXPECT_EQ(player.Title(), levels == 0 || mode == "all" || mode == "loop-all" ? 2
                            : mode == "loop-one"                               ? 1
                                                                               : 0);
}

// The last parameter changes fastest, so the levels go 0, 2, 3 before the shape changes.
INSTANTIATE_TEST_SUITE_P(All, EveryKindOfDisc,
                         testing::Combine(testing::Values("pal", "ntsc"), testing::Values("4:3", "16:9"),
                                          testing::Values(0, 2, 3)));
