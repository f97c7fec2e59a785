/*
 * Hands out the stored packets of chosen streams of a film, undecoded, with times in ticks from
 * the film's first instant. Open enters the file and discards the other streams; Seek goes to some
 * 15 s before the wanted time, or to the start where stamps don't tell the place. ReadFrame then
 * pulls packets, through CShowingOrder if a stream needs it, Fill reckons their times, and the
 * stream's cut decides which are kept. One packet and one frame serve all calls, so a result holds
 * only until the next ReadFrame.
 */
#include "media/import/PacketSource.h"

#include <algorithm>
#include <map>
#include <optional>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/CCompressedFrame.h"
#include "avsrcutils/CStreamCut.h"
#include "media/import/ShowingOrder.h"
#include "media/import/StreamDescription.h"

extern "C" {
#include <libavutil/avstring.h>
}

namespace AVBased {

namespace {

// Files are entered this early: sound may lie far before its picture, and a subtitle lasts a while.
constexpr int64_t runUp = 15 * ticksPerSecond;

struct SPacketFrame final : CCompressedFrame {
  SPacketFrame() : CCompressedFrame(false) {}
  void* GetInterface(const char* name) override {
    return name && std::string_view(name) == filePacketName ? &file : nullptr;
  }

  SFilePacket file;
};

class CPacketSource final : public IAVCompressedSource {
 public:
  CPacketSource(std::shared_ptr<const FilmInfo> film, const std::vector<int>& ids) : film_(std::move(film)) {
    for (const int id : ids) {
      const StreamInfo* info = film_->Find(id);
      // Refuses ids that the film doesn't have and ids given twice. The infos point into film_,
      // which is kept for as long as this source.
      if (!info || !streams_.try_emplace(id, info).second) Throw(e_BadParameter, "Bad stream id");
      read_.push_back(id);
    }
    Open();
    // Made once, from the first opening; they stay when Seek opens the file anew.
    for (auto& [id, stream] : streams_)
      stream.description = std::make_shared<CStreamDescription>(input_->get(), (*input_)->streams[id]);
  }

  int GetDuration() override { return static_cast<int>(film_->duration / audioTicksPerMs); }

  int Seek(unsigned ms) override {
    return Guard(0, [&] {
      reached_ = static_cast<int>(std::min<unsigned>(ms, std::numeric_limits<int>::max() / 2));
      ended_ = false;
      for (auto& [id, stream] : streams_) stream.Restart(reached_);
      // For 20 s this is 5 s; up to 15 s it isn't positive, and the file is read from its start.
      const int64_t entry = reached_ * audioTicksPerMs - runUp;
      // Where stamps don't tell the place, the file is read up to it.
      const bool leaps = entry > 0 && !film_->entersRoughly && film_->places.empty();
      if (!fresh_) Open();
      if (leaps) {
        // Before the attempt, as even a failed one may move the file; Open sets it again.
        fresh_ = false;
        // Back to the file's own clock, in the microseconds that FFmpeg expects when no stream is
        // named: 5 s with an origin of 1.4 s gives 6,400,000.
        const int64_t stamp = av_rescale_q(entry + film_->origin, ticks, AV_TIME_BASE_Q);
        if (av_seek_frame(input_->get(), -1, stamp, AVSEEK_FLAG_BACKWARD) < 0) Open();
      }
      return 1;
    });
  }

  ICompressedFrame* ReadFrame(int* id, int* flags) override {
    if (flags) *flags = 0;
    return Guard<ICompressedFrame*>(nullptr, [&]() -> ICompressedFrame* {
      if (film_->scrambled) Throw(e_MissingStream, film_->path + " is copy-protected");
      fresh_ = false;
      while (order_ ? order_->Read(packet_.get()) : input_->Read(packet_.get())) {
        const auto found = streams_.find(packet_->stream_index);
        // Streams that appear only while reading weren't there for Open to discard.
        if (found == streams_.end() || packet_->size == 0) continue;
        Fill(found->second);
        // Dropped packets pass through Fill too, because the times of later ones may build on
        // them.
        if (!found->second.cut.Keeps(&frame_)) continue;
        *NotNull(id) = found->first;
        return &frame_;
      }
      // Throws when too much is missing, so ended_ is set only for a true end. After a Seek
      // reached_ begins at the wanted time, not at 0.
      CheckComplete(*film_, read_, reached_);
      ended_ = true;
      return nullptr;
    });
  }

