/*
 * Decodes pictures in the calling thread at first and, where threads are allowed, from the fourth
 * Next in a row on a thread that fills a queue of at most four. While that thread exists the
 * decoder is its own, and Next only takes from the queue. Seek therefore calls Stop first, which
 * joins the thread, drops what waits and starts the count again.
 */
#include "media/import/ReadAhead.h"

namespace AVBased {

namespace {

constexpr size_t mostWaiting = 4;
constexpr int untilThread = 3;  // who only wants a picture or two gets no thread

}  // namespace

bool CReadAhead::Next(AVFrame* frame) {
  if (threads_ && !thread_.joinable() && ++inARow_ > untilThread) thread_ = std::thread([this] { Work(); });
  if (thread_.joinable()) {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [this] { return !waiting_.empty(); });
    // The end and a failure stay: whoever asks again hears the same.
    const bool last = !waiting_.front().frame;
    if (last && waiting_.front().failure) std::rethrow_exception(waiting_.front().failure);
    if (last) return false;
    last_ = std::move(waiting_.front());
    waiting_.pop_front();
    changed_.notify_all();
  } else {
    last_ = Decode();
    if (!last_.frame) return false;
  }
  av_frame_move_ref(frame, last_.frame.get());
  return true;
}

CReadAhead::Decoded CReadAhead::Decode() {
  const AVFrame* frame = decoder_.Next();
  return {frame ? Take(av_frame_clone(frame)) : nullptr, decoder_.GetTime(), decoder_.GetLength(), nullptr};
}

void CReadAhead::Work() {
  for (bool more = true; more;) {
    Decoded decoded;
    try {
      decoded = Decode();
    } catch (...) {
      // An exception that left the thread would end the program. It waits in the queue instead,
      // with a null frame that also ends this loop.
      decoded.failure = std::current_exception();
    }
    more = decoded.frame != nullptr;
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [this] { return stopped_ || waiting_.size() < mostWaiting; });
    if (stopped_) return;
    waiting_.push_back(std::move(decoded));
    changed_.notify_all();
  }
}

void CReadAhead::Seek(int64_t time) {
  Stop();
  decoder_.Seek(time);
}

void CReadAhead::Stop() {
  if (thread_.joinable()) {
    {
      std::lock_guard lock(mutex_);
      // Set under the mutex, or a thread just about to wait could miss the wake-up and join would
      // never return.
      stopped_ = true;
    }
    changed_.notify_all();
    thread_.join();
  }
  stopped_ = false;
  waiting_.clear();
  inARow_ = 0;
}

}  // namespace AVBased
