/*
 * Finds out whether a file's time stamps run on steadily, and measures its streams when they may
 * not. HasSteadyClock only samples stamps at evenly spread bytes. Measure reads packet after
 * packet to the end and joins the parts into one timeline: where the clock jumps, a shift common
 * to all streams is changed so that time goes on just behind the last stamp. On the way it
 * collects each stream's end and the places where reading can start.
 */
#include "media/import/Clock.h"

#include <algorithm>

namespace AVBased {

namespace {

constexpr int64_t placeStep = ticksPerSecond / 2;   // between two places that can be entered
constexpr int64_t backwards = ticksPerSecond / 10;  // by which no stream's own stamps go back
constexpr int64_t leap = 10 * ticksPerSecond;       // a clock that runs further ahead was set anew
constexpr int64_t joint = ticksPerSecond / 25;      // from the last stamp of a part to the first of the next

bool HasFrames(const AVStream* stream) {
  const AVMediaType type = stream->codecpar->codec_type;
  return (type == AVMEDIA_TYPE_VIDEO || type == AVMEDIA_TYPE_AUDIO) &&
         !(stream->disposition & AV_DISPOSITION_ATTACHED_PIC);
}

int64_t TimeOf(const AVPacket* packet, const AVStream* stream, int64_t origin) {
  // Decoding stamps come first, because they rise in the order of the file, while display stamps
  // go back and forth where pictures are reordered.
  return FilmTime(packet->dts != AV_NOPTS_VALUE ? packet->dts : packet->pts, stream->time_base, origin);
}

bool IsBlank(const AVPacket* packet) {
  return packet->size > 0 &&
         std::all_of(packet->data, packet->data + packet->size, [](uint8_t byte) { return byte == 0; });
}

// Sound and pictures that are stored as they are, or nearly, are blank where they are silent or black.
bool MayBeBlank(const AVStream* stream) {
  const AVCodecID codec = stream->codecpar->codec_id;
  const AVCodecDescriptor* descriptor = avcodec_descriptor_get(codec);
  return !descriptor || !(descriptor->props & AV_CODEC_PROP_LOSSY) || av_get_bits_per_sample(codec) > 0;
}

// Of the first packet at or behind a byte of the file.
int64_t ClockAt(CInput& input, int64_t position, int64_t origin) {
  if (av_seek_frame(input.get(), -1, position, AVSEEK_FLAG_BYTE) < 0) return AV_NOPTS_VALUE;
  const AVOwned<AVPacket> packet = Take(av_packet_alloc());
  // Gives up after 200 packets, so that a stretch without usable stamps costs little.
  for (int i = 0; i < 200 && av_read_frame(input.get(), packet.get()) >= 0; ++i) {
    const AVStream* stream = input->streams[packet->stream_index];
    const int64_t stamp = HasFrames(stream) ? TimeOf(packet.get(), stream, origin) : AV_NOPTS_VALUE;
    av_packet_unref(packet.get());
    if (stamp != AV_NOPTS_VALUE) return stamp;
  }
  return AV_NOPTS_VALUE;
}

}  // namespace

bool HasSteadyClock(CInput& input, int64_t origin) {
  constexpr int samples = 24;
  const int64_t size = avio_size(input->pb);
  std::vector<int64_t> clock;
  for (int i = 0; i < samples; ++i) {
    const int64_t stamp = ClockAt(input, size / samples * i, origin);
    if (stamp != AV_NOPTS_VALUE) clock.push_back(stamp);
  }
  // A single stamp can't contradict another, so the clock passes as steady.
  if (clock.size() < 2) return true;
  // In an hour of film the 24 samples lie about 150 s apart; a step back of more than 1 s, or one
  // ahead of more than 4 * 150 + 10 = 610 s, then counts as a jump.
  const int64_t usual = (clock.back() - clock.front()) / static_cast<int64_t>(clock.size() - 1);
  return std::adjacent_find(clock.begin(), clock.end(), [&](int64_t a, int64_t b) {
           return b < a - ticksPerSecond || b > a + 4 * usual + leap;
         }) == clock.end();
}

Measured Measure(CInput& input, int64_t origin, int64_t from) {
  const bool runningClock = input->iformat->flags & AVFMT_TS_DISCONT;
  Measured measured;
  measured.ends.resize(input->nb_streams);
  // Half the lowest number, so that subtracting from it below can't overflow.
  std::vector<int64_t> ends(input->nb_streams), lasts(input->nb_streams, INT64_MIN / 2);
  int64_t last = from, shift = 0, nextPlace = INT64_MIN;
  const AVOwned<AVPacket> packet = Take(av_packet_alloc());
  for (; av_read_frame(input.get(), packet.get()) >= 0; av_packet_unref(packet.get())) {
    const auto index = static_cast<size_t>(packet->stream_index);
    const AVStream* stream = input->streams[index];
    // Streams may still be added while reading; those have no slot in the lists made above.
    if (index >= ends.size() || packet->flags & AV_PKT_FLAG_DISCARD) continue;
    // Zeros prove a gap only in a stream that can't hold them as content. Once such a packet was
    // found, zeros in the other streams are skipped too.
    if (IsBlank(packet.get()) && (measured.blank || !MayBeBlank(stream))) {
      measured.blank = true;
      continue;
    }
    int64_t length = FilmTime(packet->duration, stream->time_base, 0);
    // Other streams, such as subtitles, may be sparse: they only extend their own end and have no
    // say in the clock.
    if (!HasFrames(stream)) {
      ends[index] =
          std::max(ends[index], TimeOf(packet.get(), stream, origin) + std::max<int64_t>(length, 0));
      continue;
    }
    // Without a duration, a picture lasts one frame at the average rate, such as 40 ms at 25 a
    // second.
    if (length <= 0 && stream->codecpar->codec_type == AVMEDIA_TYPE_VIDEO && stream->avg_frame_rate.num > 0)
      length = av_rescale_q(1, av_inv_q(stream->avg_frame_rate), ticks);
    const int64_t stamp = TimeOf(packet.get(), stream, origin);
    // A packet without a stamp just prolongs its stream.
    if (stamp == AV_NOPTS_VALUE) {
      ends[index] += std::max<int64_t>(length, 0);
      continue;
    }
    int64_t time = stamp + shift;
    // If the last time was 3600 s and a stamp of 0 follows, shift becomes 3600.04 s and this
    // packet goes there; a following 0.04 s lands at 3600.08 s. Each stream is compared with its
    // own last time for steps back, as streams lie slightly out of step in the file.
    if (runningClock && (time < lasts[index] - backwards || time > last + leap)) {
      shift += last + joint - time;
      time = last + joint;
      // Makes the start of the new part a place at once, instead of after the usual step.
      nextPlace = time;
    }
    lasts[index] = time;
    last = std::max(last, time);
    const int64_t shown = FilmTime(packet->pts, stream->time_base, origin);
    // Where pictures are reordered, one is shown later than its decoding stamp, and the end must
    // cover that.
    const int64_t end = std::max(shown, stamp) + shift + std::max<int64_t>(length, 0);
    ends[index] = std::max(ends[index], end);
    if (runningClock && time >= nextPlace && packet->pos >= 0) {
      measured.places.push_back({time, packet->pos, shift});
      nextPlace = time + placeStep;
    }
  }
  // A stick that was pulled out is no end of the film.
  if (const int error = input->pb->error; error < 0 && error != AVERROR_EOF) ThrowAV(input->url, error);
  for (size_t i = 0; i < ends.size(); ++i) measured.ends[i] = double(ends[i]) / ticksPerSecond;
  // With no jump, the stamps alone lead to any time and the places aren't needed.
  if (shift == 0) measured.places.clear();
  return measured;
}

}  // namespace AVBased