  int Eof() override { return ended_; }

  const void* GetCodecExtraData(int id, unsigned* size) override {
    const auto found = streams_.find(id);
    // What is passed is the description object itself, not the codec's bytes. It stays the
    // source's.
    if (size) *size = found == streams_.end() ? 0 : sizeof(CStreamDescription);
    return found == streams_.end() ? nullptr : found->second.description.get();
  }

  bool GetAudioFrameInfo(int id, AudioFrameInfo* info) override {
    const auto found = streams_.find(id);
    if (!info || found == streams_.end() || found->second.info->type != stAudio) return false;
    const AVCodecParameters& codec = found->second.description->GetCodec();
    // Only in this order does the union hold a mask; other layouts are told as 0.
    const bool known = codec.ch_layout.order == AV_CHANNEL_ORDER_NATIVE;
    *info = {sfS16,
             static_cast<unsigned>(codec.sample_rate),
             static_cast<unsigned>(codec.ch_layout.nb_channels),
             known ? static_cast<long long>(codec.ch_layout.u.mask) : 0,
             static_cast<unsigned>(codec.frame_size),
             found->second.info->bitRate};
    return true;
  }

  void Free() override { delete this; }

 private:
  struct SStream {
    explicit SStream(const StreamInfo* stream) : info(stream), cut(stream->type, 0, -1) {}
    // After a jump the packet before tells nothing about the next, so the expected times are
    // forgotten.
    void Restart(int ms) {
      cut = {info->type, ms, -1};
      next = sample = AV_NOPTS_VALUE;
      shift = 0;
    }

    const StreamInfo* info;
    CStreamCut cut;
    std::shared_ptr<const CStreamDescription> description;
    int64_t next = AV_NOPTS_VALUE;    // when the next packet is expected to be decoded
    int64_t sample = AV_NOPTS_VALUE;  // of sound: with which the next one begins
    int64_t shift = 0;                // what the file's clock leapt by
  };

  // Analysing decodes some pictures. Only QuickTime's kin tells without it when each packet is to be decoded.
  void Open() {
    const bool analyse = !av_match_name("mov", film_->format) || GetFileState(film_->path) != film_->state;
    auto input = std::make_unique<CInput>(*film_, analyse);
    AVFormatContext* file = input->get();
    // While input_ is still the old one: if this throws, the source keeps what it had. It also
    // makes sure that the ids can serve as indexes below.
    for (const int id : read_) CheckStream(*film_, id, file);
    // It reads from the old input, so it has to go first.
    order_.reset();
    input_ = std::move(input);
    // Without analysis only the header's parameters are known; those found when the film was
    // probed take their place. streams and details run in step.
    for (size_t i = 0; !analyse && i < film_->streams.size(); ++i)
      if (const int id = film_->streams[i].id; streams_.contains(id))
        if (avcodec_parameters_copy(file->streams[id]->codecpar, film_->details[i].codec.get()) < 0)
          throw std::bad_alloc();
    file->flags |= AVFMT_FLAG_GENPTS;
    for (unsigned i = 0; i < file->nb_streams; ++i)
      if (!streams_.contains(static_cast<int>(i))) file->streams[i]->discard = AVDISCARD_ALL;
    for (const int id : read_)
      if (CShowingOrder::IsNeeded(*film_, file->streams[id])) order_.emplace(*input_, file->streams[id]);
    fresh_ = true;
  }

