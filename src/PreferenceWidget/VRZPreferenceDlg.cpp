#include "PreferenceWidget/VRZPreferenceDlg.h"

#include <QPushButton>

#include "ui_VRZPreferenceDlg.h"

VRZPreferenceDlg::VRZPreferenceDlg(QWidget* parent) : QDialog(parent), m_ui(new Ui_VRZPreferenceDlg) {
  m_ui->setupUi(this);
  setWindowFlags((windowFlags() | Qt::CustomizeWindowHint) & ~Qt::WindowMaximizeButtonHint);
  setWindowTitle(tr("Option", "选项"));
  connect(m_ui->btnBox, &QDialogButtonBox::accepted, this, &VRZPreferenceDlg::accept);
  connect(m_ui->btnBox, &QDialogButtonBox::rejected, this, &VRZPreferenceDlg::reject);
  connect(m_ui->lstPageNames, &QListWidget::currentRowChanged, m_ui->stwPages,
          &QStackedWidget::setCurrentIndex);
}

VRZPreferenceDlg::~VRZPreferenceDlg() = default;

void VRZPreferenceDlg::AddPage(VRZPreferencePageWidget* page) {
  m_ui->lstPageNames->addItem(page->GetPageName());
  m_ui->stwPages->addWidget(page);
}

QList<VRZPreferencePageWidget*> VRZPreferenceDlg::Pages() const {
  QList<VRZPreferencePageWidget*> pages;
  for (int i = 0; i < m_ui->stwPages->count(); ++i)
    pages.append(static_cast<VRZPreferencePageWidget*>(m_ui->stwPages->widget(i)));
  return pages;
}

int VRZPreferenceDlg::exec() {
  for (VRZPreferencePageWidget* page : Pages()) page->initPageInfo();
  m_ui->lstPageNames->setCurrentRow(0);
  m_ui->btnBox->button(QDialogButtonBox::Ok)->setFocus();
  return QDialog::exec();
}

void VRZPreferenceDlg::accept() {
  QDialog::accept();
  for (VRZPreferencePageWidget* page : Pages()) page->accept();
}
