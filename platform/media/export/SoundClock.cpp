#include "media/export/SoundClock.h"

#include <algorithm>

#include "KavroBased/service/Exception.h"
#include "media/import/Film.h"

namespace AVBased {

namespace {

constexpr int64_t unnoticed = 3 * audioTicksPerMs;
constexpr int64_t unseen = 16 * audioTicksPerMs;      // of pictures that keep their usual rate for it
constexpr int64_t longestGap = ticksPerSecond / 5;    // that pictures can catch up with
constexpr int64_t widestApart = ticksPerSecond / 12;  // two sounds, which are cut at different packets
constexpr int64_t longestWait = 10 * ticksPerSecond;  // for a sound that may have ended

// In samples; 0: it can't be decoded.
int LengthOf(const AVPacket* packet, const AVCodecParameters& codec) {
  const AVCodec* decoder = avcodec_find_decoder(codec.codec_id);
  if (!decoder) return 0;
  const AVOwned<AVCodecContext> context = Take(avcodec_alloc_context3(decoder));
  const AVOwned<AVFrame> frame = Take(av_frame_alloc());
  context->flags2 |= AV_CODEC_FLAG2_SKIP_MANUAL;  // all of them count
  const bool decoded = avcodec_parameters_to_context(context.get(), &codec) >= 0 &&
                       avcodec_open2(context.get(), decoder, nullptr) >= 0 &&
                       avcodec_send_packet(context.get(), packet) >= 0 &&
                       avcodec_receive_frame(context.get(), frame.get()) >= 0;
  return decoded ? frame->nb_samples : 0;
}

// AVI tells the time of sound by its bytes. Where FFmpeg doesn't know how many samples those make, the first
// packet tells. Returns how large all others must be then; 0: as they like.
int Measure(AVCodecParameters& codec, const AVPacket* first) {
  const AVCodecID kind = codec.codec_id;
  const bool isKnown =
      !CSoundClock::IsNeededBy(kind) && av_get_audio_frame_duration2(&codec, first->size) > 0;
  if (!isKnown) codec.frame_size = LengthOf(first, codec);
  if (!isKnown && codec.frame_size == 0)
    Throw(e_NotOffered, std::string("AVI can't hold ") + avcodec_get_name(kind) +
                            " whose first packet doesn't tell its length");
  // Each packet of these counts alike, unless another file's word on their bytes is handed on.
  if (kind == AV_CODEC_ID_AAC || kind == AV_CODEC_ID_AC3 || kind == AV_CODEC_ID_FLAC ||
      kind == AV_CODEC_ID_MP2 || kind == AV_CODEC_ID_MP3)
    return codec.block_align = 0;
  return isKnown ? 0 : codec.block_align = first->size;
}

}  // namespace

void CSoundClock::Put(AVPacket* packet) {
  const AVStream* stream = file_->streams[packet->stream_index];
  if (stream->codecpar->codec_type == AVMEDIA_TYPE_AUDIO)
    Count(packet, stream);
  else
    firsts_.try_emplace(stream->index, packet->dts);
  held_.push_back(AVBased::Take(av_packet_alloc()));
  av_packet_move_ref(held_.back().get(), packet);
}

void CSoundClock::Count(AVPacket* packet, const AVStream* stream) {
  AVCodecParameters& codec = *stream->codecpar;
  const int rate = codec.sample_rate;
  const auto [place, isFirst] = sounds_.try_emplace(stream->index);
  auto& [counted, packetSize] = place->second;
  if (isFirst) packetSize = Measure(codec, packet);
  if (packetSize > 0 && packet->size != packetSize)
    Throw(e_NotOffered, std::string("AVI can't hold ") + avcodec_get_name(codec.codec_id) +
                            " whose packets differ in size");
  const int64_t heard = av_rescale(counted, ticksPerSecond, rate), lead = packet->dts - heard;
  if (leading_ < 0) leading_ = stream->index;
  const bool leads = stream->index == leading_;
  if (leads ? lead - lead_ > longestGap : std::abs(lead - lead_) > widestApart)
    Throw(e_NotOffered, "AVI can't hold a copied sound that begins late or has gaps");
  if (leads && std::abs(lead - lead_) > unnoticed) lead_ = lead;
  if (leads) reached_ = packet->dts;
  // Lengths that files tell are rounded, which would add up.
  const int samples = av_get_audio_frame_duration2(&codec, packet->size);
  counted += samples > 0 ? samples : av_rescale(packet->duration, rate, ticksPerSecond);
  packet->pts = packet->dts = heard;
}

AVOwned<AVPacket> CSoundClock::Take() {
  if (held_.empty()) return nullptr;
  const AVPacket* first = held_.front().get();
  const bool isSound = sounds_.contains(first->stream_index);
  const bool known = isSound ? !firsts_.empty() : leading_ >= 0 && first->dts <= reached_;
  if (!known && !ended_ && held_.back()->dts - first->dts < longestWait) return nullptr;
  AVOwned<AVPacket> packet = std::move(held_.front());
  held_.pop_front();
  if (!isSound) packet->pts = packet->dts = std::max<int64_t>(packet->dts - lead_, 0);
  return packet;
}

AVRational CSoundClock::TimeBaseFor(const AVStream* pictures) const {
  const AVRational own = pictures->time_base;
  const auto first = firsts_.find(pictures->index);
  if (first == firsts_.end()) return own;
  // Players like a place for each picture and no more. But those that are decoded before the sound begins
  // need places of their own, too.
  const int64_t time = first->second - lead_, step = std::max<int64_t>(av_rescale_q(1, own, ticks), 1);
  const int64_t off = std::clamp(step * 2 / 5, unnoticed, unseen);
  const bool fits = time >= -off && (time + off) % step <= 2 * off;
  return fits ? own : av_mul_q(own, {1, static_cast<int>(step / (2 * unnoticed)) + 1});
}

}  // namespace AVBased
