#pragma once

#include <array>
#include <mutex>
#include <optional>
#include <vector>

#include "KavroBased/CKavroBasedThread.h"
#include "disc/author/CMenuPages.h"
#include "disc/author/CWorkFolder.h"
#include "disc/author/CommandScheme.h"
#include "disc/author/Helpers.h"
#include "disc/author/TimelineEncoder.h"
#include "disc/burn/CBurnner.h"
#include "platform/IAVConverter.h"
#include "platform/IDVDCreator.h"
#include "platform/Owned.h"

// Makes one disc of one project, on a thread of its own. Resume starts it; then it can only be watched and
// cancelled. Whatever happens, it leaves behind only what was asked for and is complete.
class CDiscJob final : public KavroBased::CKavroBasedThread {
 public:
  // projectFile: what the menus need meanwhile is kept beside it. What a killed job left there and in the
  // output folder is deleted at once.
  CDiscJob(AVBased::IAVManager* manager, DiscProject project, const std::string& projectFile);
  ~CDiscJob();

  // Within seconds it has then ended, with nothing left behind, not even a disc that was just complete.
  // False: a disc is being erased or written, which goes on.
  bool Cancel();
  AVBased::DiscStatus GetStatus() const;

 private:
  int Execute() override;
  bool Stop();
  void Build();

  std::vector<const DiscMenu*> Menus() const;  // in the order of pages_
  void CheckLimits() const;
  void CheckDrive() const;
  void Measure();
  void MakeTitles(const std::string& disc);
  void MakeTitle(size_t title, const std::string& disc);
  void MakeMainMenus(const std::string& disc);
  void CheckMenus(const std::string& disc) const;
  bool MakeImage(const CWorkFolder& work);
  void BurnDisc(const std::string& disc, const std::string& image);
  std::vector<std::string> AuthorArguments(const std::string& control, const std::string& disc) const;

  // Runs a piece of the work. What it throws is this kind of failure, unless a piece inside it was first.
  template <class F>
  void Doing(AVBased::DiscError what, F work);
  // The same for an image or a disc, whose failure costs nobody the folder or the image that is complete: the
  // work goes on, with false.
  template <class F>
  bool Attempt(AVBased::DiscError what, F work);
  void Begin(AVBased::DiscStage stage, AVBased::DiscSubStage subStage = AVBased::dssNone);
  void Advance(AVBased::DiscStage stage, double amount);  // also of a stage that has yet to come

  AVBased::IAVManager* const manager_;
  const DiscProject project_;
  const std::string folder_;  // for what the menus need meanwhile
  Owned<IProfile> profile_;
  std::unique_ptr<DiscStandard> standard_;
  std::unique_ptr<CCommandScheme> scheme_;
  std::vector<DiscChapters> chapters_;  // of each title
  unsigned cores_ = 1;
  CHelpers helpers_;
  CMemoryBudget memory_;
  std::unique_ptr<CMenuPages> pages_;      // those of each title, then the main ones
  std::optional<CBaseException> failure_;  // the first that Attempt met
  std::vector<std::string> delivered_;     // what it made

  struct Share {
    double done = 0, total = 1;
  };
  mutable std::mutex mutex_;  // of all below
  AVBased::DiscStatus status_;
  Owned<CBurnner> burnner_;
  std::array<Share, 5> stages_;  // by DiscStage
};
