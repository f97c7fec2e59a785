#pragma once

#include <exception>
#include <mutex>
#include <utility>

namespace AVBased {

// Lets a filter draw all that it can before it tells what it could not.
class Failures {
 public:
  template <class F>
  void Keep(F&& work) {  // on any thread
    try {
      work();
    } catch (...) {
      const std::lock_guard lock(mutex_);
      if (!first_) first_ = std::current_exception();
    }
  }

  void Throw() {  // the first one since the last call, if any
    if (first_) std::rethrow_exception(std::exchange(first_, nullptr));
  }

 private:
  std::mutex mutex_;
  std::exception_ptr first_;
};

}  // namespace AVBased
