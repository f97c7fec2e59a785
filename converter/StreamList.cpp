/*
 * Settles which streams a multi-stream task writes and completes their descriptions in the
 * profile. The list comes from the task's URL or is built from the profile; its items are paired
 * by place with the profile's elements, which are completed from the movie or from a timeline's
 * first clip and written back. The task's range is changed as well, so callers must read it after
 * SettleStreams. Chapters come last because they are cut to the final range.
 */
#include "converter/StreamList.h"

#include <algorithm>
#include <span>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/CopyStart.h"
#include "avsrcutils/MultiUtils.h"
#include "avsrcutils/SourceHelpers.h"
#include "converter/CompressedSource.h"
#include "converter/OutputParameters.h"
#include "platform/ISimpleEditTimeLine.h"
#include "profile/CMultiProfile.h"

namespace AVBased {
namespace {

// noStream when there are fewer. A timeline doesn't mind: its clips bring their own lists.
int IdOfNth(const MovieInfo* movie, StreamType type, ptrdiff_t n) {
  // n goes down only at streams of the wanted type: with sound at places 1 and 2 of the movie, n =
  // 1 finds the one at place 2.
  for (const StreamInfo& stream : std::span(movie->streams, movie->streamCount))
    if (stream.type == type && n-- == 0) return stream.id;
  return noStream;
}

std::vector<SMItemInfo> StreamsOfProfile(CMultiProfile& profile, const MovieInfo* movie) {
  std::vector<SMItemInfo> items;
  for (ITixmlNode* element : ChildrenOf(profile.GetStreamParams())) {
    const SStreamParams stream = ReadStream(element);
    // The number of items of this type so far is the n to look for: for video, audio, audio it is
    // 0, 0, 1. An item that isn't found is added all the same, to keep the places in step with the
    // profile.
    const int id = IdOfNth(movie, stream.type, std::ranges::count(items, stream.type, &SMItemInfo::type));
    items.push_back({id, stream.type, stream.remux});
  }
  return items;
}

// A timeline tells of one stream of a kind at most. Its first clip lists what all tracks are made from; empty
// for any other film.
std::vector<StreamInfo> TracksOfTimeline(IAVManager* manager, IAVImporter* importer) {
  auto* timeline = static_cast<ISimpleEditTimeLine*>(importer->GetInterface(ISimpleEditTimeLineName));
  SEItemInfo clip;
  if (!timeline || !timeline->GetItemInfo(0, &clip)) return {};
  const CSourceURL url(clip.source);
  const Owned<IAVImporter> file(manager->CreateImporterByFile(url.GetFilePath().c_str()));
  if (!file) return {};  // who reads the timeline learns why
  // The first clip may be a timeline itself, so this goes down until it meets a film.
  std::vector<StreamInfo> tracks = TracksOfTimeline(manager, file.get());
  if (!tracks.empty()) return tracks;
  for (const SMItemInfo& item : StreamsOfURL(clip.source)) {
    const StreamInfo* stream = GetStreamInfo(MovieOf(file.get(), url), item.id);
    // A stream that isn't found leaves an empty entry, so that tracks and list keep the same
    // places.
    tracks.push_back(stream ? *stream : StreamInfo());
    tracks.back().codec = nullptr;  // the importer's
  }
  return tracks;
}

void TakeChapters(CMultiProfile& profile, const MovieInfo* movie, const ConvertTaskInfo& task) {
  const int end = EndOfRange(task);
  for (const MovieChapter& chapter : std::span(movie->chapters, movie->chapterCount)) {
    // Chapters are cut to the range and counted from its start: in a range from 10000 to 30000,
    // one from 5000 to 15000 is written as 0 to 5000. One wholly outside ends up with from >= to
    // and is dropped.
    const int from = std::max(chapter.start, task.startMs),
              to = end < 0 ? chapter.end : std::min(chapter.end, end);
    if (from < to)
      WriteChapter(profile.GetChapterParams()->AddChild(chapterElementName),
                   {from - task.startMs, to - task.startMs, chapter.name, ""});
  }
}

// A task names its range in the time that its timeline tells.
void CountInFrames(IAVManager* manager, IAVImporter* importer, ConvertTaskInfo& task) {
  Guard([&] {
    // EndOfRange still needs the old start, so the new one waits in a local until the length is
    // known. If a conversion throws, the range stays as it was.
    const int start = TimeWhenCopied(manager, importer, task.startMs);
    if (const int end = EndOfRange(task); end >= 0)
      task.lengthMs = TimeWhenCopied(manager, importer, end) - start;
    task.startMs = start;
  });
  GetKavroException()->Clear();  // who reads a clip that can't be opened learns why
}

}  // namespace

SStreamList SettleStreams(IAVManager* manager, IAVImporter* importer, const SConvertTask& task,
                          const MovieInfo* movie, bool forEditing) {
  CMultiProfile profile;
  profile.SetProfile(task.profile);
  SStreamList list{StreamsOfURL(task.source), forEditing};
  if (list.items.empty()) list.items = StreamsOfProfile(profile, movie);
  // The list may be longer than the profile's, since the loop below adds elements for streams that
  // are copied; a shorter one would leave a described stream without a source.
  if (list.items.empty() || std::ssize(list.items) < profile.GetStreamCount())
    Throw(e_General, "Bad profile format");

  std::vector<StreamInfo> tracks = TracksOfTimeline(manager, importer);
  // Pads with empty entries, for films that are no timeline too, so that each item has a track at
  // its place.
  tracks.resize(list.items.size());
  GetKavroException()->Clear();
  for (int i = 0; const SMItemInfo& item : list.items) {
    StreamInfo& track = tracks[static_cast<size_t>(i)];
    ITixmlNode* element = profile.GetNode(i++);
    // A copy needs no description.
    if (!element && item.compress) element = profile.GetStreamParams()->AddChild(ElementNameOf(item.type));
    SStreamParams stream = element ? ReadStream(element) : SStreamParams();
    if (stream.type == stNone || stream.type != item.type) Throw(e_General, "Bad profile format");
    stream.remux = item.compress;
    // Once true it stays true for the items that follow and for the caller, who adds a timecode
    // because of it.
    list.forEditing = list.forEditing || IsProResCodec(stream.codec.c_str());
    const StreamInfo* source = GetStreamInfo(movie, item.id);
    // An id that names no stream of this type, such as noStream, falls back to the movie's first
    // of the type.
    if (!source || source->type != item.type)
      source = GetStreamInfo(movie, GetFirstStreamID(movie, nullptr, item.type));
    if (track.type == item.type) {
      if (source && item.type == stVideo) {  // the timeline's, which may be cropped
        track.width = source->width;
        track.height = source->height;
        track.rateNum = source->rateNum;
        track.rateDen = source->rateDen;
        track.pixelAspect = source->pixelAspect;
      }
      source = &track;
    }
    if (source) CompleteListedStream(task.profile, stream, *source, list.forEditing);
    WriteStream(element, stream);
  }
  // The order counts: the range is converted first, BeginWithKeyPicture then works on the
  // converted start, and the chapters are cut to what results.
  CountInFrames(manager, importer, *task.info);
  for (const SMItemInfo& item : list.items)
    if (item.type == stVideo && item.compress) BeginWithKeyPicture(*task.info, importer, movie->id, item.id);
  if (profile.GetChapterCount() == 0) TakeChapters(profile, movie, *task.info);
  return list;
}

}  // namespace AVBased
