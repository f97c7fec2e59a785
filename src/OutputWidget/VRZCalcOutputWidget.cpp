#include "OutputWidget/VRZCalcOutputWidget.h"

#include <QEvent>

#include "OutputWidget/CDiscEstimate.h"
#include "ui_VRZCalcOutputWidget.h"

VRZCalcOutputWidget::VRZCalcOutputWidget(QWidget* parent) : QFrame(parent), m_ui(new Ui_VRZCalcOutputWidget) {
  m_ui->setupUi(this);
  m_ui->frameEstimate->setMinimumWidth(474);  // for small screens: as far as a disc's limit
  m_ui->frameEstimate->setMaximumWidth(528);
  m_estimate = new CDiscEstimate(
      {m_ui->cbxQuality, m_ui->lblSize, m_ui->frameEstimate, m_ui->btnD5, m_ui->btnD9}, 10, this);
}

VRZCalcOutputWidget::~VRZCalcOutputWidget() = default;

void VRZCalcOutputWidget::SetOutputMgr(CRZOutputMgr* output) { m_estimate->SetOutputMgr(output); }

void VRZCalcOutputWidget::slot_SourceDurationChanged(CBaseTime titles) {
  m_titles = titles;
  m_estimate->SetDuration(m_titles + m_menus);
}

void VRZCalcOutputWidget::slot_MenuDurationChanged(CBaseTime menus) {
  m_menus = menus;
  m_estimate->SetDuration(m_titles + m_menus);
}

bool VRZCalcOutputWidget::event(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) m_estimate->Retranslate();
  return QFrame::event(event);
}

void VRZCalcOutputWidget::showEvent(QShowEvent* event) {
  QFrame::showEvent(event);
  m_estimate->ShowQuality();
}
