/*
 * Checks what the program starts with: stored settings that make no sense, a fresh project and a
 * folder that lacks what the program needs. Settings are written as they come and read through the
 * functions that correct them. The project is followed from its empty title through an import to
 * the menus that are built from it.
 */
#include <gmock/gmock.h>

#include <QCoreApplication>
#include <QEventLoop>

#include "Components/StoredChoices.h"
#include "KavroBased/System.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "main/CProject.h"
#include "platform/media/import/Clips.h"

namespace {

TEST(Start, SettingsOutOfRangeFallBackForGood) {
  CAppVariableInfo& settings = *CAppVariableInfo::GetInstance();
  const int all = KavroBased::get_cpu_count();
  struct Case {
    const char* key;
    int stored, used;
  };
  // Not all wrong values are treated alike. A count of 7 chapters goes back to 3, while 5 tasks
  // are cut to 4 and one core too many to all there are. Policy 1 is refused although it lies
  // between the valid 0 and 2, and -1 is a valid choice of cores where -2 is not.
  for (const Case& c : std::initializer_list<Case>{
           {STR_APPVARINFO_CHAPTER_GENERATION_POLICY, 2, 2},
           {STR_APPVARINFO_CHAPTER_GENERATION_POLICY, 1, 0},
           {STR_APPVARINFO_CHAPTER_GENERATION_POLICY, -1, 0},
           {STR_APPVARINFO_CHAPTER_GENERATION_COUNT, 6, 6},
           {STR_APPVARINFO_CHAPTER_GENERATION_COUNT, 7, 3},
           {STR_APPVARINFO_NAME_MAX_RUN_PROGRESS_COUNT, 1, 1},
           {STR_APPVARINFO_NAME_MAX_RUN_PROGRESS_COUNT, 5, 4},
           {STR_APPVARINFO_NAME_USE_CPU_CORE, -1, -1},
           {STR_APPVARINFO_NAME_USE_CPU_CORE, -2, 0},
           {STR_APPVARINFO_NAME_USE_CPU_CORE, all + 1, all},
       }) {
    settings.SetInfoValue(c.key, c.stored);
    const ChapterChoice chapters = ReadChapterChoice();
    const ConvertChoice convert = ReadConvertChoice();
    // Pairs each key with the value its reader gave, so that one table serves both choices.
    const std::map<std::string, int> read = {
        {STR_APPVARINFO_CHAPTER_GENERATION_POLICY, chapters.policy},
        {STR_APPVARINFO_CHAPTER_GENERATION_COUNT, chapters.count},
        {STR_APPVARINFO_NAME_MAX_RUN_PROGRESS_COUNT, convert.tasks},
        {STR_APPVARINFO_NAME_USE_CPU_CORE, convert.cores},
    };
    EXPECT_EQ(read.at(c.key), c.used) << c.key << " " << c.stored;
    // The correction has to be in the stored settings as well, not just in what the reader
    // returns.
    EXPECT_EQ(settings.GetInfoValue(c.key).toInt(), c.used) << c.key << " " << c.stored;
  }
}

TEST(Start, TheProjectHasATitleAndATemplateAndItsMenusFollow) {
  const QString folder = QCoreApplication::applicationDirPath();
  // Made before the project, which is given a reference to it, and so destroyed after it.
  CServices services(folder);
  CProject project(services, folder);
  ASSERT_EQ(project.data.GetTitleItemCount(), 1);
  EXPECT_EQ(project.data.GetTitleItemByIndex(0)->Name(), "Title1");
  EXPECT_TRUE(project.templates.GetMenuStyleInfo());
  EXPECT_FALSE(project.menus.NoMenu());
  // Menus are wanted, but there is none to show until a title has a film.
  EXPECT_FALSE(project.menus.GetMainMenu());

  QEventLoop loop;
  // Connected before the import starts, or the loop could wait for a signal that has already gone
  // by.
  QObject::connect(&project.sources, &CRZMediaSrcMgr::signal_OnAllFilesImportFinished, &loop,
                   &QEventLoop::quit);
  const std::string film = MakeClip("film.mp4", "-f lavfi -i testsrc2=size=320x240:rate=25:duration=1");
  project.sources.slot_ImportMediaFiles({QString::fromStdString(film)}, -1, -1);
  loop.exec();
  ASSERT_TRUE(project.menus.GetMainMenu());
  // The rename goes to the sources and not to the menus; that a menu knows the title by its new
  // name shows that the change was passed on.
  project.sources.slot_RenameSourceItem(project.data.GetTitleItemByIndex(0), "Summer");
  EXPECT_TRUE(project.menus.GetTitleContentNode("Summer"));
}

TEST(Start, AMissingPartIsNamed) {
  try {
    CServices services("/nowhere");
    // Reached only if the services accept a folder that doesn't exist; otherwise the constructor
    // has thrown.
    FAIL();
  } catch (const CBaseException& e) {
    EXPECT_THAT(e.GetExceptionMsg(), testing::HasSubstr("missing: the timeline plug-in."));
  }
}

}  // namespace
