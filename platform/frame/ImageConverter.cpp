extern "C" {
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

#include <algorithm>
#include <cstring>
#include <memory>
#include <utility>

#include "KavroBased/service/Guard.h"
#include "frame/FFmpegFrame.h"
#include "frame/ScalerTo420.h"
#include "frame/StillPicture.h"
#include "platform/FrameHelpers.h"

using AVBased::CRawVideoFrame;
using AVBased::IRawVideoFrame;

namespace {

// A frame's pointers and strides in the arrays that swscale takes. They are borrowed, so the frame
// must outlive them.
struct Planes {
  uint8_t* data[4] = {};
  int strides[4] = {};

  explicit Planes(IRawVideoFrame* frame) {
    for (unsigned i = 0; i < 4; ++i) {
      unsigned stride = 0;
      data[i] = frame->GetBuffer(i, nullptr, &stride, nullptr);
      strides[i] = static_cast<int>(stride);
    }
  }
};

// Frames hold no chroma for the last column and row of an odd size, but the scaler reads it.
std::unique_ptr<CRawVideoFrame> WithWholeChroma(IRawVideoFrame* frame, unsigned width, unsigned height) {
  // Sizes are rounded up to multiples of four, 5 to 8 for instance, which is enough for chroma
  // that covers up to four pixels.
  auto whole = std::unique_ptr<CRawVideoFrame>(
      CRawVideoFrame::Allocate(frame->GetPixelFormat(), (width + 3) / 4 * 4, (height + 3) / 4 * 4, false));
  for (unsigned i = 0; i < frame->GetBufferCount(); ++i) {
    unsigned rowBytes = 0, stride = 0, rows = 0, toBytes = 0, toStride = 0, toRows = 0;
    const uint8_t* from = frame->GetBuffer(i, &rowBytes, &stride, &rows);
    uint8_t* to = whole->GetBuffer(i, &toBytes, &toStride, &toRows);
    if (rowBytes == 0 || rows == 0) continue;  // stays neutral
    for (unsigned y = 0; y < toRows; ++y, to += toStride) {
      // Rows past the end repeat the last one, and the line below does the same with the last
      // byte. A chroma row for a width of 5 has 2 bytes where 4 are wanted, so bytes 2 and 3 take
      // the value of byte 1. This suits only planes with one byte for each sample, as in the
      // formats with reduced chroma.
      std::memcpy(to, from + size_t{stride} * std::min(y, rows - 1), rowBytes);
      std::memset(to + rowBytes, to[rowBytes - 1], toBytes - rowBytes);
    }
  }
  return whole;
}

// Between frames of one layout.
void CopyPixels(CRawVideoFrame& from, CRawVideoFrame& to) {
  for (unsigned i = 0; i < from.GetBufferCount(); ++i) {
    const CRawVideoFrame::FrameBuffer& plane = from.GetBuffer(i);
    // Copies whole planes with their padding, so both frames need equal strides and row counts.
    std::memcpy(to.GetBuffer(i).data, plane.data, size_t{plane.stride} * plane.rows);
  }
}

// Converts pictures to one format, and to one size if that is given. Results of stills that come
// again are kept, to save scaling them each time.
class CImageConverter final : public IImageConverter {
 public:
  CImageConverter(unsigned format, unsigned width, unsigned height, bool smooth)
      : format_(format), width_(width), height_(height), smooth_(smooth) {
    // Also refuses AV_PIX_FMT_NONE, so the descriptor read next is not null.
    if (!sws_isSupportedOutput(ToAVPixelFormat(format))) Throw(e_BadParameter, "Bad pixel format");
    keepsAlpha_ = av_pix_fmt_desc_get(ToAVPixelFormat(format))->flags & AV_PIX_FMT_FLAG_ALPHA;
  }
  ~CImageConverter() { sws_freeContext(scaler_); }

  IRawVideoFrame* Convert(IRawVideoFrame* frame) override {
    return Guard<IRawVideoFrame*>(nullptr, [&]() -> IRawVideoFrame* {
      auto* still =
          static_cast<AVBased::IStillPicture*>(NotNull(frame)->GetInterface(AVBased::stillPictureName));
      // A still is scaled the first and second time; the second result is kept, and from the third
      // on it is copied. The stored ID is 0 while work goes on, so that after an exception the
      // next frame doesn't count as a repetition.
      const uint64_t id = still ? still->GetStillID() : 0, before = std::exchange(stillID_, 0);
      if (id == 0 || id != before) still_.reset();
      // While still_ exists, result_ isn't allocated anew, so their layouts agree. The copy also
      // wipes off what the caller drew.
      if (still_) {
        CopyPixels(*still_, *result_);
      } else {
        Scale(frame);
        // What comes twice will come again. The result itself is the caller's to draw on.
        if (id != 0 && id == before) still_ = std::make_unique<CRawVideoFrame>(*result_);
      }
      stillID_ = id;
      result_->SetTopDown(frame->IsTopDown());
      CopyAttributes(frame, result_.get());
      return result_.get();
    });
  }

  void Release() override { delete this; }

 private:
  void Scale(IRawVideoFrame* frame) {
    // Declared out here because frame may point to it until the scaling is done.
    Owned<IRawVideoFrame> onBlack;
    // Without this, dropping the alpha would bring out the colours stored under transparent
    // pixels. The blending is done on a clone, so the caller's frame keeps its pixels.
    if (!keepsAlpha_ && AVBased::IsTransparent(frame)) {
      onBlack.reset(NotNull(frame->Clone()));
      AVBased::PutOnBlack(onBlack.get());
      frame = onBlack.get();
    }
    unsigned width = 0, height = 0;
    frame->GetDimension(&width, &height);
    const unsigned format = frame->GetPixelFormat();
    // A 0 takes over the source's measure, each by itself: 640 and 0 turn 1280 x 720 into 640 x
    // 720.
    const unsigned toWidth = width_ ? width_ : width, toHeight = height_ ? height_ : height;
    int shiftX = 0, shiftY = 0;
    av_pix_fmt_get_chroma_sub_sample(ToAVPixelFormat(format), &shiftX, &shiftY);
    std::unique_ptr<CRawVideoFrame> whole;
    // With a shift of 1 the size must be a multiple of 2, so a width of 5 needs the padded copy.
    // The scaler is still told the true size and thus leaves the padding out of the picture.
    if (width % (1u << shiftX) || height % (1u << shiftY)) whole = WithWholeChroma(frame, width, height);

    unsigned hadWidth = 0, hadHeight = 0;
    if (result_) result_->GetDimension(&hadWidth, &hadHeight);
    // The format needs no comparison, since it can't change during the converter's life.
    if (hadWidth != toWidth || hadHeight != toHeight)
      result_.reset(CRawVideoFrame::Allocate(format_, toWidth, toHeight, false));

    // Only now, because the allocation above replaces the memory these point to.
    const Planes from(whole ? whole.get() : frame), to(result_.get());
    if (smooth_ && format_ == AVBased::pfYUV420P)
      return to420_.Scale(from.data, from.strides, {static_cast<int>(width), static_cast<int>(height)},
                          ToAVPixelFormat(format), to.data, to.strides,
                          {static_cast<int>(toWidth), static_cast<int>(toHeight)});
    // Returns the old context if nothing has changed, and otherwise frees it and makes another.
    // Its result must therefore always replace scaler_, even when it is null.
    scaler_ =
        sws_getCachedContext(scaler_, static_cast<int>(width), static_cast<int>(height),
                             ToAVPixelFormat(format), static_cast<int>(toWidth), static_cast<int>(toHeight),
                             ToAVPixelFormat(format_), Flags(), nullptr, nullptr, nullptr);
    if (!scaler_) Throw(e_BadParameter, "Can't convert the picture");
    if (sws_scale(scaler_, from.data, from.strides, 0, static_cast<int>(height), to.data, to.strides) <= 0)
      Throw(e_General, "Can't convert the picture");
  }

  // RGB output gives each pixel a colour of its own, so chroma is interpolated at full width and
  // rounded accurately there. Without smooth, speed counts more.
  int Flags() const {
    if (!smooth_) return SWS_BILINEAR;
    const bool colours = av_pix_fmt_desc_get(ToAVPixelFormat(format_))->flags & AV_PIX_FMT_FLAG_RGB;
    return colours ? SWS_BICUBIC | SWS_ACCURATE_RND | SWS_FULL_CHR_H_INT : SWS_BICUBIC;
  }

  const unsigned format_, width_, height_;
  const bool smooth_;
  bool keepsAlpha_ = false;
  SwsContext* scaler_ = nullptr;
  AVBased::CScalerTo420 to420_;
  std::unique_ptr<CRawVideoFrame> result_;  // lent out until the next conversion
  uint64_t stillID_ = 0;                    // of the last frame
  std::unique_ptr<CRawVideoFrame> still_;   // what that becomes
};

}  // namespace

// Keeps the size of each picture and uses the plain bilinear scaler.
IImageConverter* CreateImageConverter(unsigned format) { return CreateImageConverterEx(format, 0, 0, 0); }

IImageConverter* CreateImageConverterEx(unsigned format, unsigned width, unsigned height, int smooth) {
  return Guard<IImageConverter*>(nullptr,
                                 [&] { return new CImageConverter(format, width, height, smooth != 0); });
}
