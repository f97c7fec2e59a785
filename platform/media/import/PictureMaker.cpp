#include "media/import/PictureMaker.h"

#include <algorithm>
#include <cstring>

#include "KavroBased/service/Exception.h"
#include "media/import/Colours.h"

namespace AVBased {

namespace {

// The range of such formats is told by the picture as well.
AVPixelFormat WithoutRange(AVPixelFormat format) {
  switch (format) {
    case AV_PIX_FMT_YUVJ411P:
      return AV_PIX_FMT_YUV411P;
    case AV_PIX_FMT_YUVJ420P:
      return AV_PIX_FMT_YUV420P;
    case AV_PIX_FMT_YUVJ422P:
      return AV_PIX_FMT_YUV422P;
    case AV_PIX_FMT_YUVJ440P:
      return AV_PIX_FMT_YUV440P;
    case AV_PIX_FMT_YUVJ444P:
      return AV_PIX_FMT_YUV444P;
    default:
      return format;
  }
}

Planes PlanesOf(CRawVideoFrame& frame) {
  Planes planes;
  for (unsigned i = 0; i < frame.GetBufferCount(); ++i) {
    planes.data[i] = frame.GetBuffer(i).data;
    planes.stride[i] = static_cast<int>(frame.GetBuffer(i).stride);
  }
  return planes;
}

Planes PlanesOf(const AVFrame* picture) {
  Planes planes;
  std::copy_n(picture->data, 4, planes.data);
  std::copy_n(picture->linesize, 4, planes.stride);
  return planes;
}

// The lines of one field: every second one, also of the chroma.
Planes Field(Planes planes, int field) {
  for (int i = 0; i < 4; ++i) {
    if (planes.data[i]) planes.data[i] += field * planes.stride[i];
    planes.stride[i] *= 2;
  }
  return planes;
}

template <class Pixel>
void TurnPlane(const Turn& turn, const uint8_t* from, int fromStride, uint8_t* to, int toStride, int width,
               int height) {  // of the target
  constexpr int block = 32;   // both sides of a block stay in the cache
  const auto column = [&](int x) { return turn.flipX ? width - 1 - x : x; };
  const auto row = [&](int y) { return turn.flipY ? height - 1 - y : y; };
  for (int top = 0; top < height; top += block)
    for (int left = 0; left < width; left += block)
      for (int y = top; y < std::min(top + block, height); ++y) {
        auto* target = reinterpret_cast<Pixel*>(to + ptrdiff_t{y} * toStride);
        for (int x = left; x < std::min(left + block, width); ++x) {
          const int sourceX = turn.transpose ? row(y) : column(x),
                    sourceY = turn.transpose ? column(x) : row(y);
          target[x] = reinterpret_cast<const Pixel*>(from + ptrdiff_t{sourceY} * fromStride)[sourceX];
        }
      }
}

void TurnInto(const Turn& turn, CRawVideoFrame& from, CRawVideoFrame& to) {
  for (unsigned i = 0; i < to.GetBufferCount(); ++i) {
    const CRawVideoFrame::FrameBuffer &source = from.GetBuffer(i), &target = to.GetBuffer(i);
    const bool packed = to.IsPacked();
    const auto plane = packed ? TurnPlane<uint32_t> : TurnPlane<uint8_t>;
    plane(turn, source.data, static_cast<int>(source.stride), target.data, static_cast<int>(target.stride),
          static_cast<int>(packed ? target.rowBytes / 4 : target.rowBytes), static_cast<int>(target.rows));
  }
}

void Prepare(Owned<CRawVideoFrame>& frame, unsigned format, unsigned width, unsigned height) {
  if (!frame || frame->GetPixelFormat() != format)
    frame.reset(CRawVideoFrame::Allocate(format, width, height));
}

}  // namespace

CPictureMaker::CPictureMaker(unsigned width, unsigned height, const Turn& turn)
    : width_(turn.transpose ? height : width), height_(turn.transpose ? width : height), turn_(turn) {}

CRawVideoFrame* CPictureMaker::Make(const AVFrame* picture) {
  const AVPixelFormat from = WithoutRange(static_cast<AVPixelFormat>(picture->format));
  const AVPixFmtDescriptor* pixels = av_pix_fmt_desc_get(from);
  if (!pixels) Throw(e_MissingStream, "A picture has no known format");
  const bool alpha = pixels->flags & AV_PIX_FMT_FLAG_ALPHA;
  const unsigned format = alpha ? pfBGRA : pfYUV420P;
  const unsigned width = turn_.transpose ? height_ : width_, height = turn_.transpose ? width_ : height_;
  Prepare(memory_, format, width, height);
  if (!turn_.None()) Prepare(scratch_, format, width_, height_);
  CRawVideoFrame& stored = turn_.None() ? *memory_ : *scratch_;

  const int storedWidth = static_cast<int>(width_), storedHeight = static_cast<int>(height_);
  const Planes target = PlanesOf(stored);
  Planes source = target;
  const bool sameSize = picture->width - storedWidth == (picture->width & 1) &&
                        picture->height - storedHeight == (picture->height & 1);
  if (from == AV_PIX_FMT_YUV420P && sameSize)
    source = PlanesOf(picture);
  else
    Scale(picture, from, alpha ? AV_PIX_FMT_BGRA : AV_PIX_FMT_YUV420P, target);

  const Mixture mixture = pixels->flags & AV_PIX_FMT_FLAG_RGB || alpha ? ourMixture : MixtureOf(picture);
  if (mixture != ourMixture) {
    if (FieldsOf(picture).interlaced && storedHeight % 4 == 0) {
      for (int field = 0; field < 2; ++field)
        Remix(mixture, Field(source, field), Field(target, field), storedWidth, storedHeight / 2);
    } else {
      Remix(mixture, source, target, storedWidth, storedHeight);
    }
  } else if (source.data[0] != target.data[0]) {
    for (int i = 0; i < 3; ++i)
      av_image_copy_plane(target.data[i], target.stride[i], source.data[i], source.stride[i],
                          i == 0 ? storedWidth : storedWidth / 2, i == 0 ? storedHeight : storedHeight / 2);
  }
  if (!turn_.None()) TurnInto(turn_, *scratch_, *memory_);

  // A new frame each time: what the last reader did to the old one is gone.
  frame_ = std::make_unique<CRawVideoFrame>(false, format, width, height, true);
  for (unsigned i = 0; i < memory_->GetBufferCount(); ++i) frame_->GetBuffer(i) = memory_->GetBuffer(i);
  return frame_.get();
}

void CPictureMaker::Scale(const AVFrame* picture, AVPixelFormat from, AVPixelFormat to,
                          const Planes& target) {
  // Chroma of interlaced pictures belongs to fields, which must not be mixed.
  const int height = static_cast<int>(height_);
  const int fields = FieldsOf(picture).interlaced && height % 4 == 0 && picture->height % 4 == 0 ? 2 : 1;
  scaler_.reset(sws_getCachedContext(scaler_.release(), picture->width, picture->height / fields, from,
                                     static_cast<int>(width_), height / fields, to, SWS_BICUBIC, nullptr,
                                     nullptr, nullptr));
  if (!scaler_)
    Throw(e_NotOffered,
          std::string("Pictures of the format ") + av_get_pix_fmt_name(from) + " can't be converted");
  const int* ours = sws_getCoefficients(SWS_CS_ITU601);
  if (to == AV_PIX_FMT_BGRA)
    sws_setColorspaceDetails(scaler_.get(), sws_getCoefficients(picture->colorspace),
                             picture->color_range == AVCOL_RANGE_JPEG, ours, 1, 0, 1 << 16, 1 << 16);
  else
    sws_setColorspaceDetails(scaler_.get(), ours, 0, ours, 0, 0, 1 << 16, 1 << 16);
  for (int field = 0; field < fields; ++field) {
    const Planes source = fields == 2 ? Field(PlanesOf(picture), field) : PlanesOf(picture);
    const Planes result = fields == 2 ? Field(target, field) : target;
    sws_scale(scaler_.get(), source.data, source.stride, 0, picture->height / fields, result.data,
              result.stride);
  }
}

}  // namespace AVBased
