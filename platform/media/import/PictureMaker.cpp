#include "media/import/PictureMaker.h"

#include <algorithm>
#include <cstring>

#include "KavroBased/service/Exception.h"
#include "frame/Slices.h"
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

void Copy(const Planes& from, const Planes& to, int width, int first, int last) {  // rows of chroma
  for (int plane = 0; plane < 3; ++plane) {
    const int scale = plane == 0 ? 2 : 1;
    av_image_copy_plane(to.data[plane] + ptrdiff_t{first} * scale * to.stride[plane], to.stride[plane],
                        from.data[plane] + ptrdiff_t{first} * scale * from.stride[plane], from.stride[plane],
                        width * scale / 2, (last - first) * scale);
  }
}

template <class Pixel>
void TurnPlane(const Turn& turn, const uint8_t* from, int fromStride, uint8_t* to, int toStride, int width,
               int height, int first, int last) {  // of the target, of which some rows are made
  constexpr int block = 32;                        // both sides of a block stay in the cache
  const auto column = [&](int x) { return turn.flipX ? width - 1 - x : x; };
  const auto row = [&](int y) { return turn.flipY ? height - 1 - y : y; };
  for (int top = first; top < last; top += block)
    for (int left = 0; left < width; left += block)
      for (int y = top; y < std::min(top + block, last); ++y) {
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
    InSlices(static_cast<int>(target.rows), 64, [&](int first, int last) {
      plane(turn, source.data, static_cast<int>(source.stride), target.data, static_cast<int>(target.stride),
            static_cast<int>(packed ? target.rowBytes / 4 : target.rowBytes), static_cast<int>(target.rows),
            first, last);
    });
  }
}

CRawVideoFrame& Prepare(Owned<CRawVideoFrame>& frame, unsigned format, unsigned width, unsigned height) {
  if (!frame || frame->GetPixelFormat() != format)
    frame.reset(CRawVideoFrame::Allocate(format, width, height));
  return *frame;
}

}  // namespace

CPictureMaker::CPictureMaker(unsigned width, unsigned height, const Turn& turn)
    : width_(turn.transpose ? height : width), height_(turn.transpose ? width : height), turn_(turn) {}

CRawVideoFrame* CPictureMaker::Make(AVFrame* picture) {
  const AVPixelFormat from = WithoutRange(static_cast<AVPixelFormat>(picture->format));
  const AVPixFmtDescriptor* pixels = av_pix_fmt_desc_get(from);
  if (!pixels) Throw(e_MissingStream, "A picture has no known format");
  const bool alpha = pixels->flags & AV_PIX_FMT_FLAG_ALPHA;
  const unsigned format = alpha ? pfBGRA : pfYUV420P;
  const int width = static_cast<int>(width_), height = static_cast<int>(height_);  // as stored

  // A picture that the decoder needs no longer is changed where it lies.
  const bool plain = from == AV_PIX_FMT_YUV420P && picture->width - width == (picture->width & 1) &&
                     picture->height - height == (picture->height & 1);
  const bool ours = plain && turn_.None() && picture->linesize[0] > 0 && av_frame_is_writable(picture);
  Planes target = PlanesOf(picture);
  if (!ours) target = PlanesOf(Prepare(turn_.None() ? memory_ : scratch_, format, width_, height_));
  const Planes source = plain ? PlanesOf(picture) : target;
  if (!plain) Scale(picture, from, alpha ? AV_PIX_FMT_BGRA : AV_PIX_FMT_YUV420P, target);

  const Mixture mixture = pixels->flags & AV_PIX_FMT_FLAG_RGB || alpha ? ourMixture : MixtureOf(picture);
  // Only very large pictures gain from helpers: the decoder keeps all processors busy meanwhile.
  const auto finish = [&](const Planes& decoded, const Planes& made, int rows) {
    InSlices(rows / 2, 512, [&](int first, int last) {
      if (mixture == ourMixture)
        Copy(decoded, made, width, first, last);
      else
        Remix(mixture, decoded, made, width, first, last);
    });
  };
  if (mixture != ourMixture && FieldsOf(picture).interlaced && height % 4 == 0) {
    for (int field = 0; field < 2; ++field) finish(Field(source, field), Field(target, field), height / 2);
  } else if (mixture != ourMixture || source.data[0] != target.data[0]) {
    finish(source, target, height);
  }

  // A new frame each time: what the last reader did to the old one is gone.
  const unsigned shownWidth = turn_.transpose ? height_ : width_,
                 shownHeight = turn_.transpose ? width_ : height_;
  if (!turn_.None()) {
    TurnInto(turn_, *scratch_, Prepare(memory_, format, shownWidth, shownHeight));
    target = PlanesOf(*memory_);
  }
  frame_ = std::make_unique<CRawVideoFrame>(false, format, shownWidth, shownHeight, true);
  for (unsigned i = 0; i < frame_->GetBufferCount(); ++i) {
    frame_->GetBuffer(i).data = target.data[i];
    frame_->GetBuffer(i).stride = static_cast<unsigned>(target.stride[i]);
  }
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
