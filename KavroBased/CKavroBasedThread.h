#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>

#include "KavroBased/service/Exception.h"

namespace KavroBased {

// A thread with a result. Derive, put the work into Execute, call Resume once.
// The derived destructor must end the work and Wait: when this one joins, the derived members are gone.
class CKavroBasedThread {
 public:
  CKavroBasedThread() = default;
  virtual ~CKavroBasedThread();
  CKavroBasedThread(const CKavroBasedThread&) = delete;
  CKavroBasedThread& operator=(const CKavroBasedThread&) = delete;

  void Resume();                           // starts the work
  bool Wait(unsigned ms = 0xFFFFFFFF);     // true: nothing runs, be it that it ended or never started
  bool GetExitCode(unsigned& code) const;  // false: not ended yet
  // The last exception that the work left; code 0 when none. Valid once it has ended.
  const CBaseException& GetThreadException() const { return exception_; }

 protected:
  virtual int Execute() = 0;  // the exit code; -1 when it throws

 private:
  void Run();

  std::thread thread_;
  mutable std::mutex mutex_;
  std::condition_variable ended_;
  bool isRunning_ = false, hasEnded_ = false;
  unsigned exitCode_ = 0;
  CBaseException exception_;
};

}  // namespace KavroBased
