/*
 * Checks what the output manager hands to the disc creator: settings, the structure of menus and
 * titles, places of buttons, bit rates and the files that are needed. Handover joins a MenuProject
 * to a CRZOutputMgr, a disc project and two profiles. A test changes the project and then calls
 * UpdateOutputInfo(), directly or through Tell(), which reads the written XML back as one line for
 * each page or title. UpdateOutputInfo() also renews lost temporary files, and it throws a
 * CBaseException when the project doesn't fit a disc or a source is missing or has changed.
 */
#include <QDir>
#include <QFile>
#include <QXmlStreamReader>
#include <fstream>

#include "KavroBased/Files.h"
#include "ProjectData/menu/CRZMenuBGPlayItem.h"
#include "ProjectData/menu/CRZMenuThumbnailPlayItem.h"
#include "ProjectMgr/CRZOutputMgr.h"
#include "QtBased/DevUtils/Paths.h"
#include "platform/IProfile.h"
#include "src/Menus.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

QVariant Setting(const char* key) { return CAppVariableInfo::GetInstance()->GetInfoValue(key); }
void Set(const char* key, const QVariant& value) {
  CAppVariableInfo::GetInstance()->SetInfoValue(key, value);
}

TEST(OutputSettings, BeginWithEverythingOnAndOutliveTheManager) {
  // An earlier test may have stored a ratio; without the reset the default of e_Ratio16x9 might
  // not show.
  CAppVariableInfo::GetInstance()->Reset(STR_VARIABLECONFG_NAME_DVD_FRAME_RATIO);
  {
    CRZOutputMgr output;
    EXPECT_EQ(output.GetDVDCreateType(), e_CreateAll);
    EXPECT_EQ(output.GetOutputBitRate(), 6000);
    EXPECT_EQ(output.GetAudioChannels(), 2);
    EXPECT_EQ(output.GetDVDOuputFrameRatio(), e_Ratio16x9);
    EXPECT_TRUE(QDir(output.GetOutputPath()).exists());
    // All targets are on at first, so taking the ISO away leaves e_CreateDiscAndFolder for the
    // next manager.
    output.SetEnableISO(false);
    output.SetPlayBackMode(e_LoopSingleTitle);
    output.SetOutputPath(QDir::tempPath());
  }
  // Built when the first manager is gone, so it knows these values from the settings alone.
  const CRZOutputMgr output;
  EXPECT_EQ(output.GetDVDCreateType(), e_CreateDiscAndFolder);
  EXPECT_EQ(output.GetPlayBackMode(), e_LoopSingleTitle);
  EXPECT_EQ(output.GetOutputPath(), QDir::tempPath());
}

TEST(OutputSettings, OutOfRangeFallBackForGood) {
  struct Case {
    const char* key;
    QVariant stored, used;
  };
  // Values at the limit stay, as 9000 does, while 9001 and 1999 both become 6000. A ratio out of
  // range becomes 0, which is 4:3, although one that was not stored begins as 16:9.
  for (const Case& c : std::initializer_list<Case>{
           {STR_APPVARINFO_DVD_OUTPUT_QUALITY, 9000, 9000},
           {STR_APPVARINFO_DVD_OUTPUT_QUALITY, 9001, 6000},
           {STR_APPVARINFO_DVD_OUTPUT_QUALITY, 1999, 6000},
           {STR_APPVARINFO_OUTPUT_AUDIO_CHANNELS, 4, 2},
           {STR_APPVARINFO_OUTPUT_AUDIO_CHANNELS, 6, 6},
           {STR_APPVARINFO_DVD_PLAYBACK_MODE, 3, 3},
           {STR_APPVARINFO_DVD_PLAYBACK_MODE, 4, 0},
           {STR_APPVARINFO_DVD_START_PLAY_POS, -1, 0},
           {STR_VARIABLECONFG_NAME_DVD_FRAME_RATIO, 2, 0},
           {VARIABLE_INFO_OUTPUTPATH, "/nowhere", CAppVariableInfo::GetInstance()->GetDefaultOutputPath()},
       }) {
    Set(c.key, c.stored);
    // Creating the manager is enough: the setting is read while it still exists, so the correction
    // must not wait for its end.
    const CRZOutputMgr output;
    EXPECT_EQ(Setting(c.key), c.used) << c.key << " " << c.stored.toString().toStdString();
  }
}

