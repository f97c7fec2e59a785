/*
 * Cuts margins off pictures and puts new ones around them. The setters only store numbers; Process
 * combines them with the size of each picture into one Span for the columns and one for the lines.
 * It then gets a result of the new size, copies the kept rectangle plane by plane and passes the
 * attributes on. The result belongs to the object and is used again, so a caller must be done with
 * it before the next Process.
 */
#include <algorithm>
#include <cstring>
#include <memory>

#include "KavroBased/service/Guard.h"
#include "frame/FFmpegFrame.h"
#include "platform/FrameHelpers.h"

using AVBased::CRawVideoFrame;
using AVBased::IRawVideoFrame;

namespace {

constexpr unsigned smallest = 2, largest = 16384;  // pixels that a cut leaves, and that pads may add up to

// One direction of the cut, in pixels; CopyPlane turns them into bytes and lines of each plane.
struct Span {
  unsigned from = 0, to = 0, length = 0;  // where the kept pixels lie in the source and in the result
  unsigned size = 0;                      // of the result

  // Cuts that are too large are shortened, the first one having precedence, while pads that are
  // too large are refused. Of 100 pixels with cuts of 90 and 20, 98 can go: from is 90, the second
  // cut shrinks to 8 and length is 2. A picture of 2 pixels or fewer isn't cut.
  Span(unsigned whole, unsigned cropBefore, unsigned cropAfter, unsigned padBefore, unsigned padAfter) {
    const unsigned cuttable = whole > smallest ? whole - smallest : 0;
    from = std::min(cropBefore, cuttable);
    length = whole - from - std::min(cropAfter, cuttable - from);
    to = padBefore;
    size = to + length + padAfter;
    if (size > largest) Throw(e_BadParameter, "The picture's margins are too large");
  }
};

class CCropPan final : public ICropPan {
 public:
  void SetCropLeft(unsigned pixels) override { crop_.left = pixels; }
  void SetCropTop(unsigned pixels) override { crop_.top = pixels; }
  void SetCropRight(unsigned pixels) override { crop_.right = pixels; }
  void SetCropBottom(unsigned pixels) override { crop_.bottom = pixels; }
  void SetPadLeft(unsigned pixels) override { pad_.left = pixels; }
  void SetPadTop(unsigned pixels) override { pad_.top = pixels; }
  void SetPadRight(unsigned pixels) override { pad_.right = pixels; }
  void SetPadBottom(unsigned pixels) override { pad_.bottom = pixels; }

  IRawVideoFrame* Process(IRawVideoFrame* frame) override {
    return Guard<IRawVideoFrame*>(nullptr, [&]() -> IRawVideoFrame* {
      unsigned width = 0, height = 0;
      NotNull(frame)->GetDimension(&width, &height);
      const Span x(width, crop_.left, crop_.right, pad_.left, pad_.right);
      const Span y(height, crop_.top, crop_.bottom, pad_.top, pad_.bottom);
      Prepare(frame->GetPixelFormat(), x.size, y.size);
      result_->SetTopDown(frame->IsTopDown());
      for (unsigned i = 0; i < frame->GetBufferCount(); ++i) CopyPlane(frame, i, x, y);
      // Must come before the next two settings, as it also copies the source's aspect ratio and
      // border, which they replace.
      CopyAttributes(frame, result_.get());
      // Keeps the shape of the pixels: cutting 1920 x 1080 at 16:9 to 1440 x 1080 gives 16/9 *
      // 1440/1920 = 4/3.
      result_->SetDAR(frame->GetDAR() * x.size / width * height / y.size);
      int border[4] = {static_cast<int>(pad_.left), static_cast<int>(pad_.top), static_cast<int>(pad_.right),
                       static_cast<int>(pad_.bottom)};
      result_->SetBorderData(border, sizeof border);
      return result_.get();
    });
  }

  void Release() override { delete this; }

 private:
  struct Edges {
    unsigned left = 0, top = 0, right = 0, bottom = 0;
  };

  // The memory is kept: fresh pages would cost more than all the copying.
  void Prepare(unsigned format, unsigned width, unsigned height) {
    unsigned hadWidth = 0, hadHeight = 0;
    if (result_) result_->GetDimension(&hadWidth, &hadHeight);
    if (result_ && result_->GetPixelFormat() == format && hadWidth == width && hadHeight == height)
      result_->Clear();  // the pads may have been drawn on
    else
      result_.reset(CRawVideoFrame::Allocate(format, width, height, false));
  }

  void CopyPlane(IRawVideoFrame* frame, unsigned plane, const Span& x, const Span& y) {
    const CRawVideoFrame::FrameBuffer& to = result_->GetBuffer(plane);
    unsigned rowBytes = 0, stride = 0, rows = 0;
    const uint8_t* from = frame->GetBuffer(plane, &rowBytes, &stride, &rows);
    // A fraction in one number: bytes in the low 16 bits, the pixels they cover in the high ones.
    // One byte for two pixels is 0x20001.
    const unsigned numerator = to.bytesPerPixel & 0xFFFF, denominator = to.bytesPerPixel >> 16;
    // Both are divisors below.
    if (denominator == 0 || to.verticalFactor == 0) return;
    const auto column = [&](unsigned pixels) { return pixels / denominator * numerator; };
    const auto line = [&](unsigned pixels) { return pixels / to.verticalFactor; };

    // Chroma starts and ends at the last whole sample.
    const unsigned fromX = column(x.from), toX = column(x.to);
    // The difference of the rounded ends, not the rounded length: with a byte for two pixels, 5
    // pixels placed at 3 take 4 - 1 = 3 bytes, not 2. The second limit keeps the copy within the
    // source's row, and its inner min keeps the subtraction from wrapping below 0.
    const unsigned bytes = std::min(column(x.to + x.length) - toX, rowBytes - std::min(fromX, rowBytes));
    // Lines of a bottom-up picture count from the bottom.
    const bool down = frame->IsTopDown();
    const unsigned lines = std::min(line(y.to + y.length) - line(y.to), rows - std::min(line(y.from), rows));
    // With 100 rows, 10 cut at the top and 80 kept, a bottom-up picture is read from row 100 - 10
    // - 80 = 10.
    const unsigned fromY = down ? line(y.from) : rows - line(y.from) - lines;
    const unsigned toY = down ? line(y.to) : to.rows - line(y.to) - lines;
    for (unsigned i = 0; i < lines; ++i)
      std::memcpy(to.data + size_t{to.stride} * (toY + i) + toX, from + size_t{stride} * (fromY + i) + fromX,
                  bytes);
  }

  Edges crop_, pad_;
  std::unique_ptr<CRawVideoFrame> result_;  // lent out until the next picture
};

}  // namespace

ICropPan* CreateRawVideoFrameCropPan() {
  return Guard<ICropPan*>(nullptr, [] { return new CCropPan; });
}
