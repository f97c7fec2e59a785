/*
 * Queues conversion tasks and runs a limited number of them at once, in the order they were added.
 * Start opens the queue, and LookAfterTasks then refreshes the tasks' states and fills free places
 * whenever a caller asks for state or changes the limit. A task's index is its place in the
 * vector, so it holds until RemoveAllTasks empties that.
 */
#include <algorithm>
#include <memory>
#include <vector>

#include "KavroBased/System.h"
#include "KavroBased/service/Guard.h"
#include "jobs/CConvertTask.h"

namespace AVBased {
namespace {

// Works without a thread of its own: each call also looks after the workers, so it lives from being polled.
class CAVConverter final : public IAVConverter {
 public:
  explicit CAVConverter(IAVManager* manager) : manager_(NotNull(manager)) {}

  // A task added after Start needs no second one: started_ stays set, so the next poll may launch
  // it.
  int AddTask(const char* source, const char* dest, IProfile* profile, int, int) override {
    return Guard(-1, [&] {
      tasks_.push_back(std::make_unique<CConvertTask>(manager_, source, dest, profile));
      return static_cast<int>(tasks_.size()) - 1;
    });
  }

  bool Start() override {
    return Guard(false, [&] {
      if (tasks_.empty()) Throw(e_ProcessState, "There is no task to start");
      started_ = true;
      LookAfterTasks();
      return true;
    });
  }

  const ConvertTaskInfo* GetTaskInfo(int task) override {
    if (task < 0 || task >= static_cast<int>(tasks_.size())) return nullptr;
    LookAfterTasks();
    return tasks_[static_cast<size_t>(task)]->Update();
  }

  const char* GetReason(int task) override {
    return task < 0 || task >= static_cast<int>(tasks_.size())
               ? ""
               : tasks_[static_cast<size_t>(task)]->GetReason();
  }

  // Waiting tasks count too, or a poll between two tasks would look like the end.
  int IsRunning() override {
    LookAfterTasks();
    return started_ && std::any_of(tasks_.begin(), tasks_.end(),
                                   [](const auto& task) { return task->IsRunning() || task->IsWaiting(); });
  }

  bool Abort(int task) override {
    return task >= 0 && task < static_cast<int>(tasks_.size()) && tasks_[static_cast<size_t>(task)]->Abort();
  }

  void Stop(int) override {
    // All are aborted before the wait, because IsRunning itself launches whatever still waits.
    for (const auto& task : tasks_) task->Abort();
    while (IsRunning()) KavroBased::KavroBased_Sleep(20);
  }

  void RemoveAllTasks() override {
    Stop(0);
    tasks_.clear();
    started_ = false;
  }

  // A lower limit ends no running task; it only holds back further launches.
  void SetMaxTasks(int count) override {
    maxTasks_ = std::max(1, count);
    LookAfterTasks();
  }

  void SetCoreCount(int count) override {
    cores_ = std::max(0, count);
    for (const auto& task : tasks_) task->SetCores(cores_);
  }

  void Release() override {
    RemoveAllTasks();
    delete this;
  }

 private:
  void LookAfterTasks() {
    int running = 0;
    for (const auto& task : tasks_) {
      task->Update();
      if (task->IsRunning()) ++running;
    }
    // With a limit of 2 and one task running, the first waiting task starts and the next stays.
    // One that isn't running after Launch takes no place, so the loop tries the next.
    for (const auto& task : tasks_) {
      if (!started_ || running >= maxTasks_) return;
      if (!task->IsWaiting()) continue;
      task->Launch(cores_);
      if (task->IsRunning()) ++running;
    }
  }

  IAVManager* const manager_;
  std::vector<std::unique_ptr<CConvertTask>> tasks_;
  bool started_ = false;
  int maxTasks_ = 1, cores_ = 0;
};

}  // namespace
}  // namespace AVBased

AVBased::IAVConverter* CreateAVConverter(AVBased::IAVManager* manager) {
  return Guard<AVBased::IAVConverter*>(nullptr, [&] { return new AVBased::CAVConverter(manager); });
}
