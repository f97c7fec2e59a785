/*
 * Builds the main window on top of the services and the project, and leads between the Source,
 * Menu, Preview and Burn pages. A page joins the window at the first click on its button; buttons
 * of pages that need content wait until the source list reports that it isn't empty. The source
 * page and its list send their requests to the source manager, whose signals bring back the
 * results. Closing asks first if work would be lost, unless QuitApp() is at work. Size and place
 * are read in the constructor and written in the destructor.
 */
#include "main/RZMainWindow.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDir>
#include <QScreen>
#include <QTimer>
#include <QToolBar>

#include "EditorWidgets/VRZVideoEditorDlg.h"
#include "KavroBased/Files.h"
#include "KavroBased/service/Logger.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppFixedInfo.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/DevUtils/Paths.h"
#include "QtBased/windows/MessageBoxes.h"
#include "QtBased/windows/RoomOnScreen.h"
#include "SourceDataWidget/VImportDialog.h"
#include "SourceDataWidget/VRZSourceDataWidget.h"
#include "SourceDataWidget/VRZSourcePageWidget.h"
#include "SourceDataWidget/slideshow/VRZSlideShowEditDlg.h"
#include "main/CBurning.h"
#include "main/CMediaKeyHandOver.h"
#include "main/CMenuEditing.h"
#include "main/CPreviewing.h"
#include "main/CurrentSkin.h"
#include "ui_RZMainWindow.h"

using namespace std::chrono_literals;

namespace {

QString Constant(const char* key) { return CAppFixedInfo::GetInstance()->GetInfoValue(key).toString(); }

void OpenLog() {
  GetKavroLogger()->Open(CAppVariableInfo::GetInstance()->GetAppLogPath().toUtf8(), 0);
  // With version 1.2 and SDK 3.4 this gives "App Version:1.2(3.4)".
  const QString version =
      QString("App Version:%1(%2)").arg(Constant(FIXED_INFO_APPVERSION), Constant(FIXED_INFO_SDKVERSION));
  GetKavroException()->SetException(0, version.toUtf8(), __LINE__, __FILE__);  // which logs it
}

}  // namespace

RZMainWindow::RZMainWindow(IProductPlatform* platform, QWidget* parent)
    : QMainWindow(parent), m_ui(new Ui_RZMainWindow), m_platform(platform) {
  KavroBased::delete_dir(GetAppTmpDirPath().c_str());  // what an earlier run left
  // Before the services are loaded, so that the log is open for what they report.
  OpenLog();
  const QString folder = QCoreApplication::applicationDirPath();
  // The project takes pointers from the services, so they come first and must outlive it.
  m_services = std::make_unique<CServices>(folder);
  m_project = std::make_unique<CProject>(*m_services, folder);

  m_ui->setupUi(this);
  // Before the pages: it disables all four buttons, and AddPage() then enables those that need no
  // content.
  initMainToolBar();
  initMenus();
  initSourcePage();
  initMenuEditPage();
  AddPage(
      m_ui->btnBurnPage, [this] { return GetBurning().GetPage(); }, false, true);
  // Does what a user's click does, focus included. A disabled button would ignore it, so AddPage()
  // must have enabled this one.
  m_ui->btnSourcePage->click();

  m_ui->frameSizeCalc->SetOutputMgr(&m_project->output);
  connect(&m_project->sources, &CRZMediaSrcMgr::signal_TitleTotalDurationChanged, m_ui->frameSizeCalc,
          &VRZCalcOutputWidget::slot_SourceDurationChanged);
  connect(&m_project->menus, &CRZMenuMgr::signal_MenuDurationChanged, m_ui->frameSizeCalc,
          &VRZCalcOutputWidget::slot_MenuDurationChanged);

  LoadMainWindowConfig();
  // Only now, when the window is complete, can others call it.
  m_platform->GetConfig()->RegisterCallBack(this);
  m_platform->GetLangMgr()->RegisterLangItem(this);
  ReTranslate();
}

