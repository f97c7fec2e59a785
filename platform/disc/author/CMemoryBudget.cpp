/*
 * Admits threads by ticket: each takes a number, then waits for its turn and for room, so a small
 * request can't overtake a large one that is still waiting.
 */
#include "disc/author/CMemoryBudget.h"

CMemoryBudget::Share::Share(CMemoryBudget& budget, int megabytes) : budget_(budget), megabytes_(megabytes) {
  std::unique_lock lock(budget.mutex_);
  const unsigned turn = budget.asked_++;
  budget.changed_.wait(lock, [&] {
    return budget.served_ == turn &&
           (budget.taken_ == 0 || budget.taken_ + megabytes_ <= CMemoryBudget::megabytes);
  });
  ++budget.served_;
  budget.taken_ += megabytes_;
  budget.changed_.notify_all();
}

CMemoryBudget::Share::~Share() {
  const std::lock_guard lock(budget_.mutex_);
  budget_.taken_ -= megabytes_;
  budget_.changed_.notify_all();
}
