/*
 * Lends memory of the caller to frames without copying it, so that memory must stay valid while a
 * frame is in use. A video filler needs Init before its planes can be set; an audio filler has its
 * frame from the start.
 */
#include <memory>
#include <optional>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/CRawAudioFrame.h"
#include "avsrcutils/CRawVideoFrame.h"
#include "platform/FrameHelpers.h"

namespace {

class CVideoFrameFiller final : public IVideoFrameFiller {
 public:
  bool Init(unsigned format, unsigned width, unsigned height, bool topDown) override {
    // The comma drops what emplace returns and yields true. A second Init replaces the frame
    // together with the planes set so far.
    return Guard(false, [&] { return frame_.emplace(false, format, width, height, topDown), true; });
  }
  void SetPlane(unsigned plane, void* bytes, unsigned stride) override {
    // Does nothing before Init or for a plane that the format lacks.
    if (!frame_ || plane >= frame_->GetBufferCount()) return;
    frame_->GetBuffer(plane).data = static_cast<uint8_t*>(bytes);
    frame_->GetBuffer(plane).stride = stride;
  }
  // Null until Init has succeeded.
  AVBased::IRawVideoFrame* GetFrame() override { return frame_ ? &*frame_ : nullptr; }
  void Release() override { delete this; }

 private:
  std::optional<AVBased::CRawVideoFrame> frame_;
};

class CAudioFrameFiller final : public IAudioFrameFiller {
 public:
  void SetBuffer(void* data, unsigned bytes) override {
    *frame_.GetBuffer(0) = {static_cast<uint8_t*>(data), bytes};
  }
  void SetTime(int ms) override { frame_.SetTimeStamp(ms * AVBased::audioTicksPerMs); }
  AVBased::IRawAudioFrame* GetFrame() override { return &frame_; }
  void Release() override { delete this; }

 private:
  // The kind of sound is fixed: buffers must hold 16-bit stereo samples at 44100 Hz.
  AVBased::CRawAudioFrame frame_{AVBased::sfS16, true, true, 44100, 2, 0, false};
};

}  // namespace

IAudioFrameFiller* CreateRawAudioFrameFiller() {
  return Guard<IAudioFrameFiller*>(nullptr, [] { return new CAudioFrameFiller; });
}

IVideoFrameFiller* AVBased::CreateRawVideoFrameFiller() {
  return Guard<IVideoFrameFiller*>(nullptr, [] { return new CVideoFrameFiller; });
}
