#include "media/export/VideoTrack.h"

#include <algorithm>
#include <cmath>

#include "KavroBased/service/Exception.h"
#include "frame/FFmpegFrame.h"
#include "media/export/KeyPictures.h"

namespace AVBased {

namespace {

// Phones slow down in the dark. Their codecs tell when each picture comes; most others only count them.
bool TakesUnevenPictures(const AVCodec* codec) {
  return codec->id == AV_CODEC_ID_H264 || codec->id == AV_CODEC_ID_HEVC;
}

// What the film takes on a disc shall be what its rates promise, so the encoder gets less: the packets'
// headers, a navigation packet for each group and the disc's own tables need their share.
int64_t RateInDVD(int64_t video, int64_t sound) {
  constexpr double headers = 1.014, navigation = 30000, tables = 0.985;
  return std::max<int64_t>(static_cast<int64_t>((video + sound) * tables / headers - sound - navigation),
                           100000);
}

// Discs show the upper field first. A line further down, the lower one is that.
void MakeUpperFieldFirst(AVFrame* picture) {
  const auto format = static_cast<AVPixelFormat>(picture->format);
  for (int plane = 0; plane < 3; ++plane) {
    const auto bytes = static_cast<size_t>(av_image_get_linesize(format, picture->width, plane));
    const ptrdiff_t stride = picture->linesize[plane];
    for (ptrdiff_t row = (plane > 0 ? picture->height / 2 : picture->height) - 1; row > 0; --row)
      std::copy_n(picture->data[plane] + (row - 1) * stride, bytes, picture->data[plane] + row * stride);
  }
}

// What every set-top player can decode: a bit rate that the drive delivers, and a buffer that holds the
// pictures.
void KeepToDVD(AVCodecContext* encoder, int64_t soundRate) {
  encoder->rc_max_rate = 9000000;
  encoder->rc_buffer_size = 1835008;
  encoder->bit_rate = std::min(RateInDVD(encoder->bit_rate, soundRate), encoder->rc_max_rate);
}

}  // namespace

int64_t LosslessRate(const SStreamParams& wanted) {
  const AVCodecDescriptor* codec = avcodec_descriptor_get_by_name(wanted.codec.c_str());
  if (!codec || !(codec->props & AV_CODEC_PROP_LOSSLESS) || codec->props & AV_CODEC_PROP_LOSSY) return 0;
  const AVCodec* encoder = avcodec_find_encoder(codec->id);  // none of what is only copied
  const PixelFormat pixels = encoder ? EncoderFormat(encoder).value_or(pfBGRA) : pfBGRA;
  const int bits = av_get_bits_per_pixel(av_pix_fmt_desc_get(ToAVPixelFormat(pixels)));
  return std::llround(wanted.frameRate * wanted.width * wanted.height * bits);
}

CVideoTrack::CVideoTrack(COutput& output, const STrackPlan& wanted, int soundRate,
                         const std::vector<double>& keyTimes, unsigned threads, CPassLog& log)
    : encoder_(FindEncoder(wanted.codec, AVMEDIA_TYPE_VIDEO)) {
  const AVCodec* codec = encoder_->codec;
  SetUp(encoder_.Get(), wanted);
  const AVRational rate = encoder_->framerate;
  if (wanted.keepsTimes && TakesUnevenPictures(codec) && output.TakesUnevenPictures())
    placesPerPicture_ = std::max(4, 240 * rate.den / rate.num);  // 4 ms or less apart
  rate_ = av_q2d(rate) * placesPerPicture_;
  encoder_->time_base = av_inv_q(av_mul_q(rate, {placesPerPicture_, 1}));
  AVDictionary* options = nullptr;
  av_dict_parse_string(&options, wanted.options.c_str(), "=", ":", 0);
  if (!output.TellsWhenToShow()) av_dict_set(&options, "bf", "0", 0);  // B pictures would make all late
  if (!output.IsDVD()) encoder_.Learn(log, options);  // a disc's pictures look ahead by themselves
  encoder_->thread_count = output.IsDVD() ? 1 : static_cast<int>(threads);
  if (output.IsDVD()) KeepToDVD(encoder_.Get(), soundRate);
  encoder_.Open(output, options);
  if (output.IsDVD()) groups_.emplace(encoder_, wanted.lookAhead, threads);

  for (const double ms : keyTimes) keys_.insert(PictureFrom(ms, rate_));
  queue_ = std::make_unique<CPictureQueue>(
      EncoderFormat(codec).value_or(pfYUV420P), static_cast<unsigned>(encoder_->width),
      static_cast<unsigned>(encoder_->height), std::clamp(threads / 2, 1u, 4u));
  thread_ = std::thread([this] {
    try {
      EncodeAll();
    } catch (...) {
      failure_ = std::current_exception();
      failed_ = true;
      queue_->Cancel();
    }
  });
}

CVideoTrack::~CVideoTrack() {
  queue_->Cancel();
  if (thread_.joinable()) thread_.join();
}

void CVideoTrack::Rethrow() {
  if (failed_) std::rethrow_exception(failure_);
}

void CVideoTrack::Write(IRawVideoFrame* frame, double ms) {
  Rethrow();
  // Each place shows the picture next to its time; 0.45 lets the later of two equally near ones win.
  long long place = lastPlace_ < 0 ? 0 : static_cast<long long>(std::floor(ms * rate_ / 1000 + 0.45));
  if (placesPerPicture_ > 1) place = std::max(place, lastPlace_ + 1);
  endMs_ = std::max(endMs_,
                    ms + double{1} * frame->GetDuration() * std::max(1u, frame->GetDuplicatedCount(nullptr)));
  if (place <= lastPlace_) return;
  lastPlace_ = place;
  queue_->Put(frame, place);
}

void CVideoTrack::End(double latestMs) {
  const double end = std::min(endMs_, latestMs);
  end_ = std::max(lastPlace_ + 1, static_cast<long long>(std::floor(end * rate_ / 1000 + 0.45)));
  queue_->End();
  if (thread_.joinable()) thread_.join();
  Rethrow();
}

void CVideoTrack::EncodeAll() {
  std::optional<CPictureQueue::Picture> shown = queue_->Take();
  while (shown) {
    if (groups_ && shown->lowerFieldFirst) MakeUpperFieldFirst(shown->pixels.get());
    std::optional<CPictureQueue::Picture> next = queue_->Take();
    Encode(shown->pixels.get(), shown->place, next ? next->place : end_.load());
    shown = std::move(next);
  }
  if (groups_ && end_ == 0) return;  // cancelled: the seconds that still wait are of no use
  if (groups_)
    groups_->End();
  else
    encoder_.Encode(nullptr);
}

void CVideoTrack::Encode(AVFrame* pixels, long long from, long long to) {
  for (long long place = from; place < to; ++place) {
    if (groups_) {
      groups_->Add(pixels, keys_.contains(place));
      continue;
    }
    pixels->pts = place;
    pixels->pict_type = keys_.contains(place) ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_NONE;
    encoder_.Encode(finisher_.Finish(pixels, encoder_.Get()));
    if (placesPerPicture_ > 1) return;
  }
}

}  // namespace AVBased
