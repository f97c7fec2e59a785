#include "product/CProductConfig.h"

#include <fcntl.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QEvent>
#include <QSocketNotifier>
#include <cerrno>
#include <csignal>

namespace {

// Never closed: a signal may come at any time.
int signalPipe[2] = {-1, -1};

void OnSignal(int) {
  const int before = errno;
  [[maybe_unused]] const ssize_t written = ::write(signalPipe[1], "", 1);
  errno = before;
}

}  // namespace

void CProductConfig::RegisterCallBack(IConfigCallBack* callback) {
  callback_ = callback;
  if (callback && !watching_) Watch();
}

void CProductConfig::Watch() {
  watching_ = true;
  if (signalPipe[0] < 0 && ::pipe2(signalPipe, O_CLOEXEC | O_NONBLOCK) != 0) return;
  auto* notifier = new QSocketNotifier(signalPipe[0], QSocketNotifier::Read, this);
  QObject::connect(notifier, &QSocketNotifier::activated, this, [this] {
    char received[16];
    if (::read(signalPipe[0], received, sizeof received) > 0) Quit();
  });
  // A terminal that closes sends SIGHUP.
  for (const int number : {SIGTERM, SIGINT, SIGHUP}) {
    struct sigaction action {};
    action.sa_handler = OnSignal;
    action.sa_flags = SA_RESTART;
    ::sigaction(number, &action, nullptr);
  }
  QCoreApplication::instance()->installEventFilter(this);
}

// The end of the desktop's session comes as this event. What comes before it, the wish that everybody saves,
// may be called off by anybody, and is also sent to sessions that go on.
bool CProductConfig::eventFilter(QObject*, QEvent* event) {
  const bool ends = callback_ && event->type() == QEvent::Quit && event->spontaneous();
  if (ends) Quit();
  return ends;
}

void CProductConfig::Quit() {
  if (callback_) callback_->QuitApp(QuitRequested);
}
