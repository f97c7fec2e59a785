/*
 * Finds movies and streams in an importer's descriptions and opens a playable source from a media
 * URL. Opening runs in a fixed order: importer, movie, stream ids, raw source, then the optional
 * DVD and subtitle settings, since each step needs the result of the one before. A failed step
 * throws, and the owned objects made so far are released on the way out.
 */
#include "avsrcutils/SourceHelpers.h"

#include "KavroBased/service/Exception.h"
#include "avsrcutils/CSourceURL.h"
#include "platform/IAVManager.h"

namespace AVBased {

// Returns the stream's id, while position receives its index in the array; the two can differ.
// With streams of ids 5 (sound) and 7 (pictures), asking for stVideo returns 7 and sets position
// to 1. Without a match position is not written.
int GetFirstStreamID(const MovieInfo* movie, int* position, StreamType type) {
  for (unsigned i = 0; i < movie->streamCount; ++i) {
    if (movie->streams[i].type != type) continue;
    if (position) *position = static_cast<int>(i);
    return movie->streams[i].id;
  }
  return noStream;
}

const StreamInfo* GetStreamInfo(const MovieInfo* movie, int id) {
  for (unsigned i = 0; i < movie->streamCount; ++i)
    if (movie->streams[i].id == id) return &movie->streams[i];
  return nullptr;
}

const MovieInfo* GetMovieInfo(IAVImporter* importer, int id) {
  for (unsigned i = 0; i < importer->GetMovieCount(); ++i) {
    const MovieInfo* movie = importer->GetMovieInfo(i);
    // An importer may return null for an index; such entries are passed over, so id -1 means the
    // first movie that has a description.
    if (movie && (id == -1 || movie->id == id)) return movie;
  }
  return nullptr;
}

Owned<IAVImporter> OpenImporter(IAVManager* manager, const std::string& name, const std::string& path,
                                const std::function<void(bool found)>& fail, bool threads) {
  GetKavroException()->Clear();  // what is pending after a refusal is then its reason
  Owned<IAVImporter> importer(name.empty() ? manager->CreateImporterByFile(path.c_str())
                                           : manager->CreateImporterByName(name.c_str()));
  // The callback must not return: the lines below use the importer without another check.
  if (!importer) fail(false);
  if (threads) {
    // Asked for before Open, so that a named importer knows the setting when it opens the file. An
    // importer without this interface is still accepted; the exception is cleared so that the
    // refusal isn't later reported as the reason for a failed Open.
    if (void* properties = importer->GetInterface("IAVSourceSetProperty"))
      static_cast<IAVSourcePropertySet*>(properties)->SetProperty(spMultiThreadedDecoding, 1);
    else
      GetKavroException()->Clear();
  }
  // Only an importer made by name still has to be given the file; the other was created from the
  // path.
  if (!name.empty() && !importer->Open(path.c_str())) fail(true);
  return importer;
}

OpenedSource OpenSourceFromURL(IAVManager* manager, const std::string& url, const std::string& importerName) {
  const CSourceURL source(url);
  OpenedSource opened;
  // With neither a name nor a protocol the name stays empty, and OpenImporter lets the manager
  // choose by file.
  opened.importer = OpenImporter(
      manager, importerName.empty() ? source.GetProtocol() : importerName, source.GetFilePath(),
      [](bool found) {
        ThrowPending(found ? "Importer can't deal with this file" : "Can't create importer for the file");
      },
      source.GetParam("usemultithreaddecode") == "1");
  if (opened.importer->GetMovieCount() == 0) Throw(e_General, "No movie found in the file");

  const bool anyMovie = source.GetParam("movieid").empty();
  // The description belongs to the importer, so opened.movie is valid only while opened.importer
  // lives.
  opened.movie = GetMovieInfo(opened.importer.get(), anyMovie ? -1 : source.GetMovieID());
  if (!opened.movie) ThrowPending("Can't find the movie in the file");
  opened.video = source.GetVideoStreamID();
  // The firstStream mark is replaced by a real id here, or by noStream when the movie has no such
  // stream; an explicit id passes unchanged.
  if (opened.video == firstStream) opened.video = GetFirstStreamID(opened.movie, nullptr, stVideo);
  opened.audio = source.GetAudioStreamID();
  if (opened.audio == firstStream) opened.audio = GetFirstStreamID(opened.movie, nullptr, stAudio);

  opened.source.reset(
      opened.importer->CreateRawSource(static_cast<unsigned>(opened.movie->id), opened.video, opened.audio));
  if (!opened.source) ThrowPending("Can't create source for the movie");
  if (void* control = opened.source->GetInterface("IDVDControl")) {
    const int angle = source.GetAngle(), subtitle = source.GetSubtitleIndex();
    // A -2 from the URL is replaced by angle 1 and, below, subtitle -1; other values go through as
    // they are.
    static_cast<IDVDControl*>(control)->SetAngle(angle == -2 ? 1 : angle);
    static_cast<IDVDControl*>(control)->SetSubtitle(subtitle == -2 ? -1 : subtitle);
  }
  // A setting that the source has no interface for is skipped without an error.
  if (const int subtitle = source.GetSubtitleID(); subtitle >= 0)
    if (void* tracks = opened.source->GetInterface("IChangeTrack"))
      static_cast<IChangeTrack*>(tracks)->SetSubtitleTrack(subtitle);
  return opened;
}

IAVSource* CreateSourceFromURL(IAVManager* manager, const std::string& url, const std::string& importerName,
                               IAVImporter** importer, int* movie, int* video, int* audio) {
  // Everything that can throw happens in this call, so the out pointers are written only once it
  // has succeeded. Both objects then leave their owners, and importer, unlike the other out
  // pointers, must not be null.
  OpenedSource opened = OpenSourceFromURL(manager, url, importerName);
  if (movie) *movie = opened.movie->id;
  if (video) *video = opened.video;
  if (audio) *audio = opened.audio;
  *importer = opened.importer.release();
  return opened.source.release();
}

}  // namespace AVBased