TEST(OutputSettings, TargetsMakeACreateType) {
  CRZOutputMgr output;
  // The index is made of bits: 4 for the disc, 2 for the ISO, 1 for the folder. So 5 is disc and
  // folder. With no target at all, index 0, the manager falls back to ISO and folder, the same as
  // index 3.
  const DVDCreateType types[] = {e_CreateISOAndFolder, e_CreateFolder, e_CreateISO,
                                 e_CreateISOAndFolder, e_CreateDisc,   e_CreateDiscAndFolder,
                                 e_CreateDiscAndISO,   e_CreateAll};
  for (int flags = 0; flags < 8; ++flags) {
    output.SetEnableDisc(flags & 4);
    output.SetEnableISO(flags & 2);
    output.SetEnableDVDFloder(flags & 1);
    EXPECT_EQ(output.GetDVDCreateType(), types[flags]) << flags;
  }
}

// A project that is handed to a disc creator.
struct Handover : MenuProject {
  // The disc creator is made by the component manager and kept in disc; the output manager gets
  // just a pointer to its project interface.
  Handover() : disc(static_cast<AVBased::IDVDCreator*>(Manager()->CreateComponent("IDVDCreator"))) {
    Start();
    output.SetAVManager(Manager());
    output.SetSourceData(&data);
    output.SetMenuMgr(&menus);
    output.SetDiskProjectInterface(
        static_cast<AVBased::IDiscProject*>(disc->GetInterface("DiscCreatorProject")));
    for (const auto& [profile, name] : {std::pair(&pal, "PAL"), {&ntsc, "NTSC"}}) {
      profile->reset(CreateProfile());
      EXPECT_TRUE((*profile)->Load((PROGRAM_DIR "/Profile/" + std::string(name) + ".xml").c_str()));
    }
    output.SetPALProfile(pal.get());
    output.SetNTSCProfile(ntsc.get());
  }

  // What the disc project says: a line for each page and title, with chapters and buttons. A button is its
  // code/title/menu/chapter; they are sorted.
  std::vector<std::string> Tell() {
    output.UpdateOutputInfo();
    QFile file(output.GetOutputConfigFilePath());
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    QStringList lines;
    // Holds the buttons of the last call, unsorted, in the order of the file.
    places.clear();
    // atEnd() is also true after an error, so a broken file ends the loop. Chapters and buttons
    // are added to the line begun last, which relies on their coming after the start of their
    // title or page.
    for (QXmlStreamReader xml(&file); !xml.atEnd();) {
      if (xml.readNext() != QXmlStreamReader::StartElement) continue;
      const auto value = [&](const char* name) { return xml.attributes().value(name).toString(); };
      if (xml.name() == QLatin1String("Page")) lines << "page";
      if (xml.name() == QLatin1String("Title")) lines << "title";
      if (xml.name() == QLatin1String("Chapter")) lines.back() += " " + value("ms");
      if (xml.name() == QLatin1String("Button")) {
        lines.back() +=
            " " + QStringList{value("code"), value("title"), value("menu"), value("chapter")}.join("/");
        places.push_back(QStringList{value("l"), value("t"), value("r"), value("b")}.join(" ").toStdString());
      }
    }
    std::vector<std::string> texts;
    for (const QString& line : lines) {
      QStringList parts = line.split(" ");
      // Sorted as text, and for pages alone: the order of their buttons doesn't matter, but the
      // chapter times of a title must stay as they are in the file. The first word is left in
      // front.
      if (parts[0] == "page") std::sort(parts.begin() + 1, parts.end());
      texts.push_back(parts.join(" ").toStdString());
    }
    return texts;
  }

  // Members are destroyed in reverse order, so output goes before the profiles and the disc
  // project to which it has plain pointers. The data and menus of the base class go last.
  Owned<AVBased::IDVDCreator> disc;
  Owned<IProfile> pal, ntsc;
  CRZOutputMgr output;
  std::vector<std::string> places;  // of the buttons
};

