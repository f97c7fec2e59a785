/*
 * Turns clicks on the tools into signals and keeps the tools enabled or disabled by polling. While
 * the bar is shown, a timer sends a query signal for each of four tools every 100 ms, and the
 * receiver answers through the bool reference. The answer is read as soon as the emit returns, so
 * receivers have to be connected directly, not queued.
 */
#include "MenuEditWidget/VMenuEditToolBar.h"

#include <QEvent>

#include "ui_VMenuEditToolBar.h"

using namespace std::chrono_literals;

VMenuEditToolBar::VMenuEditToolBar(QWidget* parent) : QFrame(parent), m_ui(new Ui_VMenuEditToolBar) {
  m_ui->setupUi(this);
  setFixedSize(30, 100);  // until the skin says otherwise
  connect(m_ui->btnAddText, &QToolButton::clicked, this, &VMenuEditToolBar::signal_AddText);
  connect(m_ui->btnCustomizeBGMusic, &QToolButton::clicked, this, &VMenuEditToolBar::signal_EditBGMusic);
  connect(m_ui->btnCustomizeBG, &QToolButton::clicked, this, &VMenuEditToolBar::signal_EditBGFrame);
  connect(m_ui->btnCustomizeThumbnail, &QToolButton::clicked, this,
          &VMenuEditToolBar::signal_CustomizeThumbnail);
  connect(m_ui->btnSwitchRatio, &QToolButton::clicked, this,
          [this](bool wide) { emit signal_SwitchRatio(wide ? e_Ratio16x9 : e_Ratio4x3); });
  connect(&m_poll, &QTimer::timeout, this, &VMenuEditToolBar::slot_timer_trigger);
}

// Defined here because the unique_ptr needs the complete Ui class to delete it.
VMenuEditToolBar::~VMenuEditToolBar() = default;

void VMenuEditToolBar::SetDVDRatio(DVDFrameRatio ratio) {
  // setChecked doesn't emit clicked, so signal_SwitchRatio stays silent.
  m_ui->btnSwitchRatio->setChecked(ratio == e_Ratio16x9);
}

void VMenuEditToolBar::Retranslate() { m_ui->retranslateUi(this); }

void VMenuEditToolBar::slot_timer_trigger() {
  const auto ask = [this](auto query, QWidget* tool) {
    // Stays false if no slot writes to it.
    bool enable = false;
    emit(this->*query)(enable);
    tool->setEnabled(enable);
  };
  ask(&VMenuEditToolBar::signal_queryEnableAddText, m_ui->btnAddText);
  ask(&VMenuEditToolBar::signal_queryEnableBGMusic, m_ui->btnCustomizeBGMusic);
  ask(&VMenuEditToolBar::signal_queryEnableBGFrame, m_ui->btnCustomizeBG);
  ask(&VMenuEditToolBar::signal_queryEnableCustomBGThumbnail, m_ui->btnCustomizeThumbnail);
}

void VMenuEditToolBar::changeEvent(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) Retranslate();
  QFrame::changeEvent(event);
}

void VMenuEditToolBar::showEvent(QShowEvent* event) {
  m_poll.start(100ms);
  QFrame::showEvent(event);
}

void VMenuEditToolBar::hideEvent(QHideEvent* event) {
  QFrame::hideEvent(event);
  // A hidden bar needs no answers; the next showEvent starts the timer again.
  m_poll.stop();
}
