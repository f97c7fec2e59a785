#pragma once

#include <QFrame>
#include <QIcon>
#include <array>
#include <functional>
#include <memory>

#include "ProjectMgr/CRZMenuMgr.h"

class CRZOutputMgr;
class QMenu;
class QTreeWidgetItem;
class Ui_VRZMenuStructWidget;
class VRZChapterSettingDlg;
class VRZPlayBackSettingDlg;

// The pages of the disc's menu as a tree, from which the user picks the one to edit, and below it the
// switches for the menu as a whole. Rows only hold names. Whenever the manager has changed pages, the
// selected one is told again, so that nobody is left with a page that is about to be freed.
class VRZMenuStructWidget final : public QFrame {
  Q_OBJECT
  Q_MOC_INCLUDE("ProjectData/CRZTitleItem.h")
  Q_PROPERTY(QSize menuIconSize READ getMenuIconSize WRITE setMenuIconSize)
  Q_PROPERTY(QIcon iconMainMenu READ getIconMainMenu WRITE setIconMainMenu)
  Q_PROPERTY(QIcon iconTitlePage READ getIconTitlePage WRITE setIconTitlePage)
  Q_PROPERTY(QIcon iconTitleNode READ getIconTitleNode WRITE setIconTitleNode)
  Q_PROPERTY(QIcon iconChapterPage READ getIconChapterPage WRITE setIconChapterPage)
  Q_PROPERTY(QIcon iconChapterNode READ getIconChapterNode WRITE setIconChapterNode)
  Q_PROPERTY(QIcon iconInstructionPage READ getIconInstructionPage WRITE setIconInstructionPage)

 public:
  explicit VRZMenuStructWidget(QWidget* parent);
  ~VRZMenuStructWidget();

  // In this order, once. Nothing is owned.
  void SetOutputMgr(CRZOutputMgr* output) { m_output = output; }
  void SetMenuMgr(CRZMenuMgr* menus);
  void SetPlaybackSettingDlg(VRZPlayBackSettingDlg* dialog) { m_playbackDialog = dialog; }
  void SetChapterSettingDlg(VRZChapterSettingDlg* dialog) { m_chapterDialog = dialog; }

  QSize getMenuIconSize() const;
  void setMenuIconSize(QSize size);
  QIcon getIconMainMenu() const { return m_icons[e_MainPage]; }
  void setIconMainMenu(QIcon icon) { SetIcon(e_MainPage, icon); }
  QIcon getIconTitlePage() const { return m_icons[e_TitlePage]; }
  void setIconTitlePage(QIcon icon) { SetIcon(e_TitlePage, icon); }
  QIcon getIconTitleNode() const { return m_icons[e_Title]; }
  void setIconTitleNode(QIcon icon) { SetIcon(e_Title, icon); }
  QIcon getIconChapterPage() const { return m_icons[e_ChapterPage]; }
  void setIconChapterPage(QIcon icon) { SetIcon(e_ChapterPage, icon); }
  QIcon getIconChapterNode() const { return m_icons[e_Chapter]; }
  void setIconChapterNode(QIcon icon) { SetIcon(e_Chapter, icon); }
  QIcon getIconInstructionPage() const { return m_icons[e_RemarkPage]; }
  void setIconInstructionPage(QIcon icon) { SetIcon(e_RemarkPage, icon); }

 public slots:
  void slot_UpdateMenuTreeContent();
  void slot_MenuDataChanged(CRZMenuItem* titlePage, CRZMenuMgr::DataChangeType type);
  void slot_InstructionMenuEnableStateChanged(bool on);
  void slot_EnalbeMenuStateChanged(bool on);
  void slot_MenuStyleChanged();
  void slot_DVDRatioChanged(DVDFrameRatio) { slot_MenuStyleChanged(); }

 signals:
  // Null: none. The page comes before its node.
  void signal_MenuSelectionChanged(CRZMenuItem* page);
  void signal_ContentNodeSeletionChanged(CRZMenuContentNode* node);
  void signal_UpdateMainMenuContent();  // the same page stays selected, but has changed
  void signal_QueryTitleItemByName(CRZTitleItem** title, QString name);
  void signal_EnableChapterPage(bool on);
  void signal_EnableInstrunctionPage(bool on);

 protected:
  void showEvent(QShowEvent* event) override;
  void changeEvent(QEvent* event) override;

 private:
  enum RowKind { e_MainPage, e_TitlePage, e_Title, e_ChapterPage, e_Chapter, e_RemarkPage };
  using Row = QTreeWidgetItem;

  Row* NewRow(RowKind kind, const QString& name) const;
  Row* NewPageRow(const CRZMenuItem& page) const;
  void SetIcon(RowKind kind, const QIcon& icon);
  void Fill();
  void UpdateChapterVisibleState();
  void Rebuild(const std::function<Row*()>& change);

  Row* Selected() const;
  void SelectSomething();
  static Row* Above(Row* row, RowKind kind);  // or the row itself; null: there is none
  std::pair<CRZMenuItem*, CRZMenuContentNode*> Find(const Row* row) const;
  void Announce(bool pagesChanged);

  void SetLevels(bool withChapters);
  void updateOutputMenuMode();
  void CreateChapters();
  void Retranslate();

  const std::unique_ptr<Ui_VRZMenuStructWidget> m_ui;
  CRZMenuMgr* m_menus = nullptr;
  CRZOutputMgr* m_output = nullptr;
  VRZPlayBackSettingDlg* m_playbackDialog = nullptr;
  VRZChapterSettingDlg* m_chapterDialog = nullptr;
  QMenu* const m_contextMenu;
  QAction* const m_createChapters;
  std::array<QIcon, e_RemarkPage + 1> m_icons;
  // What was told last.
  CRZMenuItem* m_page = nullptr;
  CRZMenuContentNode* m_node = nullptr;
};
