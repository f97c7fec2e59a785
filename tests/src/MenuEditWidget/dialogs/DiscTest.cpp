/*
 * Makes a whole DVD from choices made in the menu dialogs and then reads it back with other
 * programs. One title is imported and given chapters; a background, a thumbnail and music are
 * chosen, applied to all menus, and partly overridden for the title menu. Then the disc is written
 * as a folder, lsdvd tells the chapter lengths, and a player walks from menu to menu, where colour
 * and pitch show which choice arrived. Film and song change after two seconds, so the wrong
 * portion would be seen or heard.
 */
#include <QSpinBox>
#include <regex>

#include "Hands.h"
#include "MenuEditWidget/dialogs/VRZBGFrameSettingDlg.h"
#include "MenuEditWidget/dialogs/VRZBGMusicSettingDlg.h"
#include "MenuEditWidget/dialogs/VRZChapterSettingDlg.h"
#include "MenuEditWidget/dialogs/VRZCustomThumbnailDlg.h"
#include "ProjectData/menu/CRZMenuButton.h"
#include "main/CBurning.h"
#include "platform/disc/author/DiscPlayer.h"
#include "src/Menus.h"

using testing::DoubleNear;
using testing::ElementsAre;

namespace {

// Returns the raw output of the command, which may be binary. The character is kept as an int, so
// that the byte 0xFF isn't mistaken for EOF.
std::string Read(const std::string& command) {
  std::string text;
  std::FILE* pipe = ::popen(command.c_str(), "r");
  for (int c; (c = std::fgetc(pipe)) != EOF;) text += static_cast<char>(c);
  ::pclose(pipe);
  return text;
}

// Rounds each channel to 0 or 255, because video encoding shifts colours a little: (20, 240, 10)
// becomes "#00ff00".
QString Shade(const QImage& screen, QPoint place) {
  const QColor seen = screen.pixelColor(place);
  return QColor(seen.red() > 127 ? 255 : 0, seen.green() > 127 ? 255 : 0, seen.blue() > 127 ? 255 : 0).name();
}

// The pitch of what the player plays next, in Hz.
double Pitch(CDiscPlayer& player) {
  // One channel of signed 8-bit samples at 8000 Hz, so each byte is one sample.
  const std::string samples =
      Read("ffmpeg -v quiet -f mpeg -i " + player.Record() + " -vn -ac 1 -ar 8000 -f s8 -");
  int waves = 0, first = 0, last = 0;
  // Counts the places where the signal rises through 3; a threshold above zero keeps faint noise
  // from counting as waves. Between the first and the last lie waves - 1 full periods: 31 rises
  // over 800 samples make 8000 * 30 / 800 = 300 Hz. With fewer than two rises there is no period,
  // and the result is 0.
  for (int i = 1; i < std::ssize(samples); ++i)
    if (static_cast<signed char>(samples[i - 1]) < 3 && static_cast<signed char>(samples[i]) >= 3) {
      if (waves++ == 0) first = i;
      last = i;
    }
  return waves > 1 ? 8000.0 * (waves - 1) / (last - first) : 0;
}

TEST(MenuDialogs, WhatIsChosenInThemIsOnTheDisc) {
  // Both change after two seconds: from red to green, and from 300 Hz to 600.
  const QString film =
      Clip("change.mp4", "-f lavfi -i 'color=red:s=320x180:d=2[a];color=lime:s=320x180:d=3[b];[a][b]concat'");
  const QString song =
      Clip("change.wav", "-f lavfi -i 'sine=300:d=2[a];sine=600:d=3[b];[a][b]concat=v=0:a=1'");
  const QString photo = Clip("blue.png", "-f lavfi -i color=blue:s=320x180 -frames:v 1");

  CAppVariableInfo::GetInstance()->SetInfoValue(STR_VARIABLECONFG_NAME_DVD_FRAME_RATIO, e_Ratio16x9);
  const QTemporaryDir folder;
  CServices services{QCoreApplication::applicationDirPath()};
  CProject project{services, QCoreApplication::applicationDirPath()};
  CRZMenuMgr& menus = project.menus;
  QEventLoop loop;
  QObject::connect(&project.sources, &CRZMediaSrcMgr::signal_OnAllFilesImportFinished, &loop,
                   &QEventLoop::quit);
  // The import ends by a signal, so the loop was connected before it starts and runs until all
  // files are in.
  project.sources.slot_ImportMediaFiles({Clip("white.mp4", "-f lavfi -i color=white:s=320x180:d=6")}, -1, -1);
  loop.exec();
  CRZTitleItem* title = project.data.GetTitleItemByIndex(0);

  VRZChapterSettingDlg chapters(services.media.get());
  chapters.SetSourceDataNode(&project.data);
  QObject::connect(&chapters, &VRZChapterSettingDlg::signal_setTitleChapters, &project.sources,
                   &CRZMediaSrcMgr::slot_setTitleChapters);
  chapters.SetEditTitleItem(title);
  {
    Hands hands(chapters);
    User user({User::Buttons::Yes});
    hands.Click("rbtnInsertEvenly");
    // Two even chapters in a film of 6 s begin at 0 and 3 s. The one inserted at 4.4 s then splits
    // the second, which gives the lengths 3, 1.4 and 1.6 s checked at the end.
    hands.Find<QSpinBox>("spbChapterCount")->setValue(2);
    hands.Click("btnInsertEvenly");
    hands.Seek(4400);
    hands.Click("btnInsert");
    ASSERT_TRUE(hands.Ok());
  }

  VRZBGFrameSettingDlg background;
  background.SetAVManager(services.media.get());
  QObject::connect(&background, &VRZBGFrameSettingDlg::signal_queryDVDFrameRatio,
                   [&](bool& wide) { wide = menus.GetDVDFrameRatio() == e_Ratio16x9; });
  background.SetMenuBGFrame(menus.GetMainMenu()->GetBGFrame());
  Hands hands(background);
  hands.ChoosePicture(photo);
  ASSERT_TRUE(hands.Ok());
  // Blue goes to all menus first; the title menu gets its own film afterwards. The other way
  // round, the blue would replace the film.
  menus.slot_MenuBGFrameApplyToAll(background.GetBGFrameItem());
  background.SetMenuBGFrame(menus.GetTitleMenu(0)->GetBGFrame());
  // OK has hidden the dialog, and only the constructor of Hands shows it, so it is shown again
  // here.
  background.show();
  hands.ChooseVideo(film);
  // Leaves seconds 2 to 5 of the film, which are green throughout.
  hands.SetTime("edtStartTime", 2);
  ASSERT_TRUE(hands.Ok());
  menus.GetTitleMenu(0)->GetBGFrame()->SetMenuBGFramInfo(background.GetBGFrameItem());

  VRZCustomThumbnailDlg thumbnail;
  thumbnail.SetAVManager(services.media.get());
  thumbnail.SetThumbnailItem(
      static_cast<CRZMenuThumbnailButton*>(menus.GetTitleContentNode(title->Name())->GetNodeViewElem())
          ->GetThumbnailItem());
  Hands atThumbnail(thumbnail);
  atThumbnail.ChooseVideo(film);
  // Without a seek the frame is the first one, so this thumbnail is red.
  atThumbnail.Click("cbxUseVideoFrame");
  ASSERT_TRUE(atThumbnail.Ok());
  menus.slot_ThumbnailApplyToAll(thumbnail.GetThumbnailItem());

  VRZBGMusicSettingDlg music;
  music.SetAVManager(services.media.get());
  // The first pass gives all menus seconds 2 to 5 of the song, at 600 Hz. The second starts from
  // that and sets the title menu alone to seconds 0 to 2, at 300 Hz.
  for (const bool all : {true, false}) {
    music.SetBGMusicItem(menus.GetTitleMenu(0)->GetBGMusic());
    Hands atMusic(music);
    if (all)
      atMusic.Browse("btnBrowse", song);
    else
      atMusic.SetTime("edtEndTime", 2);
    atMusic.SetTime("edtStartTime", all ? 2 : 0);
    ASSERT_TRUE(atMusic.Ok());
    if (all) menus.slot_MenuMusicApplyToAll(music.GetBGMusicItem());
    if (!all) *menus.GetTitleMenu(0)->GetBGMusic() = *music.GetBGMusicItem();
  }

  project.output.SetOutputPath(folder.path());
  project.output.SetEnableISO(false);
  project.output.SetMenuMode(e_TitleAndChapterMenus);
  QWidget window;
  CBurning burning(&window, services, project);
  window.show();
  burning.GetPage()->show();
  User user({User::Buttons::Ok});
  burning.GetPage()->findChild<QAbstractButton*>("btnOutput")->click();
  // The list is checked right after the click, so the output has to be finished by the time
  // click() returns.
  ASSERT_THAT(user.said, ElementsAre("Output task complete"));
  const std::string disc = folder.filePath("My DVD").toStdString();

  const std::string told = Read("lsdvd -c -Ox '" + disc + "' 2>/dev/null");
  // A chapter's length is followed by its start cell; asking for both skips the other lengths that
  // lsdvd prints.
  const std::regex length("<length>([0-9.]+)</length>\\s*<startcell>");
  std::vector<double> lengths;
  for (std::sregex_iterator found(told.begin(), told.end(), length), end; found != end; ++found)
    lengths.push_back(std::stod((*found)[1]));
  EXPECT_THAT(lengths, ElementsAre(DoubleNear(3, 0.1), DoubleNear(1.4, 0.1), DoubleNear(1.6, 0.1)));

  // The menus in the order they are visited; key 0 means the one the disc opens with. The chapter
  // menu keeps a white thumbnail from its own film, since the thumbnail applied to all belongs to
  // titles.
  const struct {
    int key;  // that leads there
    const char *ground, *thumbnail;
    double pitch;
  } pages[] = {{0, "#0000ff", nullptr, 600}, {2, "#00ff00", "#ff0000", 300}, {1, "#0000ff", "#ffffff", 600}};
  CDiscPlayer player(disc);
  for (const auto& page : pages) {
    if (page.key) player.Press(page.key);
    const MenuScreen screen = player.Menu();
    EXPECT_EQ(Shade(screen.picture, {360, 12}).toStdString(), page.ground) << page.key;
    if (page.thumbnail) {
      EXPECT_EQ(Shade(screen.picture, screen.buttons.at(0).place.center()).toStdString(), page.thumbnail);
    }
    EXPECT_NEAR(Pitch(player), page.pitch, 40) << page.key;
  }
}

}  // namespace
