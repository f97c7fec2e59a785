#include "media/import/Extras.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "platform/Timecode.h"

extern "C" {
#include <libavutil/parseutils.h>
#include <libavutil/timecode.h>
}

namespace AVBased {

namespace {

const char* Tag(const AVDictionary* tags, const char* key, int flags = 0) {
  const AVDictionaryEntry* entry = av_dict_get(tags, key, nullptr, flags);
  return entry ? entry->value : "";
}

bool IsSubtitle(const AVStream* stream) {
  return stream->codecpar->codec_type == AVMEDIA_TYPE_SUBTITLE &&
         stream->codecpar->codec_id != AV_CODEC_ID_NONE;
}

void ReadLanguage(const AVStream* stream, StreamInfo& info) {
  const std::string_view language = Tag(stream->metadata, "language");
  if (language.size() == 3 && language != "und") language.copy(info.language, 3);
}

void ReadChapters(const AVFormatContext* file, FilmInfo& film) {
  for (const AVChapter* chapter : std::span(file->chapters, file->nb_chapters)) {
    const auto ms = [&](int64_t stamp) {
      const int64_t time = FilmTime(stamp, chapter->time_base, film.origin);
      return static_cast<int>(std::clamp<int64_t>(time, 0, film.duration) / audioTicksPerMs);
    };
    film.chapters.push_back({ms(chapter->start), ms(chapter->end), Tag(chapter->metadata, "title")});
  }
}

void ReadTimecode(const AVFormatContext* file, FilmInfo& film) {
  const auto video = std::ranges::find(film.streams, stVideo, &StreamInfo::type);
  const char* text = Tag(file->metadata, "timecode");
  for (const AVStream* stream : std::span(file->streams, file->nb_streams))
    if (!*text) text = Tag(stream->metadata, "timecode");
  if (video == film.streams.end() || !*text) return;
  const AVRational rate{static_cast<int>(video->rateNum), static_cast<int>(video->rateDen)};
  AVTimecode timecode;
  if (av_timecode_init_from_string(&timecode, rate, text, nullptr) < 0) return;
  const bool unusual = DropsFrameNumbers(av_q2d(rate)) && !(timecode.flags & AV_TIMECODE_FLAG_DROPFRAME);
  film.timecode = std::to_string(unusual ? -timecode.start : timecode.start);
  film.timecodeRate = std::to_string(rate.num) + "," + std::to_string(rate.den);
}

}  // namespace

void ReadExtras(const AVFormatContext* file, FilmInfo& film) {
  for (StreamInfo& info : film.streams) ReadLanguage(file->streams[info.id], info);
  for (const AVStream* stream : std::span(file->streams, file->nb_streams)) {
    if (!IsSubtitle(stream)) continue;
    StreamInfo& info = film.subtitles.emplace_back();
    info.type = stSubtitle;
    info.id = stream->index;
    info.codec = avcodec_get_name(stream->codecpar->codec_id);
    info.duration = static_cast<double>(film.duration) / ticksPerSecond;
    ReadLanguage(stream, info);
  }
  ReadChapters(file, film);
  ReadTimecode(file, film);
}

double TaggedLength(const AVStream* stream) {
  int64_t tagged = 0;  // µs
  av_parse_time(&tagged, Tag(stream->metadata, "DURATION", AV_DICT_IGNORE_SUFFIX), 1);
  return static_cast<double>(tagged) / AV_TIME_BASE;
}

double LengthWithoutSubtitles(const AVFormatContext* file, const FilmInfo& film) {
  if (std::ranges::none_of(std::span(file->streams, file->nb_streams), IsSubtitle)) return 0;
  double length = 0;
  for (const StreamInfo& info : film.streams) {
    const double end = info.duration > 0 ? info.duration : TaggedLength(file->streams[info.id]);
    if (end <= 0) return 0;
    length = std::max(length, end);
  }
  return length;
}

}  // namespace AVBased
