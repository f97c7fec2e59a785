#pragma once

#include <chrono>
#include <functional>
#include <future>
#include <thread>

#include "KavroBased/service/Exception.h"

namespace AVBased {

// Reading that is done on a thread of its own, for somebody who waits only so long.
// Ending the errand gives the work up, and waits until it has noticed.
class KAVRO_API CErrand {
 public:
  using Deadline = std::chrono::steady_clock::time_point;

  CErrand(std::function<void()> work, Deadline patience);

  bool IsDone() const;  // waits for that until the patience has run out
  void Check();         // once, when it is done: throws what the work threw

  // For code on the errand's thread, however deep below the work.
  static bool IsRunningHere();
  static bool IsGivenUp();  // nobody will look at what it is reading

  // For a thread that reads without being an errand: IsGivenUp then tells there when it is asked to stop.
  static void Heed(std::stop_token stop);

 private:
  const Deadline patience_;
  std::future<void> done_;
  std::jthread thread_;
};

}  // namespace AVBased
