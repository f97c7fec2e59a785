/*
 * Runs work on its own thread, brings its exception back through a future, and tells code deep
 * inside the work through thread-local state when to stop.
 */
#include "frame/Errand.h"

namespace AVBased {

namespace {

// On a thread that never called Heed this is empty and reports no stop.
thread_local std::stop_token givenUp;
thread_local bool isErrand = false;

}  // namespace

CErrand::CErrand(std::function<void()> work, Deadline patience) : patience_(patience) {
  std::packaged_task<void()> task(std::move(work));
  done_ = task.get_future();
  // Both marks are set before the work, which may ask for them at once.
  thread_ = std::jthread([task = std::move(task)](std::stop_token stop) mutable {
    isErrand = true;
    Heed(stop);
    task();
  });
}

bool CErrand::IsDone() const { return done_.wait_until(patience_) == std::future_status::ready; }

void CErrand::Check() { done_.get(); }

bool CErrand::IsRunningHere() { return isErrand; }

bool CErrand::IsGivenUp() { return givenUp.stop_requested(); }

void CErrand::Heed(std::stop_token stop) { givenUp = std::move(stop); }

}  // namespace AVBased
