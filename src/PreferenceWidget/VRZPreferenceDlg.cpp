/*
 * Shows the preference pages in a stack beside a list of their names. A page's row in the list
 * equals its index in the stack, and both selection and translation rely on that. exec() fills the
 * pages before showing them; accept() lets them take over what was entered.
 */
#include "PreferenceWidget/VRZPreferenceDlg.h"

#include <QPushButton>

#include "ui_VRZPreferenceDlg.h"

VRZPreferenceDlg::VRZPreferenceDlg(QWidget* parent) : QDialog(parent), m_ui(new Ui_VRZPreferenceDlg) {
  m_ui->setupUi(this);
  // Qt needs the customize hint before single title bar buttons can be left out.
  setWindowFlags((windowFlags() | Qt::CustomizeWindowHint) & ~Qt::WindowMaximizeButtonHint);
  connect(m_ui->btnBox, &QDialogButtonBox::accepted, this, &VRZPreferenceDlg::accept);
  connect(m_ui->btnBox, &QDialogButtonBox::rejected, this, &VRZPreferenceDlg::reject);
  connect(m_ui->lstPageNames, &QListWidget::currentRowChanged, this, [this](int row) {
    // The page is found by its function, so two pages sharing one would both lead to the first.
    if (row >= 0) swithPageByFuction(Pages()[row]->GetPageFution());
  });
  Retranslate();
}

VRZPreferenceDlg::~VRZPreferenceDlg() = default;

void VRZPreferenceDlg::AddPage(VRZPreferencePageWidget* page) {
  m_ui->lstPageNames->addItem(page->GetPageName());
  m_ui->stwPages->addWidget(page);
}

QList<VRZPreferencePageWidget*> VRZPreferenceDlg::Pages() const {
  QList<VRZPreferencePageWidget*> pages;
  // The cast is unchecked, so the stack may hold nothing but pages added through AddPage().
  for (int i = 0; i < m_ui->stwPages->count(); ++i)
    pages.append(static_cast<VRZPreferencePageWidget*>(m_ui->stwPages->widget(i)));
  return pages;
}

VRZPreferencePageWidget* VRZPreferenceDlg::GetPageByFunc(VRZPreferencePageWidget::Function function) const {
  for (VRZPreferencePageWidget* page : Pages())
    if (page->GetPageFution() == function) return page;
  return nullptr;
}

void VRZPreferenceDlg::swithPageByFuction(VRZPreferencePageWidget::Function function) {
  if (VRZPreferencePageWidget* page = GetPageByFunc(function)) m_ui->stwPages->setCurrentWidget(page);
}

void VRZPreferenceDlg::Retranslate() {
  setWindowTitle(tr("Option", "选项"));
  int row = 0;
  for (const VRZPreferencePageWidget* page : Pages())
    m_ui->lstPageNames->item(row++)->setText(page->GetPageName());
}

bool VRZPreferenceDlg::event(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) Retranslate();
  return QDialog::event(event);
}

int VRZPreferenceDlg::exec() {
  // Filling the pages on each run drops entries left over from a cancelled one.
  for (VRZPreferencePageWidget* page : Pages()) page->initPageInfo();
  m_ui->lstPageNames->setCurrentRow(0);
  m_ui->btnBox->button(QDialogButtonBox::Ok)->setFocus();
  return QDialog::exec();
}

void VRZPreferenceDlg::accept() {
  // This hides the dialog and sets its result, but exec() returns only after the pages below have
  // accepted.
  QDialog::accept();
  for (VRZPreferencePageWidget* page : Pages()) page->accept();
}
