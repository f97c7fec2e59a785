/*
 * Builds a disc with two titles and several menu pages, then walks through it as a viewer with a
 * remote control would. Every page and film is one plain shade of its own, so a single look at the
 * picture tells where the player has arrived. The steps depend on each other: a press acts on the
 * page that the press before it led to, and after a wrong turn the later checks fail too.
 */
#include <gmock/gmock.h>

#include "DiscMaker.h"
#include "DiscPlayer.h"

using namespace AVBased;
using testing::HasSubstr;

class Disc : public CDiscMaker {};

TEST_F(Disc, EveryButtonLeadsWhereItShould) {
  SetProfile("PAL", "16:9");
  ISetDiscMenu* main = setter_->GetVMG()->GetMenuDomain();
  AddPage(main, 30, {{0, 1, 1}, {4, 0, 2}, {1, 0, 3}}, 200);
  AddPage(main, 45, {{5, 1, 1}, {2, 2, 1}, {8, 0, 1}});
  AddPage(main, 60, {{8, 0, 1}});
  ISetDiscTitle* first = AddTitle(Timeline(Film(100, 4)), {0, 1500, 2500});
  AddPage(first->GetMenuDomain(), 75, {{3, 1, 1, 2}, {7, 1, 2}});
  AddPage(first->GetMenuDomain(), 90, {{3, 1, 1, 3}, {6, 1, 1}, {8, 0, 2}, {9, 1, 1}});
  AddTitle(Timeline(Film(130, 2)));
  const DiscStatus status = Build("Holiday");
  ASSERT_EQ(status.state, tsFinished) << GetKavroException()->GetExceptionMsg();

  CDiscPlayer player(Output() + "/Holiday");
  // Rounds to the nearest multiple of 5, so that 198 to 202 all count as 200 and small losses from
  // encoding do no harm.
  const auto look = [&] { return (player.Look() + 2) / 5 * 5; };
  EXPECT_EQ(look(), 200);  // the intro
  player.Press(3);         // remarks
  EXPECT_EQ(look(), 60);
  player.Press(1);  // back, through the intro
  EXPECT_EQ(look(), 200);
  player.Press(2);  // scenes
  EXPECT_EQ(look(), 45);
  player.Press(1);  // the first film's chapter pages
  EXPECT_EQ(look(), 75);
  player.Press(2);  // the next of them
  EXPECT_EQ(look(), 90);
  player.Press(2);  // and back
  EXPECT_EQ(look(), 75);
  player.Press(1);
  EXPECT_EQ(look(), 100);
  EXPECT_EQ(player.Title(), 1);
  EXPECT_EQ(player.Chapter(), 2);
  player.PressMenuKey();
  EXPECT_EQ(look(), 75);
  player.Press(2);
  player.Press(1);
  EXPECT_EQ(look(), 100);
  EXPECT_EQ(player.Chapter(), 3);
  player.WatchToEnd();
  EXPECT_EQ(look(), 200);
  player.Press(2);
  player.Press(2);  // the second film, which has no pages
  EXPECT_EQ(look(), 130);
  EXPECT_EQ(player.Title(), 2);
  // Without pages of its own, the film's menu key leads to the first main page.
  player.PressMenuKey();
  EXPECT_EQ(look(), 200);
  player.Press(1);  // play
  EXPECT_EQ(look(), 100);
  EXPECT_EQ(player.Chapter(), 1);
  player.PressTitleKey();
  EXPECT_EQ(look(), 200);
}