// Saved here and not in closeEvent(), which may yet refuse to close.
RZMainWindow::~RZMainWindow() { SaveMainWindowConfig(); }

void RZMainWindow::run() {
  show();
  activateWindow();
  // The page had the focus set in the constructor, before the window was shown; now it is given
  // again.
  m_ui->wMain->currentWidget()->setFocus();
  // With the window as its context, the timer calls nothing if the window is gone by then.
  QTimer::singleShot(5s, this, &RZMainWindow::slot_RefreshBurnDevice);
  m_mediaKey = std::make_unique<CMediaKeyHandOver>(m_services->media.get());
}

void RZMainWindow::slot_RefreshBurnDevice() { m_services->burners->RescanDevices(); }

// quit(), or the last window as it closes, would close every dialog first, and some of them ask.
void RZMainWindow::QuitApp(IProductConfig::ProductQuitReason) {
  // Makes closeEvent() accept without a question.
  m_quits = true;
  QApplication::setQuitOnLastWindowClosed(false);
  close();
  // Gives the caller time to return first. The context is the application, so the exit comes even
  // if the window is gone by then.
  QTimer::singleShot(10ms, qApp, [] { QCoreApplication::exit(); });
}

// Empty titles don't count as work. With filled ones, work is lost if nothing has been put out
// yet, or if no finished output matches the project as it is now. While m_burning is null, neither
// the Burn page nor the quick burn has been used; it is tested directly, as GetBurning() would
// make all their windows.
bool RZMainWindow::LosesWork() {
  std::vector<CRZTitleItem*> filled;
  m_project->data.GetNoEmptyTitles(filled);
  if (filled.empty()) return false;
  if (!m_burning || !m_burning->HasMadeDisc()) return true;
  if (m_burning->IsDiscUpToDate()) return false;
  // The comparison has written the timelines as the disc needs them, and the user may still choose
  // to stay, so the source page gets them back in its own form.
  m_sourcePage->UpdateAVSourceAfterImport();  // which doesn't play titles as the disc does
  return true;
}

// The conditions are tried in this order: a quit skips even the look for work, and the question
// comes only if work would be lost. Any answer that isn't a yes keeps the window open.
void RZMainWindow::closeEvent(QCloseEvent* event) {
  event->setAccepted(
      m_quits || !LosesWork() ||
      ExecVarAttrConfirmMessageBox(
          STR_VARIABLECONFG_NAME_CONFIRM_CLOSE, STR_VARIABLECONFG_NAME_SHOW_CONFIRM_CLOSE_MSGBOX,
          tr("What you have made is not on a finished disc, folder or ISO file as it is now, and will be "
             "lost. Do you want to exit?",
             "您目前的作品尚未输出为光盘、文件夹或 ISO 文件，退出后将会丢失。您要退出吗？"),
          QDialogButtonBox::Yes, QDialogButtonBox::No, QMessageBox::Warning, QDialogButtonBox::No));
}

// ---- Pages

void RZMainWindow::AddPage(VRZLabelButton* button, std::function<QWidget*()> make, bool withSizeStrip,
                           bool needsContent) {
  // The variable page is the lambda's own and lasts as long as the connection: null until the
  // first click, then the finished page. Everything else is captured by copy, since AddPage() has
  // long returned when a click comes.
  connect(button, &QAbstractButton::clicked, this,
          [=, this, page = static_cast<QWidget*>(nullptr)]() mutable {
            // Only what is shown says how small the window can be.
            if (QWidget* left = m_ui->wMain->currentWidget())
              left->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
            m_ui->frameSizeCalc->setVisible(withSizeStrip);
            // make() runs once, at the first click; later clicks find the page in the stack.
            if (!page) m_ui->wMain->addWidget(page = make());
            // Needed at each visit, since leaving took it away. A click on the button of the page
            // that is shown sets it to Ignored and straight back.
            page->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
            m_ui->wMain->setCurrentWidget(page);
            page->setFocus();  // else the first control there gets it
          });
  // These stay disabled until slot_checkSourceEmpty() reports content.
  if (needsContent)
    m_contentButtons.append(button);
  else
    button->setEnabled(true);
}

