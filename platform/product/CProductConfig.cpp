#include "product/CProductConfig.h"

#include <fcntl.h>
#include <unistd.h>

#include <QGuiApplication>
#include <QSessionManager>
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
  auto* notifier = new QSocketNotifier(signalPipe[0], QSocketNotifier::Read, &context_);
  QObject::connect(notifier, &QSocketNotifier::activated, &context_, [this] {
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
  if (auto* app = qobject_cast<QGuiApplication*>(QCoreApplication::instance()))
    QObject::connect(app, &QGuiApplication::commitDataRequest, &context_, [this] { Quit(); });
}

void CProductConfig::Quit() {
  if (callback_) callback_->QuitApp(QuitRequested);
}
