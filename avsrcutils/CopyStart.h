#pragma once

#include "platform/IAVManager.h"
#include "platform/ISimpleEditTimeLine.h"

namespace AVBased {

// Copied pictures have to begin with a key picture: the time of the last one up to `ms`, or `ms` itself when
// there is none. video: a stream's id; timelines have their own lists.
int FindCopyStart(IAVImporter* importer, unsigned movie, int video, int ms);
// The same for an item of a timeline, whose file stands open; its trim start when its pictures aren't copied.
int FindCopyStart(IAVImporter* importer, const SEItemInfo& item);

// Where a time of the film lies among the frames that are read of it. They last longer than a timeline tells
// when copied clips begin before their trim starts. Throws when a clip can't be opened.
int TimeWhenCopied(IAVManager* manager, IAVImporter* importer, int ms, int level = 0);

}  // namespace AVBased
