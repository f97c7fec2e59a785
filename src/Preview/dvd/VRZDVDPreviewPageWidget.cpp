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
}

VRZDVDPreviewPageWidget::~VRZDVDPreviewPageWidget() = default;

bool VRZDVDPreviewPageWidget::SetWPreviewPlayer(QWidget* player) {
  if (!player) return false;
  auto* layout = new QHBoxLayout(m_ui->wPreviewPlayer);
  layout->setContentsMargins({});
  layout->addWidget(player);
  return true;
}

// The Source page waits as long, so the one that is left lets go of a title before the other takes it.
void VRZDVDPreviewPageWidget::StartSoon() {
  QTimer::singleShot(50ms, this, [this] {
    if (isVisible() && !m_resting) m_player->slot_StartPreview();
  });
}

void VRZDVDPreviewPageWidget::SetResting(bool resting) {
  m_resting = resting;
  resting ? m_player->StopPlay() : StartSoon();
}

void VRZDVDPreviewPageWidget::showEvent(QShowEvent* event) {
  QWidget::showEvent(event);
  if (m_left) StartSoon();
}

void VRZDVDPreviewPageWidget::hideEvent(QHideEvent* event) {
  QWidget::hideEvent(event);
  emit signal_BeforeHideShowEvent(m_left);
  if (m_left) QTimer::singleShot(50ms, m_player, &VRZDVDPreviewPlayer::slot_StopPlay);
}
