#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <optional>

#include "KavroBased/service/Exception.h"
#include "media/import/Clock.h"
#include "media/import/Decoder.h"
#include "media/import/Extras.h"
#include "media/import/Protection.h"
#include "media/import/ToldSize.h"

extern "C" {
#include <libavutil/avstring.h>
}

namespace AVBased {

namespace {

constexpr AVRational usualRate{25, 1};

double Seconds(int64_t time, AVRational base) { return static_cast<double>(time) * av_q2d(base); }

// The shortest interval tells the rate of films with even pictures, the average that of all others.
AVRational FrameRate(const AVStream* stream) {
  const AVRational even = stream->r_frame_rate, average = stream->avg_frame_rate;
  if (average.num <= 0 || average.den <= 0) return even.num > 0 && av_q2d(even) <= 240 ? even : usualRate;
  return even.num > 0 && std::abs(av_q2d(even) / av_q2d(average) - 1) < 0.01 ? even : average;
}

void DescribeVideo(const AVStream* stream, const Turn& turn, StreamInfo& info) {
  const AVCodecParameters& codec = *stream->codecpar;
  info.type = stVideo;
  info.width = codec.width;
  info.height = codec.height;
  // Chroma of half size has no half samples: pictures with it lose their odd last column and row.
  const int format = WithoutFalseAlpha(codec.format, codec.codec_id, codec.codec_tag);
  const AVPixFmtDescriptor* pixels = av_pix_fmt_desc_get(static_cast<AVPixelFormat>(format));
  if (!pixels || !(pixels->flags & AV_PIX_FMT_FLAG_ALPHA)) {
    info.width = std::max(info.width & ~1, 2);
    info.height = std::max(info.height & ~1, 2);
  }
  AVRational aspect =
      stream->sample_aspect_ratio.num > 0 ? stream->sample_aspect_ratio : codec.sample_aspect_ratio;
  if (aspect.num <= 0 || aspect.den <= 0) aspect = {1, 1};
  if (turn.transpose) {
    std::swap(info.width, info.height);
    std::swap(aspect.num, aspect.den);
  }
  av_reduce(&aspect.num, &aspect.den, aspect.num, aspect.den, 0xFFFF);
  info.pixelAspect = static_cast<unsigned>(aspect.num) << 16 | static_cast<unsigned>(aspect.den);
  const AVRational rate = FrameRate(stream);
  info.rateNum = static_cast<unsigned>(rate.num);
  info.rateDen = static_cast<unsigned>(rate.den);
}

// A codec's newer kind may go by the same name, as xHE-AAC does, and then its decoder refuses it.
bool CanDecode(const AVCodecParameters& parameters) {
  const AVCodec* decoder = avcodec_find_decoder(parameters.codec_id);
  if (!decoder) return false;
  const AVOwned<AVCodecContext> codec = Take(avcodec_alloc_context3(decoder));
  return avcodec_parameters_to_context(codec.get(), &parameters) >= 0 &&
         avcodec_open2(codec.get(), decoder, nullptr) >= 0;
}

// False for what is neither pictures nor sound, for cover pictures, and for what nothing here decodes, such
// as a phone's second sound that only its maker knows.
bool Describe(const AVStream* stream, StreamInfo& info, StreamDetails& details) {
  const AVCodecParameters& codec = *stream->codecpar;
  if (stream->disposition & AV_DISPOSITION_ATTACHED_PIC || !CanDecode(codec)) return false;
  if (codec.codec_type == AVMEDIA_TYPE_VIDEO && codec.width > 0 && codec.height > 0) {
    details.turn = ReadTurn(stream);
    DescribeVideo(stream, details.turn, info);
  } else if (codec.codec_type == AVMEDIA_TYPE_AUDIO && codec.sample_rate > 0 &&
             codec.ch_layout.nb_channels > 0) {
    info.type = stAudio;
    info.sampleRate = codec.sample_rate;
    info.channels = codec.ch_layout.nb_channels;
    if (codec.ch_layout.order == AV_CHANNEL_ORDER_NATIVE)
      info.layout = static_cast<long long>(codec.ch_layout.u.mask);
  } else {
    return false;
  }
  info.id = stream->index;
  info.codec = avcodec_get_name(codec.codec_id);
  constexpr int64_t variable = 0x3FFFF * 400;  // is written in MPEG-1 where the rate isn't even
  if (codec.codec_id != AV_CODEC_ID_MPEG1VIDEO || codec.bit_rate != variable)
    info.bitRate = static_cast<unsigned>(std::clamp<int64_t>(codec.bit_rate, 0, UINT_MAX));
  details.codec = Take(avcodec_parameters_alloc());
  if (avcodec_parameters_copy(details.codec.get(), &codec) < 0) throw std::bad_alloc();
  details.start = stream->start_time;
  return true;
}

bool IsInterlaced(const AVCodecParameters& codec) {
  // Tapes of camcorders always are, and don't say so.
  if (codec.field_order == AV_FIELD_UNKNOWN) return codec.codec_id == AV_CODEC_ID_DVVIDEO;
  return codec.field_order > AV_FIELD_PROGRESSIVE;
}

// These formats guess by the bit rate where a time lies, which is only right for sound that isn't compressed.
bool EntersRoughly(const FilmInfo& film) {
  const auto isCompressedSound = [](const StreamInfo& info, const StreamDetails& details) {
    return info.type == stAudio && av_get_exact_bits_per_sample(details.codec->codec_id) < 8;
  };
  return av_match_name(film.format, "mp3,ogg,wav,w64") &&
         std::equal(film.streams.begin(), film.streams.end(), film.details.begin(), isCompressedSound);
}

constexpr double missing = missingMs / 1000.0;

// The pictures, or else the sound.
const StreamInfo& MainStream(const FilmInfo& film) {
  const auto pictures = std::ranges::find(film.streams, stVideo, &StreamInfo::type);
  return pictures != film.streams.end() ? *pictures : film.streams.front();
}

// Of the packets that a file lists, how many lie inside it.
int CountPresent(CInput& input, AVStream* stream) {
  const int64_t size = avio_size(input->pb);
  int count = avformat_index_get_entries_count(stream);
  for (; count > 0; --count)
    if (const AVIndexEntry* last = avformat_index_get_entry(stream, count - 1);
        last->pos + last->size <= size)
      break;
  return count;
}

// Reads only the file's tail: from a little before the end that is told, or before the file's own. Streams
// that have ended by then end at 0.
Measured MeasureTail(CInput& input, const FilmInfo& film, double told) {
  AVStream* stream = input->streams[MainStream(film).id];
  const int64_t tail = std::llround(std::min(told - missing, longestFilm) * ticksPerSecond);
  int64_t stamp = av_rescale_q(tail + film.origin, ticks, stream->time_base);
  if (const int present = CountPresent(input, stream);
      present > 0 && present < avformat_index_get_entries_count(stream))
    stamp = std::min(stamp, avformat_index_get_entry(stream, present - 1)->timestamp);
  if (tail > 0 && av_seek_frame(input.get(), stream->index, stamp, AVSEEK_FLAG_BACKWARD) < 0)
    return {std::vector<double>(input->nb_streams), {}};
  return Measure(input, film.origin, std::max<int64_t>(tail, 0));
}

// Of a film whose header promises more than its streams hold: is the file too short, or the header wrong?
bool IsCutOff(CInput& input, const Measured& measured, double told) {
  if (std::ranges::max(measured.ends) + missing >= told) return false;
  if (TellsSize(input->iformat)) return false;
  if (!av_match_name("mov", input->iformat->name)) return true;
  // These list every packet, and those written in fragments claim any length.
  return measured.blank ||
         std::any_of(input->streams, input->streams + input->nb_streams, [&](AVStream* stream) {
           return CountPresent(input, stream) < avformat_index_get_entries_count(stream);
         });
}

Measured MeasureWhole(const FilmInfo& film, unsigned streams) {
  CInput whole(film, true);
  Measured measured = Measure(whole, film.origin);
  measured.ends.resize(streams);
  return measured;
}

// An MXF ends with the list of its parts. One that broke off may have lost its index too: then it is entered
// by its bit rate, and whatever lies there is given the time that was asked for.
bool MayLackIndex(CInput& input) {
  if (!av_match_name("mxf", input->iformat->name)) return false;
  constexpr uint64_t partList = 0x0D010201'01110100;  // the second half of its key
  AVIOContext* bytes = input->pb;
  const int64_t size = avio_size(bytes);
  avio_seek(bytes, size - 4, SEEK_SET);
  const int64_t list = size - avio_rb32(bytes);
  return list < 0 || avio_seek(bytes, list + 8, SEEK_SET) < 0 || avio_rb64(bytes) != partList;
}

// Some files tell how long they are, but not each stream, or the same of each. One that doesn't reach the end
// has a length of its own.
void FindEarlyEnds(const CInput& input, FilmInfo& film, const Measured& tail, double told) {
  std::optional<Measured> whole;
  for (StreamInfo& info : film.streams) {
    const double end = tail.ends[static_cast<size_t>(info.id)];
    const bool known = info.duration > 0 && info.duration + missing < told;
    if (known || end + missing >= told) continue;
    info.duration = end > 0 ? end : TaggedLength(input->streams[info.id]);
    if (info.duration > 0) continue;
    if (!whole) whole = MeasureWhole(film, input->nb_streams);
    info.duration = whole->ends[static_cast<size_t>(info.id)];
  }
}

// Where the streams truly end; nothing when the header is right about the main one.
std::optional<Measured> CheckHeader(CInput& input, FilmInfo& film, double length) {
  const StreamInfo& main = MainStream(film);
  const double told = main.duration > 0 ? main.duration : length;
  Measured measured = MeasureTail(input, film, told);
  const double end = measured.ends[static_cast<size_t>(main.id)];
  const bool doubted = MayLackIndex(input);
  if (!doubted && std::abs(end - told) <= missing) {
    FindEarlyEnds(input, film, measured, told);
    return {};
  }
  if (end <= 0 || film.entersRoughly || doubted) measured = MeasureWhole(film, input->nb_streams);
  if (doubted && end > 0)
    film.entersRoughly = std::abs(end - measured.ends[static_cast<size_t>(main.id)]) > 0.1;
  film.cutOff = IsCutOff(input, measured, length);
  return measured;
}

// Of that kind there are streams in the file, but none that is known.
bool LacksDecoder(const AVFormatContext* file, const FilmInfo& film, AVMediaType type, StreamType known) {
  const auto isUnknown = [&](const AVStream* stream) {
    const AVCodecParameters& codec = *stream->codecpar;
    if (codec.codec_type != type || stream->disposition & AV_DISPOSITION_ATTACHED_PIC) return false;
    // Before version 6.1 FFmpeg takes an FLV's newer codecs for older ones, whose pictures then have no size.
    // Elsewhere there may be none at all: some radio stations announce them.
    const bool misread = type == AVMEDIA_TYPE_VIDEO && codec.width == 0 && av_match_name("flv", film.format);
    return misread || !CanDecode(codec);
  };
  return std::ranges::none_of(film.streams, [&](const StreamInfo& info) { return info.type == known; }) &&
         std::any_of(file->streams, file->streams + file->nb_streams, isUnknown);
}

// Matroska tells hardly any, and MPEG-1 often not that of its pictures. Sound keeps the rate of its middle
// all through a film, and pictures have what that leaves of the file. Leaves the file somewhere.
void FindBitRates(CInput& input, FilmInfo& film, int64_t middle) {
  const bool isUntold = std::ranges::any_of(film.streams, [](const StreamInfo& info) {
    return info.bitRate == 0 && std::string_view(info.codec) == "mpeg1video";
  });
  if ((!isUntold && !av_match_name("matroska", film.format)) || film.duration <= 0) return;
  constexpr int64_t enough = 2 * ticksPerSecond;
  std::vector<int64_t> bytes(input->nb_streams), lengths(input->nb_streams);
  av_seek_frame(input.get(), -1, middle, AVSEEK_FLAG_BACKWARD);
  const AVOwned<AVPacket> packet = Take(av_packet_alloc());
  // Some tell no packet's length either.
  for (int packets = 0; packets < 1000 && std::ranges::max(lengths) < enough; ++packets) {
    if (av_read_frame(input.get(), packet.get()) < 0) break;
    const auto index = static_cast<size_t>(packet->stream_index);
    if (index < bytes.size() && packet->duration > 0) {
      bytes[index] += packet->size;
      lengths[index] += av_rescale_q(packet->duration, input->streams[index]->time_base, ticks);
    }
    av_packet_unref(packet.get());
  }
  const auto rate = [](int64_t size, int64_t length) {
    return length > 0 ? 8. * static_cast<double>(size) * ticksPerSecond / static_cast<double>(length) : 0;
  };
  double rest = rate(film.state.size, film.duration);
  std::vector<StreamInfo*> pictures;
  for (StreamInfo& info : film.streams) {
    const auto index = static_cast<size_t>(info.id);
    if (info.bitRate == 0 && info.type == stAudio)
      info.bitRate = static_cast<unsigned>(rate(bytes[index], lengths[index]));
    if (info.bitRate == 0 && info.type == stVideo) pictures.push_back(&info);
    rest -= info.bitRate;
  }
  for (StreamInfo* info : pictures)
    info->bitRate = static_cast<unsigned>(std::clamp(rest / double(pictures.size()), 0., double(UINT_MAX)));
}

std::shared_ptr<const FilmInfo> Probe(const std::string& path) {
  auto film = std::make_shared<FilmInfo>();
  film->path = path;
  film->state = GetFileState(path);
  film->scrambled = IsScrambled(path);
  CInput input(path);
  if (IsEncryptedBroadcast(input)) Throw(e_MissingStream, path + " is encrypted");
  film->format = input->iformat->name;
  film->selfDescribing = av_match_name("mov", film->format) || av_match_name("matroska", film->format);
  film->hasLateStreams = input.HasLateStreams();
  // A start just below 0 is a sound decoder's run-up, except on the running clock of broadcasts.
  const bool runningClock = input->iformat->flags & AVFMT_TS_DISCONT;
  int64_t start = input->start_time == AV_NOPTS_VALUE ? 0 : input->start_time;
  if (!runningClock && start > -AV_TIME_BASE / 5) start = std::max<int64_t>(start, 0);
  start = std::clamp<int64_t>(start, -INT64_MAX / 40, INT64_MAX / 40);
  film->origin = av_rescale_q(start, AV_TIME_BASE_Q, ticks);
  const double origin = Seconds(start, AV_TIME_BASE_Q);

  double length = input->duration > 0 ? Seconds(input->duration, AV_TIME_BASE_Q) : 0;
  // Some headers count from the clock's 0 and some from the film's first instant.
  const bool unclear = !runningClock && origin > 1;
  const bool guessed =
      length == 0 || unclear || input->duration_estimation_method == AVFMT_DURATION_FROM_BITRATE;
  film->lengthFromHeader = input->duration_estimation_method == AVFMT_DURATION_FROM_STREAM && !guessed;
  for (unsigned i = 0; i < input->nb_streams; ++i) {
    const AVStream* stream = input->streams[i];
    StreamInfo info;
    StreamDetails details;
    if (!Describe(stream, info, details)) continue;
    if (stream->duration > 0 && !guessed) {
      const int64_t begin = stream->start_time == AV_NOPTS_VALUE ? 0 : stream->start_time;
      info.duration =
          Seconds(begin, stream->time_base) + Seconds(stream->duration, stream->time_base) - origin;
    }
    film->interlaced |= info.type == stVideo && IsInterlaced(*stream->codecpar);
    film->streams.push_back(info);
    film->details.push_back(std::move(details));
  }
  film->unknownPictures = LacksDecoder(input.get(), *film, AVMEDIA_TYPE_VIDEO, stVideo);
  film->unknownSound = LacksDecoder(input.get(), *film, AVMEDIA_TYPE_AUDIO, stAudio);
  if (film->streams.empty() && !film->scrambled)
    Throw(e_MissingStream, "There are neither pictures nor sound that can be decoded in " + path);
  film->entersRoughly = EntersRoughly(*film);
  if (const double own = LengthWithoutSubtitles(input.get(), *film); own > 0) length = std::min(length, own);
  std::optional<Measured> measured;
  if (guessed || (runningClock && !HasSteadyClock(input, film->origin)))
    measured = MeasureWhole(*film, input->nb_streams);
  else if (film->lengthFromHeader && !film->streams.empty())
    measured = CheckHeader(input, *film, length);
  if (measured) {
    for (StreamInfo& info : film->streams) info.duration = measured->ends[static_cast<size_t>(info.id)];
    film->places = std::move(measured->places);
    length = 0;
  }
  for (const StreamInfo& info : film->streams) length = std::max(length, info.duration);
  for (StreamInfo& info : film->streams)
    if (info.duration <= 0) info.duration = length;
  for (StreamInfo& info : film->streams) info.duration = std::min(info.duration, longestFilm);
  film->duration = std::llround(std::min(length, longestFilm) * ticksPerSecond);
  ReadExtras(input.get(), *film);
  const int64_t middle = start + av_rescale_q(film->duration / 2, ticks, AV_TIME_BASE_Q);
  FindBitRates(input, *film, middle);
  if (IsEncrypted(input, middle)) Throw(e_MissingStream, path + " is encrypted");
  film->cutOff |= IsShorterThanTold(input, length);
  return film;
}

}  // namespace

std::shared_ptr<const FilmInfo> ProbeFilm(const std::string& path) {
  static std::mutex mutex;
  static std::map<std::string, std::shared_ptr<const FilmInfo>> cache;
  const FileState state = GetFileState(path);
  {
    std::lock_guard lock(mutex);
    const auto found = cache.find(path);
    if (found != cache.end() && found->second->state == state) return found->second;
  }
  const std::shared_ptr<const FilmInfo> film = Probe(path);
  std::lock_guard lock(mutex);
  if (cache.size() >= 1000) cache.clear();
  return cache[path] = film;
}

}  // namespace AVBased
