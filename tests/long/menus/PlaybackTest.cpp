/*
 * Builds a disc from the same two-title project under four pairs of start and playback options,
 * plays it, and compares the titles reached with a table. The player is driven by key presses
 * alone, while the project's own menus tell which button belongs to a title.
 */
#include "platform/disc/author/DiscPlayer.h"
#include "src/MenuEditWidget/MenuUser.h"

namespace {

// Two titles, the first with two chapters, behind three levels of menus. Title 0 is a menu.
TEST(PlaybackPreference, IsWhatTheDiscDoes) {
  // The three numbers are the title playing at the start, after title 1 ends and after title 2
  // ends. So {1, 2, 0} starts in title 1, goes on to title 2 and ends in a menu.
  const struct {
    const char *start, *mode;
    int first, afterOne, afterTwo;
  } cases[] = {{"rbtnStartMainMenu", "rbtnPlaybackSingle", 0, 0, 0},
               {"rbtnStartFirstTitle", "rbtnPlaybackAllTitles", 1, 2, 0},
               {"rbtnStartMainMenu", "rbtnLoopAllTitles", 0, 2, 1},
               {"rbtnStartFirstTitle", "rbtnLoopSingleTitle", 1, 1, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.mode);
    MenuUser user("template paper-garden; film; chapters even 2; title Second; film");
    user.Use("btnPlaybackOption", [&](QDialog& dialog) {
      for (const char* name : {c.start, c.mode}) dialog.findChild<QAbstractButton*>(name)->click();
    });
    user.project.Run("run");

    CDiscPlayer player(user.Disc());
    const auto playing = [&] {
      EXPECT_NE(player.Record(), "");
      return player.Title();
    };
    const auto choose = [&](const char* title) {
      const auto buttons = user.menus.GetTitleMenu(0)->GetVisibleElems(CRZMenuVisibleElem::e_AllButtons);
      const auto button =
          std::ranges::find(buttons, user.menus.GetTitleContentNode(title)->GetNodeViewElem());
      player.PressTitleKey();
      player.Press(2);  // "Scene"
      // Buttons are pressed by numbers from 1, so index 0 in the list is button 1.
      player.Press(1 + static_cast<int>(button - buttons.begin()));
    };
    EXPECT_EQ(playing(), c.first);

    choose("Title1");
    player.Press(2);  // on its chapter page
    EXPECT_EQ(playing(), 1);
    EXPECT_EQ(player.Chapter(), 2);
    player.WatchToEnd();
    EXPECT_EQ(playing(), c.afterOne);
    // Title 1 was entered at chapter 2, so a loop back to it must show chapter 1 again. A return
    // to a menu has no chapter to compare.
    EXPECT_TRUE(c.afterOne == 0 || player.Chapter() == 1);

    choose("Second");  // which has one chapter, and so plays at once
    EXPECT_EQ(playing(), 2);
    player.WatchToEnd();
    EXPECT_EQ(playing(), c.afterTwo);
  }
}

}  // namespace
