#include "media/export/SoundClock.h"

#include <algorithm>

#include "KavroBased/service/Exception.h"
#include "media/import/Film.h"

namespace AVBased {

namespace {

constexpr int64_t unnoticed = 3 * audioTicksPerMs;
constexpr int64_t longestGap = ticksPerSecond / 5;    // that pictures can catch up with
constexpr int64_t widestApart = ticksPerSecond / 12;  // two sounds, which are cut at different packets
constexpr int64_t longestWait = 10 * ticksPerSecond;  // for a sound that may have ended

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
  const int rate = stream->codecpar->sample_rate;
  int64_t& counted = samples_[stream->index];
  const int64_t heard = av_rescale(counted, ticksPerSecond, rate), lead = packet->dts - heard;
  if (leading_ < 0) leading_ = stream->index;
  const bool leads = stream->index == leading_;
  if (leads ? lead - lead_ > longestGap : std::abs(lead - lead_) > widestApart)
    Throw(e_NotOffered, "AVI can't hold a copied sound that begins late or has gaps");
  if (leads && std::abs(lead - lead_) > unnoticed) lead_ = lead;
  if (leads) reached_ = packet->dts;
  // Lengths that files tell are rounded, which would add up.
  const int samples = av_get_audio_frame_duration2(stream->codecpar, packet->size);
  counted += samples > 0 ? samples : av_rescale(packet->duration, rate, ticksPerSecond);
  packet->pts = packet->dts = heard;
}

AVOwned<AVPacket> CSoundClock::Take() {
  if (held_.empty()) return nullptr;
  const AVPacket* first = held_.front().get();
  const bool isSound = samples_.contains(first->stream_index);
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
  const bool fits = time >= -unnoticed && (time + unnoticed) % step <= 2 * unnoticed;
  return fits ? own : av_mul_q(own, {1, static_cast<int>(step / (2 * unnoticed)) + 1});
}

}  // namespace AVBased
