/*
 * Burns one disc on a worker thread. Setup stores the source and the options and must succeed
 * before Start, which lets the thread run Execute and, through it, Burn. Burn measures the data,
 * checks the disc, reads the data through once, and only then erases or writes. It goes from step
 * to step by Enter, which notices a cancel and records what error a failure would now mean.
 * Callers and the thread share the state and the stop flag under mutex_.
 */
#include "disc/burn/CBurnner.h"

#include <algorithm>
#include <array>
#include <csignal>

#include "KavroBased/service/Guard.h"

using namespace AVBased;

namespace {

enum : uint8_t { running = 1, aborted = 3, failed = 4, finished = 5 };

// A disc that is being written would be lost with a process that is asked to end.
class CUninterrupted {
 public:
  CUninterrupted() {
    for (size_t i = 0; i < before_.size(); ++i) {
      struct sigaction ignored {};
      ignored.sa_handler = SIG_IGN;
      ::sigaction(signals[i], nullptr, &before_[i]);
      // Only a signal still at its default, which would end the process, gets ignored. A handler
      // that the program installed itself stays in place.
      if (before_[i].sa_handler == SIG_DFL) ::sigaction(signals[i], &ignored, nullptr);
    }
  }
  ~CUninterrupted() {
    for (size_t i = 0; i < before_.size(); ++i) ::sigaction(signals[i], &before_[i], nullptr);
  }
  CUninterrupted(const CUninterrupted&) = delete;
  CUninterrupted& operator=(const CUninterrupted&) = delete;

 private:
  static constexpr std::array signals{SIGTERM, SIGINT, SIGHUP};
  std::array<struct sigaction, signals.size()> before_{};
};

}  // namespace

CBurnner::~CBurnner() { Wait(); }

bool CBurnner::Setup(BurnSetupInfo* info) {
  return Guard(false, [&] {
    source_ = std::make_unique<CDiscSource>(*NotNull(info));
    erase_ = info->erase;
    record_ = info->record;
    speed_ = info->speed;
    return true;
  });
}

bool CBurnner::Start() {
  return Guard(false, [&] {
    if (!source_) Throw(e_ProcessState, "There is nothing to burn yet");
    {
      std::lock_guard lock(mutex_);
      // Set before Resume, as a quick thread could otherwise have its final state overwritten with
      // running.
      state_.state = running;
    }
    Resume();
    return true;
  });
}

const BurnState* CBurnner::GetState() {
  std::lock_guard lock(mutex_);
  told_ = state_;
  return &told_;
}

bool CBurnner::TryStop() {
  std::lock_guard lock(mutex_);
  // The sub-stage stays at dssBurning after the end, so the state is tested too: a burner that has
  // ended answers true.
  if (IsAtDisc() && state_.state == running) return false;
  return stopped_ = true;
}

void CBurnner::Release() { delete this; }

void CBurnner::ThrowIfFailed() {
  Wait();
  if (GetState()->state != finished) throw CBaseException(&GetThreadException());
}

void CBurnner::ThrowIfStopped() const {
  if (stopped_) Throw(e_ProcessState, "Burning was cancelled");
}

void CBurnner::Enter(DiscSubStage stage, DiscError error) {
  std::lock_guard lock(mutex_);
  // Check and change of stage share one lock with TryStop. So a stop either is seen here, before
  // the disc is touched, or comes later and is refused.
  ThrowIfStopped();
  state_.subStage = stage;
  state_.percent = 0;
  failing_ = error;
}

int CBurnner::Execute() {
  const int code = Guard(-1, [this] { return Burn(), 0; });
  std::lock_guard lock(mutex_);
  state_.state = code == 0 ? finished : stopped_ ? aborted : failed;
  state_.error = state_.state == failed ? failing_ : deNone;
  if (code == 0) state_.percent = 100;
  return code;
}

// The drive is free again when this returns.
void CBurnner::Burn() {
  Enter(dssAllocating, deBurn);
  const uint64_t size = source_->Measure();
  const std::unique_ptr<IDrive> drive = GetDriveBay().Open(path_);
  if (!drive) Throw(e_FileOperation, "The drive " + path_ + " is gone");
  const DiscState disc = drive->Read().disc;
  if (disc.type < dtDVDR || disc.type > dtDVDPlusRDL)
    Throw(e_FileOperation, "There is no writable DVD in " + path_);
  if (static_cast<double>(size) > disc.capacity)
    Throw(e_FileOperation, "The disc is too small: " + std::to_string(size) + " bytes don't fit on " +
                               std::to_string(static_cast<uint64_t>(disc.capacity)));

  if (!disc.blank) {
    Enter(dssAllocating, deErase);
    const bool erasable =
        std::any_of(disc.eraseModes.begin(), disc.eraseModes.end(), [](int mode) { return mode > 0; });
    if (!erasable || erase_ == 0) Throw(e_FileOperation, "The disc in " + path_ + " is not blank");
    // Tested before the comparison, because the agreed fingerprint is empty too when the drive was
    // unknown, and two empty strings would match.
    if (disc.fingerprint.empty())
      Throw(e_FileOperation,
            "The disc in " + path_ + " can't be read, so it may not be the one that was to be erased");
    if (disc.fingerprint != agreedDisc_)
      Throw(e_FileOperation, "The disc in " + path_ + " holds data and is not the one that was to be erased");
  }

  const IDrive::Progress progress = [this](double percent) {
    std::lock_guard lock(mutex_);
    ThrowIfStopped();
    // The percentage never falls within a step: after 40, a report of 35 leaves 40, and 103
    // becomes 100.
    state_.percent = std::clamp(percent, state_.percent, 100.0);
  };
  Enter(dssAllocating, deBurn);
  source_->Prove(progress);
  // Opened before the erase, so a source that yields no data fails while the old disc is still
  // whole.
  const int data = source_->Open();
  const CUninterrupted uninterrupted;
  if (!disc.blank) {
    Enter(dssErasing, deErase);
    drive->Erase(erase_ == 1, progress);
  }
  Enter(dssBurning, deBurn);
  drive->Write(data, size, record_, speed_, progress);
  source_->Finish();
}
