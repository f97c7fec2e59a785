#pragma once

#include <string>
#include <vector>

#include "disc/author/DiscStandard.h"
#include "disc/project/DiscProject.h"

// Draws what a player lays over a menu page to show the selected button, as pictures and control files for
// spumux in `folder`, all named after `name`. Returns the control files' names: one for each subpicture
// stream, none for a page without buttons.
std::vector<std::string> WriteHighlights(const DiscPage& page, const DiscStandard& standard,
                                         const std::string& folder, const std::string& name);
