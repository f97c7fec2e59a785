/*
 * Turns decoded pictures into frames of one size, planar 4:2:0 or, for formats with alpha, BGRA.
 * Make checks the format and wraps the picture in a CFrame, which leaves the pixels alone until
 * they are asked for. Then CPictureMaker::Develop scales or copies, adds bars, adapts the colours
 * and turns the result last, and the frame's buffers are pointed at what comes out. A caller that
 * can use the decoder's picture as it is gets it from GetDecoded, before any of that work is done.
 */
#include "media/import/PictureMaker.h"

#include <algorithm>
#include <mutex>
#include <string_view>

#include "KavroBased/service/Guard.h"
#include "frame/Slices.h"
#include "media/import/Colours.h"

namespace AVBased {

namespace {

// Planes that the frame doesn't have stay null with a stride of 0, which Field and MakeCoarser
// check before they move a pointer.
Planes PlanesOf(CRawVideoFrame& frame) {
  Planes planes;
  for (unsigned i = 0; i < frame.GetBufferCount(); ++i) {
    planes.data[i] = frame.GetBuffer(i).data;
    planes.stride[i] = static_cast<int>(frame.GetBuffer(i).stride);
  }
  return planes;
}

// The lines of one field: every second one, also of the chroma.
Planes Field(Planes planes, int field) {
  for (int i = 0; i < 4; ++i) {
    // With a stride of 720, field 1 starts at byte 720 and then advances by 1440.
    if (planes.data[i]) planes.data[i] += field * planes.stride[i];
    planes.stride[i] *= 2;
  }
  return planes;
}

// From that pixel on.
Planes At(Planes planes, unsigned format, int x, int y) {
  // For 4:2:0, x and y must be even, or luma and chroma drift apart. Scale passes multiples of 4,
  // because Fit takes away multiples of 8.
  planes.data[0] += ptrdiff_t{y} * planes.stride[0] + x * (format == pfBGRA ? 4 : 1);
  for (int i = 1; i < 3 && format != pfBGRA; ++i)
    planes.data[i] += ptrdiff_t{y / 2} * planes.stride[i] + x / 2;
  return planes;
}

// The width is in columns of luma. For 720 columns and rows 0 to 288, this copies 576 rows of 720
// bytes of luma, then 288 rows of 360 bytes for each plane of chroma.
void Copy(const Planes& from, const Planes& to, int width, int first, int last) {  // rows of chroma
  for (int plane = 0; plane < 3; ++plane) {
    const int scale = plane == 0 ? 2 : 1;
    av_image_copy_plane(to.data[plane] + ptrdiff_t{first} * scale * to.stride[plane], to.stride[plane],
                        from.data[plane] + ptrdiff_t{first} * scale * from.stride[plane], from.stride[plane],
                        width * scale / 2, (last - first) * scale);
  }
}

// Walks over the target and looks up the source pixel for each place, so slices that make
// different rows never write to the same one. Width and height are the target's. With transpose
// and flipX, a target 1080 wide takes its upper left pixel from column 0, row 1079 of the source:
// a quarter turn clockwise.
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
    // A packed pixel moves as one unit of 4 bytes, so its row counts rowBytes / 4 columns; in
    // planar frames each sample is a byte.
    const auto plane = packed ? TurnPlane<uint32_t> : TurnPlane<uint8_t>;
    InSlices(static_cast<int>(target.rows), 64, [&](int first, int last) {
      plane(turn, source.data, static_cast<int>(source.stride), target.data, static_cast<int>(target.stride),
            static_cast<int>(packed ? target.rowBytes / 4 : target.rowBytes), static_cast<int>(target.rows),
            first, last);
    });
  }
}

// 4:2:0 of more than 8 bits, as phones write it.
bool IsFiner420(AVPixelFormat format) {
  // The descriptor isn't checked for null here, because Make refuses unknown formats before. Three
  // components don't mean three planes: P010, with both chromas in one plane, passes too.
  const AVPixFmtDescriptor* pixels = av_pix_fmt_desc_get(format);
  return pixels->comp[0].depth > 8 && pixels->nb_components == 3 && pixels->log2_chroma_w == 1 &&
         pixels->log2_chroma_h == 1;
}

