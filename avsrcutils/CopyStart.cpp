/*
 * Finds where copied video really has to begin, and what that adds to the length of a film.
 * FindCopyStart reads packets to reach the last key picture before a time. TimeWhenCopied uses it
 * on each clip of a timeline and calls itself for timelines inside clips, adding up the longer
 * parts.
 */
#include "avsrcutils/CopyStart.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>
#include <vector>

#include "KavroBased/service/Exception.h"
#include "avsrcutils/CSourceURL.h"
#include "avsrcutils/MultiUtils.h"
#include "avsrcutils/SourceHelpers.h"
#include "platform/IAVSource2.h"
#include "platform/Owned.h"

namespace AVBased {

namespace {

constexpr int unnoticed = 50;  // ms without a picture

// The last key picture from `from` up to `ms`, in ms. One that comes right behind will do, unless another is
// on screen by then.
std::optional<int> FindKeyPicture(IAVSource2* source, int from, int ms) {
  std::optional<int> key;
  source->Seek(static_cast<unsigned>(from));
  for (FrameInfo frame; source->ReadFrame(&frame, dtEither, -1);) {
    if (frame.type != stVideo) continue;
    if (!frame.compressed) break;  // a timeline that copies none
    const auto time = static_cast<int>(std::max(TimeOf(frame), 0LL) / audioTicksPerMs);
    // For 1000 ms, a key picture at 960 is close enough, and the first picture behind 1000 ends
    // the search. After one at 0 it reads on up to 1050, and a key picture at 1040 takes its
    // place.
    if (time > ms + unnoticed || (time > ms && key && ms - *key < unnoticed)) break;
    if (static_cast<ICompressedFrame*>(frame.frame)->IsKeyFrame()) key = time;
  }
  return key;
}

int LengthOf(IAVImporter* importer, const CSourceURL& url) {
  // The longest stream counts. Without a movie the span is empty and the length 0.
  const int id = url.GetMovieID();
  const MovieInfo* movie = GetMovieInfo(importer, id == firstStream ? -1 : id);
  double seconds = 0;
  for (const StreamInfo& stream : std::span(movie ? movie->streams : nullptr, movie ? movie->streamCount : 0))
    seconds = std::max(seconds, stream.duration);
  return static_cast<int>(std::lround(seconds * 1000));
}

}  // namespace

int FindCopyStart(IAVImporter* importer, unsigned movie, int video, int ms) {
  if (ms <= 0) return ms;
  SMItemInfo pictures{video, stVideo, true};
  const Owned<IAVSource2> source(importer->CreateRawSource2(movie, &pictures, 1));
  if (!source || ms >= source->GetDuration()) return ms;
  // Most of a long file needn't be read if a key picture lies in the last ten seconds. If none
  // does, the search starts over from 0.
  const int near = std::max(ms - 10000, 0);
  std::optional<int> key = FindKeyPicture(source.get(), near, ms);
  if (!key && near > 0) key = FindKeyPicture(source.get(), 0, ms);
  GetKavroException()->Clear();  // who reads on learns why
  // A key picture found shortly behind `ms` doesn't move the start: 1040 for 1000 gives 1000.
  return std::min(key.value_or(ms), ms);
}

int FindCopyStart(IAVImporter* importer, const SEItemInfo& item) {
  const std::vector<SMItemInfo> list = StreamsOfURL(item.source);
  const auto copied = std::ranges::find_if(
      list, [](const SMItemInfo& stream) { return stream.type == stVideo && stream.compress; });
  const int start = static_cast<int>(item.trim_start);
  // Decoded pictures can start anywhere, and an empty item has nothing to copy, so both keep their
  // trim start.
  if (copied == list.end() || item.trim_start >= item.trim_end) return start;
  return FindCopyStart(importer, static_cast<unsigned>(CSourceURL(item.source).GetMovieID()), copied->id,
                       start);
}

int TimeWhenCopied(IAVManager* manager, IAVImporter* importer, int ms, int level) {
  constexpr int deepest = 16;  // of timelines in each other; who reads them says that it is too deep
  // A plain file offers no such interface: the loop is skipped and `ms` comes back unchanged,
  // which ends the recursion.
  auto* timeline = static_cast<ISimpleEditTimeLine*>(importer->GetInterface(ISimpleEditTimeLineName));
  int time = 0;
  SEItemInfo item;
  for (int i = 0; timeline && level < deepest && ms > 0 && timeline->GetItemInfo(i, &item); ++i) {
    const CSourceURL url(item.source);
    const Owned<IAVImporter> clip =
        OpenImporter(manager, item.source_importer ? item.source_importer : "", url.GetFilePath(),
                     [](bool) { ThrowPending("Can't Open Importer"); });
    const int start = static_cast<int>(item.trim_start);
    const int end = item.trim_end == toTheEnd ? LengthOf(clip.get(), url) : static_cast<int>(item.trim_end);
    // How much of this clip lies before the wanted time; the last clip reached may count only in
    // part.
    const int part = std::clamp(end - start, 0, ms);
    // A clip trimmed from 5000 to 8000 whose key picture is at 4200 adds 3800 rather than 3000.
    // Both ends are converted, since the clip may be a timeline that has grown itself.
    time += TimeWhenCopied(manager, clip.get(), start + part, level + 1) -
            TimeWhenCopied(manager, clip.get(), FindCopyStart(clip.get(), item), level + 1);
    ms -= part;
  }
  // What lies behind the last item is added as it is.
  return time + ms;
}

}  // namespace AVBased
