#include "platform/IAVManager.h"

#include "KavroBased/service/Guard.h"

AVBased::IAVManager* CreateAVManager(const char*, KavroBased::IMessageHandler*) {
  return Guard<AVBased::IAVManager*>(
      nullptr, []() -> AVBased::IAVManager* { Throw(e_NotOffered, "The AV manager is not built yet"); });
}
