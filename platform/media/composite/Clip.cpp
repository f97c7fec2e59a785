#include "media/composite/Clip.h"

#include <QImageReader>
#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/CSourceURL.h"
#include "media/filters/VideoFilter.h"
#include "platform/StandIn.h"

namespace AVBased {

namespace {

constexpr uint16_t naturalSize = 65535;
constexpr int64_t mostPixels = 100'000'000;  // stretched further, a clip would only eat the memory

// How far a time lies between two others, from 0 to 1.
double GetPart(int64_t ms, int64_t from, int64_t to) {
  // The span counts as at least 1, so an empty one doesn't divide by zero.
  return std::clamp(static_cast<double>(ms - from) / static_cast<double>(std::max<int64_t>(to - from, 1)),
                    0.0, 1.0);
}

int Between(int from, int to, double part) {
  return static_cast<int>(std::lround(from + (to - from) * part));
}

bool Moves(const tagClipInfo& info) { return info.run_end_time > info.run_start_time; }

QImage Load(const std::string& path) {
  QImageReader reader(QString::fromStdString(path));
  const QImage image = reader.read();
  if (image.isNull())
    Throw(e_FileOperation, "Can't read the picture " + path + ": " + reader.errorString().toStdString());
  return image;
}

QImage AsRing(QImage image) { return image.convertToFormat(QImage::Format_ARGB32_Premultiplied); }

// A picture that knows no transparency cuts by its brightness.
QImage AsMask(QImage image) {
  // Must be asked before the conversion, since the new format always has an alpha channel. Without
  // one, white becomes 255 and keeps the clip, black becomes 0 and cuts it away.
  const bool hasAlpha = image.hasAlphaChannel();
  image = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
  if (hasAlpha) return image;
  for (int y = 0; y < image.height(); ++y) {
    auto* row = reinterpret_cast<QRgb*>(image.scanLine(y));
    std::transform(row, row + image.width(), row, [](QRgb pixel) { return qRgba(0, 0, 0, qGray(pixel)); });
  }
  return image;
}

std::string StandInOf(const char* url) {
  const std::string encoded = CSourceURL(url).GetParam(standInParam);
  return QByteArray::fromPercentEncoding(QByteArray::fromStdString(encoded)).toStdString();
}

}  // namespace

Clip::Clip(IAVManager* manager, const char* url, const tagClipInfo& placement)
    : info(placement), manager_(manager), standIn_(StandInOf(url)), reader_(manager, url) {}

// A shape that can't be read throws once; then it is left out, and not looked for again with every frame.
const QImage& Clip::Shape::Fit(const std::string& newPath, QSize size, QImage (*make)(QImage)) {
  if (path != newPath) {
    path = newPath;
    original = fitted = {};
    if (!path.empty()) original = make(Load(path));
  }
  // Scales from the original each time, so repeated changes of size don't add up to a blur.
  if (!original.isNull() && fitted.size() != size)
    fitted = original.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  return fitted;
}

bool Clip::IsOnScreen(int ms) const {
  // A negative duration has no end. With start 500 and duration 200 the clip shows from 500 to
  // 699. The wider type keeps the subtraction from overflowing.
  return ms >= info.start && (info.duration < 0 || int64_t{ms} - info.start < info.duration);
}

void Clip::Prepare(int ms, std::optional<CErrand::Deadline> patience) {
  // The source time that belongs to ms: at 5000, with start 2000 and offset 300, it is 3300.
  const int due = static_cast<int>(
      std::clamp<int64_t>(int64_t{ms} - info.start + info.watermark_item_offset, 0, INT32_MAX));
  // During a seek the lag grows so that the time stays at the one sought. If 1000 was sought and
  // 1400 is due, the lag is 400; once the film is there, playback keeps this lag and 1440 shows
  // 1040, instead of skipping ahead and seeking again.
  if (seek_) late_ = due - sought_;
  const int time = std::max(due - late_, 0);
  // A finished picture can be reused only while effects, mask and size would give the same result.
  if (!HasSteadyEffects() || mask_.path != info.any_shape_watermark_mask_path ||
      box_ != QSize(info.width, info.height))
    Forget();
  box_ = {info.width, info.height};
  const int loop = info.loop != 0 && !IsStill() ? reader_.GetLength() : 0;
  if (const QImage* known = loop_.Find(loop, time)) {
    picture_ = *known;
    // The picture is no longer the reader's current one, so the next read must fit again even if
    // the reader has not moved on.
    isReaders_ = false;
  } else if (!patience || standIn_.empty() || Reach(time, ms, *patience)) {
    if (reader_.Show(time, info.loop != 0)) isReaders_ = false;
    if (!reader_.GetFrame()) return;  // what was shown last stays
    if (!isReaders_) Fit(reader_.GetFrame(), ms);
    isReaders_ = !picture_.isNull();
    loop_.Keep(loop, time, picture_);
  }
  if (!picture_.isNull()) ring_.Fit(info.any_shape_watermark_mask_ring_path, picture_.size(), AsRing);
}

// False: the film is not there yet. What was shown last stays, at first the stand-in.
bool Clip::Reach(int time, int ms, CErrand::Deadline patience) {
  const bool loop = info.loop != 0;
  if (!seek_) {
    if (reader_.IsNear(time, loop)) return true;
    sought_ = time;
    isReaders_ = false;
    // Time and loop are copied, since the errand outlives this call. Until it is done, Prepare
    // leaves the reader's picture alone.
    seek_ = std::make_unique<CErrand>([=, this] { reader_.Show(time, loop); }, patience);
    if (picture_.isNull())
      Guard([&] {
        ClipReader standIn(manager_, standIn_);
        if (standIn.Show(0, false)) Fit(standIn.GetFrame(), ms);
      });
  }
  if (!seek_->IsDone()) return false;
  // Emptied before the check, so that a failed seek throws once and the next call can start
  // another.
  std::exchange(seek_, nullptr)->Check();
  return true;
}

void Clip::Fit(IRawVideoFrame* frame, int ms) {
  // Comes first, so a size that is refused throws while the last picture is still there.
  const QSize size = GetSize(frame);
  picture_ = {};  // it may live in the scaler's memory
  if (size.isEmpty()) return;
  // Holds the frame that ApplyEffects may return, so it must live until the scaling is done.
  Owned<IRawVideoFrame> copy;
  picture_ = scaler_.Scale(ApplyEffects(frame, ms - info.start, copy), size);
  CutOut(mask_.Fit(info.any_shape_watermark_mask_path, size, AsMask));
}

void Clip::Forget() {
  isReaders_ = false;
  loop_ = {};
}

// Then the same picture of the source always looks the same.
bool Clip::HasSteadyEffects() const {
  // Steady effects cover the whole clip. A filter that isn't a VideoFilter can't be asked whether
  // it follows the time, so it counts as unsteady.
  return std::ranges::all_of(effects, [](const Effect& effect) {
    const auto* filter = dynamic_cast<const VideoFilter*>(effect.filter.get());
    return effect.start <= 0 && effect.duration < 0 && filter && !filter->FollowsTheTime();
  });
}

void Clip::Draw(IRawVideoFrame* frame, int ms, QPoint origin, const QRect& room) const {
  if (picture_.isNull()) return;
  const QPoint place = origin + GetPosition(ms);
  const int opacity = GetOpacity(ms);
  LayOver(frame, place, picture_, opacity, room);
  LayOver(frame, place, ring_.fitted, opacity, room);
}

// The source's picture itself when no effect is on, else a copy: the same picture may be needed again.
IRawVideoFrame* Clip::ApplyEffects(IRawVideoFrame* frame, int ms, Owned<IRawVideoFrame>& copy) {
  for (const Effect& effect : effects) {
    // Here ms counts from the clip's start, and the last moment is included: start 100 with
    // duration 50 is on from 100 to 150.
    if (ms < effect.start || (effect.duration >= 0 && ms - effect.start > effect.duration)) continue;
    // Cloned once, at the first active effect; later ones work on the result of those before.
    if (!copy) copy.reset(NotNull(frame->Clone()));
    constexpr Placement none;
    if (!effect.filter->ProcessFrameInPlace(&none, ms, copy.get()))
      ThrowPending("A picture can't be changed");
  }
  return copy ? copy.get() : frame;
}

void Clip::CutOut(const QImage& mask) {
  if (mask.isNull()) return;
  for (int y = 0; y < picture_.height(); ++y) {
    // The mask was fitted to the picture's size, so rows and columns match. Only its alpha, the
    // top byte, counts.
    const auto* shares = reinterpret_cast<const uint32_t*>(mask.constScanLine(y));
    auto* pixels = reinterpret_cast<uint32_t*>(picture_.scanLine(y));
    for (int x = 0; x < picture_.width(); ++x) pixels[x] = Times(pixels[x], shares[x] >> 24);
  }
}

QSize Clip::GetSize(IRawVideoFrame* frame) const {
  unsigned width = 0, height = 0;
  frame->GetDimension(&width, &height);
  const bool natural = info.width == naturalSize && info.height == naturalSize;
  // Each side can keep the source's own size independently of the other.
  if (info.width != naturalSize) width = info.width;
  if (info.height != naturalSize) height = info.height;
  // Multiplied in 64 bits, as the product may not fit an int. 10000 by 10000 just passes, 20000 by
  // 6000 throws; a picture in its own size is exempt.
  if (!natural && int64_t{width} * height > mostPixels) Throw(e_BadParameter, "A clip is stretched too far");
  return {static_cast<int>(width), static_cast<int>(height)};
}

// Stands still before and after the move. From x 100 to 300 between 1000 and 3000, the time 1500
// is a quarter of the way and gives 150.
QPoint Clip::GetPosition(int ms) const {
  if (!Moves(info)) return {info.x, info.y};
  const double part = GetPart(ms, info.run_start_time, info.run_end_time);
  return {Between(info.x, info.x_end, part), Between(info.y, info.y_end, part)};
}

// Changes during the move; without one, from the clip's first moment on screen to its last.
int Clip::GetOpacity(int ms) const {
  const int begin = info.watermark_transparent_begin, end = info.watermark_transparent_end;
  if (begin == end && begin <= 0) return 255;  // records that were only zeroed
  // A clip without an end fades over its source's length. From 200 to 100, a quarter of the way
  // gives 175.
  const int64_t length = info.duration >= 0 ? info.duration : reader_.GetSource()->GetDuration();
  const double part = Moves(info) ? GetPart(ms, info.run_start_time, info.run_end_time)
                                  : GetPart(ms, info.start, info.start + length);
  return std::clamp(Between(begin, end, part), 0, 255);
}

}  // namespace AVBased
