#pragma once

#include <string>

// The first clip, picture or transition picture named in a timeline, or in those that it plays, that isn't
// there; "" when all are. Replacement sounds may be missing: silence is played instead.
std::string FindMissingFile(const std::string& timeline);
