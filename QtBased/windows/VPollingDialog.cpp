#include "QtBased/windows/VPollingDialog.h"

#include <QEvent>
#include <utility>

#include "QtBased/windows/MessageBoxes.h"
#include "QtBased/windows/RoomOnScreen.h"

VPollingDialog::VPollingDialog(QWidget* parent, std::chrono::milliseconds interval) : QDialog(parent) {
  setWindowFlags((windowFlags() & ~Qt::WindowMaximizeButtonHint) | Qt::CustomizeWindowHint);
  m_poll.setInterval(interval);
  connect(&m_poll, &QTimer::timeout, this, [this] {
    slot_timer_trigger();
    // By now the dialog stands in its place, and the message goes over it.
    if (!m_warning.isEmpty())
      QTimer::singleShot(0, this,
                         [this, text = std::exchange(m_warning, {})] { ExecWarningMessageBox(this, text); });
  });
}

void VPollingDialog::AnswerWith(QDialogButtonBox* buttons) {
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

void VPollingDialog::WarnWhenShown(const QString& text) { m_warning = text; }

bool VPollingDialog::event(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) ReTranslate();
  return QDialog::event(event);
}

// Not every window manager minimises a dialog's owner with it, and that would wait for a window that nobody
// sees.
void VPollingDialog::changeEvent(QEvent* event) {
  QDialog::changeEvent(event);
  QWidget* owner = parentWidget() ? parentWidget()->window() : nullptr;
  if (event->type() == QEvent::WindowStateChange && owner && owner->isMinimized() != isMinimized())
    owner->setWindowState(owner->windowState() ^ Qt::WindowMinimized);
}

void VPollingDialog::keyPressEvent(QKeyEvent* event) {
  if (!m_fieldKeys.Take(*event)) QDialog::keyPressEvent(event);
}

void VPollingDialog::showEvent(QShowEvent* event) {
  if (!event->spontaneous()) FitScreen(this);
  QDialog::showEvent(event);
  slot_timer_trigger();
  m_poll.start();
}

void VPollingDialog::hideEvent(QHideEvent* event) {
  m_poll.stop();
  // Or it would open again on the button that closed it, and with that as its main one.
  if (QWidget* last = focusWidget(); last && !event->spontaneous()) last->clearFocus();
  QDialog::hideEvent(event);
}
