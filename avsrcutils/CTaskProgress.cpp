/*
 * Carries requests and progress between a running task and the program that started it, through
 * the task's shared record. Run obeys requests between steps, while the Tell methods write times,
 * bytes and percents. BeginPass has to come before Tell, which divides by the duration stored
 * there.
 */
#include "avsrcutils/CTaskProgress.h"

#include <unistd.h>

#include <algorithm>
#include <limits>

#include "KavroBased/System.h"
#include "KavroBased/service/Exception.h"

namespace AVBased {

using KavroBased::KavroBased_GetTicks;

int EndOfRange(const ConvertTaskInfo& task) {
  // The sum is made in 64 bits and held at the largest int, so a late start with a huge length
  // can't turn negative.
  if (task.lengthMs < 0) return -1;
  return static_cast<int>(
      std::min<int64_t>(int64_t{task.startMs} + task.lengthMs, std::numeric_limits<int>::max()));
}

CTaskProgress::CTaskProgress(const SConvertTask& task)
    : task_(NotNull(task.info)), program_(task.program), begin_(KavroBased_GetTicks()) {}

// To ask the system for each of a film's packets takes as long as a good part of copying them.
bool CTaskProgress::IsProgramGone() const {
  const uint64_t now = KavroBased_GetTicks();
  // The system is asked only when the tick count has changed since the last look. A process whose
  // parent has ended gets another one, so a different parent id means the program is gone, and
  // that answer stays.
  if (!gone_ && lookedAt_.exchange(now) != now) gone_ = ::getppid() != program_;
  return gone_;
}

TaskState CTaskProgress::Request() const {
  if (IsProgramGone()) return tsCancelled;
  return static_cast<TaskState>(SharedState(*task_).load());
}

void CTaskProgress::Obey() {
  for (TaskState request; (request = Request()) == tsPaused || request == tsCancelled;) {
    if (request == tsCancelled) Throw(e_General, "Cancel");
    const uint64_t before = KavroBased_GetTicks();
    KavroBased::KavroBased_Sleep(100);
    // Adds the time really slept, which may be more than 100, so elapsed and remaining time leave
    // the pause out.
    begin_ += KavroBased_GetTicks() - before;
  }
}

void CTaskProgress::BeginPass(int sourceMs, int pass, int passes) {
  const double rest = (static_cast<double>(sourceMs) - task_->startMs) / 1000;
  const double wanted = task_->lengthMs == -1 ? rest : std::min(rest, task_->lengthMs / 1000.0);
  // A source of 60 s started at 45 s leaves 15, even if 30 are asked for. An empty range counts as
  // one second, which keeps the divisions in Tell away from zero.
  task_->duration = wanted < 0.001 ? 1.0 : wanted;
  pass_ = pass;
  passes_ = passes;
}

void CTaskProgress::TellElapsed() {
  task_->elapsed = static_cast<double>(KavroBased_GetTicks() - begin_) / 1000;
}

void CTaskProgress::Tell(SWritten written, bool withEstimates) {
  TellElapsed();
  task_->bytes = carried_.bytes + written.bytes;
  const double passPercent = (carried_.ms + written.ms) / (task_->duration * 10);
  // Passes count from 0: of 15 s, 7500 ms make 50 percent of the pass, and in the second of two
  // passes 75 of the task.
  task_->percent = std::min(100.0, passPercent / passes_ + pass_ * 100 / passes_);
  if (!withEstimates || passPercent <= 0.01) return;
  // The size follows from this pass alone, the time from the whole task: 30 s elapsed at 75
  // percent leave 10. Near the start both would divide by almost nothing, hence the return above.
  task_->estimated = static_cast<uint64_t>(static_cast<double>(task_->bytes) / (passPercent / 100));
  task_->remaining = task_->elapsed / (task_->percent / 100) - task_->elapsed;
}

void CTaskProgress::Carry(SWritten written) {
  // The next file reports from zero again, and Tell adds these sums to it.
  carried_.bytes += written.bytes;
  carried_.ms += written.ms;
}

void CTaskProgress::TellCopied(uint64_t bytes, uint64_t size) {
  TellElapsed();
  task_->bytes = bytes;
  // Whole tenths of a percent: 1 byte of 3 gives 33.3. A size of 0 counts as 1.
  task_->percent = std::min(100.0, static_cast<double>(bytes * 1000 / std::max<uint64_t>(size, 1)) / 10);
}

}  // namespace AVBased
