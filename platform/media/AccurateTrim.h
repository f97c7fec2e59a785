/*
 * Declares the maker of a trimmer, which its Release deletes.
 */
#pragma once

#include <string>

#include "platform/IAVManager.h"
#include "platform/IExporter.h"

namespace AVBased {

IAccurateTrim* MakeAccurateTrim(IAVManager* manager, std::string dest);

}  // namespace AVBased
