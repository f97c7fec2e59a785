/*
 * Starts the preview when its page is shown or a rest ends, and stops it when the page is left.
 * Starts go through one single-shot timer, so several requests in a row begin the disc once.
 */
#include "Preview/dvd/VRZDVDPreviewPageWidget.h"

#include "QtBased/widgets/Form.h"
#include "ui_VRZDVDPreviewPageWidget.h"

using namespace std::chrono_literals;

VRZDVDPreviewPageWidget::VRZDVDPreviewPageWidget(QWidget* parent)
    : QWidget(parent),
      m_ui(SetUpForm<Ui_VRZDVDPreviewPageWidget>(this)),
      m_player(new VRZDVDPreviewPlayer(this)) {
  SetWPreviewPlayer(m_player);
  m_player->SetEnablePlayer(true);
  // A title has one source. The Source page lets go of it as long after it was left, so no start may come
  // sooner.
  m_start.setSingleShot(true);
  m_start.setTimerType(Qt::PreciseTimer);
  m_start.setInterval(50ms);
  connect(&m_start, &QTimer::timeout, this, [this] {
    // Checked again here, since the page may have been hidden or put to rest while the timer ran.
    if (isVisible() && !m_resting) m_player->slot_StartPreview();
  });
}

VRZDVDPreviewPageWidget::~VRZDVDPreviewPageWidget() = default;

bool VRZDVDPreviewPageWidget::SetWPreviewPlayer(QWidget* player) {
  if (!player) return false;
  auto* layout = new QHBoxLayout(m_ui->wPreviewPlayer);
  layout->setContentsMargins({});
  layout->addWidget(player);
  return true;
}

void VRZDVDPreviewPageWidget::SetResting(bool resting) {
  m_resting = resting;
  if (resting)
    m_player->StopPlay();
  else
    m_start.start();
}

void VRZDVDPreviewPageWidget::showEvent(QShowEvent* event) {
  QWidget::showEvent(event);
  if (m_left) m_start.start();
}

void VRZDVDPreviewPageWidget::hideEvent(QHideEvent* event) {
  QWidget::hideEvent(event);
  // The receiver answers by writing to m_left, so the connection must be direct. The answer also
  // decides whether the next showEvent starts anew.
  emit signal_BeforeHideShowEvent(m_left);
  if (m_left) QTimer::singleShot(50ms, m_player, &VRZDVDPreviewPlayer::slot_StopPlay);
}
