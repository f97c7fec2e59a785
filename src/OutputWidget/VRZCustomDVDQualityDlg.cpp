/*
 * Takes a whole number of Mbit/s from a text field and closes with OK only when it lies within
 * lowest and highest.
 */
#include "OutputWidget/VRZCustomDVDQualityDlg.h"

#include <QIntValidator>
#include <QToolTip>

#include "ui_VRZCustomDVDQualityDlg.h"

VRZCustomDVDQualityDlg::VRZCustomDVDQualityDlg(QWidget* parent)
    : VBaseDialog(parent), m_ui(new Ui_VRZCustomDVDQualityDlg) {
  m_ui->setupUi(getContentWidget());
  Retranslate();
  setOnlyCloseButton(true);
  // The validator restricts typing but lets unfinished input stand, such as an empty field, so
  // accept() checks again.
  m_ui->edtBitRate->setValidator(new QIntValidator(lowest, highest, this));
  connect(m_ui->btnBox, &QDialogButtonBox::accepted, this, &VRZCustomDVDQualityDlg::accept);
  connect(m_ui->btnBox, &QDialogButtonBox::rejected, this, &VRZCustomDVDQualityDlg::reject);
}

VRZCustomDVDQualityDlg::~VRZCustomDVDQualityDlg() = default;

void VRZCustomDVDQualityDlg::Retranslate() {
  m_ui->retranslateUi(getContentWidget());
  setWindowTitle(tr("Customized BitRate", "自定义比特率"));
}

int VRZCustomDVDQualityDlg::GetBitRate() const { return m_ui->edtBitRate->text().toInt(); }

void VRZCustomDVDQualityDlg::accept() {
  // Text that is no number reads as 0, which is below lowest. Then a tip appears at the field and
  // the dialog stays open.
  if (GetBitRate() >= lowest && GetBitRate() <= highest) return VBaseDialog::accept();
  QToolTip::showText(m_ui->edtBitRate->mapToGlobal(QPoint()),
                     tr("Please enter a valid value", "请输入有效的值"), m_ui->edtBitRate);
}
