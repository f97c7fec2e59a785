/*
 * Builds the Menu page with its dialogs and connects it to the project's managers. The constructor
 * equips the dialogs, then sets up the structure tree, the editor and the style strip in turn, and
 * gives the last two their pictures for a project without menus. Requests travel as signals from
 * the widgets to the managers, and changes come back as signals from the managers. Tree and editor
 * get plain pointers to the dialogs, which are declared before the page and so outlive it.
 */
#include "main/CMenuEditing.h"

#include <QCoreApplication>

#include "MenuEditWidget/VRZMenuEditWidget.h"
#include "MenuEditWidget/VRZMenuStructWidget.h"
#include "MenuEditWidget/styles/VRZMenuStyleWidget.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"

using Editor = VRZMenuEditWidget;
using Strip = VRZMenuStyleWidget;
using Tree = VRZMenuStructWidget;

CMenuEditing::CMenuEditing(QWidget* window, AVBased::IAVManager* media, CProject& project)
    : m_playback(window),
      m_music(window),
      m_background(window),
      m_chapters(media, window),
      m_thumbnail(window),
      m_page(window) {
  m_playback.SetOutputMgr(&project.output);
  m_music.SetAVManager(media);
  m_background.SetAVManager(media);
  m_thumbnail.SetAVManager(media);
  m_chapters.SetSourceDataNode(&project.data);
  // The dialog only asks for new chapters. The menu manager hears of chapter changes from the
  // source manager, as CProject connects them.
  QObject::connect(&m_chapters, &VRZChapterSettingDlg::signal_setTitleChapters, &project.sources,
                   &CRZMediaSrcMgr::slot_setTitleChapters);

  // In the order in which they hear of the manager's changes: the tree picks the page that the editor shows.
  SetUpStructure(project);
  SetUpEditor(&project.menus);
  SetUpStyles(&project.menus, &project.templates);
  QObject::connect(&project.sources, &CRZMediaSrcMgr::signal_ChapterPictureTaken, m_page.GetMenuEditWidget(),
                   &Editor::slot_UpdateThumbnails);

  // The setting names a folder beneath the program's own: with "images" and a program in /opt/app,
  // the first picture is /opt/app/images/nomenu4x3.png.
  const QString pictures =
      QCoreApplication::applicationDirPath() + "/" +
      CAppVariableInfo::GetInstance()->GetInfoValue(VARIABLE_INFO_IMAGE_DIR_NAME).toString();
  const auto showsNoMenu = [&](auto* widget) {
    widget->SetNoMenu4x3BGPicPath(pictures + "/nomenu4x3.png");
    widget->SetNoMenu16x9BGPicPath(pictures + "/nomenu16x9.png");
  };
  showsNoMenu(m_page.GetMenuEditWidget());
  showsNoMenu(m_page.GetMenuStyleWidget());
}

// The tree leads and the editor follows: what is selected here decides what is shown there.
void CMenuEditing::SetUpStructure(CProject& project) {
  Tree* tree = m_page.GetMenuStructWidget();
  Editor* editor = m_page.GetMenuEditWidget();
  tree->SetOutputMgr(&project.output);
  tree->SetMenuMgr(&project.menus);
  tree->SetPlaybackSettingDlg(&m_playback);
  tree->SetChapterSettingDlg(&m_chapters);
  QObject::connect(tree, &Tree::signal_MenuSelectionChanged, editor, &Editor::slot_SetMenuData);
  QObject::connect(tree, &Tree::signal_ContentNodeSeletionChanged, editor,
                   &Editor::slot_ContentNodeSeletionChanged);
  QObject::connect(tree, &Tree::signal_UpdateMainMenuContent, editor, &Editor::slot_UpdateMenuContent);
  // Titles are looked up by signal, so the tree needs no pointer to the source manager.
  QObject::connect(tree, &Tree::signal_QueryTitleItemByName, &project.sources,
                   &CRZMediaSrcMgr::slot_QueryTitleItemByName);
}

