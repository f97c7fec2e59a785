#pragma once

#include "platform/IAVImporter.h"
#include "platform/IProfile.h"

namespace AVBased {

// What the profile leaves open (0) takes the source's own value. Null: the source has no such stream.
void CompleteProfile(IProfile* profile, const StreamInfo* video, const StreamInfo* audio);

// Professional editing codecs, by the names that profiles give them.
bool IsProResCodec(const char* codec);

}  // namespace AVBased
