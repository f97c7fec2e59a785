#pragma once

#include <unistd.h>

#include <atomic>
#include <cstddef>
#include <cstdint>

struct IProfile;

namespace KavroBased {
struct IKavroStream;
}

namespace AVBased {

struct IAVManager;

enum TaskState : int32_t {
  tsRunning = 1,
  tsPaused = 2,     // in the file: asked for by the program
  tsCancelled = 3,  // in the file: asked for by the program; from the converter: the task was aborted
  tsFailed = 4,
  tsFinished = 5,
};

// Shared between program and worker in a mapped file, so its bytes are fixed. There it may begin at any byte.
#pragma pack(push, 1)
struct ConvertTaskInfo {
  uint32_t free0 = 0;
  uint32_t local[4] = {};
  int32_t state = tsRunning;
  int32_t passes = 1;
  double elapsed = 0, duration = 0, remaining = 0;
  double percent = 0;
  uint64_t bytes = 0, estimated = 0;
  uint32_t free76 = 0;
  int32_t startMs = 0, lengthMs = -1;
  uint32_t outStream = 0;
  uint8_t stage = 0, subStage = 0;
  uint16_t error = 0;
  uint32_t errorText = 0, source = 0, dest = 0;  // offsets from the start of the data area
};
#pragma pack(pop)
static_assert(sizeof(ConvertTaskInfo) == 108);
static_assert(offsetof(ConvertTaskInfo, state) == 20);
static_assert(offsetof(ConvertTaskInfo, percent) == 52);
static_assert(offsetof(ConvertTaskInfo, stage) == 92);

// Both processes change the state at any time: read and write it through this, its lowest byte. The others
// are 0.
inline std::atomic_ref<uint8_t> SharedState(ConvertTaskInfo& task) {
  return std::atomic_ref(reinterpret_cast<uint8_t*>(&task)[offsetof(ConvertTaskInfo, state)]);
}

// A task as its worker holds it: the record that the program watches, and what it refers to.
struct SConvertTask {
  ConvertTaskInfo* info = nullptr;  // in the file
  const char* source = nullptr;     // a media URL, a path or a disc project
  const char* dest = nullptr;
  const char* importer = nullptr;  // null: the source decides
  IProfile* profile = nullptr;
  KavroBased::IKavroStream* output = nullptr;  // instead of dest; only a caller in the same process has one
  pid_t program = ::getppid();                 // which waits for the task
};

// Runs each task in a convertworker of its own. Called on one thread; never blocks it, except while
// Stop and Release wait for a disc that is being written.
struct IAVConverter {
  // The task's index, from 0 after RemoveAllTasks; -1: refused. The last two arguments are always 0.
  virtual int AddTask(const char* source, const char* dest, IProfile* profile, int, int) = 0;
  virtual bool Start() = 0;
  // A snapshot that stays readable until RemoveAllTasks; null for an unknown index.
  // Its state is tsRunning until the worker has ended.
  virtual const ConvertTaskInfo* GetTaskInfo(int task) = 0;
  // Why a disc failed, "" when its worker couldn't say it. Valid until RemoveAllTasks.
  virtual const char* GetReason(int task) = 0;
  virtual int IsRunning() = 0;
  // False: a disc is being erased or written, or the task has ended. Where the erasing had only just begun it
  // is true, and the task runs to its own end all the same.
  virtual bool Abort(int task) = 0;
  virtual void Stop(int) = 0;
  virtual void RemoveAllTasks() = 0;
  virtual void SetMaxTasks(int) = 0;
  virtual void SetCoreCount(int) = 0;
  virtual void Release() = 0;

 protected:
  ~IAVConverter() = default;
};

}  // namespace AVBased

AVBased::IAVConverter* CreateAVConverter(AVBased::IAVManager* manager);
