/*
 * Works out what a timeline needs to know about its media: formats, play lengths and which items
 * have failed. ReloadAVInfo() starts each item from the facts its maker told, opens the file
 * through Probe() only when those are missing, and then derives the play length from the result,
 * so that order matters. Where other sound replaces an item's own, TakeSound() supplies the sample
 * rate and channels but leaves the duration alone. DescribeStreams() gets no manager and builds
 * its description from what the timeline already holds.
 */
#include "plugin/edit/MediaFacts.h"

#include <algorithm>
#include <optional>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/CSourceURL.h"
#include "avsrcutils/SourceHelpers.h"
#include "platform/Owned.h"

namespace AVBased {

namespace {

// The small addition counters truncation: 1.005 * 1000 is a little below 1005 as a double and
// would become 1004. The clamp turns negative durations into 0 and keeps huge ones within
// unsigned, as converting a double outside that range is undefined.
unsigned Milliseconds(double seconds) {
  // A duration that was whole milliseconds still is after its way through seconds.
  return static_cast<unsigned>(std::clamp(seconds * 1000 + 1e-3, 0.0, 4e9));
}

// Returns false only when no importer can be made for the file. One that opens but has no movie or
// no matching stream counts as success and leaves the missing fields as they were.
bool Probe(SETimeLineItem& item, SimpleEditTimeLineMode mode, IAVManager& manager) {
  const CSourceURL url(item.source);
  const Owned<IAVImporter> importer(manager.CreateImporterByFile(url.GetFilePath().c_str()));
  if (!importer) return false;
  const int movieId = url.GetMovieID();
  const MovieInfo* movie = GetMovieInfo(importer.get(), movieId == -2 ? -1 : movieId);
  if (!movie) return true;

  const auto find = [&](int id, StreamType type) {
    return GetStreamInfo(movie, id == firstStream ? GetFirstStreamID(movie, nullptr, type) : id);
  };
  SEItemAVInfo& media = item.media;
  // A stream that the mode doesn't use is not even looked up, so its length can't stretch the
  // item.
  const StreamInfo* video = mode == tmAudioOnly ? nullptr : find(url.GetVideoStreamID(), stVideo);
  if (video) {
    media.org_width = static_cast<unsigned>(video->width);
    media.org_height = static_cast<unsigned>(video->height);
    media.org_framerate_den = video->rateDen;
    media.org_framerate_num = video->rateNum;
    media.org_aspect = static_cast<int>(video->pixelAspect);
    media.org_duration = Milliseconds(video->duration);
  }
  // With 10 s of video and 12 s of sound the item gets 12000 ms in tmAudioAndVideo, but 10000 in
  // tmVideoOnly, where audio stays null.
  const StreamInfo* audio = mode == tmVideoOnly ? nullptr : find(url.GetAudioStreamID(), stAudio);
  if (audio) {
    media.org_samplerate = static_cast<unsigned>(audio->sampleRate);
    media.org_channels = static_cast<unsigned>(audio->channels);
    // An item plays until both have ended.
    media.org_duration = std::max(media.org_duration, Milliseconds(audio->duration));
  }
  return true;
}

// Takes rate and channels of the sound that is heard instead of the item's own.
void TakeSound(SEItemAVInfo& media, const std::string& source, const std::string& importer,
               IAVManager& manager) {
  const StreamInfo* stream = nullptr;
  // The source is held although only its description is read, because stream is valid no longer
  // than the source. If opening fails, media keeps the values it had.
  const Owned<IAVSource> opened = OpenSound(manager, source, importer, &stream);
  if (!stream) return;
  media.org_samplerate = static_cast<unsigned>(stream->sampleRate);
  media.org_channels = static_cast<unsigned>(stream->channels);
}

// Needs media.org_duration filled in first. With 10000 ms of media and a trim_start of 2000,
// toTheEnd gives 8000 and a trim_end of 5000 gives 3000. A start at or behind the end gives 0
// instead of wrapping around.
unsigned PlayLength(const SETimeLineItem& item) {
  const unsigned whole = item.media.org_duration;
  if (item.trim_end == toTheEnd) return whole > item.trim_start ? whole - item.trim_start : 0;
  const unsigned cut = item.trim_end > item.trim_start ? item.trim_end - item.trim_start : 0;
  // A still picture has no length of its own.
  const bool limited = whole != 0 && item.source_importer != "ImageImporter";
  // Where the length is unknown (0) or the item is a picture, the cut stands as asked for: a
  // picture trimmed from 0 to 5000 plays for 5000 ms.
  return limited ? std::min(cut, whole) : cut;
}

}  // namespace

Owned<IAVSource> OpenSound(IAVManager& manager, const std::string& url, const std::string& importer,
                           const StreamInfo** stream) {
  CSourceURL sound(url);
  // Without this the URL could still select a video stream, which nobody here wants opened.
  sound.SetVideoStreamID(noStream);
  int id = noStream;
  const MovieInfo* movie = nullptr;
  Owned<IAVSource> source(
      manager.CreateSource(sound.GetURL().c_str(), importer.c_str(), nullptr, nullptr, &id, &movie));
  bool pictures = false, sounds = false;
  if (source) source->HasAV(&pictures, &sounds);
  if (source && !sounds) {
    source.reset();
    // Thrown inside Guard() so that the reason is logged but the exception ends here. The source
    // is already reset, so the caller simply gets null.
    Guard([&] { Throw(e_MissingStream, sound.GetFilePath() + ": There is no sound in it"); });
  }
  // Written on failure too, so the caller can test *stream without having set it.
  if (stream) *stream = source && movie ? GetStreamInfo(movie, id) : nullptr;
  return source;
}

void ReloadAVInfo(SETimeLine& timeline, IAVManager& manager) {
  const bool withSound = timeline.mode == tmAudioAndVideo;
  // Replacement sound counts only in tmAudioAndVideo. In the other modes both kinds of replacement
  // are passed over below.
  const bool soundReplaced = withSound && !timeline.replace_audio_source.empty();
  std::optional<SEItemAVInfo> sound;  // of the whole timeline, looked up when an item needs it
  for (SETimeLineItem& item : timeline.items) {
    // Starting afresh from av_info makes repeated calls give the same result. Findings go into
    // media only, so av_info still holds just what the maker told.
    item.media = item.av_info;
    // Either a full picture size or a sample rate is enough to trust the maker. The file is then
    // not opened here, so such an item is never marked as failed.
    const bool told =
        (item.media.org_width != 0 && item.media.org_height != 0) || item.media.org_samplerate != 0;
    item.failed = !told && !Probe(item, timeline.mode, manager);
    if (item.failed) continue;
    item.duration = PlayLength(item);
    if (soundReplaced && !told) {
      // emplace() fills the optional before TakeSound() runs, so a sound that can't be opened is
      // tried once per call and not again for each item.
      if (!sound)
        TakeSound(sound.emplace(), timeline.replace_audio_source, timeline.replace_audio_importer, manager);
      item.media.org_samplerate = sound->org_samplerate;
      item.media.org_channels = sound->org_channels;
    }
    // The timeline's replacement wins over the item's. Unlike that one, this also overrides the
    // rate and channels of items whose maker told them.
    if (withSound && !soundReplaced && !item.replace_audio_source.empty())
      TakeSound(item.media, item.replace_audio_source, item.replace_audio_importer, manager);
  }
}

std::vector<StreamInfo> DescribeStreams(const SETimeLine& timeline) {
  std::vector<StreamInfo> streams;
  // The reference points into the vector and the next add() may move its contents, so the video
  // stream is filled in completely before the audio stream is added.
  const auto add = [&](StreamType type) -> StreamInfo& {
    StreamInfo& stream = streams.emplace_back();
    stream.type = type;
    // The id is the position: sound is stream 1 behind a picture, but stream 0 in tmAudioOnly.
    stream.id = static_cast<int>(streams.size()) - 1;
    stream.duration = timeline.GetDuration() / 1000.0;
    return stream;
  };
  if (timeline.mode != tmAudioOnly) {
    StreamInfo& video = add(stVideo);
    unsigned width = 640, height = 480, aspect = 0;
    // Numerator in the upper 32 bits, denominator in the lower, here 30/1. These defaults describe
    // a timeline that has no items yet.
    unsigned long long rate = 30ULL << 32 | 1;
    if (!timeline.items.empty()) timeline.GetFirstVideoInfo(&width, &height, &rate, &aspect);
    const bool sized = timeline.width != 0 && timeline.height != 0;
    const double fps = timeline.GetFrameRate();
    video.codec = "rawvideo";
    video.width = static_cast<int>(sized ? timeline.width : width);
    video.height = static_cast<int>(sized ? timeline.height : height);
    video.pixelAspect = sized && fps != 0 ? 0 : aspect;
    // A rate set on the timeline becomes a fraction over 1001: 25 gives 25025/1001, which is
    // exactly 25 again.
    video.rateNum = fps != 0 ? static_cast<unsigned>(fps * 1001) : static_cast<unsigned>(rate >> 32);
    video.rateDen = fps != 0 ? 1001 : static_cast<unsigned>(rate);
  }
  if (timeline.mode != tmVideoOnly) {
    StreamInfo& audio = add(stAudio);
    unsigned rate = timeline.samplerate, channels = timeline.channels;
    if (rate == 0 || channels == 0) timeline.GetFirstAudioInfo(&rate, &channels);
    // What is still 0 after asking the items falls back to 44100 Hz and two channels, so the
    // stream never has an empty format.
    audio.sampleRate = rate != 0 ? static_cast<int>(rate) : 44100;
    audio.channels = channels != 0 ? static_cast<int>(channels) : 2;
  }
  return streams;
}

}  // namespace AVBased