TEST(Output, MenusAndTitlesNameEachOther) {
  Handover project;
  project.AddTitles(4);  // two on the first page, two on the second
  project.SetChapters(project.Title(1), 3);
  project.menus.SetEnableInstructionMenu(true);
  // The menu pages come first: main page, two title pages, and the remark page as menu 4. Then
  // each title follows with its chapter pages, which are counted from 1 again. Title2 has chapters
  // at 0, 1000 and 2000 ms, and their buttons take two pages.
  project.output.SetMenuMode(e_TitleAndChapterMenus);
  EXPECT_THAT(project.Tell(),
              ElementsAre("page 0/1/1/0 1/0/4/0 4/0/2/0",                  // play, remarks, scenes
                          "page 2/1/1/0 5/2/1/0 7/0/3/0 8/0/1/0",          // two titles, next page, up
                          "page 2/3/1/0 2/4/1/0 6/0/2/0 8/0/1/0 9/0/2/0",  // and back, and to the first page
                          "page 8/0/1/0",                                  //
                          "title 0", "page 3/1/1/1 8/0/2/0",               //
                          "title 0 1000 2000", "page 3/2/1/1 3/2/1/2 7/2/2/0 8/0/2/0",
                          "page 3/2/1/3 6/2/1/0 8/0/2/0 9/2/1/0",  //
                          "title 0", "page 3/3/1/1 8/0/2/0", "title 0", "page 3/4/1/1 8/0/2/0"));

  // Title1 has a single chapter, and its button got code 2 where that of Title2 got 5. Without
  // optimizing, both get 5.
  project.output.SetOptimizeMode(e_NeverOptimize);
  EXPECT_THAT(project.Tell()[1], HasSubstr("5/1/1/0 5/2/1/0"));
  // Without chapter pages both titles get code 2, and the pages after each title disappear. Title2
  // keeps its chapter times.
  project.output.SetMenuMode(e_TitleMenus);
  project.menus.SetEnableInstructionMenu(false);
  EXPECT_THAT(project.Tell(),
              ElementsAre("page 0/1/1/0 4/0/2/0", HasSubstr("2/1/1/0 2/2/1/0"), HasSubstr("2/3/1/0"),
                          "title 0", "title 0 1000 2000", "title 0", "title 0"));
  project.output.SetMenuMode(e_WithoutMenus);
  EXPECT_THAT(project.Tell(), ElementsAre("title 0", "title 0 1000 2000", "title 0", "title 0"));
}

TEST(Output, ButtonsLieInTheFrameOfTheDisc) {
  Handover project;
  project.output.SetMenuMode(e_TitleMenus);
  project.AddTitles(1);
  struct Case {
    DVDFrameRatio ratio;
    RZDVDOutputStandard standard;
    QRect onPage;
    const char* onDisc;
  };
  // Heights are scaled from the page, 540 or 404 high, to the 576 lines of PAL or the 480 of NTSC,
  // and the fraction is dropped: 200 * 576 / 540 gives 213, and 200 * 480 / 404 gives 237. What
  // lies outside the frame is cut to its edge, so -30 becomes 0 and 800 becomes 720. The last
  // button keeps no height, but is still written.
  for (const Case& c : std::initializer_list<Case>{
           {e_Ratio4x3, e_PAL, {100, 200, 160, 90}, "100 213 260 309"},
           {e_Ratio16x9, e_NTSC, {100, 200, 160, 90}, "100 237 260 344"},
           {e_Ratio4x3, e_NTSC, {-30, 460, 100, 80}, "0 408 70 480"},
           {e_Ratio4x3, e_PAL, {700, 600, 100, 80}, "700 576 720 576"},
       }) {
    // The ratio comes first, as the pages are built anew for it. The button has to be looked up on
    // the new page and its place set there.
    project.menus.slot_ChangeDVDRatio(c.ratio);
    project.output.SetDVDOutputStandard(c.standard);
    project.Button("Title1")->SetElemRect(c.onPage);
    project.Tell();
    EXPECT_THAT(project.places, testing::Contains(c.onDisc));
  }
}

TEST(Output, SoundTakesItsShareOfTheBitRate) {
  Handover project;
  project.AddTitles(1);
  struct Case {
    int channels, total, sound;
  };
  // With two channels the sound grows with the total: 192 of 2000, 256 of 4500 and 320 of 6000.
  for (const Case& c : std::initializer_list<Case>{
           {2, 2000, 192},
           {2, 6000, 320},
           {2, 4500, 256},
           {6, 3000, 320},
           {1, 3000, 128},
       }) {
    project.output.SetAudioChannel(c.channels);
    project.output.SetOutputBitRate(c.total);
    project.Tell();
    const Owned<IProfile> profile(CreateProfile());
    // Loaded from the file that the output manager has written, not taken from the profiles that
    // were handed to it.
    ASSERT_TRUE(profile->Load(project.output.GetProfilePath().toUtf8()));
    EXPECT_EQ(profile->GetAudioParam()->GetChannels(), c.channels);
    // The profile keeps the sound in bits and the video in kilobits per second. Of 2000 in all,
    // 192000 go to the sound and 2000 - 192 = 1808 to the picture.
    EXPECT_EQ(profile->GetAudioParam()->GetBitRate(), c.sound * 1000) << c.channels << " " << c.total;
    EXPECT_EQ(profile->GetVideoParam()->GetBitRate(), c.total - c.sound);
  }
}

