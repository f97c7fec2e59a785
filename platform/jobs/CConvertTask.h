#pragma once

#include <memory>
#include <string>

#include "KavroBased/CChildProcess.h"
#include "KavroBased/CMemFileMapping.h"
#include "KavroBased/CTmpFile.h"
#include "platform/IAVConverter.h"

struct IProfile;

namespace AVBased {

struct IAVManager;

// One task with its worker: the file they share, and what is told about it. Nothing happens by itself:
// whoever waits for the task calls Update.
class CConvertTask {
 public:
  CConvertTask(IAVManager* manager, const char* source, const char* dest, IProfile* profile);  // throws
  ~CConvertTask();  // the worker must have ended

  void Launch(int cores);  // a failure is the task's end, with a reason
  void SetCores(int cores);
  const ConvertTaskInfo* Update();
  const char* GetReason() const;
  bool Abort();  // false: a disc is being erased or written, or the task has ended

  bool IsWaiting() const { return phase_ == Phase::Waiting; }
  bool IsRunning() const { return phase_ == Phase::Running; }

 private:
  enum class Phase { Waiting, Running, Ended };

  bool WritesDisc() const;  // an interrupted one is lost
  void Conclude();
  void End(TaskState state);
  void ClearUpDisc();
  void RemoveFiles();

  IAVManager* const manager_;
  const bool makesDisc_;
  KavroBased::CTmpFile sharedPath_, profilePath_;
  std::unique_ptr<KavroBased::CMemFileMapping> shared_;
  ConvertTaskInfo* record_ = nullptr;  // in the shared file
  unsigned sharedSize_ = 0;
  KavroBased::CChildProcess worker_;
  Phase phase_ = Phase::Waiting;
  ConvertTaskInfo told_;
  bool aborted_ = false;
  uint64_t patienceEnds_ = 0;  // ticks, after an abort
};

}  // namespace AVBased
