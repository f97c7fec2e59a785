#pragma once

#include <QImage>
#include <atomic>
#include <memory>
#include <mutex>

class QWidget;

// What a registered widget shows. Drivers share it, so that it outlives the widget.
struct VideoSurface : std::enable_shared_from_this<VideoSurface> {
  std::mutex mutex;           // guards widget and shown
  QWidget* widget = nullptr;  // null: it has gone
  QImage shown;
  std::atomic<double> pixelRatio = 1;
  bool presented = false;  // since the last paint; the GUI thread's

  void Show(QImage& drawn);  // any thread; gives back a picture to draw the next one in
};

std::shared_ptr<VideoSurface> FindVideoSurface(const void* widget);  // null: not registered
