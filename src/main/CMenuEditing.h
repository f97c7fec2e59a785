#pragma once

#include "MenuEditWidget/VRZMenuEditPageWidget.h"
#include "MenuEditWidget/dialogs/VRZBGFrameSettingDlg.h"
#include "MenuEditWidget/dialogs/VRZBGMusicSettingDlg.h"
#include "MenuEditWidget/dialogs/VRZChapterSettingDlg.h"
#include "MenuEditWidget/dialogs/VRZCustomThumbnailDlg.h"
#include "MenuEditWidget/dialogs/VRZPlayBackSettingDlg.h"
#include "main/CProject.h"

// The Menu page and its dialogs, connected with each other and with the managers. Media and project must
// outlive it.
class CMenuEditing {
 public:
  CMenuEditing(QWidget* window, AVBased::IAVManager* media, CProject& project);

  VRZMenuEditPageWidget* GetPage() { return &m_page; }

 private:
  void SetUpStructure(CProject& project);
  void SetUpEditor(CRZMenuMgr* menus);
  void SetUpStyles(CRZMenuMgr* menus, CRZMenuStyleMgr* templates);

  VRZPlayBackSettingDlg m_playback;
  VRZBGMusicSettingDlg m_music;
  VRZBGFrameSettingDlg m_background;
  VRZChapterSettingDlg m_chapters;
  VRZCustomThumbnailDlg m_thumbnail;
  VRZMenuEditPageWidget m_page;
};
