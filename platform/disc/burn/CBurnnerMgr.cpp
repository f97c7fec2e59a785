#include "disc/burn/CBurnnerMgr.h"

#include <string>

#include "KavroBased/service/Guard.h"

AVBased::IBurnner* CBurnnerMgr::CreateBurnner(const char* path) {
  return Guard<AVBased::IBurnner*>(nullptr, [&]() -> AVBased::IBurnner* {
    Throw(e_NotOffered, std::string("There is no drive ") + (path ? path : ""));
  });
}
