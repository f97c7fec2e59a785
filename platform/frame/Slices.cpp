#include "frame/Slices.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <exception>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

namespace AVBased {

namespace {

// Shared with helpers that may only wake when the caller has long gone on: they find no piece left.
struct Work {
  const std::function<void(int, int)>* body;
  int count, pieces;
  std::atomic<int> next = 0, done = 0;
  std::atomic_flag failed;
  std::exception_ptr failure;

  void Run() {
    for (int piece; (piece = next++) < pieces;) {
      try {
        (*body)(static_cast<int>(int64_t{count} * piece / pieces),
                static_cast<int>(int64_t{count} * (piece + 1) / pieces));
      } catch (...) {
        if (!failed.test_and_set()) failure = std::current_exception();
      }
      if (++done == pieces) done.notify_all();
    }
  }
};

// One thread for each processor but the caller's own, started when the first work comes.
class Helpers {
 public:
  Helpers() {
    for (unsigned i = 1; i < std::thread::hardware_concurrency(); ++i)
      threads_.emplace_back([this] { Serve(); });
    idle_ = Count();
  }

  ~Helpers() {
    {
      std::lock_guard lock(mutex_);
      ended_ = true;
    }
    wake_.notify_all();
    for (std::thread& thread : threads_) thread.join();
  }

  int Count() const { return static_cast<int>(threads_.size()); }

  // Only idle helpers are asked, so that a body may itself want slices without ever waiting for a free one.
  void Ask(const std::shared_ptr<Work>& work, int wanted) {
    std::lock_guard lock(mutex_);
    for (; wanted > 0 && idle_ > 0; --wanted, --idle_) {
      waiting_.push_back(work);
      wake_.notify_one();
    }
  }

 private:
  void Serve() {
    std::unique_lock lock(mutex_);
    while (true) {
      wake_.wait(lock, [this] { return ended_ || !waiting_.empty(); });
      if (ended_) return;
      const std::shared_ptr<Work> work = std::move(waiting_.back());
      waiting_.pop_back();
      lock.unlock();
      work->Run();
      lock.lock();
      ++idle_;
    }
  }

  std::mutex mutex_;
  std::condition_variable wake_;
  std::vector<std::shared_ptr<Work>> waiting_;  // one entry for each helper that was asked
  int idle_ = 0;
  bool ended_ = false;
  std::vector<std::thread> threads_;
};

}  // namespace

void InSlices(int count, int least, const std::function<void(int first, int last)>& body) {
  if (count <= 0) return;
  if (count < 2 * least) return body(0, count);
  static Helpers helpers;
  // More pieces than threads: on a busy machine nobody waits long for one that was held up.
  const int pieces = std::min(count / std::max(least, 1), 4 * (helpers.Count() + 1));
  const auto work = std::make_shared<Work>(&body, count, pieces);
  helpers.Ask(work, pieces - 1);
  work->Run();
  for (int done; (done = work->done) < pieces;) work->done.wait(done);
  if (work->failure) std::rethrow_exception(work->failure);
}

}  // namespace AVBased
