#include "media/export/CopyTrack.h"

#include <cstring>

#include "media/export/Joint.h"
#include "media/export/Silence.h"
#include "media/export/Units.h"
#include "media/import/Film.h"

extern "C" {
#include <libavutil/intreadwrite.h>
}

namespace AVBased {

namespace {

static_assert(noAudioTime == AV_NOPTS_VALUE);

const SFilePacket* FilePacketOf(ICompressedFrame* frame) {
  return static_cast<const SFilePacket*>(frame->GetInterface(filePacketName));
}

void PutHeaderInto(AVPacket* key, const AVCodecParameters& codec) {
  const std::vector<uint8_t> header = HeaderUnits(codec);
  const size_t bytes = header.size(), own = static_cast<size_t>(key->size);
  if (bytes == 0 || (own >= bytes && std::memcmp(key->data, header.data(), bytes) == 0)) return;
  Check(av_grow_packet(key, static_cast<int>(bytes)),
        "Can't copy the packet");  // which makes the data its own
  std::memmove(key->data + bytes, key->data, own);
  std::memcpy(key->data, header.data(), bytes);
}

// Before such a packet no decoder can begin, and MP4 takes none.
bool CanBeginWith(const AVPacket* packet, AVCodecID codec) {
  constexpr uint32_t sync = 0xF8726FBA;  // MLP's own ends with a 1
  if (codec != AV_CODEC_ID_TRUEHD && codec != AV_CODEC_ID_MLP) return true;
  return packet->size >= 8 && (AV_RB32(packet->data + 4) & ~1u) == sync;
}

}  // namespace

void FillPacket(AVPacket* packet, ICompressedFrame* frame) {
  av_packet_unref(packet);
  if (const SFilePacket* file = FilePacketOf(frame)) {
    Check(av_packet_ref(packet, file->packet), "Can't copy the packet");
  } else {
    Check(av_new_packet(packet, static_cast<int>(frame->GetSize())), "Can't copy the packet");
    std::memcpy(packet->data, frame->GetFrameData(), frame->GetSize());
    if (frame->IsKeyFrame()) packet->flags |= AV_PKT_FLAG_KEY;
  }
  packet->pts = frame->GetPresentTimeStamp();
  packet->dts = frame->GetDecompressTimeStamp();
  if (packet->pts == AV_NOPTS_VALUE) packet->pts = packet->dts;
  if (packet->dts == AV_NOPTS_VALUE) packet->dts = packet->pts;
  if (packet->dts == AV_NOPTS_VALUE) Throw(e_MissingStream, "A packet has no time");
  packet->duration = frame->GetDuration();
  packet->pos = -1;
}

const CStreamDescription* DescriptionOf(ICompressedFrame* frame) {
  const SFilePacket* file = FilePacketOf(frame);
  return file ? file->stream : nullptr;
}

CCopyTrack::CCopyTrack(COutput& output, std::shared_ptr<const CStreamDescription> source)
    : output_(output), source_(std::move(source)), stream_(output.Add(*source_)) {
  if (output.IsFlac() && source_->GetCodec().codec_id == AV_CODEC_ID_FLAC) flac_.emplace(source_->GetCodec());
}

// Files tell a shorter one for the last packet, but in the middle of a sound all of it is heard.
int64_t CCopyTrack::HeardLength() const {
  const int rate = stream_->codecpar->sample_rate;
  const int samples = av_get_audio_frame_duration2(stream_->codecpar, packet_->size);
  int64_t length = samples > 0 && rate > 0 ? av_rescale(samples, ticksPerSecond, rate) : packet_->duration;
  size_t bytes = 0;
  const uint8_t* skipped = av_packet_get_side_data(packet_.get(), AV_PKT_DATA_SKIP_SAMPLES, &bytes);
  if (bytes >= 8 && rate > 0 && output_.TellsPadding())
    length -= av_rescale(AV_RL32(skipped + 4), ticksPerSecond, rate);
  return std::max<int64_t>(length, 0);
}

// Players that only count the samples would run ahead by each gap.
void CCopyTrack::FillGap(int64_t until) {
  // The pictures beside a longer one may be in the file by now.
  constexpr int64_t longestGap = 5 * ticksPerSecond;
  if (until <= end_ || until - end_ > longestGap) return;
  const AVOwned<AVPacket> silence = SilenceFor(source_->GetCodec());
  if (!silence) return;
  const int64_t length = silence->duration;
  for (; surplus_ < -length / 2 && end_ < until; end_ += length, surplus_ += length) {
    const AVOwned<AVPacket> packet = Take(av_packet_clone(silence.get()));
    packet->pts = packet->dts = end_;
    output_.Write(packet.get(), ticks, stream_);
  }
}

// Where clips are joined, the run-up of the second one's sound lies in the first, and the first one's last
// packet reaches into the second. Players that only count the samples would fall behind with each joint.
bool CCopyTrack::IsSurplus(bool newClip) {
  const int64_t time = packet_->dts, length = HeardLength();
  // AVI's sound begins with the file, whatever its stamps say.
  if (last_ == AV_NOPTS_VALUE ? !output_.TellsWhenToShow() && time > 0 : newClip) {
    surplus_ += end_ - time;
    FillGap(time);
    surplus_ = std::max(surplus_, -length);
  }
  end_ = time + length;
  // Within a clip equal stamps are only rounded.
  const bool early = (newClip ? time <= last_ : time < last_) && last_ - time < ticksPerSecond;
  if (!early && (length == 0 || surplus_ <= length / 2)) return false;
  surplus_ -= length;
  return true;
}

void CCopyTrack::Write(ICompressedFrame* frame) {
  const CStreamDescription* from = DescriptionOf(frame);
  const bool newClip = from && from != source_.get();
  if (newClip) {
    if (!source_->Continues(*from))
      Throw(e_BadParameter, "Clips that were encoded differently can't be copied into one stream");
    source_ = from->shared_from_this();
  }
  FillPacket(packet_.get(), frame);
  if (newClip && last_ != AV_NOPTS_VALUE && stream_->codecpar->codec_type == AVMEDIA_TYPE_VIDEO)
    shownFrom_ = JoinAt(packet_.get(), source_->GetCodec()) ? packet_->pts : AV_NOPTS_VALUE;
  if (last_ == AV_NOPTS_VALUE && !CanBeginWith(packet_.get(), stream_->codecpar->codec_id)) return;
  output_.Expect(packet_.get(), ticks, stream_);
  if (packet_->pts < shownFrom_) return;
  if (stream_->codecpar->codec_type == AVMEDIA_TYPE_AUDIO && IsSurplus(newClip)) return;
  last_ = packet_->dts;
  if (packet_->flags & AV_PKT_FLAG_KEY && output_.IsBroadcast())
    PutHeaderInto(packet_.get(), *stream_->codecpar);
  if (flac_) flac_->Add(packet_.get());
  output_.Write(packet_.get(), ticks, stream_);
}

void CCopyTrack::End() {
  const AVOwned<AVPacket> header = flac_ ? flac_->GetHeader() : nullptr;
  if (!header) return;
  header->pts = header->dts = end_;
  output_.Write(header.get(), ticks, stream_);
}

}  // namespace AVBased
