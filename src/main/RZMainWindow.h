#pragma once

#include <QMainWindow>
#include <functional>
#include <memory>

#include "main/CProject.h"
#include "platform/IProductPlatform.h"

class CBurning;
class CMenuEditing;
class CPreviewing;
class CMediaKeyHandOver;
class Ui_RZMainWindow;
class VRZLabelButton;
class VRZSlideShowEditDlg;
class VRZSourcePageWidget;
class VRZVideoEditorDlg;

// The program's window. It owns all that the program works with and makes every connection between the pages
// and the managers; neither know each other.
class RZMainWindow final : public QMainWindow, IProductConfig::IConfigCallBack, IProductLangItem {
  Q_OBJECT

 public:
  // Takes the platform over. Throws a text for the user when something is missing that the program needs.
  explicit RZMainWindow(IProductPlatform* platform, QWidget* parent = nullptr);
  ~RZMainWindow();

  void run();

 signals:
  void signal_addFiles(QStringList files);  // those chosen in the File menu

 public slots:
  void slot_RefreshBurnDevice();
  void slot_OpenHelpPage();
  void slot_OpenQuickStartPage();
  void slot_OpenProductPage();
  void slot_OpenDVDKnowledgePage();
  void slot_OpenMoreTemplatePage();
  void slot_execUpdate();
  void slot_ReportBug();
  void slot_checkSourceEmpty(bool empty);
  void slot_BeforeHideShowEvent(bool& leaves);
  void slot_ActImportFiles();
  void slot_ActBurnDisc();
  void slot_ShowPreferenceDlg();
  void slot_ShowAbout();

 private slots:
  void on_btnMainMenu_clicked();
  void on_btnQucikburn_clicked() { slot_ActBurnDisc(); }
  void on_btnRateApp_clicked();
  void on_btnTest_clicked();  // for who works on a skin: reads it anew

 private:
  void QuitApp(IProductConfig::ProductQuitReason) override;
  QWidget* MainWidget() override { return this; }
  void ReTranslate() override;
  void changeEvent(QEvent* event) override;
  void closeEvent(QCloseEvent* event) override;
  bool LosesWork();  // when it closes now

  void initDVDPreviewPage();
  void initSourcePage();
  void MakeEditor(IRZSourceItem::SourceType type);  // and gives it to the Source page
  void initMenuEditPage();
  void initMenus();
  void initMainToolBar();
  // A page is only made when its button is first clicked, so that the window opens at once. A button without
  // a page stays disabled; one whose page needs something to show is enabled as soon as the project has it.
  void AddPage(VRZLabelButton* button, std::function<QWidget*()> make, bool withSizeStrip, bool needsContent);
  CBurning& GetBurning();  // made when it is first asked for
  void LoadMainWindowConfig();
  void SaveMainWindowConfig();

  // Ends from below: whoever uses something goes before it.
  const std::unique_ptr<Ui_RZMainWindow> m_ui;
  std::unique_ptr<CServices> m_services;
  std::unique_ptr<CMediaKeyHandOver> m_mediaKey;
  std::unique_ptr<CProject> m_project;
  std::unique_ptr<VRZVideoEditorDlg> m_videoEditor;
  std::unique_ptr<VRZSlideShowEditDlg> m_slideshowEditor;
  std::unique_ptr<VRZSourcePageWidget> m_sourcePage;
  std::unique_ptr<CMenuEditing> m_menuEditing;
  std::unique_ptr<CBurning> m_burning;
  std::unique_ptr<CPreviewing> m_previewing;
  Owned<IProductPlatform> m_platform;
  QList<QWidget*> m_contentButtons;
  bool m_quits = false;  // by itself, whatever the user has left to do
};
