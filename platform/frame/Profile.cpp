#include "platform/IProfile.h"

#include "KavroBased/service/Guard.h"

IProfile* CreateProfile() {
  return Guard<IProfile*>(nullptr,
                          []() -> IProfile* { Throw(e_NotOffered, "The output profile is not built yet"); });
}
