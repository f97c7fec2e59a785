#pragma once

#include "platform/IAVConverter.h"
#include "platform/IAVManager.h"

namespace AVBased {

// Throws when the task would get less than it asks for: from a film that breaks off in the task's range, also
// as a clip of a timeline, or from one whose pictures or sound nothing here decodes. A source that can't be
// opened passes: why is told by whoever needs it.
void CheckSource(IAVManager* manager, const SConvertTask& task);

}  // namespace AVBased
