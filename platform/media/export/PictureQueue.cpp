/*
 * Scales pictures on several threads and still hands them out in the order they came. Put appends
 * an entry with a shared or copied source, a thread in Scale claims the first unclaimed one and
 * fills in its pixels, and Take waits for the entry at the front. One mutex guards the entries and
 * the spare frames, but the slow work, copying and scaling, is done outside it. End lets the
 * waiting entries finish; Cancel abandons them.
 */
#include "media/export/PictureQueue.h"

#include <utility>

#include "KavroBased/service/Exception.h"
#include "frame/FFmpegFrame.h"
#include "frame/StillPicture.h"
#include "media/export/Output.h"
#include "media/import/Colours.h"
#include "platform/FrameHelpers.h"

namespace AVBased {

namespace {

// The pool's buffer size and the plane layout in NewPicture must both use this, or the planes
// wouldn't fit their buffer.
constexpr int alignment = 64;

Planes UprightPlanes(IRawVideoFrame* frame) {
  Planes planes;
  for (unsigned i = 0; i < 4; ++i) {
    unsigned stride = 0, rows = 0;
    planes.data[i] = frame->GetBuffer(i, nullptr, &stride, &rows);
    planes.stride[i] = static_cast<int>(stride);
    if (frame->IsTopDown() || !planes.data[i] || rows == 0) continue;
    // A bottom-up plane is read from its last row with a negative stride: with 4 rows of 16 bytes
    // the pointer moves on by 48 and the stride becomes -16.
    planes.data[i] += static_cast<ptrdiff_t>(rows - 1) * planes.stride[i];
    planes.stride[i] = -planes.stride[i];
  }
  return planes;
}

}  // namespace

CPictureQueue::CPictureQueue(PixelFormat format, unsigned width, unsigned height, unsigned threads)
    : format_(format), width_(width), height_(height) {
  const int bytes = av_image_get_buffer_size(ToAVPixelFormat(format), static_cast<int>(width),
                                             static_cast<int>(height), alignment);
  pool_.reset(av_buffer_pool_init(static_cast<size_t>(Check(bytes, "Bad picture size")), nullptr));
  if (!pool_) throw std::bad_alloc();
  for (unsigned i = 0; i < threads; ++i) threads_.emplace_back([this] { Scale(); });
}

CPictureQueue::~CPictureQueue() {
  // The threads use the members of this object, so they must have ended before any of those are
  // destroyed.
  Cancel();
  for (std::thread& thread : threads_) thread.join();
}

// A frame of ours with the same picture, upright.
std::unique_ptr<CRawVideoFrame> CPictureQueue::Copy(IRawVideoFrame* frame) {
  unsigned width = 0, height = 0, hadWidth = 0, hadHeight = 0;
  frame->GetDimension(&width, &height);
  std::unique_ptr<CRawVideoFrame> copy;
  {
    // Only the spare list needs the lock. A spare of another size or format is dropped and a new
    // frame allocated.
    std::lock_guard lock(mutex_);
    if (!spare_.empty()) {
      copy = std::move(spare_.back());
      spare_.pop_back();
      copy->GetDimension(&hadWidth, &hadHeight);
    }
  }
  if (!copy || hadWidth != width || hadHeight != height || copy->GetPixelFormat() != frame->GetPixelFormat())
    copy.reset(CRawVideoFrame::Allocate(frame->GetPixelFormat(), width, height, false));
  const Planes from = UprightPlanes(frame), to = UprightPlanes(copy.get());
  for (unsigned i = 0; i < frame->GetBufferCount() && from.data[i]; ++i) {
    unsigned rowBytes = 0, rows = 0;
    frame->GetBuffer(i, &rowBytes, nullptr, &rows);
    av_image_copy_plane(to.data[i], to.stride[i], from.data[i], from.stride[i], static_cast<int>(rowBytes),
                        static_cast<int>(rows));
  }
  return copy;
}

AVOwned<AVFrame> CPictureQueue::NewPicture() {
  AVOwned<AVFrame> picture = AVBased::Take(av_frame_alloc());
  picture->format = ToAVPixelFormat(format_);
  picture->width = static_cast<int>(width_);
  picture->height = static_cast<int>(height_);
  // The buffer goes back to the pool when the last reference to the picture is gone, which may be
  // long after Take.
  picture->buf[0] = av_buffer_pool_get(pool_.get());
  if (!picture->buf[0]) throw std::bad_alloc();
  Check(av_image_fill_arrays(picture->data, picture->linesize, picture->buf[0]->data,
                             static_cast<AVPixelFormat>(picture->format), picture->width, picture->height,
                             alignment),
        "Can't copy the picture");
  return picture;
}

AVOwned<AVFrame> CPictureQueue::ToAVFrame(IRawVideoFrame* frame) {
  AVOwned<AVFrame> picture = NewPicture();
  Planes from = UprightPlanes(frame);
  av_image_copy(picture->data, picture->linesize, const_cast<const uint8_t**>(from.data), from.stride,
                static_cast<AVPixelFormat>(picture->format), picture->width, picture->height);
  return picture;
}

// First the size and then the colours: there is less of them afterwards.
AVOwned<AVFrame> CPictureQueue::Develop(const AVFrame* decoded, CScalerTo420& scaler) {
  AVOwned<AVFrame> picture = NewPicture();
  scaler.Scale(decoded->data, decoded->linesize, {decoded->width, decoded->height}, PixelsOf(decoded),
               picture->data, picture->linesize, {picture->width, picture->height});
  const Mixture mixture = MixtureOf(decoded);
  const Planes planes = PlanesOf(picture.get());
  if (mixture != ourMixture) Remix(mixture, planes, planes, picture->width, 0, picture->height / 2);
  return picture;
}

// The decoder's own picture where there is one for us.
AVOwned<AVFrame> CPictureQueue::Share(IRawVideoFrame* frame) {
  auto* film = static_cast<IDecodedPicture*>(frame->GetInterface(decodedPictureName));
  // The decoded picture is used directly only for 4:2:0 output of even height; everything else
  // goes through Copy and the general converter.
  const AVFrame* decoded = film && format_ == pfYUV420P && height_ % 2 == 0 ? film->GetDecoded() : nullptr;
  if (!decoded) return nullptr;
  AVOwned<AVFrame> shared = AVBased::Take(av_frame_clone(decoded));
  unsigned width = 0, height = 0;
  frame->GetDimension(&width, &height);
  // The clone shares the pixels but has its own size fields, so the decoder's frame keeps its
  // dimensions.
  shared->width = static_cast<int>(width);
  shared->height = static_cast<int>(height);
  return shared;
}

void CPictureQueue::Put(IRawVideoFrame* frame, long long place) {
  auto* still = static_cast<IStillPicture*>(frame->GetInterface(stillPictureName));
  // An ID of 0 means that it isn't a still. stillID_ is used outside the lock, so Put must be
  // called from one thread at a time.
  const uint64_t id = still ? still->GetStillID() : 0, before = std::exchange(stillID_, id);
  const bool repeats = id != 0 && id == before;
  AVOwned<AVFrame> decoded = repeats ? nullptr : Share(frame);
  std::unique_ptr<CRawVideoFrame> copy = repeats || decoded ? nullptr : Copy(frame);
  unsigned height = 0;
  frame->GetDimension(nullptr, &height);
  std::unique_lock lock(mutex_);
  // Large pictures wait only for a thread; small ones also bridge the time that the encoder thinks.
  hasRoom_.wait(lock, [&] {
    // Fewer than two entries may wait for a thread, and with 4 threads fewer than 32 may be held
    // in all, before another is added.
    return cancelled_ || (entries_.size() - unscaled_ < 2 && entries_.size() < 8 * threads_.size());
  });
  if (cancelled_) return;
  Entry& entry = entries_.emplace_back();
  entry.decoded = std::move(decoded);
  entry.frame = std::move(copy);
  entry.isStill = id != 0;
  entry.picture.place = place;
  // Scaling to another height mixes the lines of both fields, so the order only has a meaning when
  // the height is unchanged.
  entry.picture.lowerFieldFirst = height == height_ && frame->IsInterlaced() && !frame->IsTopFieldFirst();
  hasWork_.notify_one();
}

void CPictureQueue::Stop(bool CPictureQueue::*how) {
  // The flag is set under the lock; otherwise a thread that has just tested it could go to sleep
  // and miss the wake-up.
  std::lock_guard lock(mutex_);
  this->*how = true;
  for (std::condition_variable* waiters : {&hasRoom_, &hasWork_, &hasPicture_}) waiters->notify_all();
}

std::optional<CPictureQueue::Picture> CPictureQueue::Take() {
  std::unique_lock lock(mutex_);
  // After End the remaining entries are still handed out; only an empty queue then gives none.
  hasPicture_.wait(lock, [&] { return cancelled_ || (entries_.empty() ? ended_ : entries_.front().ready); });
  if (cancelled_ || entries_.empty()) return std::nullopt;
  Entry entry = std::move(entries_.front());
  entries_.pop_front();
  // unscaled_ is an index into entries_, and removing the front shifts it by one. A ready entry
  // was claimed before, so this can't fall below 0.
  --unscaled_;
  hasRoom_.notify_one();
  if (entry.failure) std::rethrow_exception(entry.failure);
  // A repeated still has no pixels of its own and takes a reference to those handed out last. This
  // must come before still_ is replaced.
  if (!entry.picture.pixels) entry.picture.pixels = AVBased::Take(av_frame_clone(still_.get()));
  still_.reset(entry.isStill ? av_frame_clone(entry.picture.pixels.get()) : nullptr);
  return std::move(entry.picture);
}

void CPictureQueue::Scale() {
  // Each thread has its own converter and scaler, since they are used without the lock.
  Owned<IImageConverter> converter;
  CScalerTo420 scaler;
  std::unique_lock lock(mutex_);
  for (;;) {
    hasWork_.wait(lock, [&] { return cancelled_ || ended_ || unscaled_ < entries_.size(); });
    if (cancelled_ || unscaled_ == entries_.size()) return;
    // Claiming by index under the lock gives each entry to one thread. The reference stays valid
    // while unlocked, because Take doesn't remove an entry that isn't ready.
    Entry& entry = entries_[unscaled_++];
    hasRoom_.notify_one();
    lock.unlock();
    try {
      if (entry.decoded) {
        entry.picture.pixels = Develop(entry.decoded.get(), scaler);
      } else if (entry.frame) {
        if (!converter) converter.reset(CreateImageConverterEx(format_, width_, height_, 1));
        IRawVideoFrame* scaled = converter ? converter->Convert(entry.frame.get()) : nullptr;
        if (!scaled) ThrowPending("Can't scale the picture");
        entry.picture.pixels = ToAVFrame(scaled);
      }
    } catch (...) {
      // An exception that left the thread would end the program, so it is kept for Take to rethrow
      // in this picture's turn.
      entry.failure = std::current_exception();
    }
    entry.decoded.reset();
    lock.lock();
    if (entry.frame) spare_.push_back(std::move(entry.frame));
    entry.ready = true;
    hasPicture_.notify_one();
  }
}

}  // namespace AVBased
