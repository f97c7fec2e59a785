/*
 * Keeps a picture as a list of plane records and, when it has memory of its own, one block that
 * they all point into. Layout derives the planes' sizes from format and dimensions but sets
 * neither strides nor memory; Allocate and the copy constructor do that. Cropping only changes
 * what GetDimension and GetBuffer report, while the pixels stay in place. Free deletes the object
 * only if releaseOnFree_ is set.
 */
#include "avsrcutils/CRawVideoFrame.h"

#include <sys/mman.h>

#include <algorithm>
#include <cstring>

#include "KavroBased/service/Guard.h"

namespace AVBased {

namespace {

constexpr size_t blockAlignment = 64, vectorBytes = 64;

constexpr size_t RoundUp(size_t size, size_t unit) { return (size + unit - 1) / unit * unit; }

// Counts one spare row below the plane. Allocate and Clear must agree on this size, since Clear
// writes the spare row too.
size_t SizeWithRoom(const CRawVideoFrame::FrameBuffer& plane) {
  return size_t{plane.stride} * (plane.rows + 1);
}

}  // namespace

CRawVideoFrame::CRawVideoFrame(bool releaseOnFree, unsigned format, unsigned width, unsigned height,
                               bool topDown)
    : format_(format), width_(width), height_(height), topDown_(topDown), releaseOnFree_(releaseOnFree) {
  Layout();
}

// Copies deeply, the subset frame included, and keeps the strides. releaseOnFree_ is off, so that
// a copy can be a member or a local object; Clone turns it on.
CRawVideoFrame::CRawVideoFrame(const CRawVideoFrame& other)
    : format_(other.format_),
      width_(other.width_),
      height_(other.height_),
      timeStamp_(other.timeStamp_),
      topDown_(other.topDown_),
      packed_(other.packed_),
      releaseOnFree_(false),
      topFieldFirst_(other.topFieldFirst_),
      interlaced_(other.interlaced_),
      buffers_(other.buffers_),
      dar_(other.dar_),
      cropRight_(other.cropRight_),
      cropBottom_(other.cropBottom_),
      duration_(other.duration_),
      duplicated_(other.duplicated_),
      interval_(other.interval_),
      border_(other.border_),
      viewID_(other.viewID_),
      subset_(other.subset_ ? other.subset_->Clone() : nullptr) {
  // Planes follow each other at multiples of 16 bytes without spare rows. Only the end of the
  // block has room: the longest stride and 64 bytes more.
  size_t total = 0, room = vectorBytes;
  for (const FrameBuffer& plane : buffers_) {
    if (plane.rowBytes == 0) continue;
    total += RoundUp(size_t{plane.stride} * plane.rows, 16);
    room = std::max(room, plane.stride + vectorBytes);
  }
  block_ = AllocateBlock(total + room);
  uint8_t* to = block_.get();
  for (FrameBuffer& plane : buffers_) {
    if (plane.rowBytes == 0) continue;
    const size_t size = size_t{plane.stride} * plane.rows;
    // A plane without memory still gets its place in the block, with its contents unset.
    if (size != 0 && plane.data) std::memcpy(to, plane.data, size);
    plane.data = to;
    to += RoundUp(size, 16);
  }
}

CRawVideoFrame::~CRawVideoFrame() = default;

CRawVideoFrame::Block CRawVideoFrame::AllocateBlock(size_t bytes) {
  // Fresh pages cost more than what is drawn on them: very large pictures get fewer, larger ones.
  constexpr size_t largePage = 2 << 20;
  // From 4 MiB on, alignment is 2 MiB and the size grows to a multiple of it, as aligned_alloc
  // expects: 5 MiB take 6.
  const size_t alignment = bytes < 2 * largePage ? blockAlignment : largePage,
               size = RoundUp(bytes, alignment);
  Block block(static_cast<uint8_t*>(std::aligned_alloc(alignment, size)));
  if (!block) Throw(e_NoMemory, "No enough memory");
  // Only a hint to the kernel. The result is ignored because the block works with ordinary pages
  // as well.
  if (alignment == largePage) ::madvise(block.get(), size, MADV_HUGEPAGE);
  return block;
}

CRawVideoFrame* CRawVideoFrame::Allocate(unsigned format, unsigned width, unsigned height,
                                         bool releaseOnFree) {
  auto frame = std::make_unique<CRawVideoFrame>(releaseOnFree, format, width, height, true);
  size_t total = 0;
  for (FrameBuffer& plane : frame->buffers_) {
    // The added 1 leaves at least one spare byte after each row: 1920 bytes give a stride of 1984,
    // and 64 give 128. As strides are multiples of 64, every plane starts aligned like the block.
    plane.stride = static_cast<unsigned>(RoundUp(size_t{plane.rowBytes} + 1, vectorBytes));
    total += SizeWithRoom(plane);
  }
  // May throw; until release() the unique_ptr owns the frame and deletes it then.
  frame->block_ = AllocateBlock(total + vectorBytes);
  uint8_t* to = frame->block_.get();
  for (FrameBuffer& plane : frame->buffers_) {
    plane.data = to;
    to += SizeWithRoom(plane);
  }
  frame->Clear();
  return frame.release();
}

// Needs memory behind every plane. In a copy, the row past a plane can fall into the next one,
// which is harmless only because that one is filled afterwards; the room at the block's end takes
// the last.
void CRawVideoFrame::Clear() {
  const bool yuv = !packed_ && buffers_.size() >= 3;
  for (size_t i = 0; i < buffers_.size(); ++i) {
    const FrameBuffer& plane = buffers_[i];
    // As a little-endian number this is blue, green and red 0 with alpha 255. Among three or more
    // planes the first gets 16, the next two 128 and a fourth 255, which is opaque black in YUV.
    if (format_ == pfBGRA)
      std::fill_n(reinterpret_cast<uint32_t*>(plane.data), SizeWithRoom(plane) / 4, 0xFF000000);
    else
      std::memset(plane.data, !yuv ? 0 : i == 0 ? 16 : i < 3 ? 128 : 255, SizeWithRoom(plane));
  }
}

void CRawVideoFrame::Layout() {
  unsigned count = 0;
  std::vector<unsigned> rows, rowBytes, fractions, verticalFactors;
  GetImageParameters(format_, width_, height_, packed_, count, rows, rowBytes, fractions, verticalFactors);
  buffers_.resize(packed_ ? 1 : count);
  for (size_t i = 0; i < buffers_.size(); ++i) {
    buffers_[i].rowBytes = rowBytes[i];
    buffers_[i].rows = rows[i];
    buffers_[i].bytesPerPixel = fractions[i];
    buffers_[i].verticalFactor = verticalFactors[i];
  }
}

// Drops the crop even when the size stays the same. Strides and data aren't touched, so the
// planes' memory must fit the new size or be attached anew.
void CRawVideoFrame::SetSize(unsigned width, unsigned height) {
  cropRight_ = cropBottom_ = 0;
  if (width == width_ && height == height_) return;
  width_ = width;
  height_ = height;
  Layout();
}

unsigned CRawVideoFrame::GetPixelFormat() { return format_; }

void CRawVideoFrame::GetDimension(unsigned* width, unsigned* height) {
  if (width) *width = width_ - cropRight_;
  if (height) *height = height_ - cropBottom_;
}

int CRawVideoFrame::GetTimeStamp() { return timeStamp_; }
void CRawVideoFrame::SetTimeStamp(int ms) { timeStamp_ = ms; }
bool CRawVideoFrame::IsTopDown() { return topDown_; }
bool CRawVideoFrame::IsPacked() { return packed_; }
unsigned CRawVideoFrame::GetBufferCount() { return static_cast<unsigned>(buffers_.size()); }

// Counts the padding of the strides, while GetRequireSize counts only the bytes of pixels. Neither
// heeds the crop.
unsigned CRawVideoFrame::GetTotalSize() {
  unsigned size = 0;
  for (const FrameBuffer& plane : buffers_) size += plane.stride * plane.rows;
  return size;
}

unsigned CRawVideoFrame::GetRequireSize() const {
  unsigned size = 0;
  for (const FrameBuffer& plane : buffers_) size += plane.rowBytes * plane.rows;
  return size;
}

uint8_t* CRawVideoFrame::GetBuffer(unsigned index, unsigned* rowBytes, unsigned* stride, unsigned* rows) {
  if (index >= buffers_.size()) return nullptr;
  const FrameBuffer& plane = buffers_[index];
  // The low half is the numerator and the high half the denominator of bytes per pixel. A crop of
  // 16 columns hides 64 bytes at 4/1 and 8 at 1/2; a denominator of 0 hides nothing.
  const unsigned numerator = plane.bytesPerPixel & 0xFFFF, denominator = plane.bytesPerPixel >> 16;
  const unsigned hidden =
      denominator == 0 ? 0 : static_cast<unsigned>(uint64_t{cropRight_} * numerator / denominator);
  // The bottom crop counts rows of every plane, so it may exceed those of a chroma plane.
  const unsigned hiddenRows = std::min(cropBottom_, plane.rows);
  if (rowBytes) *rowBytes = plane.rowBytes - hidden;
  if (stride) *stride = plane.stride;
  if (rows) *rows = plane.rows - hiddenRows;
  // Bottom-up pictures have their lowest row first in memory, so cropping the bottom means
  // starting further on.
  return topDown_ || !plane.data ? plane.data : plane.data + size_t{plane.stride} * hiddenRows;
}

double CRawVideoFrame::GetDAR() { return dar_; }

// Counts from the full size, so a new crop replaces the old one instead of adding to it. At least
// one column and one row must remain, or nothing changes.
bool CRawVideoFrame::CropRightAndBottom(unsigned right, unsigned bottom) {
  if (right >= width_ || bottom >= height_) return false;
  cropRight_ = right;
  cropBottom_ = bottom;
  return true;
}

void CRawVideoFrame::Free() {
  if (releaseOnFree_) delete this;
}

unsigned CRawVideoFrame::GetDuration() { return duration_; }
void CRawVideoFrame::SetDuration(unsigned ms) { duration_ = ms; }

unsigned CRawVideoFrame::GetDuplicatedCount(unsigned* interval) {
  if (interval) *interval = interval_;
  return duplicated_;
}

void CRawVideoFrame::SetDuplicatedCount(unsigned count, unsigned interval) {
  duplicated_ = count;
  interval_ = interval;
}

IRawVideoFrame* CRawVideoFrame::Clone() {
  return Guard<IRawVideoFrame*>(nullptr, [&] {
    auto* copy = new CRawVideoFrame(*this);
    copy->releaseOnFree_ = true;
    return copy;
  });
}

bool CRawVideoFrame::CanBeModified() { return canBeModified_; }
void CRawVideoFrame::SetCanBeModified(bool can) { canBeModified_ = can; }
bool CRawVideoFrame::IsInterlaced() { return interlaced_; }
void CRawVideoFrame::SetInterlaced(bool interlaced) { interlaced_ = interlaced; }
bool CRawVideoFrame::IsTopFieldFirst() { return topFieldFirst_; }
void CRawVideoFrame::SetTopFieldFirst(bool first) { topFieldFirst_ = first; }

void CRawVideoFrame::SetBorderData(void* data, int bytes) {
  if (!data) return;
  const auto* from = static_cast<const uint8_t*>(data);
  // The new vector is complete before the old one goes, so data may point into the present border.
  // A negative count empties it; null data keeps it.
  border_ = std::vector<uint8_t>(from, from + std::max(bytes, 0));
}

// The pointer leads into border_ and holds until SetBorderData replaces it.
void CRawVideoFrame::GetBorderData(void** data, int* bytes) {
  *data = border_.empty() ? nullptr : border_.data();
  *bytes = static_cast<int>(border_.size());
}

void* CRawVideoFrame::GetInterface(const char* name) {
  const std::string_view asked = name ? name : "";
  // The cast comes before the change to void*, because each base may have its own address within
  // the object and the caller gets no type to correct it.
  if (asked == "RawVideoInterfaceRawVideo") return static_cast<IRawVideoFrame*>(this);
  if (asked == "RawVideoInterfaceMVC") return static_cast<IMVCRawVideoFrame*>(this);
  if (asked == "ISubSetRawFrame") return subset_.get();
  return nullptr;
}

bool CRawVideoFrame::SetViewID(int id) {
  viewID_ = id;
  return true;
}

int CRawVideoFrame::GetViewID() { return viewID_; }

IRawVideoFrame* CRawVideoFrame::CopySubsetFrame(IRawVideoFrame* frame) {
  // The clone is made before the old subset is released. This frame owns it, so the returned
  // pointer holds until the next call or the frame's end.
  subset_.reset(frame->Clone());
  return subset_.get();
}

}  // namespace AVBased
