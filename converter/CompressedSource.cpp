/*
 * Turns a URL into an open importer, a movie and a packet source with at most one video and one
 * audio stream. CreateCompressedSource opens the importer, has MovieOf and ChooseStream resolve
 * the URL's ids, then opens the source on the streams that remain. BeginWithKeyPicture stands
 * apart: it adjusts a task's range for copying.
 */
#include "converter/CompressedSource.h"

#include <vector>

#include "KavroBased/service/Exception.h"
#include "avsrcutils/CTaskProgress.h"
#include "avsrcutils/CopyStart.h"
#include "avsrcutils/SourceHelpers.h"

namespace AVBased {
namespace {

// Resolves firstStream by type and lets noStream through; an id that is missing or belongs to
// another type throws.
int ChooseStream(const MovieInfo* movie, int id, StreamType type) {
  if (id == firstStream) return GetFirstStreamID(movie, nullptr, type);
  const StreamInfo* stream = GetStreamInfo(movie, id);
  if (id != noStream && (!stream || stream->type != type)) Throw(e_BadParameter, "Bad stream id");
  return id;
}

}  // namespace

void BeginWithKeyPicture(ConvertTaskInfo& task, IAVImporter* importer, int movie, int video) {
  if (task.lengthMs == 0) return;
  // EndOfRange reads the task, so it must be asked before startMs changes.
  const int end = EndOfRange(task);
  task.startMs = FindCopyStart(importer, static_cast<unsigned>(movie), video, task.startMs);
  // The length grows by as much as the start moves back: for a range from 5000 to 8000 ms whose
  // copy begins at 4200, it goes from 3000 to 3800.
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
  // Only the list for the importer drops noStream; the ids given to the caller keep it.
  std::erase(ids, noStream);
  if (ids.empty()) Throw(e_BadParameter, "No video or audio streams");
  *source = importer->CreateCompressedSource(static_cast<unsigned>(*movieId),
                                             static_cast<unsigned>(ids.size()), ids.data());
  if (!*source) ThrowPending("No movie found in the source");
  // Until here the importer is owned locally, so a throw above releases it. From now on it is the
  // caller's.
  return importer.release();
}

}  // namespace AVBased