void CMenuEditing::SetUpEditor(CRZMenuMgr* menus) {
  Editor* editor = m_page.GetMenuEditWidget();
  editor->SetBGMusicDialog(&m_music);
  editor->SetBGFrameDialog(&m_background);
  editor->SetThumbnailDialog(&m_thumbnail);
  // The page is made at the first visit, perhaps long after the project has changed. Signals sent
  // before the connections below aren't repeated, so the present state is read here.
  editor->SetDVDFrameRatio(menus->GetDVDFrameRatio());
  editor->SetEnableMenu(!menus->NoMenu());
  // Signal and slot are given as member pointers, so a pair whose arguments don't fit fails to
  // compile.
  const auto asks = [&](auto signal, auto slot) { QObject::connect(editor, signal, menus, slot); };
  asks(&Editor::signal_AddText, &CRZMenuMgr::slot_AddText);
  asks(&Editor::signal_RemoveText, &CRZMenuMgr::slot_RemoveText);
  asks(&Editor::signal_ChangeDVDRatio, &CRZMenuMgr::slot_ChangeDVDRatio);
  asks(&Editor::signal_changeThumbnailButtonBG, &CRZMenuMgr::slot_changeThumbnailButtonBG);
  asks(&Editor::signal_changeSwitchButtonBG, &CRZMenuMgr::slot_changeSwitchButtonBG);
  asks(&Editor::signal_MenuMusicApplyToAll, &CRZMenuMgr::slot_MenuMusicApplyToAll);
  asks(&Editor::signal_MenuBGFrameApplyToAll, &CRZMenuMgr::slot_MenuBGFrameApplyToAll);
  asks(&Editor::signal_ThumbnailApplyToAll, &CRZMenuMgr::slot_ThumbnailApplyToAll);
  // The way back from the manager to the editor.
  QObject::connect(menus, &CRZMenuMgr::signal_MenuTextAdded, editor, &Editor::slot_MenuTextAdded);
  QObject::connect(menus, &CRZMenuMgr::signal_EnalbeMenuStateChanged, editor,
                   &Editor::slot_EnalbeMenuStateChanged);
}

void CMenuEditing::SetUpStyles(CRZMenuMgr* menus, CRZMenuStyleMgr* templates) {
  Strip* strip = m_page.GetMenuStyleWidget();
  // Called directly for the present ratio; later ones come through signal_DVDRatioChanged.
  strip->slot_SetDVDRatio(menus->GetDVDFrameRatio());
  QObject::connect(menus, &CRZMenuMgr::signal_EnalbeMenuStateChanged, strip,
                   &Strip::slot_EnalbeMenuStateChanged);
  QObject::connect(menus, &CRZMenuMgr::signal_DVDRatioChanged, strip, &Strip::slot_DVDRatioChanged);
  // The strip asks the manager and doesn't tell the editor itself: both listen to the manager's
  // signal_EnalbeMenuStateChanged, and so keep the same state.
  QObject::connect(strip, &Strip::signal_setEnableMenus, menus, &CRZMenuMgr::slot_setEnableMenus);
  QObject::connect(strip, &Strip::signal_queryEnableMenuState, menus, &CRZMenuMgr::slot_queryEnableMenuState);

  using Templates = CRZMenuStyleMgr;
  QObject::connect(strip, &Strip::signal_queryStyleList, templates, &Templates::slot_queryStyleList);
  QObject::connect(strip, &Strip::signal_queryCurStyle, templates, &Templates::slot_queryCurStyle);
  QObject::connect(strip, &Strip::signal_switchStyle, templates, &Templates::slot_switchStyle);
  QObject::connect(templates, &Templates::signal_refreshStyleList, strip, &Strip::slot_refreshStyleList);
  // There are two signals of this name. This one carries the style's ID; the one without arguments
  // goes to the menu manager, in CProject.
  QObject::connect(templates, qOverload<SinglePatternID*>(&Templates::signal_MenuStyleChanged), strip,
                   &Strip::slot_MenuStyleChanged);
  // The lists of button styles are asked for by the page itself, not by the strip.
  QObject::connect(&m_page, &VRZMenuEditPageWidget::signal_querySwitchBtnStyleList, templates,
                   &Templates::slot_querySwitchBtnStyleList);
  QObject::connect(&m_page, &VRZMenuEditPageWidget::signal_queryThumbnailBtnStyleList, templates,
                   &Templates::slot_queryThumbnailBtnStyleList);
}
