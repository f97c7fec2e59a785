#include "media/export/PictureQueue.h"

#include "KavroBased/service/Exception.h"
#include "frame/FFmpegFrame.h"
#include "media/export/Output.h"
#include "platform/FrameHelpers.h"

namespace AVBased {

namespace {

AVOwned<AVFrame> ToAVFrame(IRawVideoFrame* frame) {
  AVOwned<AVFrame> pixels = Take(av_frame_alloc());
  pixels->format = ToAVPixelFormat(frame->GetPixelFormat());
  frame->GetDimension(reinterpret_cast<unsigned*>(&pixels->width),
                      reinterpret_cast<unsigned*>(&pixels->height));
  Check(av_frame_get_buffer(pixels.get(), 0), "Can't copy the picture");
  const uint8_t* planes[4] = {};
  int strides[4] = {};
  for (unsigned i = 0; i < 4; ++i) {
    unsigned stride = 0;
    planes[i] = frame->GetBuffer(i, nullptr, &stride, nullptr);
    strides[i] = static_cast<int>(stride);
    if (planes[i] && !frame->IsTopDown()) {
      unsigned rows = 0;
      frame->GetBuffer(i, nullptr, nullptr, &rows);
      planes[i] += static_cast<ptrdiff_t>(rows - 1) * strides[i];
      strides[i] = -strides[i];
    }
  }
  av_image_copy(pixels->data, pixels->linesize, planes, strides, static_cast<AVPixelFormat>(pixels->format),
                pixels->width, pixels->height);
  return pixels;
}

}  // namespace

CPictureQueue::CPictureQueue(PixelFormat format, unsigned width, unsigned height, unsigned threads)
    : format_(format), width_(width), height_(height) {
  for (unsigned i = 0; i < threads; ++i) threads_.emplace_back([this] { Scale(); });
}

CPictureQueue::~CPictureQueue() {
  Cancel();
  for (std::thread& thread : threads_) thread.join();
}

void CPictureQueue::Put(IRawVideoFrame* frame, long long place) {
  Owned<IRawVideoFrame> copy(frame->Clone());
  if (!copy) ThrowPending("Can't copy the picture");
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [&] { return cancelled_ || entries_.size() < 3 * threads_.size(); });
  if (cancelled_) return;
  Entry& entry = entries_.emplace_back();
  entry.frame = std::move(copy);
  entry.picture.place = place;
  changed_.notify_all();
}

void CPictureQueue::Stop(bool CPictureQueue::*how) {
  std::lock_guard lock(mutex_);
  this->*how = true;
  changed_.notify_all();
}

std::optional<CPictureQueue::Picture> CPictureQueue::Take() {
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [&] { return cancelled_ || (entries_.empty() ? ended_ : entries_.front().ready); });
  if (cancelled_ || entries_.empty()) return std::nullopt;
  Entry entry = std::move(entries_.front());
  entries_.pop_front();
  --unscaled_;
  changed_.notify_all();
  if (entry.failure) std::rethrow_exception(entry.failure);
  return std::move(entry.picture);
}

void CPictureQueue::Scale() {
  Owned<IImageConverter> converter;
  std::unique_lock lock(mutex_);
  for (;;) {
    changed_.wait(lock, [&] { return cancelled_ || ended_ || unscaled_ < entries_.size(); });
    if (cancelled_ || unscaled_ == entries_.size()) return;
    Entry& entry = entries_[unscaled_++];
    lock.unlock();
    try {
      if (!converter) converter.reset(CreateImageConverterEx(format_, width_, height_, 1));
      IRawVideoFrame* scaled = converter ? converter->Convert(entry.frame.get()) : nullptr;
      if (!scaled) ThrowPending("Can't scale the picture");
      entry.picture.pixels = ToAVFrame(scaled);
      entry.frame.reset();
    } catch (...) {
      entry.failure = std::current_exception();
    }
    lock.lock();
    entry.ready = true;
    changed_.notify_all();
  }
}

}  // namespace AVBased
