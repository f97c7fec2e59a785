#pragma once

#include <string>

#include "media/import/Handles.h"

namespace AVBased {

// FFmpeg's analysis ends after a film's first seconds. Where no sound was known by then, or no pictures, this
// finds what begins later and describes it like the rest. False when there is none.
// Leaves the file at its beginning.
bool DescribeLateStreams(const std::string& path, AVFormatContext* file);

}  // namespace AVBased
