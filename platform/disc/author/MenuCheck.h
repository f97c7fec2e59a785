#pragma once

#include <string>
#include <vector>

// The button counts of all menu program chains in a finished DVD folder, in their order; 0 for those without
// pictures. titleset 0 means the main menus. Throws when the structure can't be read, or when the arrows
// don't lead from each button of a page to every other.
std::vector<int> CountMenuButtons(const std::string& folder, int titleset);
