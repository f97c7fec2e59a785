#pragma once

#include <condition_variable>
#include <mutex>

// The memory that the titles and pages of a disc may fill at one time. Each says what it needs at the most,
// with films of 1080p, and they begin in the order of their asking. Any thread may call.
class CMemoryBudget {
 public:
  class Share {
   public:
    // Waits until there is room; what is larger than all of it runs alone. Never wait for others while
    // holding one.
    Share(CMemoryBudget& budget, int megabytes);
    ~Share();
    Share(const Share&) = delete;
    Share& operator=(const Share&) = delete;

   private:
    CMemoryBudget& budget_;
    const int megabytes_;
  };

 private:
  static constexpr int megabytes = 880;  // with the program itself less than 1 GB

  std::mutex mutex_;  // of all below
  std::condition_variable changed_;
  int taken_ = 0;
  unsigned asked_ = 0, served_ = 0;
};
