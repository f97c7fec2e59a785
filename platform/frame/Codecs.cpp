extern "C" {
#include <libavutil/hwcontext.h>
}

#include <algorithm>
#include <cstring>
#include <string_view>

#include "platform/FrameHelpers.h"

// The two ranges must not overlap.
void AVBasedMemCopy(void* to, const void* from, unsigned long bytes) { std::memcpy(to, from, bytes); }

// What a film of that size needs to look good at 25 to 30 pictures a second.
int AVBasedMapBitrateCode(const char* codec, int width, int height, int) {
  // A null name counts as an unknown codec and gets the higher rate.
  const std::string_view name = codec ? codec : "";
  const bool modern = name == "h264" || name == "hevc" || name == "vp8" || name == "vp9" || name == "av1";
  const double bitsPerPixel = modern ? 2.5 : 12;  // a second
  // In kilobits a second: 1920 x 1080 gives 5184 for h264 and 24883 for an unknown codec. Starting
  // with a double keeps the product from overflowing an int.
  return std::max(64, static_cast<int>(double{1} * width * height * bitsPerPixel / 1000));
}

bool can_use_intel_decoder() noexcept {
  // Opening a device is the test itself. It runs once, and later calls get the same answer.
  static const bool can = [] {
    AVBufferRef* device = nullptr;
    const bool opened = av_hwdevice_ctx_create(&device, AV_HWDEVICE_TYPE_QSV, nullptr, nullptr, 0) >= 0;
    av_buffer_unref(&device);
    return opened;
  }();
  return can;
}

bool can_use_coreavc_decoder() noexcept { return false; }
bool can_use_dtvdvd_decoder() noexcept { return false; }
