#pragma once

#include <cstdlib>
#include <memory>
#include <vector>

#include "platform/Frames.h"
#include "platform/Owned.h"

namespace AVBased {

// Appends the planes of a pixel format at a size: one entry a plane to each list and, up to three planes,
// a closing 0. count: planes, of a packed format its components. Halves and quarters are rounded down.
// Throws e_BadParameter "Bad pixel format" for a format that nobody here knows.
void GetImageParameters(unsigned format, unsigned width, unsigned height, bool& packed, unsigned& count,
                        std::vector<unsigned>& rows, std::vector<unsigned>& rowBytes,
                        std::vector<unsigned>& fractions, std::vector<unsigned>& verticalFactors);

// A frame whose maker attaches the plane memory, which must outlive it; copies own theirs.
class CRawVideoFrame : public IRawVideoFrame, public IMVCRawVideoFrame {
 public:
  struct FrameBuffer {
    uint8_t* data = nullptr;  // the first row in memory
    unsigned rowBytes = 0;    // of pixels
    unsigned stride = 0;
    unsigned rows = 0;
    unsigned bytesPerPixel = 0;   // numerator in the low, denominator in the high 16 bits
    unsigned verticalFactor = 0;  // frame rows for one row of the plane
  };

  // releaseOnFree: Free deletes the frame, which then must come from new.
  CRawVideoFrame(bool releaseOnFree, unsigned format, unsigned width, unsigned height, bool topDown);
  CRawVideoFrame(const CRawVideoFrame& other);  // deep; all planes in one aligned block
  CRawVideoFrame& operator=(const CRawVideoFrame&) = delete;
  virtual ~CRawVideoFrame();

  unsigned GetPixelFormat() override;
  void GetDimension(unsigned* width, unsigned* height) override;
  int GetTimeStamp() override;
  void SetTimeStamp(int ms) override;
  bool IsTopDown() override;
  bool IsPacked() override;
  unsigned GetBufferCount() override;
  unsigned GetTotalSize() override;
  uint8_t* GetBuffer(unsigned plane, unsigned* rowBytes, unsigned* stride, unsigned* rows) override;
  double GetDAR() override;
  bool CropRightAndBottom(unsigned right, unsigned bottom) override;
  void Free() override;
  unsigned GetDuration() override;
  void SetDuration(unsigned ms) override;
  unsigned GetDuplicatedCount(unsigned* interval) override;
  void SetDuplicatedCount(unsigned count, unsigned interval) override;
  IRawVideoFrame* Clone() override;
  bool CanBeModified() override;
  void SetCanBeModified(bool) override;
  bool IsInterlaced() override;
  void SetInterlaced(bool) override;
  bool IsTopFieldFirst() override;
  void SetTopFieldFirst(bool) override;
  void SetBorderData(void* data, int bytes) override;
  void GetBorderData(void** data, int* bytes) override;
  void* GetInterface(const char* name) override;
  bool SetViewID(int) override;
  int GetViewID() override;

  FrameBuffer& GetBuffer(unsigned plane) { return buffers_[plane]; }  // for the maker to attach memory
  void SetSize(unsigned width, unsigned height);  // clears the crop; attached memory stays as it is
  unsigned GetRequireSize() const;                // bytes of pixels in all planes
  void SetDAR(double dar) { dar_ = dar; }
  void SetTopDown(bool topDown) { topDown_ = topDown; }
  IRawVideoFrame* CopySubsetFrame(IRawVideoFrame* frame);  // keeps and returns a clone

  // A frame with memory of its own for all planes, from new and ended with Free, or with delete when it is
  // lent to others (releaseOnFree false); opaque black where the format has a black. Behind each row and
  // plane lies room for scalers, which read and write whole vectors and round the chroma of odd sizes up.
  static CRawVideoFrame* Allocate(unsigned format, unsigned width, unsigned height,
                                  bool releaseOnFree = true);
  void Clear();  // makes such a frame black again

 private:
  struct FreeBlock {
    void operator()(uint8_t* block) const { std::free(block); }
  };
  using Block = std::unique_ptr<uint8_t, FreeBlock>;
  static Block AllocateBlock(size_t bytes);  // throws e_NoMemory
  void Layout();

  unsigned format_, width_, height_;
  int timeStamp_ = 0;
  bool topDown_, packed_ = false, canBeModified_ = true, releaseOnFree_;
  bool topFieldFirst_ = false, interlaced_ = false;
  std::vector<FrameBuffer> buffers_;
  double dar_ = 0;
  unsigned cropRight_ = 0, cropBottom_ = 0;
  unsigned duration_ = 1, duplicated_ = 1, interval_ = 0;
  Block block_;  // all planes of a frame that owns them
  std::vector<uint8_t> border_;
  int viewID_ = 0;
  Owned<IRawVideoFrame> subset_;
};

}  // namespace AVBased
