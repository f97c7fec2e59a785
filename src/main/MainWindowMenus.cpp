// The main window's menu bar, and what its entries open.

#include <QDesktopServices>
#include <QMenuBar>
#include <QUrl>

#include "PreferenceWidget/VRZPreferenceConvert.h"
#include "PreferenceWidget/VRZPreferenceDlg.h"
#include "PreferenceWidget/VRZPreferenceGeneral.h"
#include "PreferenceWidget/VRZPreferenceTivo.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppFixedInfo.h"
#include "QtBased/windows/AboutDialog.h"
#include "main/RZMainWindow.h"
#include "ui_RZMainWindow.h"

namespace {

// A value that isn't there becomes an empty string, by which initMenus() tells what to hide.
QString Address(const char* key) { return CAppFixedInfo::GetInstance()->GetInfoValue(key).toString(); }

void Open(const char* key) { QDesktopServices::openUrl(Address(key)); }

}  // namespace

// Needs the actions that setupUi() makes. The on_..._clicked slots aren't connected here:
// setupUi() finds them by their names, so a renamed one is no longer called.
void RZMainWindow::initMenus() {
  const auto does = [this](QAction* action, auto slot) { connect(action, &QAction::triggered, this, slot); };
  does(m_ui->actAddFiles, &RZMainWindow::slot_ActImportFiles);
  does(m_ui->actQuickBurn, &RZMainWindow::slot_ActBurnDisc);
  does(m_ui->actExit, &QWidget::close);
  does(m_ui->actHelp, &RZMainWindow::slot_OpenHelpPage);
  does(m_ui->actQuickStart, &RZMainWindow::slot_OpenQuickStartPage);  // in no menu
  does(m_ui->actProductPage, &RZMainWindow::slot_OpenProductPage);
  does(m_ui->actDVDKnowledge, &RZMainWindow::slot_OpenDVDKnowledgePage);
  does(m_ui->actMoreTemplate, &RZMainWindow::slot_OpenMoreTemplatePage);
  does(m_ui->actUpdate, &RZMainWindow::slot_execUpdate);
  does(m_ui->actReportBug, &RZMainWindow::slot_ReportBug);
  does(m_ui->actAbout, &RZMainWindow::slot_ShowAbout);
  does(m_ui->actPreference, &RZMainWindow::slot_ShowPreferenceDlg);
  // Undoes what on_btnMainMenu_clicked() may have switched off. The menu bar shares this action,
  // and would otherwise show it disabled too.
  connect(m_ui->menuFile, &QMenu::aboutToHide, this, [this] { m_ui->actAddFiles->setEnabled(true); });

  // Only what there is can be opened.
  m_ui->actUpdate->setVisible(m_platform->GetUpdater());
  // slot_ReportBug() relies on this and doesn't look whether the address is empty.
  m_ui->actReportBug->setVisible(!Address(FIXED_INFO_URL_REPORT_BUG_EMAIL).isEmpty());
  m_ui->btnRateApp->setVisible(!Address(FIXED_INFO_EVALUATE_PAGE_URL).isEmpty());
}

// From here, files are added only on the Source page. The menu bar has the same menu, and always offers it.
void RZMainWindow::on_btnMainMenu_clicked() {
  m_ui->actAddFiles->setEnabled(m_ui->btnSourcePage->isChecked());
  // popup() returns at once, unlike exec(), so the action can't be enabled again in the next line;
  // that waits for aboutToHide.
  m_ui->menuFile->popup(m_ui->btnMainMenu->mapToGlobal(m_ui->btnMainMenu->rect().bottomLeft()));
}

void RZMainWindow::slot_OpenHelpPage() { Open(FIXED_INFO_ONLINE_HELP_URL); }
void RZMainWindow::slot_OpenQuickStartPage() { Open(FIXED_INFO_WELCOME_PAGE_URL); }
void RZMainWindow::slot_OpenProductPage() { Open(FIXED_INFO_HOMEPAGEURL); }
void RZMainWindow::slot_OpenDVDKnowledgePage() { Open(FIXED_INFO_DVD_KNOWLEDGE_URL); }
void RZMainWindow::slot_OpenMoreTemplatePage() { Open(FIXED_INFO_FREE_DVD_TEMPLATE_URL); }
void RZMainWindow::on_btnRateApp_clicked() { Open(FIXED_INFO_EVALUATE_PAGE_URL); }

void RZMainWindow::slot_ReportBug() {
  // The setting holds the bare address; the scheme makes the desktop open its mail program.
  QDesktopServices::openUrl("mailto:" + Address(FIXED_INFO_URL_REPORT_BUG_EMAIL));
}

void RZMainWindow::slot_execUpdate() {
  // The updater can be null, in which case initMenus() has hidden the entry.
  if (IProductUpdater* updater = m_platform->GetUpdater()) updater->StartCheck(0, 0);
}

// The pages are made anew at each call, with the objects whose settings they show, and exec()
// returns only when the dialog is closed.
void RZMainWindow::slot_ShowPreferenceDlg() {
  VRZPreferenceDlg dialog(this);
  dialog.AddPage(new VRZPreferenceGeneral(&m_project->data));
  dialog.AddPage(new VRZPreferenceConvert(m_services->converter.get()));
  dialog.AddPage(new VRZPreferenceTivo(m_services->media.get()));
  dialog.exec();
}

// The window, as its parent, keeps the one dialog there is. Later calls find it among the children
// and show it again, so no field is needed.
void RZMainWindow::slot_ShowAbout() {
  auto* about = findChild<AboutDialog*>();
  if (!about) about = new AboutDialog(this);
  about->show();
}