// Nothing depends on other rows but the pattern of rounding, which comes again every 8 rows of chroma.
void MakeCoarser(const Planes& from, AVPixelFormat format, const Planes& to, CScalerTo420::Size size) {
  // 16 rows of luma are 8 of chroma, so every band starts at the same point of the rounding
  // pattern and no seams show between slices.
  constexpr int band = 16;
  const int bands = size.height / band;
  const auto at = [](const Planes& planes, int row) {
    Planes part = planes;
    // Formats with interleaved chroma have no third plane.
    for (int i = 0; i < 3; ++i)
      if (part.data[i]) part.data[i] += ptrdiff_t{i == 0 ? row : row / 2} * part.stride[i];
    return part;
  };
  InSlices(std::max(bands, 1), 16, [&](int first, int last) {
    // The last slice also takes the rows that fill no band: 1080 rows make 67 bands, which end at
    // 1072, and the last slice goes on to 1080. Below 16 rows there is one slice with the whole
    // height.
    const int top = first * band, end = last < bands ? last * band : size.height;
    const CScalerTo420::Size part{size.width, end - top};
    const Planes source = at(from, top), target = at(to, top);
    // Each slice has a scaler of its own, as slices may run at the same time.
    CScalerTo420().Scale(source.data, source.stride, part, format, target.data, target.stride, part);
  });
}

// Compares the format but not the size. That is enough because memory_ and scratch_ are each
// requested in one size throughout: width_, height_ and turn_ don't change after construction.
CRawVideoFrame& Prepare(Owned<CRawVideoFrame>& frame, unsigned format, unsigned width, unsigned height) {
  if (!frame || frame->GetPixelFormat() != format)
    frame.reset(CRawVideoFrame::Allocate(format, width, height));
  return *frame;
}

}  // namespace

Planes PlanesOf(const AVFrame* picture) {
  Planes planes;
  std::copy_n(picture->data, 4, planes.data);
  std::copy_n(picture->linesize, 4, planes.stride);
  return planes;
}

// Most exports only want a smaller picture, so the work on the decoded one waits until its pixels are asked
// for.
class CPictureMaker::CFrame final : public CRawVideoFrame, public IDecodedPicture {
 public:
  CFrame(CPictureMaker& maker, AVFrame* picture, unsigned format, unsigned width, unsigned height)
      : CRawVideoFrame(false, format, width, height, true), maker_(maker), picture_(picture) {}
  // Makes a clone independent of the original: its own maker, so that both can develop without
  // writing to the same memory, and its own reference to the picture, whose pixels aren't copied.
  // While both references exist the picture isn't writable, so neither frame changes it in place.
  CFrame(const CFrame& other)
      : CRawVideoFrame(other),
        ownMaker_(new CPictureMaker(other.maker_)),
        ownPicture_(Take(av_frame_clone(other.picture_))),
        maker_(*ownMaker_),
        picture_(ownPicture_.get()) {}

  uint8_t* GetBuffer(unsigned plane, unsigned* rowBytes, unsigned* stride, unsigned* rows) override {
    Develop();
    return CRawVideoFrame::GetBuffer(plane, rowBytes, stride, rows);
  }
  unsigned GetTotalSize() override {
    Develop();
    return CRawVideoFrame::GetTotalSize();
  }
  IRawVideoFrame* Clone() override {
    return Guard<IRawVideoFrame*>(nullptr, [&]() -> IRawVideoFrame* {
      // Held from the check to the copy, so that no other thread develops the picture in between.
      // GetDecoded and Develop lock again, hence the recursive mutex.
      const std::lock_guard lock(developing_);
      if (GetDecoded()) return new CFrame(*this);  // both refer to the decoder's picture
      Develop();
      return CRawVideoFrame::Clone();
    });
  }
  // A clone belongs to whoever asked for it and deletes itself. The frame from Make belongs to the
  // maker's frame_, so nothing happens to it here.
  void Free() override {
    if (ownMaker_) delete this;
  }
  void* GetInterface(const char* name) override {
    // The cast matters: the caller gets a bare void*, and this base lies at another address than
    // the object's first one.
    if (std::string_view(name ? name : "") == decodedPictureName) return static_cast<IDecodedPicture*>(this);
    return CRawVideoFrame::GetInterface(name);
  }
  const AVFrame* GetDecoded() override {
    const std::lock_guard lock(developing_);
    const bool film = picture_ && GetPixelFormat() == pfYUV420P && !FieldsOf(picture_).interlaced;
    return film && maker_.turn_.None() && maker_.HasItsSize(picture_) && maker_.Fills(picture_) ? picture_
                                                                                                : nullptr;
  }

 private:
  void Develop() {
    const std::lock_guard lock(developing_);
    // Developing twice would adapt the colours twice where the picture is changed in place.
    if (!picture_) return;
    const Planes planes = maker_.Develop(picture_, GetPixelFormat());
    // Cleared after the work, so if that throws, the next request tries again.
    picture_ = nullptr;
    for (unsigned i = 0; i < GetBufferCount(); ++i) {
      FrameBuffer& plane = CRawVideoFrame::GetBuffer(i);
      plane.data = planes.data[i];
      plane.stride = static_cast<unsigned>(planes.stride[i]);
    }
  }

