#include "plugin/edit/MediaFacts.h"

#include <algorithm>
#include <optional>

#include "avsrcutils/CSourceURL.h"
#include "avsrcutils/SourceHelpers.h"
#include "platform/Owned.h"

namespace AVBased {

namespace {

unsigned Milliseconds(double seconds) {
  // A duration that was whole milliseconds still is after its way through seconds.
  return static_cast<unsigned>(std::clamp(seconds * 1000 + 1e-3, 0.0, 4e9));
}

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
  const StreamInfo* video = mode == tmAudioOnly ? nullptr : find(url.GetVideoStreamID(), stVideo);
  if (video) {
    media.org_width = static_cast<unsigned>(video->width);
    media.org_height = static_cast<unsigned>(video->height);
    media.org_framerate_den = video->rateDen;
    media.org_framerate_num = video->rateNum;
    media.org_aspect = static_cast<int>(video->pixelAspect);
    media.org_duration = Milliseconds(video->duration);
  }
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
  CSourceURL url(source);
  url.SetVideoStreamID(noStream);
  int audio = noStream;
  const MovieInfo* movie = nullptr;
  const Owned<IAVSource> opened(
      manager.CreateSource(url.GetURL().c_str(), importer.c_str(), nullptr, nullptr, &audio, &movie));
  const StreamInfo* stream = opened && movie ? GetStreamInfo(movie, audio) : nullptr;
  if (!stream) return;
  media.org_samplerate = static_cast<unsigned>(stream->sampleRate);
  media.org_channels = static_cast<unsigned>(stream->channels);
}

unsigned PlayLength(const SETimeLineItem& item) {
  const unsigned whole = item.media.org_duration;
  if (item.trim_end == toTheEnd) return whole > item.trim_start ? whole - item.trim_start : 0;
  const unsigned cut = item.trim_end > item.trim_start ? item.trim_end - item.trim_start : 0;
  // A still picture has no length of its own.
  const bool limited = whole != 0 && item.source_importer != "ImageImporter";
  return limited ? std::min(cut, whole) : cut;
}

struct PictureFacts {
  int width = 0, height = 0;
  unsigned rateNum = 0, rateDen = 0, aspect = 0;
};

// Of the first item that has a picture.
PictureFacts GetFirstVideoInfo(const SETimeLine& timeline) {
  if (timeline.items.empty()) return {640, 480, 30, 1, 0};
  const auto hasPicture = [](const SETimeLineItem& item) {
    return item.media.org_width != 0 && item.media.org_height != 0;
  };
  const auto found = std::find_if(timeline.items.begin(), timeline.items.end(), hasPicture);
  const SETimeLineItem& item = found == timeline.items.end() ? timeline.items.back() : *found;
  const SEItemAVInfo& media = item.media;
  const int width =
      static_cast<int>(media.org_width) + item.pad_left + item.pad_right - item.crop_left - item.crop_right;
  const int height =
      static_cast<int>(media.org_height) + item.pad_top + item.pad_bottom - item.crop_top - item.crop_bottom;
  const unsigned aspect = static_cast<unsigned>(media.org_aspect);
  if (width <= 0 || height <= 0) return {640, 480, 30, 1, aspect};
  return {width, height, media.org_framerate_num, media.org_framerate_den, aspect};
}

}  // namespace

void ReloadAVInfo(SETimeLine& timeline, IAVManager& manager) {
  const bool withSound = timeline.mode == tmAudioAndVideo;
  const bool soundReplaced = withSound && !timeline.replace_audio_source.empty();
  std::optional<SEItemAVInfo> sound;  // of the whole timeline, looked up when an item needs it
  for (SETimeLineItem& item : timeline.items) {
    item.media = item.av_info;
    const bool told =
        (item.media.org_width != 0 && item.media.org_height != 0) || item.media.org_samplerate != 0;
    item.failed = !told && !Probe(item, timeline.mode, manager);
    if (item.failed) continue;
    item.duration = PlayLength(item);
    if (soundReplaced && !told) {
      if (!sound)
        TakeSound(sound.emplace(), timeline.replace_audio_source, timeline.replace_audio_importer, manager);
      item.media.org_samplerate = sound->org_samplerate;
      item.media.org_channels = sound->org_channels;
    }
    if (withSound && !soundReplaced && !item.replace_audio_source.empty())
      TakeSound(item.media, item.replace_audio_source, item.replace_audio_importer, manager);
  }
}

std::vector<StreamInfo> DescribeStreams(const SETimeLine& timeline) {
  std::vector<StreamInfo> streams;
  const auto add = [&](StreamType type) -> StreamInfo& {
    StreamInfo& stream = streams.emplace_back();
    stream.type = type;
    stream.id = static_cast<int>(streams.size()) - 1;
    stream.duration = timeline.GetDuration() / 1000.0;
    return stream;
  };
  if (timeline.mode != tmAudioOnly) {
    StreamInfo& video = add(stVideo);
    const PictureFacts first = GetFirstVideoInfo(timeline);
    const bool sized = timeline.width != 0 && timeline.height != 0;
    const double fps = timeline.GetFrameRate();
    video.codec = "rawvideo";
    video.width = sized ? timeline.width : first.width;
    video.height = sized ? timeline.height : first.height;
    video.pixelAspect = sized && fps != 0 ? 0 : first.aspect;
    video.rateNum = fps != 0 ? static_cast<unsigned>(fps * 1001) : first.rateNum;
    video.rateDen = fps != 0 ? 1001 : first.rateDen;
  }
  if (timeline.mode != tmVideoOnly) {
    StreamInfo& audio = add(stAudio);
    const auto hasSound = [](const SETimeLineItem& item) {
      return item.media.org_channels != 0 && item.media.org_samplerate != 0;
    };
    const auto first = std::find_if(timeline.items.begin(), timeline.items.end(), hasSound);
    const bool set = timeline.samplerate != 0 && timeline.channels != 0;
    const bool known = first != timeline.items.end();
    audio.sampleRate = set     ? timeline.samplerate
                       : known ? static_cast<int>(first->media.org_samplerate)
                               : 44100;
    audio.channels = set ? timeline.channels : known ? static_cast<int>(first->media.org_channels) : 2;
  }
  return streams;
}

}  // namespace AVBased
