#pragma once

#include <string>
#include <vector>

// What genisoimage is told to make a DVD-Video image of a folder that holds VIDEO_TS. It goes to standard
// output unless more arguments say otherwise, and has the same size every time.
std::vector<std::string> IsoArguments(const std::string& label, const std::string& folder,
                                      const std::vector<std::string>& more = {});
