#include "converter/CompressedSource.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "KavroBased/service/Exception.h"
#include "avsrcutils/CTaskProgress.h"
#include "avsrcutils/SourceHelpers.h"

namespace AVBased {
namespace {

int ChooseStream(const MovieInfo* movie, int id, StreamType type) {
  if (id == firstStream) return GetFirstStreamID(movie, nullptr, type);
  const StreamInfo* stream = GetStreamInfo(movie, id);
  if (id != noStream && (!stream || stream->type != type)) Throw(e_BadParameter, "Bad stream id");
  return id;
}

// The last key picture from `from` up to `ms`, in ms.
std::optional<int> FindKeyPicture(IAVCompressedSource* source, int video, int from, int ms) {
  std::optional<int> key;
  int id = noStream;
  source->Seek(static_cast<unsigned>(from));
  while (ICompressedFrame* packet = source->ReadFrame(&id, nullptr)) {
    if (id != video) continue;
    const auto time = static_cast<int>(std::max(packet->GetPresentTimeStamp(), 0LL) / audioTicksPerMs);
    if (time > ms) break;
    if (packet->IsKeyFrame()) key = time;
  }
  return key;
}

}  // namespace

void BeginWithKeyPicture(ConvertTaskInfo& task, IAVCompressedSource* source, int video) {
  constexpr int unnoticed = 50;  // ms without a picture
  if (task.startMs <= 0 || task.startMs >= source->GetDuration() || task.lengthMs == 0) return;
  const int end = EndOfRange(task);
  const int near = std::max(task.startMs - 10000, 0), to = task.startMs + unnoticed;
  std::optional<int> key = FindKeyPicture(source, video, near, to);
  if (!key && near > 0) key = FindKeyPicture(source, video, 0, to);
  task.startMs = std::min(key.value_or(task.startMs), task.startMs);
  if (end >= 0) task.lengthMs = end - task.startMs;
}

const MovieInfo* MovieOf(IAVImporter* importer, const CSourceURL& url) {
  const MovieInfo* movie = GetMovieInfo(importer, url.GetMovieID() == firstStream ? -1 : url.GetMovieID());
  if (!movie) Throw(e_General, "No movie found in the source");
  return movie;
}

IAVImporter* CreateCompressedSource(IAVManager* manager, CSourceURL& url, const char* importerName,
                                    IAVCompressedSource** source, int* movieId, int* videoId, int* audioId,
                                    const MovieInfo** movie) {
  std::string name = importerName && *importerName ? importerName : url.GetProtocol();
  if (name.empty()) name = "FFImporter";
  Owned<IAVImporter> importer = OpenImporter(manager, name, url.GetFilePath(), [](bool found) {
    ThrowPending(found ? "No movie found in the source" : "Bad pointer");
  });
  *movie = MovieOf(importer.get(), url);
  *movieId = (*movie)->id;
  *videoId = ChooseStream(*movie, url.GetVideoStreamID(), stVideo);
  *audioId = ChooseStream(*movie, url.GetAudioStreamID(), stAudio);

  std::vector<int> ids{*videoId, *audioId};
  std::erase(ids, noStream);
  if (ids.empty()) Throw(e_BadParameter, "No video or audio streams");
  *source = importer->CreateCompressedSource(static_cast<unsigned>(*movieId),
                                             static_cast<unsigned>(ids.size()), ids.data());
  if (!*source) ThrowPending("No movie found in the source");
  return importer.release();
}

}  // namespace AVBased
