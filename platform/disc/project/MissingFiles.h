#pragma once

#include <string>

// The first clip, sound, picture or transition picture named in a timeline, or in those that it plays, that
// isn't there; "" when all are.
std::string FindMissingFile(const std::string& timeline);