// A page's background or a thumbnail as the user's dialogs make them: of a film, at its second second.
template <class Item>
void Choose(Item& item, const QString& film) {
  // The source and the limit of length are set before the importer is opened, the starting point
  // after it. A failed ASSERT leaves just this function, not the test that called it.
  item.SetAVManager(Manager());
  item.SetSourceFilePath(film);
  item.SetMaxTrimLength(30);
  ASSERT_TRUE(item.OpenImporter());
  item.SetTrimStartPoint(1);
}

// The files are written at the chosen point before the frame of the page is given the item's
// settings. The item itself ends with this function.
void SetBackground(CRZMenuItem* page, CRZMenuBGFrame::BGFrameMode mode, const QString& source) {
  CRZMenuBGPlayItem item;
  item.SetBGMode(mode);
  Choose(item, source);
  item.WriteFiles(item.GetTrimStartPoint(), false);
  page->GetBGFrame()->SetMenuBGFramInfo(&item);
}

TEST(Output, WhatWasLostInTheTemporaryFolderIsWrittenAgain) {
  Handover project;
  const QString film = SmallFilm("behind.mp4"),
                photo = Clip("1.png", "-f lavfi -i testsrc2=s=300x200 -frames:v 1"),
                rare = Clip("2.dpx", "-f lavfi -i testsrc2=s=300x200 -frames:v 1");
  ASSERT_EQ(project.Import({SmallFilm(), Clip("song.wav", "-f lavfi -i sine=d=2"), photo, rare}),
            QStringList());
  // The first title is already filled by the import, so these make five, on two title pages.
  project.AddTitles(4);
  project.SetChapters(project.Title(1), 3);
  project.output.SetMenuMode(e_TitleAndChapterMenus);
  using Frame = CRZMenuBGFrame;
  CRZMenuItem *front = project.menus.GetMainMenu(), *list = project.menus.GetTitleMenu(0);
  SetBackground(front, Frame::e_VideoPortion, film);
  SetBackground(list, Frame::e_VideoFrame, film);
  SetBackground(project.menus.GetTitleMenu(1), Frame::e_OwnPicture, photo);
  CRZMenuThumbnail* thumbnail = project.Button("Title1")->GetThumbnailItem();
  {
    CRZMenuThumbnailPlayItem item;
    Choose(item, film);
    item.SetThumbnailType(CRZMenuThumbnail::e_VideoFrame);
    item.SavePictureAt(item.GetTrimStartPoint(), item.GetTmpPicFilePath());
    thumbnail->SetThumbnailInfo(&item);
  }
  // The first run writes everything, so that the files can be listed and their pictures kept for
  // comparison.
  project.Tell();

  // The main page has a portion of a film behind it and so a qvl file as well; the other two
  // backgrounds are still pictures.
  QStringList files{thumbnail->GetTmpPicFilePath(), front->GetBGFrame()->GetQvlFilePath()};
  for (CRZMenuItem* page : {front, list, project.menus.GetTitleMenu(1)})
    files << page->GetBGFrame()->GetTmpPicFilePath();
  for (CRZTitleItem* title : project.data.GetTitleItems()) {
    files << title->GetThumbnailPicPath();
    for (IRZSourceItem* child : title->getChildItems()) files << child->GetThumbnailPicPath();
    for (const CRZChapterItem* chapter : title->GetChapters()) files << chapter->GetQvlFilePath();
  }
  for (const CRZPicItem* picture : project.Title(0)->GetPicGroupItem()->GetPicItems())
    files << picture->GetScaledTmpPicPath();
  std::vector<QImage> before;
  // For a file that is no picture both images are null and compare as equal, so there it is its
  // existence that counts.
  for (const QString& file : files) {
    EXPECT_TRUE(QFile::exists(file));
    before.emplace_back(file);
  }

  // The whole temporary folder goes but the sources stay, so the next run has to make each listed
  // file again.
  KavroBased::delete_dir(GetAppTmpDirPath().c_str());
  project.Tell();
  for (int i = 0; i < files.size(); ++i) {
    EXPECT_TRUE(QFile::exists(files[i])) << i;
    EXPECT_EQ(QImage(files[i]), before[i]) << i;
  }

  // What it was made of must still be there.
  for (const QString& gone : {film, rare}) {
    // Deleted again in each round; with the pictures still there, the missing source might not be
    // needed.
    KavroBased::delete_dir(GetAppTmpDirPath().c_str());
    QFile::rename(gone, gone + ".away");
    try {
      project.output.UpdateOutputInfo();
      ADD_FAILURE() << gone.toStdString();
    } catch (const CBaseException& e) {
      EXPECT_THAT(e.GetExceptionMsg(), HasSubstr(gone.toStdString()));
    }
    // Put back, so that the next round misses just its own file.
    QFile::rename(gone + ".away", gone);
  }
}

