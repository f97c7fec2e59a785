#include "media/pixels/Slices.h"

#include <QThreadPool>
#include <algorithm>
#include <atomic>
#include <exception>
#include <memory>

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

}  // namespace

void InSlices(int count, int least, const std::function<void(int first, int last)>& body) {
  if (count <= 0) return;
  QThreadPool* pool = QThreadPool::globalInstance();
  const int threads = pool->maxThreadCount();
  // More pieces than threads: on a busy machine nobody waits long for one that was held up.
  const int pieces = threads == 1 ? 1 : std::clamp(count / std::max(least, 1), 1, 4 * threads);
  if (pieces == 1) return body(0, count);

  const auto work = std::make_shared<Work>(&body, count, pieces);
  // Only idle threads help, so that a body may itself ask for slices without ever waiting for a free one.
  for (int i = 1; i < std::min(pieces, threads) && pool->tryStart([work] { work->Run(); }); ++i) {
  }
  work->Run();
  for (int done; (done = work->done) < pieces;) work->done.wait(done);
  if (work->failure) std::rethrow_exception(work->failure);
}

}  // namespace AVBased
