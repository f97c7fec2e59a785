#include <sched.h>
#include <sys/types.h>

#include <atomic>
#include <cstdlib>
#include <fstream>
#include <mutex>
#include <optional>
#include <thread>

#include "EmptyManager.h"
#include "KavroBased/CChildProcess.h"
#include "KavroBased/System.h"
#include "KavroBased/service/Guard.h"
#include "platform/IAVConverter.h"
#include "platform/IDVDCreator.h"

// Stands in for the AV manager library: its disc creator does what the project file says, line by line.
//   stage STAGE SUBSTAGE PERCENT MS   be there that long
//   cores MS                          tell that long, as percentage, how many processors there are
//   helper FILE                       run a child program and write our and its process number to the file
//   await FILE                        until that is there
//   deaf                              never answer a cancel
//   committed                         refuse every cancel, whatever the stage says
//   crash | fail ERROR | finish       the end
// What became of the job is appended to the project file.
using namespace AVBased;

namespace {

class CCreator final : public IDVDCreator {
 public:
  void* GetInterface(const char*) override { return nullptr; }

  bool Load(const char* project) override {
    path_ = project;
    project_.open(project);
    return project_.is_open();
  }

  bool Start() override {
    thread_ = std::thread([this] { Run(); });
    return true;
  }

  bool Cancel() override {
    if (committed_) return false;
    while (deaf_) KavroBased::KavroBased_Sleep(100);
    cancelled_ = true;
    thread_.join();
    Note("cancelled");
    return true;
  }

  const DiscStatus* GetStatus() override {
    std::lock_guard lock(mutex_);
    shown_ = status_;
    return &shown_;
  }

  void Release() override {
    if (thread_.joinable()) thread_.join();
    Note("released");
    delete this;
  }

 private:
  void Note(const char* what) { std::ofstream(path_, std::ios::app) << what << '\n'; }

  void Show(const DiscStatus& status) {
    std::lock_guard lock(mutex_);
    status_ = status;
  }

  void Run() {
    std::optional<KavroBased::CChildProcess> helper;
    DiscStatus now;
    for (std::string word; !cancelled_ && project_ >> word; Show(now)) {
      if (word == "stage") {
        int stage = 0, subStage = 0, ms = 0;
        project_ >> stage >> subStage >> now.percent >> ms;
        now.stage = static_cast<uint8_t>(stage);
        now.subStage = static_cast<uint8_t>(subStage);
        Show(now);
        for (; ms > 0 && !cancelled_; ms -= 10) KavroBased::KavroBased_Sleep(10);
      } else if (word == "cores") {
        cpu_set_t processors;
        ::sched_getaffinity(0, sizeof processors, &processors);
        now.percent = CPU_COUNT(&processors);
        Show(now);
        int ms = 0;
        project_ >> ms;
        KavroBased::KavroBased_Sleep(static_cast<unsigned>(ms));
      } else if (word == "helper") {
        std::string file;
        project_ >> file;
        helper.emplace();
        helper->Start("/bin/sh", {"-c", "echo $PPID $$ > '" + file + "'; exec sleep 60"});
      } else if (word == "deaf") {
        deaf_ = true;
      } else if (word == "committed") {
        committed_ = true;
      } else if (word == "await") {
        std::string file;
        project_ >> file;
        while (!std::ifstream(file)) KavroBased::KavroBased_Sleep(10);
      } else if (word == "crash") {
        std::abort();
      } else if (word == "fail") {
        project_ >> now.error;
        now.state = tsFailed;
      } else if (word == "finish") {
        now.state = tsFinished;
      }
    }
  }

  std::string path_;
  std::ifstream project_;
  std::thread thread_;
  std::atomic<bool> cancelled_ = false, deaf_ = false, committed_ = false;
  std::mutex mutex_;
  DiscStatus status_, shown_;
};

struct CManager final : EmptyManager {
  void* CreateComponent(const char* name) override {
    return std::string_view(name) == "IDVDCreator" ? new CCreator : nullptr;
  }
};

}  // namespace

IAVManager* CreateAVManager(const char*, KavroBased::IMessageHandler*) {
  if (!std::getenv("STANDIN_BROKEN")) return new CManager;
  return Guard<IAVManager*>(nullptr, []() -> IAVManager* { Throw(e_General, "The library is broken"); });
}
