#pragma once

#include <condition_variable>
#include <deque>
#include <exception>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include "media/import/Handles.h"
#include "platform/Frames.h"
#include "platform/Owned.h"

namespace AVBased {

// Pictures on their way to the encoder: scaled by several threads, handed out in their order.
class CPictureQueue {
 public:
  struct Picture {
    long long place = 0;  // where it begins, counted in pictures of the output
    AVOwned<AVFrame> pixels;
  };

  CPictureQueue(PixelFormat format, unsigned width, unsigned height, unsigned threads);
  ~CPictureQueue();

  void Put(IRawVideoFrame* frame, long long place);    // copies it; waits while many are under way
  void End() { Stop(&CPictureQueue::ended_); }         // nothing more comes
  void Cancel() { Stop(&CPictureQueue::cancelled_); }  // Put and Take return at once from now on
  std::optional<Picture> Take();                       // waits; none after the end; throws what scaling threw

 private:
  struct Entry {
    Owned<IRawVideoFrame> frame;
    Picture picture;
    bool ready = false;
    std::exception_ptr failure;
  };

  void Stop(bool CPictureQueue::*how);
  void Scale();

  const PixelFormat format_;
  const unsigned width_, height_;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<Entry> entries_;  // a deque keeps its entries in place while others come and go
  size_t unscaled_ = 0;        // the first one that no thread has taken yet
  bool ended_ = false, cancelled_ = false;
  std::vector<std::thread> threads_;
};

}  // namespace AVBased
