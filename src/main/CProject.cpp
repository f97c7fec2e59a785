/*
 * Sets up the project's data and managers in the order in which they need each other: data and
 * sources, then templates and menus, then the output. The menu manager follows the titles through
 * the source manager's signals. By the time the output asks for the menu mode, the menus are
 * configured.
 */
#include "main/CProject.h"

#include "Components/StoredChoices.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"

CProject::CProject(const CServices& services, const QString& appFolder) {
  const auto folder = [&](const char* key) {
    return appFolder + "/" + CAppVariableInfo::GetInstance()->GetInfoValue(key).toString();
  };
  AVBased::IAVManager* const media = services.media.get();

  data.SetAVManager(media);
  // Before the first title is made, so that the title comes into being under the stored choice.
  Apply(ReadChapterChoice(), data);
  data.CreateNewTitleItem(-1);

  sources.SetAVManager(media);
  const QString pictures = folder(VARIABLE_INFO_IMAGE_DIR_NAME);
  sources.SetPicGroupBGPic(pictures + "/blackbg4x3.png");
  sources.SetPicGroupWideBGPic(pictures + "/blackbg16x9.png");
  sources.SetMediaSrcDataStructure(&data);

  templates.SetDVDStyleInterFace(services.templates);
  templates.SetMenuStylesStorePath(folder(VARIABLE_INFO_MENURES_DIRNAME));
  // One that can't be loaded leaves the program without menus, and its reason in the log.
  if (const SinglePatternID* current = templates.getCurMenuStyleID()) templates.SwitchToStyle(*current);

  // The first switch of style is over by now, and reaches no slot of the menus, which are
  // connected further down.
  menus.SetMenuStyleMgr(&templates);
  menus.SetSourDataNode(&data);
  menus.SetAVManager(media);
  const auto follow = [this](auto signal, auto slot) { QObject::connect(&sources, signal, &menus, slot); };
  follow(&CRZMediaSrcMgr::signal_TitleAdded, &CRZMenuMgr::slot_TitleAdded);
  follow(&CRZMediaSrcMgr::signal_TitleNameChanged, &CRZMenuMgr::slot_TitleNameChanged);
  follow(&CRZMediaSrcMgr::signal_TitleRemoved, &CRZMenuMgr::slot_TitleRemoved);
  follow(&CRZMediaSrcMgr::signal_TitlesRemoved, &CRZMenuMgr::slot_TitlesRemoved);
  follow(&CRZMediaSrcMgr::signal_AllTitleCleared, &CRZMenuMgr::slot_AllTitleCleared);
  follow(&CRZMediaSrcMgr::signal_TitleContentChanged, &CRZMenuMgr::slot_TitleContentChanged);
  follow(&CRZMediaSrcMgr::signal_TitleChapterChanged, &CRZMenuMgr::slot_TitleChapterChanged);
  follow(&CRZMediaSrcMgr::signal_TitlesOrderChanged, &CRZMenuMgr::slot_TitlesOrderChanged);
  // The signal without arguments; the one that carries an ID is for the style strip.
  QObject::connect(&templates, qOverload<>(&CRZMenuStyleMgr::signal_MenuStyleChanged), &menus,
                   &CRZMenuMgr::slot_MenuStyleChanged);
  // Only now, with styles, data and AV manager in place and the signals connected.
  menus.initConfigure();

  output.SetAVManager(media);
  output.SetSourceData(&data);
  output.SetMenuMgr(&menus);
  output.SetMenuMode(MenuModeOf(menus));  // for a user who never opens the Menu page
  output.SetDiskProjectInterface(services.discProject);
  output.SetNTSCProfile(services.ntsc.get());
  output.SetPALProfile(services.pal.get());
}
