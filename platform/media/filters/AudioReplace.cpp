#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/CSourceURL.h"
#include "media/filters/AudioFilter.h"
#include "media/filters/Number.h"
#include "platform/FrameHelpers.h"
#include "platform/IAVManager.h"

namespace AVBased {

namespace {

constexpr long long second = 1000 * audioTicksPerMs;

// Plays a file instead of the sound that comes in: block after block from the time of the last Seek on, at
// first from its beginning. Times before 0 are silent, and so is what follows its end, unless it is looped; a
// file that can't be read is silent.
class AudioReplace : public AudioFilter {
 public:
  explicit AudioReplace(IAVManager* manager) : manager_(manager) {}

  void Seek(long long t100ns) override {
    time_ = t100ns;
    moved_ = true;
  }

 private:
  void Set(std::string_view name, const char* value) override {
    if (name == "audio_replace_path" && path_ != value) {
      path_ = value;
      source_.reset();
      moved_ = true;
    }
    if (name == "audio_replace_loop" && loop_ != (ToNumber(value, 0) != 0)) {
      loop_ = !loop_;
      moved_ = true;  // where a looped file is at this time, another may have ended
    }
  }

  void Open() {
    CSourceURL url(path_);
    url.SetVideoStreamID(noStream);
    source_.reset(manager_->CreateSource(url.GetURL().c_str(), nullptr, nullptr, nullptr, nullptr, nullptr));
    if (!source_) ThrowPending("Can't open " + path_);
  }

  void Apply(IRawAudioFrame* frame) override {
    if (path_.empty()) return;
    const unsigned rate = frame->GetSampleRate();
    const auto all = GetSamples(frame);
    const auto early = std::min(
        static_cast<size_t>(std::max(-time_, 0LL) * rate / second) * frame->GetChannels(), all.size());
    std::fill_n(all.begin(), early, int16_t{0});
    const auto samples = all.subspan(early);
    if (moved_ && !samples.empty()) Move();
    while (ready_.size() < samples.size() && Read(frame)) {
    }
    const size_t count = std::min(ready_.size(), samples.size());
    std::copy_n(ready_.begin(), count, samples.begin());
    std::fill(samples.begin() + static_cast<ptrdiff_t>(count), samples.end(), int16_t{0});
    ready_.erase(ready_.begin(), ready_.begin() + static_cast<ptrdiff_t>(count));
    if (rate) time_ += second * frame->GetSamplesCount() / rate;
  }

  void Move() {
    moved_ = false;
    ready_.clear();
    resampler_.reset();
    if (!source_) Guard([&] { Open(); });  // one that was gone may be back
    if (!source_) return;
    const long long duration = source_->GetDuration();
    long long ms = std::max(time_, 0LL) / audioTicksPerMs;
    if (loop_ && duration > 0) ms %= duration;
    source_->Seek(static_cast<unsigned>(ms));
  }

  // Appends the file's next samples in the format of the frame that they are for. False: there are none.
  bool Read(IRawAudioFrame* frame) {
    if (!source_) return false;
    IRawAudioFrame* audio = nullptr;
    IRawVideoFrame* video = nullptr;
    if (!source_->ReadFrame(&audio, &video, nullptr, dtAudio)) {
      if (!loop_ || !source_->Eof()) return false;
      source_->Seek(0);
      if (!source_->ReadFrame(&audio, &video, nullptr, dtAudio)) return false;  // it holds no sound at all
    }
    if (!audio) return true;
    if (!resampler_)
      resampler_.reset(CreateAudioResampler(sfS16, frame->GetSampleRate(), frame->GetChannels(),
                                            frame->GetChannelsLayout(), 1, true, 3));
    IRawAudioFrame* fitting = resampler_ ? resampler_->Process(audio) : nullptr;
    if (!fitting) ThrowPending("Can't convert the sound of " + path_);
    const auto samples = GetSamples(fitting);
    ready_.insert(ready_.end(), samples.begin(), samples.end());
    return true;
  }

  IAVManager* manager_;
  std::string path_;
  bool loop_ = false;
  Owned<IAVSource> source_;
  Owned<IAudioResampler> resampler_;
  std::vector<int16_t> ready_;  // read, not yet played
  long long time_ = 0;          // 100 ns, of the next block
  bool moved_ = false;          // the source isn't there yet
};

const Offer<IAudioFilter> offer("audio_replace", [](IAVManager* manager) -> IAudioFilter* {
  return new AudioReplace(manager);
});

}  // namespace

}  // namespace AVBased
