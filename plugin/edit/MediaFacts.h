#pragma once

#include <vector>

#include "platform/IAVManager.h"
#include "plugin/edit/SETimeLine.h"

namespace AVBased {

// Asks the manager for what the timeline's maker did not tell about a file, and works out how long each item
// plays. Items whose file can't be opened are marked as failed.
void ReloadAVInfo(SETimeLine& timeline, IAVManager& manager);

// The timeline as one movie.
std::vector<StreamInfo> DescribeStreams(const SETimeLine& timeline);

}  // namespace AVBased
