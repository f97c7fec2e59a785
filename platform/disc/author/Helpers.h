#pragma once

#include <atomic>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "KavroBased/CChildProcess.h"
#include "KavroBased/IKavroStream.h"

// A job's child programs, which all end when it is cancelled. Any thread may call.
class CHelpers {
 public:
  void Cancel();
  void ThrowIfCancelled() const;

 private:
  friend class CHelper;
  void Add(KavroBased::CChildProcess* child);
  void Remove(KavroBased::CChildProcess* child);

  std::atomic<bool> cancelled_ = false;
  std::mutex mutex_;
  std::set<KavroBased::CChildProcess*> running_;
};

// One of them: a program of the system, by its name, that works in `folder` and tells its troubles there.
class CHelper {
 public:
  // in, out: as in CChildProcess::Options. Throws when it can't be started.
  CHelper(CHelpers& all, const std::string& program, const std::vector<std::string>& arguments,
          const std::string& folder, int in = KavroBased::CChildProcess::Null,
          int out = KavroBased::CChildProcess::Null);
  ~CHelper();

  KavroBased::CChildProcess& Child() { return child_; }
  void Finish();         // closes its input and waits; throws what it told when it failed
  void ThrowIfFailed();  // that, if it has ended already: why it takes no more

 private:
  std::string Told() const;

  CHelpers& all_;
  const std::string program_, log_;
  KavroBased::CChildProcess child_;
};

// A helper's input as a stream.
class CHelperInput final : public KavroBased::IKavroStream {
 public:
  explicit CHelperInput(CHelper& helper) : helper_(helper) {}
  bool IsStream() override { return true; }
  long long Seek(long long, int) override { return -1; }
  long long GetSize() override { return 0; }
  bool Eof() override { return false; }
  long Read(void*, unsigned long) override { return -1; }
  long Write(const void* data, unsigned long count) override;
  void Free() override {}

 private:
  CHelper& helper_;
};
