#include "frame/Errand.h"

namespace AVBased {

namespace {

thread_local std::stop_token givenUp;

}  // namespace

CErrand::CErrand(std::function<void()> work, Deadline patience) : patience_(patience) {
  std::packaged_task<void()> task(std::move(work));
  done_ = task.get_future();
  thread_ = std::jthread([task = std::move(task)](std::stop_token stop) mutable {
    givenUp = stop;
    task();
  });
}

bool CErrand::IsDone() const { return done_.wait_until(patience_) == std::future_status::ready; }

void CErrand::Check() { done_.get(); }

bool CErrand::IsRunningHere() { return givenUp.stop_possible(); }

bool CErrand::IsGivenUp() { return givenUp.stop_requested(); }

}  // namespace AVBased
