/*
 * Draws frames, rectangles and lines into a picture in memory and hands it to the widget that
 * shows it. SetOutputRect sizes the picture, the drawing methods paint on it through Draw, and
 * Present swaps it with the one in the shared VideoSurface. After Present the driver holds what
 * was shown before, a null picture the first time, so SetOutputRect has to come before the next
 * drawing. Callers count in the window's units; the surface's pixelRatio turns these into real
 * pixels.
 */
#include <QPainter>
#include <QPen>
#include <cmath>

#include "KavroBased/service/Guard.h"
#include "frame/StillPicture.h"
#include "platform/FrameHelpers.h"
#include "platform/IVideoDriver.h"
#include "platform/Owned.h"
#include "player/VideoSurface.h"

using namespace AVBased;

namespace {

QRectF ToQt(const rect_t& area) { return {QPointF(area.left, area.top), QPointF(area.right, area.bottom)}; }
QColor ToQt(const color_t& color) { return {color.r, color.g, color.b, color.a}; }

// A dash pattern as a pen has it: lengths on and off in turn, from the lowest bit on.
QList<qreal> ToDashes(unsigned short pattern) {
  // Runs are counted from bit 0 and the first one is a dash. 0x00FF gives 8, 8; 0xF0F0 begins with
  // off bits, so a dash of length 0 comes first: 0, 4, 4, 4, 4, and then a closing 0.
  QList<qreal> dashes;
  bool on = true;
  int length = 0;
  for (int bit = 0; bit < 16; ++bit, ++length) {
    if ((pattern >> bit & 1) == on) continue;
    dashes.append(length);
    on = !on;
    length = 0;
  }
  dashes.append(length);
  // A pen wants pairs of dash and gap, so a last dash gets a gap of no length.
  if (dashes.size() % 2) dashes.append(0);
  return dashes;
}

class CVideoDriver final : public IVideoDriver {
 public:
  explicit CVideoDriver(std::shared_ptr<VideoSurface> surface)
      : surface_(std::move(surface)), part_(CreateRawVideoFrameFiller()) {}

  void Free() override { delete this; }

  // A picture of the size of the window is drawn anew each time, in real pixels of the screen.
  void SetOutputRect(const rect_t* area) override {
    Guard([&] {
      output_ = ToQt(*NotNull(area));
      const double ratio = surface_->pixelRatio;
      // The picture reaches from the window's corner to the far edges of the area, rounded up: a
      // right edge of 333 at a ratio of 1.5 is 499.5, which makes 500 columns.
      const QSize size(static_cast<int>(std::ceil(output_.right() * ratio)),
                       static_cast<int>(std::ceil(output_.bottom() * ratio)));
      // A picture that came back from Present is used again while its size fits. A new QImage
      // starts with undefined contents, hence the black.
      if (picture_.size() != size) {
        picture_ = QImage(size, QImage::Format_RGB32);
        picture_.fill(Qt::black);
      }
      picture_.setDevicePixelRatio(ratio);
    });
  }

  void Clear() override { picture_.fill(Qt::black); }

  void FillRect(const rect_t* area, const color_t* color) override {
    Draw([&](QPainter& painter) { painter.fillRect(ToQt(*NotNull(area)), ToQt(*NotNull(color))); });
  }

  void DrawLine(const point_t* from, const point_t* to, const color_t* color, unsigned short pattern,
                unsigned short width) override {
    Draw([&](QPainter& painter) {
      const bool solid = pattern == 0xFFFF;
      // Flat caps keep dashes at their length; square ones would grow into the gaps.
      QPen pen(ToQt(*NotNull(color)), width, Qt::SolidLine, solid ? Qt::SquareCap : Qt::FlatCap);
      if (!solid) pen.setDashPattern(ToDashes(pattern));
      painter.setPen(pen);
      painter.drawLine(QPointF(NotNull(from)->x, from->y), QPointF(NotNull(to)->x, to->y));
    });
  }