TEST(Output, WhatNoDiscCanHoldIsRefusedAndNothingOldIsLeft) {
  Handover project;
  project.AddTitles(1);
  project.output.SetMenuMode(e_TitleMenus);
  // Writes a valid configuration first, so that there is an old file which the refusal has to take
  // away.
  project.Tell();
  const QString file = project.output.GetOutputConfigFilePath();
  // Gives the message of the refusal, or "none" if the update went through. After a refusal the
  // configuration file must be gone.
  const auto refusal = [&]() -> std::string {
    try {
      project.output.UpdateOutputInfo();
    } catch (const CBaseException& e) {
      EXPECT_FALSE(QFile::exists(file));
      return e.GetExceptionMsg();
    }
    return "none";
  };
  CRZMenuItem* page = project.menus.GetTitleMenu(0);
  // With the buttons for Title1 and up that makes 37, one more than a DVD menu can have.
  for (int i = 0; i < 35; ++i) page->AddVisibleElem(new CRZMenuButton);
  EXPECT_THAT(refusal(), HasSubstr("\"Title Page1\" has 37 buttons"));
  project.menus.slot_ChangeDVDRatio(e_Ratio16x9);  // builds them anew
  // The extra buttons went with the old page, so page must not be used from here on. This run also
  // writes the file again, for the next refusal to remove.
  EXPECT_EQ(refusal(), "none");
  project.Import({SmallFilm("gone.mp4")});
  QFile::remove(SmallFilm("gone.mp4"));
  EXPECT_THAT(refusal(), HasSubstr("gone.mp4 is missing"));
  // 99 more make 100. The film is still missing, but the message is about the number of titles, so
  // that is checked first.
  project.AddTitles(99);
  EXPECT_THAT(refusal(), HasSubstr("at most 99 titles, and this project has 100"));
  project.manager.slot_clearAllTitles();
  EXPECT_THAT(refusal(), HasSubstr("no title with a film"));
}

TEST(Output, AFilmThatIsNoLongerWhatWasImportedIsRefused) {
  Handover project;
  const QString path = project.folder.filePath("wedding.mp4");
  // QFile::copy() does not overwrite, so the old file has to go first.
  const auto become = [&](const QString& other) {
    QFile::remove(path);
    ASSERT_TRUE(QFile::copy(other, path));
  };
  become(SmallFilm());
  project.Import({path});
  const auto refusal = [&]() -> std::string {
    try {
      project.output.UpdateOutputInfo();
    } catch (const CBaseException& e) {
      return e.GetExceptionMsg();
    }
    return "none";
  };
  const char* picture = "-f lavfi -i testsrc2=s=%1:d=%2 ";
  const auto film = [&](const char* name, const char* size, int seconds, const char* sound) {
    return Clip(name, (QString(picture).arg(size).arg(seconds) + sound + " -c:v libx264").toUtf8());
  };
  const char* sound = "-f lavfi -i sine=d=3";
  const QString text = project.folder.filePath("vows.txt");
  // The stream is a temporary, so the file is closed at the end of this statement and complete
  // when it is copied.
  std::ofstream(text.toStdString()) << "no film";
  // true means refused. Another picture with the same size, length and sound passes. A film of 5
  // seconds instead of 3, a larger frame, a lost sound or something that is no film does not.
  const std::pair<QString, bool> cases[] = {
      {SmallFilm(), false},  // copied once more
      {film("brighter.mp4", "320x240", 3, sound), false},
      {film("longer.mp4", "320x240", 5, "-f lavfi -i sine=d=5"), true},
      {film("larger.mp4", "640x480", 3, sound), true},
      {film("silent.mp4", "320x240", 3, ""), true},
      {project.folder.filePath("16x9.png"), true},
      {text, true},
  };
  for (const auto& [other, refused] : cases) {
    // The file changes on disk while the project keeps what it knew at the import. So each row is
    // compared with the first film, not with the row before.
    become(other);
    if (refused)
      EXPECT_THAT(refusal(), HasSubstr("wedding.mp4 has changed")) << other.toStdString();
    else
      EXPECT_EQ(refusal(), "none") << other.toStdString();
  }
}

}  // namespace