// Made by whichever comes first, the Burn page or the quick burn. Both share it, and with it the
// list of finished outputs that LosesWork() asks about.
CBurning& RZMainWindow::GetBurning() {
  if (!m_burning) {
    m_burning = std::make_unique<CBurning>(this, *m_services, *m_project);
    connect(m_burning.get(), &CBurning::signal_Quit, this,
            [this] { QuitApp(IProductConfig::QuitRequested); });
  }
  return *m_burning;
}

void RZMainWindow::slot_ActBurnDisc() { GetBurning().slot_ActBurnDisc(); }

// The Source page's button isn't among these, so the place where files are added stays within
// reach.
void RZMainWindow::slot_checkSourceEmpty(bool empty) {
  for (QWidget* button : m_contentButtons) button->setEnabled(!empty);
}

// An editor that was minimised comes back with the window, which can't be used before it is closed.
void RZMainWindow::changeEvent(QEvent* event) {
  QMainWindow::changeEvent(event);
  QWidget* editor = QApplication::activeModalWidget();
  // Only the minimised flag is removed, so an editor that was maximised is so again.
  if (event->type() == QEvent::WindowStateChange && !isMinimized() && editor && editor->isMinimized())
    editor->setWindowState(editor->windowState() & ~Qt::WindowMinimized);
}

// A page that is hidden because the whole window is minimised keeps playing.
void RZMainWindow::slot_BeforeHideShowEvent(bool& leaves) { leaves = !isMinimized(); }

// The object is made at once, though its page may never be opened: it has to count imports and
// hear of changes from the start.
void RZMainWindow::initDVDPreviewPage() {
  m_previewing = std::make_unique<CPreviewing>(*m_services, *m_project, *m_sourcePage);
  // The slot writes its answer into the reference. The connection is direct, so the answer is
  // there when the signal returns.
  connect(m_previewing.get(), &CPreviewing::signal_BeforeHideShowEvent, this,
          &RZMainWindow::slot_BeforeHideShowEvent);
  AddPage(
      m_ui->btnPreviewPage, [this] { return m_previewing->GetPage(); }, false, true);
}

