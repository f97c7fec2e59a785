/*
 * Joins the durations of titles and menus and leaves quality, text and bar to a CDiscEstimate that
 * works on this form's widgets. Both duration slots store their part and pass on the sum. Resizing
 * adapts the ruler; showing the widget reads the quality from the output manager, which therefore
 * has to be set before.
 */
#include "OutputWidget/VRZCalcOutputWidget.h"

#include <QEvent>

#include "OutputWidget/CDiscEstimate.h"
#include "ui_VRZCalcOutputWidget.h"

namespace {

constexpr int ticksToLimit = 48;  // of the ruler, to just behind the mark where a disc is full

}  // namespace

VRZCalcOutputWidget::VRZCalcOutputWidget(QWidget* parent) : QFrame(parent), m_ui(new Ui_VRZCalcOutputWidget) {
  m_ui->setupUi(this);
  m_ui->frameEstimate->setMinimumWidth(9 * ticksToLimit);
  m_ui->frameEstimate->setMaximumWidth(528);
  m_estimate = new CDiscEstimate(
      {m_ui->cbxQuality, m_ui->lblSize, m_ui->frameEstimate, m_ui->btnD5, m_ui->btnD9}, 10, this);
}

VRZCalcOutputWidget::~VRZCalcOutputWidget() = default;

void VRZCalcOutputWidget::SetOutputMgr(CRZOutputMgr* output) { m_estimate->SetOutputMgr(output); }
// Checking the button is enough: the estimate listens to btnD5 and redraws when it changes.
void VRZCalcOutputWidget::setRatio(double ratio) {
  (ratio < 1 ? m_ui->btnD5 : m_ui->btnD9)->setChecked(true);
}
void VRZCalcOutputWidget::updateEstimateSize() { m_estimate->SetDuration(m_titles + m_menus); }
void VRZCalcOutputWidget::initDVDQualityInfo() { m_estimate->initDVDQualityInfo(); }
void VRZCalcOutputWidget::Retranslate() { m_estimate->Retranslate(); }

void VRZCalcOutputWidget::slot_SourceDurationChanged(CBaseTime titles) {
  m_titles = titles;
  updateEstimateSize();
}

void VRZCalcOutputWidget::slot_MenuDurationChanged(CBaseTime menus) {
  m_menus = menus;
  updateEstimateSize();
}

bool VRZCalcOutputWidget::event(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) Retranslate();
  return QFrame::event(event);
}

// On a small screen the ruler gives way to the texts.
void VRZCalcOutputWidget::resizeEvent(QResizeEvent* event) {
  QFrame::resizeEvent(event);
  // Whole pixels for a tick: the least width, 432, gives 9, and 528 would give 11 but is held at
  // 10.
  m_ui->frameEstimate->SetPixInterval(std::min(m_ui->frameEstimate->width() / ticksToLimit, 10));
  updateEstimateSize();
}

void VRZCalcOutputWidget::showEvent(QShowEvent* event) {
  QFrame::showEvent(event);
  m_estimate->ShowQuality();
}
