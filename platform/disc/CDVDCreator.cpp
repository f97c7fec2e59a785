/*
 * Gives the program one object for making DVDs, which hands out its parts by name and holds one
 * disc job. The project that the program edits is saved to a file, and Load reads a file into a
 * project of the job's own, so later edits don't reach a job. Start, Cancel and GetStatus act on
 * that job.
 */
#include <cstring>
#include <memory>

#include "KavroBased/service/Guard.h"
#include "disc/author/CDiscJob.h"
#include "disc/burn/CBurnnerMgr.h"
#include "disc/project/DiscProject.h"
#include "media/Registry.h"
#include "pattern/CPatternStore.h"

namespace AVBased {

namespace {

class CDVDCreator final : public IDVDCreator, IDiscProject {
 public:
  explicit CDVDCreator(IAVManager* manager) : manager_(manager) {}

  void* GetInterface(const char* part) override {
    const std::string_view name = part ? part : "";
    // Each cast picks the base that the caller expects, as a void pointer can't be adjusted
    // afterwards.
    if (name == "DiscPatternTemplate") return static_cast<IDVDPattern*>(&patterns_);
    if (name == "DiscCreatorProject") return static_cast<IDiscProject*>(this);
    if (name == "DiscBurn") return static_cast<IBurnnerMgr*>(&burnners_);
    return nullptr;
  }

  bool Load(const char* project) override {
    return Guard(false, [&] {
      DiscProject loaded;
      loaded.Load(NotNull(project));
      // Replacing an earlier job destroys it, which stops it and waits for its end. If reading the
      // project throws, the earlier job stays.
      job_ = std::make_unique<CDiscJob>(manager_, std::move(loaded), project);
      return true;
    });
  }

  bool Start() override {
    return Guard(false, [&] {
      if (!job_) Throw(e_ProcessState, "Load a disc project first");
      job_->Resume();
      return true;
    });
  }

  bool Cancel() override {
    return !job_ || job_->Cancel();
  }

  const DiscStatus* GetStatus() override {
    if (job_) status_ = job_->GetStatus();
    // The job reports failure shortly before its thread ends, so its exception is fetched after
    // waiting.
    if (status_.state == tsFailed && job_->Wait()) GetKavroException()->Copy(&job_->GetThreadException());
    return &status_;
  }

  void Release() override { delete this; }

 private:
  bool SaveProjectFile(const char* path) override {
    // Only the disc that the user was asked about may be erased later.
    project_.settings.disc = burnners_.GetFingerprint(project_.settings.burner);
    return project_.SaveProjectFile(path);
  }
  ISetDiscProject* GetProjectSetter() override { return project_.GetProjectSetter(); }
  const char* GetMissingFile() override { return project_.GetMissingFile(); }

  IAVManager* const manager_;
  CPatternStore patterns_;
  DiscProject project_;  // the program fills it; what is built comes from a file
  CBurnnerMgr burnners_;
  std::unique_ptr<CDiscJob> job_;
  DiscStatus status_;
};

const Offer<void> offer("IDVDCreator", [](IAVManager* manager) -> void* {
  return static_cast<IDVDCreator*>(new CDVDCreator(manager));
});

}  // namespace

}  // namespace AVBased
