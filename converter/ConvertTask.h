#pragma once

#include "KavroBased/CMemFileMapping.h"
#include "platform/IAVConverter.h"
#include "platform/IProfile.h"

namespace AVBased {

// A task as its worker holds it: the record that the program watches, and what it refers to.
struct SConvertTask {
  KavroBased::CMemFileMapping* file = nullptr;
  ConvertTaskInfo* info = nullptr;  // in the file
  const char* source = nullptr;     // a media URL, a path or a disc project
  const char* dest = nullptr;
  const char* importer = nullptr;  // null: the source decides
  IProfile* profile = nullptr;
};

}  // namespace AVBased
