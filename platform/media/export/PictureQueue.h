#pragma once

#include <condition_variable>
#include <deque>
#include <exception>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include "avsrcutils/CRawVideoFrame.h"
#include "frame/ScalerTo420.h"
#include "media/import/Handles.h"

namespace AVBased {

// Pictures on their way to the encoder: scaled by several threads, handed out in their order.
class CPictureQueue {
 public:
  struct Picture {
    long long place = 0;           // where it begins, counted in pictures of the output
    bool lowerFieldFirst = false;  // of two that are as they were, line for line
    AVOwned<AVFrame> pixels;
  };

  CPictureQueue(PixelFormat format, unsigned width, unsigned height, unsigned threads);
  ~CPictureQueue();

  void Put(IRawVideoFrame* frame, long long place);    // keeps no hold of it; waits while many are under way
  void End() { Stop(&CPictureQueue::ended_); }         // nothing more comes
  void Cancel() { Stop(&CPictureQueue::cancelled_); }  // Put and Take return at once from now on
  std::optional<Picture> Take();                       // waits; none after the end; throws what scaling threw

 private:
  struct EndPool {
    void operator()(AVBufferPool* pool) const { av_buffer_pool_uninit(&pool); }
  };
  struct Entry {
    AVOwned<AVFrame> decoded;               // either this
    std::unique_ptr<CRawVideoFrame> frame;  // or a copy of what was put; neither when a still picture repeats
    bool isStill = false;                   // the next may repeat it
    Picture picture;
    bool ready = false;
    std::exception_ptr failure;
  };

  void Stop(bool CPictureQueue::*how);
  std::unique_ptr<CRawVideoFrame> Copy(IRawVideoFrame* frame);
  AVOwned<AVFrame> Share(IRawVideoFrame* frame);
  AVOwned<AVFrame> NewPicture();
  AVOwned<AVFrame> ToAVFrame(IRawVideoFrame* frame);
  AVOwned<AVFrame> Develop(const AVFrame* decoded, CScalerTo420& scaler);
  void Scale();

  const PixelFormat format_;
  const unsigned width_, height_;
  // Memory in use again and again: fresh pages would cost more than the copy.
  std::unique_ptr<AVBufferPool, EndPool> pool_;
  std::vector<std::unique_ptr<CRawVideoFrame>> spare_;
  std::mutex mutex_;  // of all below, and of the spare frames
  // Apart, so that a picture wakes only the thread that it concerns.
  std::condition_variable hasRoom_, hasWork_, hasPicture_;
  std::deque<Entry> entries_;  // a deque keeps its entries in place while others come and go
  size_t unscaled_ = 0;        // the first one that no thread has taken yet
  bool ended_ = false, cancelled_ = false;
  std::vector<std::thread> threads_;
  uint64_t stillID_ = 0;    // of what was put last
  AVOwned<AVFrame> still_;  // what was taken last, when it may repeat
};

}  // namespace AVBased
