#pragma once

#include <sys/types.h>

#include <atomic>

#include "platform/IAVConverter.h"

namespace AVBased {

struct SWritten {
  uint64_t bytes = 0;
  unsigned ms = 0;  // of material
};

// In ms of the source; -1: the task goes on to its end.
int EndOfRange(const ConvertTaskInfo& task);

// The one loop of all tasks: it obeys what the program asks for in the task's record, and tells there how far
// the work has come. The clock starts with this object and stands still during a pause.
class CTaskProgress {
 public:
  explicit CTaskProgress(const SConvertTask& task);

  // When the program is gone, nobody waits for the task: that is a cancel, too.
  TaskState Request() const;

  // Calls `step` until it returns false. Before each call it waits out a pause, and throws "Cancel" if asked
  // to.
  template <class Step>
  void Run(Step step) {
    do Obey();
    while (step());
  }

  void BeginPass(int sourceMs, int pass, int passes);  // tells how long the range is
  void Tell(SWritten written, bool withEstimates);     // in this pass, to the file being written
  void Carry(SWritten written);                        // a file is complete, and the pass goes on in the next
  void TellCopied(uint64_t bytes, uint64_t size);      // instead of Tell, where the material has no times

 private:
  bool IsProgramGone() const;
  void Obey();
  void TellElapsed();

  ConvertTaskInfo* const task_;
  const pid_t program_;
  mutable std::atomic<bool> gone_ = false;
  mutable std::atomic<uint64_t> lookedAt_ = 0;  // in ticks, when it was last known
  uint64_t begin_;                              // ticks; moved on by each pause
  int pass_ = 0, passes_ = 1;
  SWritten carried_;
};

}  // namespace AVBased