  void Fill(SStream& stream) {
    const StreamInfo& info = *stream.info;
    const AVRational base = (*input_)->streams[info.id]->time_base;
    // The last place at or before the packet counts: with places at bytes 0 and 1000, a packet at
    // 1000 takes the second. An unknown position, -1, keeps the shift of the packet before.
    const auto place = std::ranges::upper_bound(film_->places, packet_->pos, {}, &Place::position);
    if (place != film_->places.begin()) stream.shift = std::prev(place)->shift;
    // Taking the shift from the origin adds it to the time: stamp 3 s, origin 1 s and shift 10 s
    // give 12 s.
    int64_t shown = FilmTime(packet_->pts, base, film_->origin - stream.shift);
    int64_t decoded = FilmTime(packet_->dts, base, film_->origin - stream.shift);
    int64_t length = std::max<int64_t>(FilmTime(packet_->duration, base, 0), 0);
    // At 25 pictures per second, 400,000 ticks, which is 40 ms.
    if (length == 0 && info.rateNum > 0) length = av_rescale(ticksPerSecond, info.rateDen, info.rateNum);
    if (info.type == stAudio) {
      const int samples = av_get_audio_frame_duration2((*input_)->streams[info.id]->codecpar, packet_->size);
      if (length == 0) length = av_rescale(samples, ticksPerSecond, info.sampleRate);
      // Where a file counts in whole ms, its packets still follow each other to the sample.
      if (shown != AV_NOPTS_VALUE && shown == decoded)
        shown = decoded = FilmTime(
            av_rescale_delta(base, packet_->pts, {1, info.sampleRate}, samples, &stream.sample, ticks), ticks,
            film_->origin - stream.shift);
    }

    // Pictures may be stored in another order than they are shown, so a missing decoding time
    // follows from the packet before, not from shown.
    if (decoded == AV_NOPTS_VALUE && (info.type == stVideo || shown == AV_NOPTS_VALUE)) decoded = stream.next;
    // Nothing came before: with a delay of 2 pictures of 40 ms, one shown at 0 is decoded at -80
    // ms.
    if (decoded == AV_NOPTS_VALUE)
      decoded = (shown == AV_NOPTS_VALUE ? 0 : shown) - stream.description->GetCodec().video_delay * length;
    if (shown == AV_NOPTS_VALUE) shown = decoded;
    stream.next = decoded + length;
    // Packets don't come in the order of showing, so the furthest end is kept. A long subtitle
    // would hide that sound and pictures ended early.
    if (info.type != stSubtitle)
      reached_ = std::max(reached_, static_cast<int>((shown + length) / audioTicksPerMs));

    frame_.SetTimeStamp(shown, std::min(decoded, shown));
    frame_.SetDuration(length);
    frame_.SetBuffer(packet_->data);
    frame_.SetDataSize(static_cast<unsigned>(packet_->size));
    frame_.SetStreamPos(packet_->pos);
    frame_.SetIsKeyFrame(packet_->flags & AV_PKT_FLAG_KEY);
    frame_.file = {packet_.get(), stream.description.get()};
  }

  const std::shared_ptr<const FilmInfo> film_;
  std::map<int, SStream> streams_;  // by id
  std::vector<int> read_;
  std::unique_ptr<CInput> input_;
  // Declared after input_, from which it reads, so that it is destroyed first.
  std::optional<CShowingOrder> order_;
  AVOwned<AVPacket> packet_ = Take(av_packet_alloc());
  SPacketFrame frame_;
  int reached_ = 0;    // ms
  bool fresh_ = true;  // the file stands at its start
  bool ended_ = false;
};

}  // namespace

// The caller owns the result and ends it with Free.
IAVCompressedSource* MakePacketSource(std::shared_ptr<const FilmInfo> film, const std::vector<int>& ids) {
  if (ids.empty()) Throw(e_BadParameter, "No video or audio streams");
  return new CPacketSource(std::move(film), ids);
}

}  // namespace AVBased
