/*
 * Tests the files that a timeline names against the disk, passing over those with a protocol.
 */
#include "disc/project/MissingFiles.h"

#include <filesystem>

#include "media/TimelineFiles.h"

std::string FindMissingFile(const std::string& timeline) {
  return AVBased::FindFileOf(timeline, [](const AVBased::SNamedFile& file) {
    // Takes the overload that doesn't throw: a path that can't be examined counts as missing.
    std::error_code ignored;
    return !file.hasProtocol && !std::filesystem::exists(file.path, ignored);
  });
}
