#pragma once

#include <string>

#include "KavroBased/IKavroStream.h"

namespace KavroBased {

class CFileStream final : public IKavroStream {
 public:
  static constexpr unsigned short Create = 0xFFFF;  // makes or empties the file, to read and write

  CFileStream(const std::string& path, unsigned short mode);  // other modes as file_open; throws
  ~CFileStream();
  CFileStream(const CFileStream&) = delete;
  CFileStream& operator=(const CFileStream&) = delete;

  bool IsStream() override { return false; }
  long long Seek(long long offset, int origin) override;
  long long GetSize() override;
  bool Eof() override;
  long Read(void* buffer, unsigned long count) override;
  long Write(const void* buffer, unsigned long count) override;
  void Free() override { delete this; }

 private:
  int fd_;
};

}  // namespace KavroBased
