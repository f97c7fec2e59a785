#pragma once

#include <vector>

#include "platform/IAVManager.h"
#include "plugin/edit/SETimeLine.h"

namespace AVBased {

// Asks the manager for what the timeline's maker did not tell about a file, and works out how long each item
// plays. Items whose file can't be opened are marked as failed.
void ReloadAVInfo(SETimeLine& timeline, IAVManager& manager);

// The sound alone of a file; null, with the reason logged, when it can't be opened. stream, if given, gets
// its description, which lives as long.
Owned<IAVSource> OpenSound(IAVManager& manager, const std::string& url, const std::string& importer,
                           const StreamInfo** stream = nullptr);

// The timeline as one movie.
std::vector<StreamInfo> DescribeStreams(const SETimeLine& timeline);

}  // namespace AVBased
