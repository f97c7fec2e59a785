/*
 * A request for a converter yields null here, since Guard turns the thrown e_NotOffered into that.
 */
#include "KavroBased/service/Guard.h"
#include "platform/IAVConverter.h"

AVBased::IAVConverter* CreateAVConverter(AVBased::IAVManager*) {
  return Guard<AVBased::IAVConverter*>(
      nullptr, []() -> AVBased::IAVConverter* { Throw(e_NotOffered, "The converter is not built yet"); });
}
