/*
 * Passes finished pictures from drivers to the widgets that paint them. A registry maps a widget
 * to its VideoSurface; Show puts a picture in from the driver's side, and PaintVideoSurface takes
 * it out. The registry and each surface have their own mutex, and the two are not held together
 * here.
 */
#include "player/VideoSurface.h"

#include <QPainter>
#include <QWidget>
#include <map>

#include "platform/IVideoDriver.h"

namespace {

std::mutex registering;
std::map<const void*, std::shared_ptr<VideoSurface>>& Surfaces() {
  static std::map<const void*, std::shared_ptr<VideoSurface>> surfaces;
  return surfaces;
}

}  // namespace

std::shared_ptr<VideoSurface> FindVideoSurface(const void* widget) {
  const std::lock_guard lock(registering);
  const auto found = Surfaces().find(widget);
  return found == Surfaces().end() ? nullptr : found->second;
}

void VideoSurface::Show(QImage& drawn) {
  const std::lock_guard lock(mutex);
  shown.swap(drawn);
  // The lock is still held, so UnregisterVideoSurface can't clear the widget between this test and
  // the posting. The posted call keeps the surface alive and tests the widget again, as it may go
  // in the meantime.
  if (!widget) return;
  QMetaObject::invokeMethod(
      widget,
      [self = shared_from_this()] {
        self->presented = true;
        if (self->widget) self->widget->update();
      },
      Qt::QueuedConnection);
}

void RegisterVideoSurface(QWidget* widget) {
  auto surface = std::make_shared<VideoSurface>();
  surface->widget = widget;
  surface->pixelRatio = widget->devicePixelRatioF();
  const std::lock_guard lock(registering);
  Surfaces()[widget] = std::move(surface);
}

void UnregisterVideoSurface(QWidget* widget) {
  const std::shared_ptr<VideoSurface> surface = FindVideoSurface(widget);
  if (!surface) return;
  {
    const std::lock_guard lock(surface->mutex);
    surface->widget = nullptr;
  }
  const std::lock_guard lock(registering);
  Surfaces().erase(widget);
}

bool PaintVideoSurface(QWidget* widget, QPainter& painter) {
  const std::shared_ptr<VideoSurface> surface = FindVideoSurface(widget);
  if (!surface) return false;
  surface->pixelRatio = widget->devicePixelRatioF();
  QImage shown;
  {
    const std::lock_guard lock(surface->mutex);
    // Copying a QImage shares its pixels, so the lock is short and a driver can go on while this
    // one is painted.
    shown = surface->shown;
  }
  for (const QRect& bare : QRegion(widget->rect()) - QRect({}, shown.deviceIndependentSize().toSize()))
    painter.fillRect(bare, Qt::black);
  if (!shown.isNull()) painter.drawImage(0, 0, shown);
  // True once after a Show; repaints for other reasons give false.
  return std::exchange(surface->presented, false);
}
