#pragma once

#include "avsrcutils/StreamParams.h"
#include "avsrcutils/TaskMedia.h"

namespace AVBased {

enum class Making {
  Film,
  Copy,  // everything is the source's, whatever the profile says
  Trim,  // the source's frame rate, so that every picture stays; its codec and shape unless others are named
};

// What the profile leaves open (0) takes the source's own value.
void CompleteProfile(IProfile* profile, const SSourceStreams& source, Making making = Making::Film);
// The same for one stream of those that the profile lists. forEditing: the output is in an editing codec.
void CompleteListedStream(IProfile* profile, SStreamParams& output, const StreamInfo& source,
                          bool forEditing);

// Professional editing codecs, by the names that profiles give them.
bool IsProResCodec(const char* codec);

}  // namespace AVBased