  void DrawFrame(IRawVideoFrame* frame, const rect_t* source, const rect_t* target) override {
    Draw([&](QPainter& painter) {
      const double ratio = picture_.devicePixelRatio();
      const QRectF area = ToQt(*NotNull(target));
      const QRect pixels(QPointF(area.topLeft() * ratio).toPoint(), QSizeF(area.size() * ratio).toSize());
      unsigned width = 0, height = 0;
      NotNull(frame)->GetDimension(&width, &height);
      const QRect whole(0, 0, static_cast<int>(width), static_cast<int>(height));
      const QRect seen = source ? ToQt(*source).toAlignedRect() & whole : whole;
      // Where many lines of a film make one, every second is enough.
      const bool isFilm = !frame->GetInterface(stillPictureName);
      // For example, 2160 lines shown on 540 are read at every second line, which leaves 1080 to
      // the scaler.
      const unsigned step = isFilm && seen.height() >= 4 * pixels.height() ? 2 : 1;
      IRawVideoFrame* part = source || step > 1 ? Cut(frame, seen, step) : frame;
      if (!part || pixels.isEmpty()) return;
      // Scaled and turned into colours in one go.
      if (!scaler_ || pixels.size() != scaled_) {
        // The converter is made for one output size and kept until that changes.
        scaled_ = pixels.size();
        scaler_.reset(CreateImageConverterEx(pfBGRA, static_cast<unsigned>(scaled_.width()),
                                             static_cast<unsigned>(scaled_.height()), 0));
      }
      IRawVideoFrame* drawn = scaler_ ? scaler_->Convert(part) : nullptr;
      if (!drawn) ThrowPending("The picture can't be shown");
      unsigned stride = 0;
      const uint8_t* bytes = drawn->GetBuffer(0, nullptr, &stride, nullptr);
      const bool clear = frame->GetPixelFormat() == pfBGRA;
      // The image wraps these bytes without copying them, so it must not outlive this call. Alpha
      // counts for frames that came as BGRA; Format_RGB32 ignores it.
      QImage image(bytes, scaled_.width(), scaled_.height(), static_cast<qsizetype>(stride),
                   clear ? QImage::Format_ARGB32 : QImage::Format_RGB32);
      // The painter already scales by the ratio of the picture; undoing that puts the frame down
      // pixel for pixel.
      painter.scale(1 / ratio, 1 / ratio);
      painter.drawImage(pixels.topLeft(), drawn->IsTopDown() ? image : image.mirrored());
    });
  }

  void Present() override { surface_->Show(picture_); }

 private:
  ~CVideoDriver() = default;

  template <class F>
  void Draw(F draw) {
    Guard([&] {
      // Nothing to paint on before SetOutputRect, or after the first Present until it is called
      // again.
      if (picture_.isNull()) return;
      QPainter painter(&picture_);
      painter.setClipRect(output_);
      draw(painter);
    });
  }

  // The same memory, seen through a window. Chroma is shared by two columns and rows: the window keeps them
  // together.
  IRawVideoFrame* Cut(IRawVideoFrame* frame, QRect area, unsigned step) {
    unsigned width = 0, height = 0;
    frame->GetDimension(&width, &height);
    area.setTopLeft({area.left() & ~1, area.top() & ~1});
    if (area.isEmpty()) return nullptr;
    const auto left = static_cast<unsigned>(area.left()),
               above =
                   static_cast<unsigned>(frame->IsTopDown() ? area.top() : int(height) - area.bottom() - 1);
    part_->Init(frame->GetPixelFormat(), static_cast<unsigned>(area.width()),
                static_cast<unsigned>(area.height()) / step, frame->IsTopDown());
    for (unsigned i = 0; i < frame->GetBufferCount(); ++i) {
      unsigned rowBytes = 0, stride = 0, rows = 0;
      uint8_t* plane = frame->GetBuffer(i, &rowBytes, &stride, &rows);
      part_->SetPlane(i, plane + size_t{stride} * (above * rows / height) + left * rowBytes / width,
                      stride * step);
    }
    return part_->GetFrame();
  }

  const std::shared_ptr<VideoSurface> surface_;
  QImage picture_;
  QRectF output_;
  Owned<IImageConverter> scaler_;
  QSize scaled_;
  Owned<IVideoFrameFiller> part_;
};

}  // namespace

IVideoDriver* CreateVideoDriver(const VideoDriverDesc* desc) {
  return Guard<IVideoDriver*>(nullptr, [&] {
    std::shared_ptr<VideoSurface> surface = FindVideoSurface(NotNull(desc)->window);
    if (!surface) Throw(e_BadParameter, "The window shows no video");
    return new CVideoDriver(std::move(surface));
  });
}
