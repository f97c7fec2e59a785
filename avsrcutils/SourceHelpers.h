#pragma once

#include <functional>
#include <string>

#include "platform/IAVImporter.h"
#include "platform/Owned.h"

namespace AVBased {

struct IAVManager;

// The id of the first stream of a kind, -1 when there is none; position may be null.
int GetFirstStreamID(const MovieInfo* movie, int* position, StreamType type);
const StreamInfo* GetStreamInfo(const MovieInfo* movie, int id);  // null when absent
const MovieInfo* GetMovieInfo(IAVImporter* importer, int id);     // id -1: the first; null when absent

// An importer that has opened the file: the one named, or without a name the manager's choice. When there is
// none, `fail` throws. found: there was one, but it doesn't take the file.
Owned<IAVImporter> OpenImporter(IAVManager* manager, const std::string& name, const std::string& path,
                                const std::function<void(bool found)>& fail, bool threads = false);

struct OpenedSource {
  Owned<IAVImporter> importer;
  const MovieInfo* movie = nullptr;  // the importer's
  int video = noStream, audio = noStream;
  Owned<IAVSource> source;
};

// Opens what a media URL names. The importer is the one named, else the URL's protocol, else the manager's
// choice for the file. Throws the reason that importer or source gave, or one that says what was missing.
OpenedSource OpenSourceFromURL(IAVManager* manager, const std::string& url, const std::string& importerName);

// The same in pieces: the caller ends importer and source. The out pointers are only written on success.
IAVSource* CreateSourceFromURL(IAVManager* manager, const std::string& url, const std::string& importerName,
                               IAVImporter** importer, int* movie, int* video, int* audio);

}  // namespace AVBased
