#include <algorithm>
#include <optional>
#include <thread>
#include <vector>

#include "KavroBased/service/Guard.h"
#include "media/Codecs.h"
#include "media/export/AudioTrack.h"
#include "media/export/VideoTrack.h"
#include "platform/IExporter.h"
#include "platform/IProfile.h"

namespace AVBased {

namespace {

constexpr double longestSilence = 5000;  // ms that the sound may lag behind before it counts as absent

class CFFExporter final : public IExporter, public IEncodingMuxer {
 public:
  bool SetProfile(IProfile* profile) override {
    return Guard(false, [&] {
      profile_.reset(NotNull(profile)->Clone());
      if (!profile_) ThrowPending("Can't copy the profile");
      return true;
    });
  }

  bool Open(const char* path) override {
    return Guard(false,
                 [&] { return Open([&] { return std::make_unique<COutput>(Container(), NotNull(path)); }); });
  }

  bool OpenStream(KavroBased::IKavroStream* stream) override {
    return Guard(
        false, [&] { return Open([&] { return std::make_unique<COutput>(Container(), NotNull(stream)); }); });
  }

  const MovieInfo* GetMovieInfo() override { return output_ ? &movie_ : nullptr; }

  void SetKeyFrames(const double* ms, unsigned count) override {
    Guard([&] { keyTimes_.assign(ms, ms + count); });
  }

  IEncodingMuxer* GetEncodingMuxer() override { return this; }
  INoEncodingMuxer* GetPacketMuxer() override { return NotOffered<INoEncodingMuxer>("Copying streams"); }
  IMultiMuxer2* GetMultiMuxer() override { return NotOffered<IMultiMuxer2>("Writing several streams"); }

  bool Close() override {
    return Guard(false, [&] {
      if (!complete_) Fail([] { Throw(e_ProcessState, "The film was not written to its end"); });
      output_.reset();
      return true;
    });
  }

  void Release() override { delete this; }

  void SetThreadCount(unsigned count) override { threads_ = std::clamp(count, 1u, 64u); }

  bool SetEncodingPass(int passes) override {
    return Guard(false, [&] {
      if (passes > 1) Throw(e_NotOffered, "Encoding in several passes is not offered");
      return true;
    });
  }

  bool BeginWriting() override {
    return Writing([&] {
      if (!output_ || video_ || audio_) Throw(e_ProcessState, "Open the exporter first");
      if (HasVideo()) {
        const int soundRate = HasAudio() ? profile_->GetAudioParam()->GetBitRate() : 0;
        video_.emplace(*output_, profile_->GetVideoParam(), soundRate, keyTimes_, threads_);
      }
      if (HasAudio()) audio_.emplace(*output_, profile_->GetAudioParam());
      output_->Begin();
    });
  }

  bool WriteVideo(int, IRawVideoFrame* frame) override {
    return Writing([&] {
      if (!video_) Throw(e_ProcessState, "There is no picture to write");
      video_->Write(NotNull(frame), Time(frame->GetTimeStamp()));
      if (audio_ && video_->GetEnd() - audio_->GetEnd() > longestSilence)
        audio_->FillUntil(video_->GetEnd() - longestSilence / 2);
    });
  }

  bool WriteAudio(int, IRawAudioFrame* frame) override {
    return Writing([&] {
      if (!audio_) Throw(e_ProcessState, "There is no sound to write");
      audio_->Write(NotNull(frame), Time(static_cast<double>(frame->GetTimeStamp()) / audioTicksPerMs));
    });
  }

  void GetWritten(int stream, uint64_t* bytes, unsigned* ms) override {
    if (output_) output_->GetWritten(stream, bytes, ms);
  }

  bool EndWriting() override {
    return Writing([&] {
      if (!video_ && !audio_) Throw(e_ProcessState, "Nothing was begun");
      if (video_) video_->End();
      if (audio_ && video_) audio_->FillUntil(video_->GetEnd());
      if (audio_) audio_->End();
      output_->End();
      complete_ = true;
    });
  }

 private:
  template <class T>
  static T* NotOffered(const char* what) {
    return Guard<T*>(nullptr, [&]() -> T* { Throw(e_NotOffered, std::string(what) + " is not offered"); });
  }

  std::string Container() const {
    IFormatParam* format = profile_ ? profile_->GetFormatParam() : nullptr;
    if (!format) Throw(e_ProcessState, "The exporter has no profile");
    return format->GetContainer() ? format->GetContainer() : "";
  }

  bool HasVideo() const { return profile_->GetVideoParam() && profile_->GetFormatParam()->GetKind() != 1; }
  bool HasAudio() const { return profile_->GetAudioParam() && profile_->GetFormatParam()->GetKind() != 2; }

  template <class F>
  bool Open(F make) {
    output_ = make();
    streams_.clear();
    if (HasVideo()) {
      IVideoParam* video = profile_->GetVideoParam();
      StreamInfo& stream = Describe(stVideo, video->GetCodec());
      stream.width = video->GetWidth();
      stream.height = video->GetHeight();
      stream.bitRate = static_cast<unsigned>(video->GetBitRate()) * 1000;
    }
    if (HasAudio()) {
      IAudioParam* audio = profile_->GetAudioParam();
      StreamInfo& stream = Describe(stAudio, audio->GetCodec());
      stream.sampleRate = audio->GetSampleRate();
      stream.channels = audio->GetChannels();
      stream.bitRate = static_cast<unsigned>(audio->GetBitRate());
    }
    movie_.streamCount = static_cast<unsigned>(streams_.size());
    movie_.streams = streams_.data();
    return true;
  }

  StreamInfo& Describe(StreamType type, const char* codec) {
    StreamInfo& stream = streams_.emplace_back();
    stream.type = type;
    stream.id = static_cast<int>(streams_.size()) - 1;
    stream.codec = codec;
    return stream;
  }

  // The first error ends the export: every later call fails with its reason.
  template <class F>
  bool Writing(F body) {
    return Guard(false, [&] {
      if (failure_) throw *failure_;
      Fail(body);
      return true;
    });
  }

  template <class F>
  void Fail(F body) {
    if (failure_) throw *failure_;
    try {
      body();
    } catch (...) {
      RecordCurrentException();
      failure_.emplace(GetKavroException());
      throw *failure_;
    }
  }

  // What is written first begins the output; the other stream keeps its distance to it.
  double Time(double ms) {
    if (!start_) start_ = ms;
    return ms - *start_;
  }

  Owned<IProfile> profile_;
  std::vector<double> keyTimes_;
  unsigned threads_ = std::max(1u, std::thread::hardware_concurrency());
  std::unique_ptr<COutput> output_;
  std::vector<StreamInfo> streams_;
  MovieInfo movie_;
  std::optional<double> start_;
  std::optional<CVideoTrack> video_;  // after the output, which it writes to
  std::optional<CAudioTrack> audio_;
  std::optional<CBaseException> failure_;
  bool complete_ = false;
};

}  // namespace

}  // namespace AVBased

AVBased::IExporter* CreateFilmExporter(AVBased::IAVManager*) { return new AVBased::CFFExporter; }
