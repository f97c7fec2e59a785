#include <memory>

#include "KavroBased/service/Guard.h"
#include "platform/FrameHelpers.h"
#include "platform/Owned.h"

using AVBased::IRawVideoFrame;

namespace {

// out = the rounded mean of the lines above and below
void Interpolate(uint8_t* out, const uint8_t* above, const uint8_t* below, unsigned bytes) {
  for (unsigned x = 0; x < bytes; ++x) out[x] = static_cast<uint8_t>((above[x] + below[x] + 1) / 2);
}

class CDeinterlacer final : public IDeinterlacer {
 public:
  IRawVideoFrame* Process(IRawVideoFrame* frame) override {
    return Guard<IRawVideoFrame*>(nullptr, [&]() -> IRawVideoFrame* {
      result_.reset(NotNull(frame)->Clone());
      if (!result_) ThrowPending("Can't copy the picture");
      Deinterlace(result_.get());
      return result_.get();
    });
  }

  void ProcessInPlace(IRawVideoFrame* frame) override {
    Guard([&] { Deinterlace(NotNull(frame)); });
  }

  void Release() override { delete this; }

 private:
  // The field that was taken first stays.
  static void Deinterlace(IRawVideoFrame* frame) {
    const unsigned kept = frame->IsInterlaced() && !frame->IsTopFieldFirst() ? 1 : 0;
    for (unsigned i = 0; i < frame->GetBufferCount(); ++i) {
      unsigned rowBytes = 0, stride = 0, rows = 0;
      uint8_t* plane = frame->GetBuffer(i, &rowBytes, &stride, &rows);
      // In memory the lines of a bottom-up picture count from the other end.
      const unsigned first = frame->IsTopDown() || rows % 2 == 1 ? kept : 1 - kept;
      const auto line = [&](unsigned y) { return plane + size_t{stride} * y; };
      for (unsigned y = 1 - first; y < rows && rows > 1; y += 2)
        Interpolate(line(y), line(y > 0 ? y - 1 : y + 1), line(y + 1 < rows ? y + 1 : y - 1), rowBytes);
    }
    frame->SetInterlaced(false);
  }

  Owned<IRawVideoFrame> result_;  // lent out until the next picture
};

}  // namespace

IDeinterlacer* CreateImageDeinterlace() {
  return Guard<IDeinterlacer*>(nullptr, [] { return new CDeinterlacer; });
}