  // Must stay declared before maker_ and picture_, which the copy constructor initialises from
  // these two.
  const std::unique_ptr<CPictureMaker> ownMaker_;  // of a clone, which outlives what it was made from
  const AVOwned<AVFrame> ownPicture_;
  CPictureMaker& maker_;
  std::recursive_mutex developing_;  // filters ask from several threads, and a window copies what it shows
  AVFrame* picture_;                 // null once developed
};

// A film shown as 1080x1920 after a quarter turn is kept here as 1920x1080. Make swaps the sides
// back for the frame.
CPictureMaker::CPictureMaker(unsigned width, unsigned height, const StreamDetails& stream)
    : width_(stream.turn.transpose ? height : width),
      height_(stream.turn.transpose ? width : height),
      turn_(stream.turn),
      pixelAspect_(stream.codec->sample_aspect_ratio) {}

CPictureMaker::CPictureMaker(const CPictureMaker& other)
    : width_(other.width_), height_(other.height_), turn_(other.turn_), pixelAspect_(other.pixelAspect_) {}

// Defined here because the header knows CFrame only by name, and unique_ptr needs the whole class
// to delete it.
CPictureMaker::~CPictureMaker() = default;

CRawVideoFrame* CPictureMaker::Make(AVFrame* picture) {
  const AVPixFmtDescriptor* pixels = av_pix_fmt_desc_get(PixelsOf(picture));
  if (!pixels) Throw(e_MissingStream, "A picture has no known format");
  // Checked now, so that an unsuitable format fails in Make and not later, when a filter asks for
  // pixels.
  if (!sws_isSupportedInput(PixelsOf(picture)))
    Throw(e_NotOffered, std::string("Pictures of the format ") + pixels->name + " can't be converted");
  const unsigned format = pixels->flags & AV_PIX_FMT_FLAG_ALPHA ? pfBGRA : pfYUV420P;
  frame_ = std::make_unique<CFrame>(*this, picture, format, turn_.transpose ? height_ : width_,
                                    turn_.transpose ? width_ : height_);
  return frame_.get();
}

CPictureMaker::Size CPictureMaker::Fit(const AVFrame* picture) const {
  constexpr double unnoticed = 0.04;  // as between 704 and 720 columns
  Size size{static_cast<int>(width_), static_cast<int>(height_)};
  // How much wider the picture is than the frame, both as displayed. A 720x576 picture with pixels
  // of 64:45 in a frame of 16:15 gives 1.33, so its height becomes 576 - 8 * 18 = 432, with bars
  // of 72 rows.
  double wider =
      HasItsSize(picture) ? 1 : double(picture->width) / picture->height / size.width * size.height;
  if (pixelAspect_.num > 0 && picture->sample_aspect_ratio.num > 0)
    wider *= av_q2d(picture->sample_aspect_ratio) / av_q2d(pixelAspect_);
  // Bars of whole lines of chroma, in both fields.
  const auto less = [](int whole, double part) {
    // The second limit keeps at least one line, however extreme the shape.
    return whole - 8 * std::min(static_cast<int>(std::lround(whole * (1 - part) / 8)), (whole - 1) / 8);
  };
  if (wider > 1 + unnoticed) size.height = less(size.height, 1 / wider);
  if (wider < 1 - unnoticed) size.width = less(size.width, wider);
  return size;
}

// But for the odd last column and row that films lose.
bool CPictureMaker::HasItsSize(const AVFrame* picture) const {
  return picture->width - static_cast<int>(width_) == (picture->width & 1) &&
         picture->height - static_cast<int>(height_) == (picture->height & 1);
}

bool CPictureMaker::Fills(const AVFrame* picture) const {
  const Size size = Fit(picture);
  return size.width == static_cast<int>(width_) && size.height == static_cast<int>(height_);
}

bool CPictureMaker::IsPlain(const AVFrame* picture) const {
  return PixelsOf(picture) == AV_PIX_FMT_YUV420P && HasItsSize(picture) && Fills(picture);
}

