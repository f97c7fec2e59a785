/*
 * Runs Execute on a thread and keeps its result until somebody asks. Run stores exit code,
 * exception and flags under one lock before it wakes Wait.
 */
#include "KavroBased/CKavroBasedThread.h"

#include "KavroBased/service/Guard.h"

namespace KavroBased {

CKavroBasedThread::~CKavroBasedThread() {
  if (thread_.joinable()) thread_.join();
}

void CKavroBasedThread::Resume() {
  if (thread_.joinable()) return;
  // Held until isRunning_ is set: a very short Execute would otherwise let Run clear the flag
  // first, and an unlimited Wait would then never return.
  std::lock_guard lock(mutex_);
  thread_ = std::thread(&CKavroBasedThread::Run, this);
  isRunning_ = true;
}

void CKavroBasedThread::Run() {
  const int code = Guard(-1, [this] { return Execute(); });
  std::lock_guard lock(mutex_);
  exitCode_ = static_cast<unsigned>(code);
  exception_.Copy(GetKavroException());
  ReleaseKavroException();
  isRunning_ = false;
  hasEnded_ = true;
  ended_.notify_all();
}

bool CKavroBasedThread::Wait(unsigned ms) {
  std::unique_lock lock(mutex_);
  const auto idle = [this] { return !isRunning_; };
  if (ms != 0xFFFFFFFF) return ended_.wait_for(lock, std::chrono::milliseconds(ms), idle);
  ended_.wait(lock, idle);
  return true;
}

bool CKavroBasedThread::GetExitCode(unsigned& code) const {
  std::lock_guard lock(mutex_);
  if (hasEnded_) code = exitCode_;
  return hasEnded_;
}

}  // namespace KavroBased
