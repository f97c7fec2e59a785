/*
 * Helpers for frames and plain memory: one copies a raw video frame with its properties, the
 * others convert a pixel, add up words, mask bytes or turn an image upside down. CopyVideoFrame
 * checks its arguments and turns exceptions into a result of 0. The others take pointers and
 * lengths as they come, and none keeps any state.
 */
#include "converter/FrameUtilities.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

#include "KavroBased/service/Guard.h"
#include "platform/FrameHelpers.h"

using namespace AVBased;

namespace {

// The fraction is cut off before the limits apply: 254.9 gives 254, -3.2 gives 0 and 300 gives
// 255.
uint8_t Clip(double value) { return static_cast<uint8_t>(std::clamp(static_cast<int>(value), 0, 255)); }

}  // namespace

int CopyVideoFrame(IRawVideoFrame* destination, IRawVideoFrame* source) {
  return Guard(0, [&] {
    NotNull(destination);
    NotNull(source);
    // Format and size are compared before the first write, so a mismatch leaves the destination as
    // it was.
    if (destination->GetPixelFormat() != source->GetPixelFormat()) Throw(e_General, "pixel format not match");
    unsigned width = 0, height = 0, sourceWidth = 0, sourceHeight = 0;
    destination->GetDimension(&width, &height);
    source->GetDimension(&sourceWidth, &sourceHeight);
    if (width != sourceWidth || height != sourceHeight) Throw(e_General, "dimension not match");

    destination->SetTimeStamp(source->GetTimeStamp());
    destination->SetInterlaced(source->IsInterlaced());
    void *from = source->GetInterface("RawVideoInterfaceMVC"),
         *to = destination->GetInterface("RawVideoInterfaceMVC");
    if (from && to)
      static_cast<IMVCRawVideoFrame*>(to)->SetViewID(static_cast<IMVCRawVideoFrame*>(from)->GetViewID());
    void* border = nullptr;
    int borderBytes = 0;
    source->GetBorderData(&border, &borderBytes);
    destination->SetBorderData(border, borderBytes);
    // Each plane goes over in one piece, padding included: a stride of 2048 and 1080 rows make
    // 2211840 bytes. The amount comes from the source alone.
    for (unsigned i = 0; i < source->GetBufferCount(); ++i) {
      unsigned rowBytes = 0, stride = 0, rows = 0;
      const uint8_t* plane = source->GetBuffer(i, &rowBytes, &stride, &rows);
      AVBasedMemCopy(destination->GetBuffer(i, nullptr, nullptr, nullptr), plane, size_t{stride} * rows);
    }
    return 1;
  });
}

// The way back uses integer weights in 256ths, with 128 added to round. A y of 255 with u and v at
// 0 becomes 255, 255, 255 in RGB and comes out as 235, 128, 128.
int MergeYUVRedBlue(const uint8_t* y, const uint8_t* u, const uint8_t* v, const void*, const void*,
                    const void*, uint8_t* outY, uint8_t* outU, uint8_t* outV) {
  const int r = Clip(*y + 1.13983 * *v), g = Clip(*y - 0.395 * *u + 0.436 * *v), b = Clip(*y + 2.032 * *u);
  *outY = Clip(((66 * r + 129 * g + 25 * b + 128) >> 8) + 16);
  *outU = Clip(((-38 * r - 74 * g + 112 * b + 128) >> 8) + 128);
  *outV = Clip(((112 * r - 94 * g - 18 * b + 128) >> 8) + 128);
  return 1;
}

// The sum wraps at 32 bits, and one to three bytes at the end are left out: 10 bytes count as two
// words. memcpy lets the data begin at any address.
uint32_t CheckSUM(const void* data, long length) {
  uint32_t sum = 0;
  for (long i = 0; i < length / 4; ++i) {
    uint32_t word;
    std::memcpy(&word, static_cast<const uint8_t*>(data) + i * 4, sizeof word);
    sum += word;
  }
  return sum;
}

// Works in place; a second call with the same value restores the data.
void XorData(void* data, long length, unsigned char value) {
  auto* bytes = static_cast<unsigned char*>(data);
  for (long i = 0; i < length; ++i) bytes[i] ^= value;
}

// Three rows arrive in the order 2, 1, 0. The two images mustn't overlap, as memcpy requires, so
// this can't flip one in place.
void SwapImageRowOrder(unsigned char* destination, unsigned char* source, int, int rows, int rowLength) {
  for (int row = 0; row < rows; ++row)
    std::memcpy(destination + std::ptrdiff_t{row} * rowLength,
                source + std::ptrdiff_t{rows - 1 - row} * rowLength, static_cast<size_t>(rowLength));
}