Planes CPictureMaker::Develop(AVFrame* picture, unsigned format) {
  const int width = static_cast<int>(width_), height = static_cast<int>(height_);  // as stored
  // A picture that the decoder needs no longer is changed where it lies.
  const bool plain = IsPlain(picture);
  // In place needs upright pixels, a positive stride, because frames store it unsigned, and a
  // picture that nobody else refers to, such as the decoder or a clone.
  const bool ours = plain && turn_.None() && picture->linesize[0] > 0 && av_frame_is_writable(picture);
  Planes target = PlanesOf(picture);
  // A turn can't be done in place, so the upright stage goes to scratch_ and memory_ receives the
  // turned result.
  if (!ours) target = PlanesOf(Prepare(turn_.None() ? memory_ : scratch_, format, width_, height_));
  // After scaling, the pixels already lie in the target, and the colours are adapted there.
  const Planes source = plain ? PlanesOf(picture) : target;
  if (!plain) Scale(picture, format, target);

  const Mixture mixture = MixtureOf(picture);
  // Only very large pictures gain from helpers, and a high range, which is much work: the decoder keeps all
  // processors busy meanwhile.
  const auto finish = [&](const Planes& decoded, const Planes& made, int rows) {
    InSlices(rows / 2, mixture.range ? 64 : 512, [&](int first, int last) {
      if (mixture == ourMixture)
        Copy(decoded, made, width, first, last);
      else
        Remix(mixture, decoded, made, width, first, last);
    });
  };
  // A height divisible by 4 gives each field whole lines of chroma: 576 rows make fields of 288,
  // with 144 of chroma. A mere copy needs no fields.
  if (mixture != ourMixture && FieldsOf(picture).interlaced && height % 4 == 0) {
    for (int field = 0; field < 2; ++field) finish(Field(source, field), Field(target, field), height / 2);
  } else if (mixture != ourMixture || source.data[0] != target.data[0]) {
    finish(source, target, height);
  }
  if (turn_.None()) return target;
  Prepare(memory_, format, turn_.transpose ? height_ : width_, turn_.transpose ? width_ : height_);
  TurnInto(turn_, *scratch_, *memory_);
  return PlanesOf(*memory_);
}

// Chroma of interlaced pictures belongs to fields, which must not be mixed.
int CPictureMaker::Fields(const AVFrame* picture) const {
  return FieldsOf(picture).interlaced && height_ % 4 == 0 && picture->height % 4 == 0 ? 2 : 1;
}

void CPictureMaker::ScaleWithAlpha(const AVFrame* picture, const Planes& source, Size from,
                                   const Planes& target, Size to) {
  // The call frees the old context or hands it back, so ownership must be released first.
  alphaScaler_.reset(sws_getCachedContext(alphaScaler_.release(), from.width, from.height, PixelsOf(picture),
                                          to.width, to.height, AV_PIX_FMT_BGRA, SWS_BICUBIC, nullptr, nullptr,
                                          nullptr));
  if (!alphaScaler_) Throw(e_NotOffered, "Can't convert the picture");
  // Set for each picture, as the colour space may change while the cached context stays the same.
  sws_setColorspaceDetails(alphaScaler_.get(), sws_getCoefficients(picture->colorspace),
                           picture->color_range == AVCOL_RANGE_JPEG, sws_getCoefficients(SWS_CS_ITU601), 1, 0,
                           1 << 16, 1 << 16);
  sws_scale(alphaScaler_.get(), source.data, source.stride, 0, from.height, target.data, target.stride);
}

void CPictureMaker::Scale(const AVFrame* picture, unsigned format, const Planes& target) {
  const Size size = Fit(picture);
  const int width = static_cast<int>(width_), height = static_cast<int>(height_);
  const int left = (width - size.width) / 2, top = (height - size.height) / 2, fields = Fields(picture);
  const Planes middle = At(target, format, left, top);
  for (int field = 0; field < fields; ++field) {
    const Planes source = fields == 2 ? Field(PlanesOf(picture), field) : PlanesOf(picture);
    const Planes result = fields == 2 ? Field(middle, field) : middle;
    const Size from{picture->width, picture->height / fields}, to{size.width, size.height / fields};
    // Pictures that keep their size and just lose depth are split into bands; scaler_ does all
    // other 4:2:0 output.
    if (format == pfBGRA)
      ScaleWithAlpha(picture, source, from, result, to);
    else if (from == to && IsFiner420(PixelsOf(picture)))
      MakeCoarser(source, PixelsOf(picture), result, to);
    else
      scaler_.Scale(source.data, source.stride, from, PixelsOf(picture), result.data, result.stride, to);
  }
  // Last, because the scaler writes a little beyond its rows.
  const auto bar = [&](int x, int y, int columns, int rows) {
    Planes corner = At(target, format, x, y);
    const ptrdiff_t strides[] = {corner.stride[0], corner.stride[1], corner.stride[2], corner.stride[3]};
    // Black in the picture's own range, because Develop adapts the colours of the bars together
    // with the rest.
    av_image_fill_black(corner.data, strides, format == pfBGRA ? AV_PIX_FMT_BGRA : AV_PIX_FMT_YUV420P,
                        picture->color_range, columns, rows);
  };
  // Fit shrinks one side at most, so one pair of bars is drawn: 1440 columns in 1920 leave 240 on
  // each side.
  if (left > 0) bar(0, 0, left, height), bar(width - left, 0, left, height);
  if (top > 0) bar(0, 0, width, top), bar(0, height - top, width, top);
}

}  // namespace AVBased
