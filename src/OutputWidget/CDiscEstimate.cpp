/*
 * Works out how many bytes a project takes from its quality and duration, and shows them as text
 * and bar. A change of the list's current entry, by the user or by SelectQuality(), arrives in
 * QualitySelected(), which keeps the rate, passes it to the output manager and has ShowSize()
 * compute anew. A new duration, prefix or disc size leads to ShowSize() as well.
 */
#include "OutputWidget/CDiscEstimate.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QLabel>

#include "OutputWidget/VRZCustomDVDQualityDlg.h"
#include "ProjectMgr/CRZOutputMgr.h"
#include "QtBased/widgets/VRZEstimateBar.h"

namespace {

// Above VRZCustomDVDQualityDlg::highest, so a rate of the user's own can't be mistaken for it.
constexpr int customize = 10;  // where other entries have their Mbit/s
constexpr int fixedEntries = 4;
constexpr qint64 MB = 1'000'000, GB = 1'000'000'000;

}  // namespace

CDiscEstimate::CDiscEstimate(const Widgets& widgets, int pixelsPerTick, QWidget* parent)
    : QObject(parent), m_widgets(widgets) {
  m_widgets.bar->SetPixInterval(pixelsPerTick);
  connect(m_widgets.quality, &QComboBox::currentIndexChanged, this, &CDiscEstimate::QualitySelected);
  connect(m_widgets.quality, &QComboBox::activated, this, &CDiscEstimate::AskForQuality);
  // One button is enough: in an exclusive group d5 is toggled when d9 is chosen, too.
  connect(m_widgets.d5, &QAbstractButton::toggled, this, &CDiscEstimate::ShowSize);
  m_widgets.d5->setChecked(true);
  initDVDQualityInfo();
}

void CDiscEstimate::initDVDQualityInfo() {
  m_widgets.quality->clear();
  // The first entry added to the empty list becomes the current one, so QualitySelected() runs
  // here with 2. In the constructor there is no output manager yet, hence its test for null.
  for (const int data : {2, 4, 6, customize}) m_widgets.quality->addItem("", data);
  Retranslate();
}

void CDiscEstimate::SetSizePrefix(const QString& text) {
  m_prefix = text;
  ShowSize();
}

void CDiscEstimate::SetDuration(const CBaseTime& titlesAndMenus) {
  m_duration = titlesAndMenus;
  ShowSize();
}

void CDiscEstimate::Retranslate() {
  const QString texts[] = {tr("Low Quality", "低质量"), tr("Normal Quality", "普通质量"),
                           tr("High Quality", "高质量"), tr("Customize", "自定义")};
  for (int i = 0; i < fixedEntries; ++i) m_widgets.quality->setItemText(i, texts[i]);
}

// ---- Quality

void CDiscEstimate::ShowQuality() {
  // The manager counts in kbit/s. 6000 gives 6; 1500 gives 1, which is too low and becomes 4.
  int mbits = m_output->GetOutputBitRate() / 1000;
  if (mbits < VRZCustomDVDQualityDlg::lowest || mbits > VRZCustomDVDQualityDlg::highest)
    m_output->SetOutputBitRate((mbits = 4) * 1000);
  SelectQuality(mbits);
}

// A value of the user's own gets an entry at the end, in place of the one before.
void CDiscEstimate::SelectQuality(int mbits) {
  QComboBox* list = m_widgets.quality;
  if (list->findData(mbits) < 0) {
    // With 7 at index 4, choosing 8 removes it and puts "8 Mbps" there. The four fixed entries
    // stay.
    if (list->count() > fixedEntries) list->removeItem(fixedEntries);
    list->addItem(QString("%1 Mbps").arg(mbits), mbits);
  }
  list->setCurrentIndex(list->findData(mbits));
}

void CDiscEstimate::QualitySelected(int index) {
  const int mbits = m_widgets.quality->itemData(index).toInt();
  // The index is -1 while the list is empty. "Customize" is no rate, so m_quality keeps the last
  // real one for AskForQuality() to return to.
  if (index < 0 || mbits == customize) return;
  m_quality = mbits;
  if (m_output) m_output->SetOutputBitRate(mbits * 1000);
  ShowSize();
}

void CDiscEstimate::AskForQuality(int index) {
  // activated comes only from the user, so setting the entry in code opens no dialog.
  if (m_widgets.quality->itemData(index).toInt() != customize) return;
  VRZCustomDVDQualityDlg dialog(m_widgets.quality->window());
  SelectQuality(dialog.exec() == QDialog::Accepted ? dialog.GetBitRate() : m_quality);
}

// ---- Size

void CDiscEstimate::ShowSize() {
  const bool small = m_widgets.d5->isChecked();
  // Mbit/s times 0.125 is megabytes a second: 4 Mbit/s over 3600 s make 1,800,000,000 bytes, shown
  // as "1.8G". Up to 1000 MB the text stays in M.
  m_size = static_cast<qint64>(m_quality * 0.125 * MB * m_duration.ToSeconds());
  m_widgets.bar->setRatio(small ? 0.5 : 1.0);
  m_widgets.bar->updateEstimateSize(m_size);
  const QString size = m_size / MB <= 1000 ? QString("%1M").arg(m_size / MB)
                                           : QString::number(double(m_size) / GB, 'g', 2) + "G";
  m_widgets.size->setText(m_prefix + size + (small ? "/4.7G" : "/8.5G"));
}
