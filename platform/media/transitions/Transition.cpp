/*
 * Draws the change from one still picture to another over a frame. Set takes the times and paths,
 * and Apply draws, then raises what failed on the way. Between start and end, mix_ says for each
 * pixel which column of either picture it shows and how much of the new one. Both pictures are
 * read once, fitted to the frame's size, and kept until their path or that size changes.
 */
#include "media/transitions/Transition.h"

#include <QPainter>
#include <algorithm>
#include <cmath>
#include <numbers>

#include "KavroBased/service/Exception.h"
#include "media/composite/ClipReader.h"
#include "media/filters/Number.h"

namespace AVBased {

namespace {

// As the slideshow editor places pictures: as large as the frame allows, in its middle, rounded down.
QRect GetPlace(QSize picture, QSize frame) {
  const double frameWidth = frame.width(), frameHeight = frame.height();
  const double width = picture.width(), height = picture.height();
  // The side that fills the frame first sets the scale: 400x300 in 1920x1080 gets 1080 / 300 =
  // 3.6, so it becomes 1440x1080 and starts at column 240.
  const double scale = frameWidth / frameHeight > width / height ? frameHeight / height : frameWidth / width;
  const int fittedWidth = static_cast<int>(width * scale), fittedHeight = static_cast<int>(height * scale);
  return {(frame.width() - fittedWidth) / 2, (frame.height() - fittedHeight) / 2, fittedWidth, fittedHeight};
}

QImage ReadFitted(IAVManager* manager, const std::string& path, QSize frameSize, Failures& failures) {
  QImage canvas(frameSize, QImage::Format_ARGB32_Premultiplied);
  canvas.fill(Qt::transparent);
  // A missing picture leaves the background to be seen, and is not looked for again with every frame.
  failures.Keep([&] {
    ClipReader reader(manager, path);
    if (!reader.Show(0, false)) ThrowPending("There is no picture in " + path);
    unsigned width = 0, height = 0;
    reader.GetFrame()->GetDimension(&width, &height);
    const QRect place = GetPlace({static_cast<int>(width), static_cast<int>(height)}, frameSize);
    FrameScaler scaler;
    // A very thin picture can round down to nothing: 10000x1 in a frame of 1920x1080 gets height
    // 0.
    if (!place.isEmpty())
      QPainter(&canvas).drawImage(place.topLeft(), scaler.Scale(reader.GetFrame(), place.size()));
  });
  return canvas;
}

uint32_t GetPixel(const uint32_t* row, int width, float x) {
  // The test comes before the cast, which would turn -0.5 into column 0. Columns outside the
  // picture are clear.
  return x >= 0 && x < static_cast<float>(width) ? row[static_cast<int>(x)] : 0;
}

}  // namespace

void Transition::Set(std::string_view name, const char* value) {
  const auto setPath = [&](Still& still) {
    // Setting the same path again keeps the fitted picture; a new one drops it, and the next Fit
    // reads the file.
    if (still.path != value) still = {value, {}};
  };
  if (name == "EffectPropSourceDur") duration_ = ToNumber(value, duration_);
  if (name == "EffectPropStartTime") start_ = ToNumber(value, start_);
  if (name == "EffectPropVFPath1") setPath(old_);
  if (name == "EffectPropVFPath2") setPath(next_);
}

void Transition::Apply(IRawVideoFrame* frame, int ms, const Placement&) {
  Draw(frame, ms);
  failures_.Throw();
}

void Transition::Draw(IRawVideoFrame* frame, int ms) {
  unsigned width = 0, height = 0;
  frame->GetDimension(&width, &height);
  const QSize size(static_cast<int>(width), static_cast<int>(height));
  // duration_ is the moment of the end, not a length counted from start_: with 1000 and 3000, ms
  // 2000 is half way. If the start isn't before the end, the old picture stays.
  const double progress = start_ < duration_ ? (ms - start_) / (duration_ - start_) : 0;
  if (progress <= 0) return LayOver(frame, {0, 0}, Fit(old_, size));
  if (progress >= 1) return LayOver(frame, {0, 0}, Fit(next_, size));

  const QImage &old = Fit(old_, size), &next = Fit(next_, size);
  const double turn = 2 * std::numbers::pi * progress;
  const Stage stage{static_cast<float>(width), static_cast<float>(height), static_cast<float>(progress),
                    static_cast<float>(std::sin(turn)), static_cast<float>(std::cos(turn))};
  LayOver(frame, old.rect(), [&](int x, int y, int count, uint32_t* pixels) {
    const auto* oldRow = reinterpret_cast<const uint32_t*>(old.constScanLine(y));
    const auto* nextRow = reinterpret_cast<const uint32_t*>(next.constScanLine(y));
    // The buffer belongs to this call, as rows may be drawn on several threads. Wider rows go
    // through it in parts of 256.
    Mix mixes[256];
    for (int done = 0, part; done < count; done += part) {
      part = std::min(count - done, 256);
      // Half a pixel is added to mean its centre; GetPixel cuts it off again, so 7.5 reads column
      // 7.
      mix_(stage, static_cast<float>(x + done) + 0.5f, static_cast<float>(y) + 0.5f, part, mixes);
      for (int i = 0; i < part; ++i) {
        // Both shares add up to 255, so the sum below can't overflow a channel: 0.5 gives 128 to
        // the new picture and 127 to the old.
        const auto share = static_cast<uint32_t>(std::clamp(mixes[i].next, 0.0f, 1.0f) * 255 + 0.5f);
        pixels[done + i] = Times(GetPixel(oldRow, size.width(), mixes[i].oldX), 255 - share) +
                           Times(GetPixel(nextRow, size.width(), mixes[i].newX), share);
      }
    }
  });
}

const QImage& Transition::Fit(Still& still, QSize size) {
  // A picture that couldn't be read still gives a clear canvas of this size, which keeps it from
  // being read again.
  if (still.fitted.size() != size) still.fitted = ReadFitted(manager_, still.path, size, failures_);
  return still.fitted;
}

}  // namespace AVBased