// Unlike the other pages, this one is made at once, as the connections below and the preview need
// it. Its button only puts it into the stack.
void RZMainWindow::initSourcePage() {
  m_sourcePage = std::make_unique<VRZSourcePageWidget>();
  VRZSourcePageWidget* page = m_sourcePage.get();
  VRZSourceDataWidget* list = page->GetSourceDataWidget();
  CRZMediaSrcMgr* sources = &m_project->sources;
  AddPage(
      m_ui->btnSourcePage, [page] { return page; }, true, false);
  page->SetImportDialog(new VImportDialog(this));
  page->SetAVManager(m_services->media.get());
  page->SetSkinPath(GetSkinPath());
  page->SetSourceData(&m_project->data);
  initDVDPreviewPage();

  // Both pages let go of items before the manager frees them: their own connections to the list are older.
  connect(sources, &CRZMediaSrcMgr::signal_importMediaQuery, page,
          &VRZSourcePageWidget::slot_importMediaQuery);
  connect(sources, &CRZMediaSrcMgr::signal_BeforeImportSingleFile, page,
          &VRZSourcePageWidget::slot_BeforeImportSingleFile);
  connect(sources, &CRZMediaSrcMgr::signal_OnSingleFileImportFinished, page,
          &VRZSourcePageWidget::slot_OnSingleFileImportFinished);
  connect(sources, &CRZMediaSrcMgr::signal_OnSingleFileImportFailed, page,
          &VRZSourcePageWidget::slot_OnSingleFileImportFailed);
  connect(sources, &CRZMediaSrcMgr::signal_InitFailed, page, &VRZSourcePageWidget::slot_InitFailed);
  connect(sources, &CRZMediaSrcMgr::signal_OnAllFilesImportFinished, page,
          &VRZSourcePageWidget::slot_OnAllFilesImportFinished);
  connect(sources, &CRZMediaSrcMgr::signal_OnImportCancelled, page,
          &VRZSourcePageWidget::slot_OnImportCancelled);
  connect(sources, &CRZMediaSrcMgr::signal_picGroupItemMoveOutTitle, page,
          &VRZSourcePageWidget::slot_BeforeFreePlayOrEditItem);
  connect(sources, &CRZMediaSrcMgr::signal_sourceDataChanged, page,
          &VRZSourcePageWidget::slot_sourceDataChanged);
  // Slots run in the order of their connections, so the page hears of a change before its list
  // does.
  connect(sources, &CRZMediaSrcMgr::signal_sourceDataChanged, list,
          &VRZSourceDataWidget::slot_sourceDataChanged);
  // Requests go this way; progress and outcome come back through the manager's signals above.
  connect(page, &VRZSourcePageWidget::signal_ImportMediaFiles, sources,
          &CRZMediaSrcMgr::slot_ImportMediaFiles);
  connect(page, &VRZSourcePageWidget::signal_CancelImport, sources, &CRZMediaSrcMgr::slot_CancelImport);
  // Called within the signal, so the page has its editor as soon as the signal returns.
  connect(page, &VRZSourcePageWidget::signal_EditorNeeded, this, &RZMainWindow::MakeEditor);
  connect(page, &VRZSourcePageWidget::signal_videoEditDlg_accepted, sources,
          &CRZMediaSrcMgr::slot_videoEditDlg_accepted);
  connect(page, &VRZSourcePageWidget::signal_ApplyPicGroupEditResult, sources,
          &CRZMediaSrcMgr::slot_ApplyPicGroupEditResult);
  // The editor is modal, so the window couldn't be used without it and is minimised along with it.
  // changeEvent() brings both back.
  connect(page, &VRZSourcePageWidget::signal_videoEditDlg_minimized, this, &QWidget::showMinimized);
  connect(page, &VRZSourcePageWidget::signal_videoEditDlg_minimizeToNormal, this, [this] {
    setWindowState(windowState() & ~Qt::WindowMinimized);  // what was maximised stays so
  });
  connect(page, &VRZSourcePageWidget::signal_BeforeHideShowEvent, this,
          &RZMainWindow::slot_BeforeHideShowEvent);

  // From here on, what the list asks of the manager. A new signal that removes or moves items must
  // also join those that stop the player, in CPreviewing.
  connect(list, &VRZSourceDataWidget::signal_AddTitle, sources, &CRZMediaSrcMgr::slot_createTitle);
  connect(list, &VRZSourceDataWidget::signal_clearAllTitles, sources, &CRZMediaSrcMgr::slot_clearAllTitles);
  connect(list, &VRZSourceDataWidget::signal_removeSouItems, sources, &CRZMediaSrcMgr::slot_removeSouItems);
  connect(list, &VRZSourceDataWidget::signal_move_titles, sources, &CRZMediaSrcMgr::slot_move_titles);
  connect(list, &VRZSourceDataWidget::signal_move_sourceItems, sources,
          &CRZMediaSrcMgr::slot_move_sourceItems);
  connect(list, &VRZSourceDataWidget::signal_move_sourceItems_to, sources,
          &CRZMediaSrcMgr::slot_move_sourceItems_to);
  connect(list, &VRZSourceDataWidget::signal_RenameSourceItem, sources,
          &CRZMediaSrcMgr::slot_RenameSourceItem);
  connect(list, &VRZSourceDataWidget::signal_cloneSourceItem, sources, &CRZMediaSrcMgr::slot_cloneSourceItem);
  connect(list, &VRZSourceDataWidget::signal_changeVideoSourceStream, sources,
          &CRZMediaSrcMgr::slot_changeVideoSourceStream);
  connect(list, &VRZSourceDataWidget::signal_checkSourceEmpty, this, &RZMainWindow::slot_checkSourceEmpty);
  connect(this, &RZMainWindow::signal_addFiles, list, &VRZSourceDataWidget::slot_addFiles);
  // After the connections, so that whatever the list signals while it takes the data is heard.
  list->SetSourceData(&m_project->data);
}

