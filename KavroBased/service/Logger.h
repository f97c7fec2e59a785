#pragma once

#include "KavroBased/service/Exception.h"

// One log for program and workers, which append to the same file: a line is one write.
// Any thread may log. Lines that come before Open are kept and written then.
struct IKavroLogger {
  virtual bool Open(const char* path, int reserved) = 0;  // false: the reason is the last exception
  virtual const char* GetPath() const = 0;                // "" before Open
  virtual void Log(int level, const char* key, const char* value, int, int) = 0;

 protected:
  ~IKavroLogger() = default;
};

KAVRO_API IKavroLogger* GetKavroLogger() noexcept;

void LogException(const IKavroException& e) noexcept;
