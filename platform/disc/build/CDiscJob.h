#pragma once

#include <functional>
#include <mutex>
#include <vector>

#include "KavroBased/CKavroBasedThread.h"
#include "disc/build/CommandScheme.h"
#include "disc/build/Helpers.h"
#include "disc/build/TimelineEncoder.h"
#include "platform/IAVConverter.h"
#include "platform/IDVDCreator.h"
#include "platform/Owned.h"

// Makes one disc of one project, on a thread of its own. Resume starts it; then it can only be watched and
// cancelled. Whatever happens, it ends with all that was asked for in place, or with nothing left behind.
class CDiscJob final : public KavroBased::CKavroBasedThread {
 public:
  // projectFile: what the menus need meanwhile is kept beside it. What a killed job left there and in the
  // output folder is deleted at once.
  CDiscJob(AVBased::IAVManager* manager, DiscProject project, const std::string& projectFile);
  ~CDiscJob();

  void Cancel() { helpers_.Cancel(); }  // it then ends within seconds
  AVBased::DiscStatus GetStatus() const;

 private:
  int Execute() override;
  void Build();

  // All throw; doing_ tells what for.
  void CheckProject();
  void MeasureTitles();
  void MakeTitle(int title, const std::string& disc);
  void MakeMainMenus(const std::string& disc);
  void CheckMenus(const std::string& disc);
  void MakeImage(const std::string& disc, const std::string& image);

  std::vector<PageVideos> EncodePages(const DiscMenu& menu, const std::string& name);
  PageVideos EncodePage(const DiscPage& page, const std::string& name, const TimelineEncoder& encoder);
  std::vector<std::string> AuthorArguments(const std::string& control, const std::string& disc);
  double LengthOf(const DiscMenu& menu) const;

  void Begin(AVBased::DiscStage stage, double total, AVBased::DiscSubStage subStage = AVBased::dssNone);
  void Advance(double amount);

  AVBased::IAVManager* const manager_;
  const DiscProject project_;
  const std::string folder_;  // for what the menus need meanwhile
  Owned<IProfile> profile_;
  std::unique_ptr<DiscStandard> standard_;
  std::unique_ptr<CCommandScheme> scheme_;
  std::vector<DiscChapters> chapters_;  // of each title
  std::vector<double> lengths_;         // ms
  unsigned cores_ = 1;
  CHelpers helpers_;

  mutable std::mutex mutex_;  // of the status
  AVBased::DiscStatus status_;
  double done_ = 0, total_ = 1;  // of the stage
  std::atomic<AVBased::DiscError> doing_ = AVBased::deVideo;
};
