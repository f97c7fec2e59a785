#pragma once

#include "KavroBased/service/Exception.h"
#include "platform/IAVManager.h"

// Loads the AV manager's library from beside this program, for good: threads of its codecs may still end.
// folder and handler are those of CreateAVManager. Null: the last exception says why.
KAVRO_API AVBased::IAVManager* GetAVManager(const char* folder, KavroBased::IMessageHandler* handler);
