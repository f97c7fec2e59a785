/*
 * Runs child programs for a job and turns their failures into exceptions with the program's own
 * words. A CHelper starts its child with a log file for errors and registers it with CHelpers,
 * whose Cancel kills the registered ones from another thread. Finish ends the input, waits, and
 * reads the log if the exit code isn't 0.
 */
#include "disc/author/Helpers.h"

#include <algorithm>
#include <cstring>
#include <fstream>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/Files.h"
#include "KavroBased/service/Guard.h"

using KavroBased::CChildProcess;

void CHelpers::Cancel() {
  std::lock_guard lock(mutex_);
  cancelled_ = true;
  for (CChildProcess* child : running_) child->Kill();
}

void CHelpers::ThrowIfCancelled() const {
  if (cancelled_) Throw(e_ProcessState, "The disc was cancelled");
}

void CHelpers::Add(CChildProcess* child) {
  std::lock_guard lock(mutex_);
  running_.insert(child);
  // Cancel may have run after the constructor's check but before this child was registered, and so
  // have missed it. Flag and set change under one lock, so one of the two kills it.
  if (cancelled_) child->Kill();
}

void CHelpers::Remove(CChildProcess* child) {
  std::lock_guard lock(mutex_);
  running_.erase(child);
}

CHelper::CHelper(CHelpers& all, const std::string& program, const std::vector<std::string>& arguments,
                 const std::string& folder, int in, int out)
    : all_(all), program_(program), log_(KavroBased::CTmpFile(folder, ".log").GetFilePathName()) {
  all.ThrowIfCancelled();
  const int log = KavroBased::file_create(log_);
  try {
    child_.Start(KavroBased::FindProgram(program), arguments,
                 {.in = in, .out = out, .err = log, .folder = folder});
  } catch (...) {
    // The destructor doesn't run for a constructor that throws, so the log is closed here.
    KavroBased::file_close(log);
    throw;
  }
  KavroBased::file_close(log);
  all.Add(&child_);
}

// Must happen before the member child_ is destroyed, or Cancel could reach a dead child.
CHelper::~CHelper() { all_.Remove(&child_); }

void CHelper::ThrowIfFailed() {
  constexpr unsigned untilEnded = 200;  // ms; its input is closed a little earlier
  if (child_.Wait(untilEnded)) Finish();
}

void CHelper::Finish() {
  child_.CloseIn();
  child_.Wait();
  // Comes before the exit code, since a child killed by Cancel would otherwise be reported as
  // failed.
  all_.ThrowIfCancelled();
  if (child_.GetExitCode() != 0) Throw(e_ProcessState, program_ + " failed: " + Told());
}

// Its errors, or else its last line, or else what killed it.
std::string CHelper::Told() const {
  std::ifstream log(log_);
  std::string errors, last;
  for (std::string line; std::getline(log, line);) {
    // Progress is rewritten in place with carriage returns; what counts is the text after the last
    // one.
    if (const size_t shown = line.rfind('\r'); shown != std::string::npos) line.erase(0, shown + 1);
    if (line.starts_with("ERR:"))
      errors +=
          (errors.empty() ? "" : "; ") + line.substr(std::min(line.find_first_not_of(" ", 4), line.size()));
    if (!line.empty()) last = line;
  }
  // dvdauthor doesn't know why it can't write.
  if (errors.ends_with("writing data")) errors += ". Is the disk full?";
  // Code 137 means signal 9.
  if (last.empty() && child_.WasKilled()) last = ::strsignal(child_.GetExitCode() - 128);
  return errors.empty() ? last : errors;
}

long CHelperInput::Write(const void* data, unsigned long count) {
  return Guard(-1L, [&] {
    helper_.Child().Write(data, count);
    return static_cast<long>(count);
  });
}
