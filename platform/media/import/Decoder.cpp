#include "media/import/Decoder.h"

#include <algorithm>
#include <span>
#include <thread>
#include <utility>

#include "KavroBased/service/Exception.h"
#include "frame/Errand.h"

extern "C" {
#include <libavutil/avstring.h>
}

namespace AVBased {

namespace {

constexpr int64_t maxPixels = int64_t{8192} * 8192;  // what claims more would only eat the memory
// Sound decoders need what came just before: overlapping blocks, and bits borrowed from earlier frames.
constexpr int64_t soundRunUp = ticksPerSecond / 2;
constexpr int64_t leap = 10 * ticksPerSecond;  // a clock that runs further ahead was set anew
constexpr unsigned mostThreads = 16;
// Errands run several at a time, and each thread brings pictures of its own that take time to come and to go.
constexpr int errandThreads = 3;
constexpr int maxFailures = 100;  // in a row, before damage counts as the end
constexpr const char* screenRecorders = "fmvc,mscc,rscc,srgc,wcmv";  // which pack Windows's bitmaps

// The usual decoders of these two leave out what is transparent.
const AVCodec* FindDecoder(const AVStream& stream, AVCodecID id) {
  const char* name = id == AV_CODEC_ID_VP8 ? "libvpx" : id == AV_CODEC_ID_VP9 ? "libvpx-vp9" : nullptr;
  const bool transparent = av_dict_get(stream.metadata, "alpha_mode", nullptr, 0);
  const AVCodec* decoder = name && transparent ? avcodec_find_decoder_by_name(name) : nullptr;
  return decoder ? decoder : avcodec_find_decoder(id);
}

}  // namespace

int WithoutFalseAlpha(int pixels, AVCodecID codec, unsigned tag) {
  const bool isBitmap = codec == AV_CODEC_ID_RAWVIDEO
                            ? tag != MKTAG('B', 'G', 'R', 'A')
                            : av_match_name(avcodec_get_name(codec), screenRecorders) != 0;
  return pixels == AV_PIX_FMT_BGRA && isBitmap ? AV_PIX_FMT_BGR0 : pixels;
}

CDecoder::CDecoder(std::shared_ptr<const FilmInfo> film, size_t stream, bool threads)
    : film_(std::move(film)),
      stream_(film_->streams[stream]),
      details_(film_->details[stream]),
      index_(stream_.id),
      threads_(threads),
      packet_(Take(av_packet_alloc())),
      frame_(Take(av_frame_alloc())) {
  Open();
}

void CDecoder::Open() {
  const FileState state = GetFileState(film_->path);
  const bool known = state == film_->state;
  auto input = std::make_unique<CInput>(*film_, !known || !film_->selfDescribing);
  AVFormatContext* file = input->get();
  CheckStream(*film_, index_, file);
  for (unsigned i = 0; i < file->nb_streams; ++i)
    if (static_cast<int>(i) != index_) file->streams[i]->discard = AVDISCARD_ALL;
  const AVCodecParameters* parameters = known ? details_.codec.get() : file->streams[index_]->codecpar;
  const AVCodec* decoder = FindDecoder(*file->streams[index_], parameters->codec_id);
  if (!decoder)
    Throw(e_NotOffered, film_->path + ": there is no decoder for " + avcodec_get_name(parameters->codec_id));
  AVOwned<AVCodecContext> codec = Take(avcodec_alloc_context3(decoder));
  int error = avcodec_parameters_to_context(codec.get(), parameters);
  if (error < 0) ThrowAV(film_->path, error);
  codec->pkt_timebase = file->streams[index_]->time_base;
  // More than processors, because pictures wait for those that they refer to.
  codec->thread_count =
      threads_ ? static_cast<int>(std::clamp(std::thread::hardware_concurrency() * 3 / 2, 1u, mostThreads))
               : 1;
  codec->max_pixels = maxPixels;
  if (CErrand::IsRunningHere()) codec->thread_count = std::min(codec->thread_count, errandThreads);
  error = avcodec_open2(codec.get(), decoder, nullptr);
  if (error < 0) ThrowAV(film_->path, error);

  opened_ = state;
  input_ = std::move(input);
  codec_ = std::move(codec);
  length_ = stream_.rateNum > 0 ? av_rescale(ticksPerSecond, stream_.rateDen, stream_.rateNum) : 0;
  fresh_ = true;
  draining_ = found_ = timed_ = waiting_ = false;
  lost_ = film_->hasLateStreams;  // which don't begin with the film
  shift_ = nearest_ = 0;
}

const AVFrame* CDecoder::Next() {
  if (found_) {
    found_ = false;
    return frame_.get();
  }
  return Decode();
}

const AVFrame* CDecoder::Decode() {
  for (int failures = 0; failures < maxFailures;) {
    const int result = avcodec_receive_frame(codec_.get(), frame_.get());
    if (result == AVERROR_EOF) return nullptr;
    if (result >= 0) {
      frame_->format = WithoutFalseAlpha(frame_->format, codec_->codec_id, codec_->codec_tag);
      const int64_t time = Stamp(frame_.get());
      if (time == AV_NOPTS_VALUE) continue;
      time_ = time;
      timed_ = true;
      return frame_.get();
    }
    // Any other error only means that a damaged part gave no frame.
    if (draining_) {
      ++failures;
    } else {
      draining_ = !waiting_ && !ReadPacket();
      codec_->skip_frame = !draining_ && IsPassedOver() ? AVDISCARD_NONREF : AVDISCARD_DEFAULT;
      avcodec_send_packet(codec_.get(), draining_ ? nullptr : packet_.get());
      waiting_ = false;
    }
  }
  return nullptr;
}

// On the way to a time that was sought: a later picture came already, which is not beyond that time either.
// Only where every packet is one picture with a true stamp, and the codec tells which no other refers to.
bool CDecoder::IsPassedOver() {
  if (codec_->codec_id != AV_CODEC_ID_H264 || !film_->selfDescribing || film_->interlaced) return false;
  const int64_t time = FilmTime(packet_->pts, codec_->pkt_timebase, film_->origin);
  if (time == AV_NOPTS_VALUE || time > sought_) return false;
  // What an edit list hides never comes on screen, so it takes no other picture's place.
  if (!(packet_->flags & AV_PKT_FLAG_DISCARD)) nearest_ = std::max(nearest_, time);
  return time < nearest_;
}

// False at the end of the file.
bool CDecoder::ReadPacket() {
  const bool first = std::exchange(fresh_, false);
  while (input_->Read(packet_.get())) {
    if (packet_->stream_index != index_) continue;
    if (first) FindShift();
    return true;
  }
  return false;
}

// Of packet_, from where it lies in the file.
void CDecoder::FindShift() {
  for (const Place& place : film_->places)
    if (place.position <= packet_->pos) shift_ = place.shift;
}

// AV_NOPTS_VALUE: it can't be told yet.
int64_t CDecoder::Stamp(const AVFrame* frame) {
  const int64_t expected = time_ + length_;
  const AVRational base = (*input_)->streams[index_]->time_base;
  if (codec_->codec_type == AVMEDIA_TYPE_AUDIO && frame->sample_rate > 0)
    length_ = av_rescale(frame->nb_samples, ticksPerSecond, frame->sample_rate);
  else if (DurationOf(frame) > 0)
    length_ = std::max<int64_t>(FilmTime(DurationOf(frame), base, 0), 0);
  const int64_t stamped = FilmTime(frame->best_effort_timestamp, base, film_->origin);
  if (stamped == AV_NOPTS_VALUE) return timed_ ? expected : lost_ ? AV_NOPTS_VALUE : 0;
  const int64_t time = Straighten(stamped) + shift_;
  const bool runningClock = (*input_)->iformat->flags & AVFMT_TS_DISCONT;
  if (!timed_ || !runningClock || (time > expected - ticksPerSecond && time < expected + leap)) return time;
  // Pictures and sound must be shifted alike, so the film's own table comes first.
  int64_t shift = shift_ + expected - time;
  for (const Place& place : film_->places)
    if (std::abs(time - shift_ + place.shift - expected) < ticksPerSecond) shift = place.shift;
  return time + shift - std::exchange(shift_, shift);
}

// Where a file counts in whole ms, sound of even blocks still begins at the sample that their number tells.
int64_t CDecoder::Straighten(int64_t time) const {
  const AVStream* stream = (*input_)->streams[index_];
  const int64_t begin = FilmTime(details_.start, stream->time_base, film_->origin);
  const int64_t rate = codec_->sample_rate;
  const int64_t block = codec_->codec_id == AV_CODEC_ID_OPUS ? rate / 50 : codec_->frame_size;
  if (codec_->codec_type != AVMEDIA_TYPE_AUDIO || block <= 0 || rate <= 0 ||
      av_q2d(stream->time_base) * rate < 2 || begin == AV_NOPTS_VALUE)
    return time;
  const int64_t samples = av_rescale(time + length_ - begin, rate, ticksPerSecond);
  const int64_t straight = (samples + block / 2) / block * block;
  if (std::abs(samples - straight) > rate / 1000) return time;
  return begin + av_rescale(straight, ticksPerSecond, rate) - length_;
}

void CDecoder::Seek(int64_t time) {
  found_ = false;
  sought_ = time;
  // One that is gone is still open here.
  if (const FileState state = GetFileState(film_->path); state != opened_ && state != FileState()) Open();
  if (fresh_ && time <= 0) return;
  const int64_t runUp = codec_->codec_type == AVMEDIA_TYPE_AUDIO ? soundRunUp : 0;
  if (film_->entersRoughly && codec_->codec_type == AVMEDIA_TYPE_AUDIO) return ReadUpTo(time - runUp);
  for (int64_t back = runUp; time - back > 0; back = 4 * back + ticksPerSecond) {
    if (!Position(time - back)) break;
    found_ = FindKey(time) && Decode() && time_ <= time - runUp / 2;
    if (found_) return;
  }
  Open();
}

void CDecoder::ReadUpTo(int64_t time) {
  Open();
  const AVRational base = (*input_)->streams[index_]->time_base;
  while ((waiting_ = ReadPacket())) {
    const int64_t start =
        FilmTime(packet_->pts != AV_NOPTS_VALUE ? packet_->pts : packet_->dts, base, film_->origin);
    if (start != AV_NOPTS_VALUE && start + FilmTime(packet_->duration, base, 0) > time) break;
  }
  lost_ = true;
}

bool CDecoder::Position(int64_t time) {
  if (film_->entersRoughly) {
    ReadUpTo(time);
    return waiting_;
  }
  AVFormatContext* file = input_->get();
  const auto place = std::upper_bound(film_->places.begin(), film_->places.end(), time,
                                      [](int64_t wanted, const Place& other) { return wanted < other.time; });
  if (place != film_->places.begin()) {
    if (av_seek_frame(file, -1, std::prev(place)->position, AVSEEK_FLAG_BYTE) < 0) return false;
    Forget();
    shift_ = std::prev(place)->shift;
    return true;
  }
  // Where only pictures are listed in the file's index, sound is found through them.
  int index = index_;
  if (av_match_name("matroska", film_->format) || av_match_name("flv", film_->format))
    for (const AVStream* stream : std::span(file->streams, file->nb_streams))
      if (stream->codecpar->codec_type == AVMEDIA_TYPE_VIDEO &&
          !(stream->disposition & AV_DISPOSITION_ATTACHED_PIC))
        index = stream->index;
  const int64_t stamp = av_rescale_q(time + film_->origin, ticks, file->streams[index]->time_base);
  if (av_seek_frame(file, index, stamp, AVSEEK_FLAG_BACKWARD) < 0) return false;
  Forget();
  return true;
}

void CDecoder::Forget() {
  avcodec_flush_buffers(codec_.get());
  draining_ = timed_ = waiting_ = false;
  lost_ = true;
  shift_ = nearest_ = 0;
}

// Many files are entered between two key pictures. False when the next one comes too late.
bool CDecoder::FindKey(int64_t time) {
  constexpr int farthest = 2000;  // packets; a film without any is decoded from where it was entered
  // A program stream stamps only the first picture that begins in a pack. The times of the others are counted
  // from there, and behind a seek wrongly: the rest of the picture before takes that stamp.
  const bool needsOwnStamp = codec_->codec_type == AVMEDIA_TYPE_VIDEO && av_match_name("mpeg", film_->format);
  bool passedKey = false;
  for (int i = 0;; ++i) {
    if (!ReadPacket()) return false;
    waiting_ = true;
    const bool key = packet_->flags & AV_PKT_FLAG_KEY;
    if (key && (!needsOwnStamp || (packet_->pos >= 0 && packet_->pts != AV_NOPTS_VALUE))) break;
    passedKey = passedKey || key;
    if (i < farthest) continue;
    if (passedKey) return false;
    break;
  }
  FindShift();
  const int64_t stamp = packet_->pts != AV_NOPTS_VALUE ? packet_->pts : packet_->dts;
  const int64_t key = FilmTime(stamp, (*input_)->streams[index_]->time_base, film_->origin);
  return key == AV_NOPTS_VALUE || key + shift_ <= time;
}

}  // namespace AVBased
