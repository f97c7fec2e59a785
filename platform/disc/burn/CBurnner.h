#pragma once

#include <mutex>

#include "KavroBased/CKavroBasedThread.h"
#include "disc/burn/CDiscSource.h"
#include "disc/burn/IDrive.h"
#include "platform/IDVDCreator.h"

// Writes one disc, on a thread of its own. Nothing is erased but the disc whose fingerprint was agreed to,
// and nothing before it is certain that the data exist and fit.
class CBurnner final : public AVBased::IBurnner, KavroBased::CKavroBasedThread {
 public:
  CBurnner(std::string path, std::string agreedDisc)
      : path_(std::move(path)), agreedDisc_(std::move(agreedDisc)) {}

  bool Setup(AVBased::BurnSetupInfo* info) override;
  bool Start() override;
  const AVBased::BurnState* GetState() override;
  void Stop() override { TryStop(); }
  void Release() override;  // waits for an erase or a write to end

  bool TryStop();        // false: a disc is being erased or written, which goes on to its end
  void ThrowIfFailed();  // once it has ended

 private:
  ~CBurnner();
  int Execute() override;
  void Burn();
  bool IsAtDisc() const {  // from the first change on, nothing may stop it; under the lock
    return state_.subStage == AVBased::dssErasing || state_.subStage == AVBased::dssBurning;
  }
  void ThrowIfStopped() const;  // under the lock; never at the disc
  void Enter(AVBased::DiscSubStage stage, AVBased::DiscError error);

  const std::string path_, agreedDisc_;
  std::unique_ptr<CDiscSource> source_;
  int erase_ = 0, record_ = 0, speed_ = 0;

  std::mutex mutex_;  // of all below
  AVBased::BurnState state_;
  AVBased::DiscError failing_ = AVBased::deBurn;  // what it is if the present step fails
  bool stopped_ = false;
  AVBased::BurnState told_;  // GetState's copy
};
