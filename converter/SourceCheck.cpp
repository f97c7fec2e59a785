#include "converter/SourceCheck.h"

#include <algorithm>

#include "avsrcutils/SourceHelpers.h"
#include "avsrcutils/TaskMedia.h"
#include "platform/IProfile.h"
#include "platform/ISimpleEditTimeLine.h"

namespace AVBased {
namespace {

bool Says(IAVImporter* importer, const char* fact) {
  auto* more = static_cast<IMovieInfoExt*>(importer->GetInterface("IMovieInfoExt"));
  return more && more->GetText(fact);
}

// Of the pictures, or else of the sound, in ms.
int64_t LengthOf(IAVImporter* importer) {
  const MovieInfo* movie = importer->GetMovieInfo(0);
  if (!movie || movie->streamCount == 0) return 0;
  const StreamInfo* pictures = GetStreamInfo(movie, GetFirstStreamID(movie, nullptr, stVideo));
  return static_cast<int64_t>((pictures ? pictures : movie->streams)->duration * 1000);
}

// Who asks for a whole film, or for a part of it, is not given what is left of it. end: up to where it is
// played, in ms; -1: to its end. Returns how long it lasts.
int64_t RefuseCutOff(IAVManager* manager, const std::string& url, int64_t end, int level = 0) {
  constexpr int deepest = 16;  // of timelines in each other; who reads them says that it is too deep
  const std::string path = CSourceURL(url).GetFilePath();
  const Owned<IAVImporter> importer(manager->CreateImporterByFile(path.c_str()));
  if (!importer || level == deepest) return 0;
  const int64_t length = LengthOf(importer.get());
  auto* timeline = static_cast<ISimpleEditTimeLine*>(importer->GetInterface(ISimpleEditTimeLineName));
  if (!timeline && (end < 0 || end > length) && Says(importer.get(), "is_incomplete"))
    Throw(e_MissingStream, path + " is incomplete: it ends before its film does");
  int64_t at = 0;
  for (int i = 0; timeline && i < timeline->GetItemCount() && (end < 0 || at < end); ++i) {
    SEItemInfo item;
    if (!timeline->GetItemInfo(i, &item)) continue;
    const int64_t from = item.trim_start;
    int64_t to = item.trim_end == toTheEnd ? -1 : int64_t{item.trim_end};
    if (end >= 0 && (to < 0 || to - from > end - at)) to = from + end - at;
    const int64_t clip = RefuseCutOff(manager, item.source, to, level + 1);
    at += std::max<int64_t>((to < 0 ? clip : to) - from, 0);
  }
  return length;
}

// What the profile asks for must not vanish because nothing here decodes it.
void RefuseUnknownCodecs(IAVManager* manager, const SConvertTask& task) {
  const CSourceURL url = SourceURLOf(task);
  const Owned<IAVImporter> importer(manager->CreateImporterByFile(url.GetFilePath().c_str()));
  if (!importer) return;
  if (task.profile->GetVideoParam() && url.GetVideoStreamID() != noStream &&
      Says(importer.get(), "has_unknown_pictures"))
    Throw(e_MissingStream, "Not supported video codec");
  if (task.profile->GetAudioParam() && url.GetAudioStreamID() != noStream &&
      Says(importer.get(), "has_unknown_sound"))
    Throw(e_MissingStream, "Not supported audio codec");
}

}  // namespace

void CheckSource(IAVManager* manager, const SConvertTask& task) {
  RefuseCutOff(manager, NotNull(task.source), EndOfRange(*task.info));
  RefuseUnknownCodecs(manager, task);
  GetKavroException()->Clear();
}

}  // namespace AVBased
