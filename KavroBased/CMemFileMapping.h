#pragma once

#include <string>

#include "KavroBased/service/Exception.h"

namespace KavroBased {

// A file that a program and its worker both map: its size in an int32, then the data area. Offsets count
// from the area's first byte; 0 stands for nothing. What lies in it is the other process's word: every
// access is checked against the area.
class KAVRO_API CMemFileMapping {
 public:
  enum Mode { Create, Open };  // Create: the file must not exist. It is never deleted here.

  // size: the whole file's, 4 bytes more than the data area. Throws.
  CMemFileMapping(const std::string& name, unsigned size, Mode mode);
  ~CMemFileMapping();
  CMemFileMapping(const CMemFileMapping&) = delete;
  CMemFileMapping& operator=(const CMemFileMapping&) = delete;

  // The mapping of this process, which shared texts and pointers refer to. The first call makes it: of the
  // file named (null with a reason when that fails), or without a name of a new one beside the log (throws).
  static CMemFileMapping* GetInstance(unsigned size, const char* name);
  static void FreeInstance();  // a file that GetInstance made goes with it
  static CMemFileMapping* OpenFileMap(std::string name, unsigned size);  // the caller's; null with a reason

  bool ReadData(unsigned offset, unsigned count, void** out);  // the address; false: not all inside
  const char* ReadText(unsigned offset);                       // null: nothing, or no text that ends inside

  // Room is taken from the front by InsertData, from the end by MallcMemory. Each process starts with all
  // of it free, so one writes at the front only and the other at the end only.
  bool InsertData(const void* data, unsigned count, void** out);
  unsigned MallcMemory(unsigned count, void** out);  // the offset of zeroed bytes; 0: no room
  bool ReleaseData(unsigned count, void**);          // gives back the last bytes of the front

 private:
  char* base_ = nullptr;  // of the data area
  unsigned size_ = 0;     // likewise
  unsigned mappedSize_ = 0;
  unsigned front_ = 0, back_ = 0;
};

}  // namespace KavroBased
