#pragma once

#include "avsrcutils/CSourceURL.h"
#include "platform/IAVConverter.h"
#include "platform/IAVManager.h"
#include "platform/IAVSource2.h"

namespace AVBased {

// Opens the pictures and the sound that a URL names, as packets. The importer is the one named, else the
// URL's protocol, else "FFImporter". The caller ends it and the source; the movie's description is the
// importer's. A stream's id is -1 for none. Throws.
IAVImporter* CreateCompressedSource(IAVManager* manager, CSourceURL& url, const char* importerName,
                                    IAVCompressedSource** source, int* movieId, int* videoId, int* audioId,
                                    const MovieInfo** movie);

// Moves the task's start back to where its copied pictures can begin, and leaves its end where it is.
void BeginWithKeyPicture(ConvertTaskInfo& task, IAVImporter* importer, int movie, int video);

const MovieInfo* MovieOf(IAVImporter* importer,
                         const CSourceURL& url);  // the one named, else the first; throws

}  // namespace AVBased
