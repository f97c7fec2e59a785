#pragma once

#include "plugin/edit/SETimeLine.h"

namespace AVBased {

// The timeline's XML file. What is missing in it, unknown or out of range is no error; a file that is none
// throws e_MissingStream "Bad qvl file". Nothing is looked up in the media that it names.
SETimeLine ReadQvlFile(const std::string& path);

// A reader sees the whole old file or the whole new one. A failure throws e_FileOperation and leaves no file,
// so that an old timeline never passes for the new one.
void WriteQvlFile(const SETimeLine& timeline, const std::string& path);

}  // namespace AVBased
