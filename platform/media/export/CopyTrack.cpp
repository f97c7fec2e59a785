#include "media/export/CopyTrack.h"

#include <cstring>

#include "media/export/Joint.h"
#include "media/import/Film.h"

namespace AVBased {

namespace {

static_assert(noAudioTime == AV_NOPTS_VALUE);

const SFilePacket* FilePacketOf(ICompressedFrame* frame) {
  return static_cast<const SFilePacket*>(frame->GetInterface(filePacketName));
}

// FFmpeg's muxer does this for the newer codecs only.
void PutHeaderInto(AVPacket* packet, const AVCodecParameters& codec) {
  const int bytes = codec.extradata_size, own = packet->size;
  if (codec.codec_id != AV_CODEC_ID_MPEG4 || bytes == 0 || !(packet->flags & AV_PKT_FLAG_KEY) ||
      (own >= bytes && std::memcmp(packet->data, codec.extradata, static_cast<size_t>(bytes)) == 0))
    return;
  Check(av_grow_packet(packet, bytes), "Can't copy the packet");  // which makes the data its own
  std::memmove(packet->data + bytes, packet->data, static_cast<size_t>(own));
  std::memcpy(packet->data, codec.extradata, static_cast<size_t>(bytes));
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
    : output_(output), source_(std::move(source)), stream_(output.Add(*source_)) {}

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
  if (packet_->pts < shownFrom_) return;
  // Where clips are joined, the run-up of the second one's sound lies in the first.
  if (stream_->codecpar->codec_type == AVMEDIA_TYPE_AUDIO && packet_->dts <= last_ &&
      last_ - packet_->dts < ticksPerSecond)
    return;
  last_ = packet_->dts;
  if (output_.IsBroadcast()) PutHeaderInto(packet_.get(), *stream_->codecpar);
  output_.Write(packet_.get(), ticks, stream_);
}

}  // namespace AVBased
