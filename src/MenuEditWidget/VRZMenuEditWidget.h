#pragma once

#include <QFrame>
#include <functional>

#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectData/menu/CRZMenuItem.h"

class QGraphicsItem;
class QGraphicsView;
class VMenuEditToolBar;
class VRZBGFrameSettingDlg;
class VRZBGMusicSettingDlg;
class VRZCustomThumbnailDlg;
class VRZFontDlg;
class VRZMenuBGItem;
class VRZMenuEditScene;
class VRZMenuPicItem;
class VRZMenuTextItem;

// Shows one menu page as the disc will, and lets the user change it. What concerns one element it writes into
// the page itself; what adds, removes or restyles one, or reaches other pages, it asks for by a signal, and
// that must be done when the signal returns. Its items point into the page: it must be given another one, or
// none, before the page is freed.
class VRZMenuEditWidget final : public QFrame {
  Q_OBJECT

 public:
  explicit VRZMenuEditWidget(QWidget* parent);
  ~VRZMenuEditWidget();

  // None of these draws anything. The dialogs aren't owned.
  void SetBGMusicDialog(VRZBGMusicSettingDlg* dialog) { m_musicDialog = dialog; }
  void SetBGFrameDialog(VRZBGFrameSettingDlg* dialog);
  void SetThumbnailDialog(VRZCustomThumbnailDlg* dialog) { m_thumbnailDialog = dialog; }
  void SetDVDFrameRatio(DVDFrameRatio ratio);
  void SetEnableMenu(bool on) { m_menusOn = on; }
  void SetNoMenu4x3BGPicPath(QString path) { m_noMenu4x3 = path; }
  void SetNoMenu16x9BGPicPath(QString path) { m_noMenu16x9 = path; }

  void ShowMenuEditWidget();  // the page, or that the disc has no menu
  void UpdateMenuContent();
  void ShowNoMenuBG();
  void hideFontDialog();
  void applyTextFontToAll(CRZMenuText* source);  // free texts and labels of this page
  void Retranslate();

 public slots:
  void slot_SetMenuData(CRZMenuItem* page);  // null: none, and nothing is shown
  void slot_UpdateMenuContent() { UpdateMenuContent(); }
  void slot_UpdateThumbnails();  // their pictures only: what the user is doing goes on
  void slot_EnalbeMenuStateChanged(bool on);
  void slot_ChangeDVDRatio(DVDFrameRatio ratio);  // asks first
  void slot_ContentNodeSeletionChanged(CRZMenuContentNode* node);

  // For the one selected button.
  void slot_changeSwitchBtnStyle(DiscPattern::SwitchBtn* style);
  void slot_changeThumbnailBtnStyle(DiscPattern::SonVideoBtn* style);

  void slot_AddText() { emit signal_AddText(m_page); }
  void slot_MenuTextAdded(CRZMenuItem* page, CRZMenuText* text);
  // For the one selected text.
  void slot_font_changed(QString face);
  void slot_FontSizeChanged(int pixels);
  void slot_TextColorChanged(QColor color);
  void slot_bold_changed(bool on);
  void slot_Italic_changed(bool on);
  void slot_Underline_changed(bool on);
  void slot_Strikeout_changed(bool on);
  void slot_resetDefaultFont();
  void slot_applyFontToAll();

  void slot_EditBGFrame();
  void slot_EditBGMusic();
  void slot_CustomizeThumbnail();

  void slot_queryEnableAddText(bool& enable) { enable = m_page && m_menusOn; }
  void slot_queryEnableBGMusic(bool& enable) { enable = m_page && m_menusOn; }
  void slot_queryEnableBGFrame(bool& enable);
  void slot_queryEnableCustomBGThumbnail(bool& enable);
  void slot_queryDVDFrameRatio(bool& wide) { wide = m_ratio == e_Ratio16x9; }

 signals:
  void signal_AddText(CRZMenuItem* page);
  void signal_RemoveText(CRZMenuItem* page, CRZMenuText* text);
  void signal_ChangeDVDRatio(DVDFrameRatio ratio);
  void signal_EnableBtnStyle(e_ButtonClass ofClass,
                             e_ButtonFunction function);  // which styles fit the selection
  void signal_changeThumbnailButtonBG(CRZMenuThumbnailButton* button, DiscPattern::SonVideoBtn* style);
  void signal_changeSwitchButtonBG(CRZMenuButton* button, DiscPattern::SwitchBtn* style);
  void signal_MenuMusicApplyToAll(CRZMenuBGMusic* music);
  void signal_MenuBGFrameApplyToAll(CRZMenuBGFrame* background);
  void signal_ThumbnailApplyToAll(CRZMenuThumbnail* thumbnail);

 protected:
  void changeEvent(QEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;

 private:
  void initToolBar();
  void updateGraphicScale();
  void ClearAllViewElems();
  void ShowGround(const QString& picture);
  void AddVisibleViewItem(CRZMenuVisibleElem* elem);
  void KeepInReach(QGraphicsItem* item);

  // MenuEditorPictures.cpp
  VRZMenuPicItem* AddPicItem(CRZMenuVisibleElem* elem, const QString& picture);
  void Place(VRZMenuPicItem* item);
  void StorePlace(VRZMenuPicItem* item);
  void TakeAlong(const CRZMenuVisibleElem* moved);
  void ShowThumbnail(VRZMenuPicItem* item);
  void Resize(VRZMenuPicItem* item, const QSizeF& size, const QPointF& pos);
  void slot_scene_selectionChanged();
  VRZMenuPicItem* PicItemOf(const CRZMenuVisibleElem* elem) const;
  void SelectOnly(VRZMenuPicItem* item);
  CRZMenuVisibleElem* SelectedElem() const;                        // null unless there is exactly one
  static CRZMenuThumbnail* ThumbnailOf(CRZMenuVisibleElem* elem);  // itself, its own, or none

  // MenuEditorTexts.cpp
  void initFontDialog();
  VRZMenuTextItem* AddTextItem(CRZMenuText* text, VRZMenuPicItem* on = nullptr);
  void ShowLook(VRZMenuTextItem* item);
  void Place(VRZMenuTextItem* item);
  void StorePlace(VRZMenuTextItem* item);
  void ShowLabelOf(const CRZMenuVisibleElem* button);
  void Remove(VRZMenuTextItem* item);
  void ShowFontDialog(VRZMenuTextItem* item);
  void PlaceFontDialog();
  void MakeWayFor(const VRZMenuTextItem* item);
  QRect OnScreen(const VRZMenuTextItem* item) const;
  QPoint calculateFontDlgPos(const VRZMenuTextItem* item) const;
  void Restyle(const std::function<void(CRZMenuText&)>& change);

  CRZMenuItem* m_page = nullptr;
  DVDFrameRatio m_ratio = e_Ratio4x3;
  bool m_menusOn = true;
  bool m_carrying = false;  // items only follow what lies under or on them
  QString m_noMenu4x3, m_noMenu16x9;

  QGraphicsView* const m_view;
  VRZMenuEditScene* const m_scene;
  VRZMenuBGItem* const m_ground;  // all other items lie on it
  VMenuEditToolBar* const m_toolBar;
  VRZFontDlg* const m_fontPanel;
  VRZBGMusicSettingDlg* m_musicDialog = nullptr;
  VRZBGFrameSettingDlg* m_backgroundDialog = nullptr;
  VRZCustomThumbnailDlg* m_thumbnailDialog = nullptr;
};
