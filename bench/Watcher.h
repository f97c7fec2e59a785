#pragma once

#include <QApplication>
#include <set>

#include "Preview/VRZFramePlayer.h"

// Notes the time stamps of the pictures that reach the window.
class Watcher final : public QObject {
 public:
  explicit Watcher(VRZFramePlayer* player) : Watcher(player, player) {}
  Watcher(VRZFramePlayer* player, QWidget* window) : player_(player) { window->installEventFilter(this); }
  std::set<long long> seen;

  void WaitFor(auto condition) {
    while (!condition()) QApplication::processEvents(QEventLoop::WaitForMoreEvents);
  }

 private:
  bool eventFilter(QObject*, QEvent* event) override {
    long long stamp = 0;
    int duration = 0;
    if (event->type() == QEvent::Paint && player_->GetCurPicBorderTime(stamp, duration)) seen.insert(stamp);
    return false;
  }
  VRZFramePlayer* const player_;
};
