#pragma once

namespace KavroBased {

struct IKavroStream {
  virtual bool IsStream() = 0;  // false: it can seek
  virtual long long Seek(long long offset, int origin) = 0;
  virtual long long GetSize() = 0;
  virtual bool Eof() = 0;
  virtual long Read(void* buffer, unsigned long count) = 0;  // bytes, negative on failure
  virtual long Write(const void* buffer, unsigned long count) = 0;
  virtual void Free() = 0;

 protected:
  ~IKavroStream() = default;
};

}  // namespace KavroBased