// Any type but video gets the slideshow editor. The window owns both editors; the page has only a
// pointer, which it gets once the editor is set up.
void RZMainWindow::MakeEditor(IRZSourceItem::SourceType type) {
  if (type == IRZSourceItem::e_Video) {
    m_videoEditor = std::make_unique<VRZVideoEditorDlg>(this);
    m_videoEditor->setModal(true);
    m_videoEditor->SetAVManager(m_services->media.get());
    m_sourcePage->SetVideoEditDialog(m_videoEditor.get());
  } else {
    m_slideshowEditor = std::make_unique<VRZSlideShowEditDlg>(m_services->media.get(), this);
    m_sourcePage->SetSliderShowEditDlg(m_slideshowEditor.get());
  }
}

void RZMainWindow::initMenuEditPage() {
  // Sets m_menuEditing, which is null until the first click.
  const auto make = [this] {
    m_menuEditing = std::make_unique<CMenuEditing>(this, m_services->media.get(), *m_project);
    return m_menuEditing->GetPage();
  };
  AddPage(m_ui->btnMenuPage, make, true, true);
  // Connected after the handler in AddPage() and so run after it: m_menuEditing is there even at
  // the first click. This part runs at each click, not just the first.
  connect(m_ui->btnMenuPage, &QAbstractButton::clicked, this, [this] {
    m_project->sources.RestorePictures();
    m_menuEditing->GetPage()->ShowMenuEditPage();
  });
}

// ---- Tool bar and texts

void RZMainWindow::initMainToolBar() {
  const std::pair<VRZLabelButton*, const char*> buttons[] = {{m_ui->btnSourcePage, "Source"},
                                                             {m_ui->btnMenuPage, "Menu"},
                                                             {m_ui->btnPreviewPage, "Preview"},
                                                             {m_ui->btnBurnPage, "Burn"}};
  for (const auto& [button, name] : buttons) {
    button->setLabelText(name);
    // The name by which a style sheet can address the label: "Source" becomes "lblSourcePage".
    button->GetLabel()->setObjectName(QString("lbl%1Page").arg(name));
    button->setEnabled(false);  // until its page is there
  }

  m_ui->btnMainMenu->hide();
  m_ui->btnTest->hide();

  auto* bar = new QToolBar(this);
  bar->setMovable(false);
  // The bar takes over the form's frame as its child; the pointers in m_ui stay valid.
  bar->addWidget(m_ui->frameToolBg);
  addToolBar(bar);
  setContextMenuPolicy(Qt::PreventContextMenu);  // which could hide the bar for good
}

// The form's own texts are set anew first, and could include a title, so the product's name comes
// after them.
void RZMainWindow::ReTranslate() {
  m_ui->retranslateUi(this);
  setWindowTitle(Constant(FIXED_INFO_PRODUCTNAME));
}

void RZMainWindow::on_btnTest_clicked() {
  updateSkin();
  if (IProductUI* platformWindows = m_platform->GetUI()) platformWindows->Refresh();
}

void RZMainWindow::slot_ActImportFiles() {
  // An empty list, as after a cancelled choice, sends nothing.
  if (const QStringList files = VRZSourcePageWidget::ChooseFiles(this); !files.isEmpty())
    emit signal_addFiles(files);
}

// ---- Geometry

