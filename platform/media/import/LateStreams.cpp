#include "media/import/LateStreams.h"

#include <algorithm>
#include <set>
#include <span>

#include "media/import/Film.h"

extern "C" {
#include <libavutil/avstring.h>
}

namespace AVBased {

namespace {

constexpr int places = 8;               // looked at, the last one at the film's end
constexpr int64_t toNextKey = 1 << 23;  // bytes, at most

bool IsUnknown(const AVStream* stream) {
  const AVCodecParameters& codec = *stream->codecpar;
  if (codec.codec_type == AVMEDIA_TYPE_UNKNOWN) return true;  // some broadcasts don't tell the codec either
  if (!avcodec_find_decoder(codec.codec_id)) return false;
  return (codec.codec_type == AVMEDIA_TYPE_VIDEO && codec.width <= 0) ||
         (codec.codec_type == AVMEDIA_TYPE_AUDIO &&
          (codec.sample_rate <= 0 || codec.ch_layout.nb_channels <= 0));
}

// Of sound and pictures, those of which nothing is known.
std::set<AVMediaType> MissingKinds(const AVFormatContext* file) {
  std::set<AVMediaType> missing = {AVMEDIA_TYPE_VIDEO, AVMEDIA_TYPE_AUDIO};
  for (const AVStream* stream : std::span(file->streams, file->nb_streams))
    if (!IsUnknown(stream)) missing.erase(stream->codecpar->codec_type);
  return missing;
}

AVStream* Find(const AVFormatContext* file, int id) {
  for (AVStream* stream : std::span(file->streams, file->nb_streams))
    if (stream->id == id) return stream;
  return nullptr;
}

// Its first packet was read: there it is soonest known how pictures are coded, and a clock that runs over
// later counts on from there.
AVOwned<AVFormatContext> OpenAgain(const std::string& path, const AVFormatContext* file) {
  AVFormatContext* opened = nullptr;
  const int error = avformat_open_input(&opened, ("file:" + path).c_str(), file->iformat, nullptr);
  if (error < 0) ThrowAV(path, error);
  opened->flags |= AVFMT_FLAG_NOPARSE;
  AVOwned<AVFormatContext> again(opened);
  av_read_frame(opened, Take(av_packet_alloc()).get());
  return again;
}

// The file has a stream that it doesn't list from the first packet on that was read.
void Meet(int id, int64_t place, AVFormatContext* file) {
  const AVOwned<AVPacket> packet = Take(av_packet_alloc());
  av_seek_frame(file, -1, place, AVSEEK_FLAG_BYTE);
  while (!Find(file, id) && av_read_frame(file, packet.get()) >= 0) av_packet_unref(packet.get());
  av_seek_frame(file, -1, 0, AVSEEK_FLAG_BYTE);
}

void DescribeFrom(int64_t place, const std::string& path, AVFormatContext* file) {
  const AVOwned<AVFormatContext> late = OpenAgain(path, file);
  av_seek_frame(late.get(), -1, place, AVSEEK_FLAG_BYTE);
  late->flags &= ~AVFMT_FLAG_NOPARSE;
  late->probesize = toNextKey;
  late->max_analyze_duration = 60 * AV_TIME_BASE;
  avformat_find_stream_info(late.get(), nullptr);
  for (const AVStream* known : std::span(late->streams, late->nb_streams)) {
    AVStream* stream = Find(file, known->id);
    if (!stream || !IsUnknown(stream) || IsUnknown(known)) continue;
    if (avcodec_parameters_copy(stream->codecpar, known->codecpar) < 0) throw std::bad_alloc();
    stream->start_time = known->start_time;  // or earlier, as it may have begun before that place
    stream->duration = known->duration;
    stream->r_frame_rate = known->r_frame_rate;
    stream->avg_frame_rate = known->avg_frame_rate;
    stream->sample_aspect_ratio = known->sample_aspect_ratio;
  }
}

}  // namespace

bool DescribeLateStreams(const std::string& path, AVFormatContext* file) {
  const bool broadcast = av_match_name("mpegts", file->iformat->name);
  if (!broadcast && !av_match_name("mpeg", file->iformat->name)) return false;  // the others' headers tell
  std::set<AVMediaType> missing = MissingKinds(file);
  if (missing.empty()) return false;
  const AVOwned<AVFormatContext> input = OpenAgain(path, file);
  // Bytes at each place: broadcasts gather sound for some tenths of a second, disc files spread it.
  const int64_t reach = broadcast ? 1 << 19 : 1 << 17;
  const int64_t last = std::max<int64_t>(avio_size(input->pb) - reach, 0);
  const AVOwned<AVPacket> packet = Take(av_packet_alloc());
  bool found = false;
  for (int i = 1; i <= places && !missing.empty(); ++i) {
    const int64_t place = last / places * i;
    av_seek_frame(input.get(), -1, place, AVSEEK_FLAG_BYTE);
    while (avio_tell(input->pb) < place + reach && av_read_frame(input.get(), packet.get()) >= 0) {
      const AVStream* stream = input->streams[packet->stream_index];
      av_packet_unref(packet.get());
      if (missing.erase(stream->codecpar->codec_type) == 0) continue;
      if (!Find(file, stream->id)) Meet(stream->id, place, file);
      DescribeFrom(place, path, file);
      found = true;
      break;
    }
  }
  return found;
}

}  // namespace AVBased