namespace {

// The least that is read back or saved. Only a screen with less room makes the window smaller.
constexpr QSize smallestSize(875, 610);

}  // namespace

// The order matters: the stored size, then the place, which is judged by that size, then the fit
// to the screen, and the maximised state last.
void RZMainWindow::LoadMainWindowConfig() {
  CAppVariableInfo* settings = CAppVariableInfo::GetInstance();
  const auto number = [&](const char* key, int otherwise) {
    return settings->GetInfoValue(key, otherwise).toInt();
  };
  // Each side is raised on its own: nothing stored gives 875 x 610, and a stored 1200 x 500
  // becomes 1200 x 610.
  resize(QSize(number(STR_VARIABLECONFG_NAME_MAIN_WINDOW_LASTWIDTH, 0),
               number(STR_VARIABLECONFG_NAME_MAIN_WINDOW_LASTHEIGHT, 0))
             .expandedTo(smallestSize));
  // The size of all screens together. On a single one of 1920 x 1080, the middle puts the corner
  // at 523, 235.
  const QSize desktop = screen()->virtualSize();
  const QSize middle = (desktop - smallestSize) / 2;
  const int x = number(STR_VARIABLECONFG_NAME_MAINWIN_POS_X, middle.width());
  const int y = number(STR_VARIABLECONFG_NAME_MAINWIN_POS_Y, middle.height());
  // A stored place counts while some of the window would be on the desktop. With a width of 875,
  // an x of -800 passes, while -900 gives way to the middle. Each axis is judged by itself.
  const QPoint place(x > -width() && x < desktop.width() ? x : middle.width(),
                     y > -height() && y < desktop.height() ? y : middle.height());

  // Even the smallest size is too much for some screens, and it may have been left on a larger one.
  const QScreen* there = QGuiApplication::screenAt(QRect(place, size()).center());
  // The window's centre picks the screen. If it lies on none, as between two screens of unequal
  // height, the window's present screen is taken.
  const QRect room = RoomOnScreen(there ? *there : *screen());
  // Before the move, which reckons with the final size. As right() is the last pixel inside, 1 is
  // added: in a room from 0 to 1919, a width of 875 allows an x of up to 1045.
  resize(size().boundedTo(room.size()));
  // Where it still doesn't fit, its upper left corner is in view.
  move(std::max(std::min(place.x(), room.right() + 1 - width()), room.left()),
       std::max(std::min(place.y(), room.bottom() + 1 - height()), room.top()));
  // Last, so that the size and place set above are what the window returns to when it is no longer
  // maximised.
  if (settings->GetInfoValue(STR_VARIABLECONFG_NAME_MAIN_WINDOW_MAXIMISE, false).toBool())
    setWindowState(Qt::WindowMaximized);
}

void RZMainWindow::SaveMainWindowConfig() {
  CAppVariableInfo* settings = CAppVariableInfo::GetInstance();
  settings->SetInfoValue(STR_VARIABLECONFG_NAME_MAIN_WINDOW_MAXIMISE, isMaximized());
  // The size is now that of the screen. What was stored before stays, and serves when the window
  // leaves the maximised state in a later run.
  if (isMaximized()) return;
  // x() and y() include the window's frame, as move() expects; the size below is without it, as
  // resize() expects.
  settings->SetInfoValue(STR_VARIABLECONFG_NAME_MAINWIN_POS_X, x());
  settings->SetInfoValue(STR_VARIABLECONFG_NAME_MAINWIN_POS_Y, y());
  // A window that a small screen had pressed to 800 x 600 is stored as 875 x 610.
  const QSize kept = size().expandedTo(smallestSize);
  settings->SetInfoValue(STR_VARIABLECONFG_NAME_MAIN_WINDOW_LASTWIDTH, kept.width());
  settings->SetInfoValue(STR_VARIABLECONFG_NAME_MAIN_WINDOW_LASTHEIGHT, kept.height());
}
