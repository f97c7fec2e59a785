#include "media/import/FFSource.h"

#include <algorithm>

#include "KavroBased/service/Guard.h"
#include "media/import/FileBytes.h"
#include "media/import/Readers.h"

namespace AVBased {

namespace {

// The place of the chosen stream among the film's, -1 for none.
int Choose(const FilmInfo& film, StreamType type, int id) {
  if (id == noStream) return -1;
  for (size_t i = 0; i < film.streams.size(); ++i)
    if (film.streams[i].type == type && (id == firstStream || film.streams[i].id == id))
      return static_cast<int>(i);
  if (id == firstStream) return -1;
  Throw(e_MissingStream, film.path + " has no " + (type == stVideo ? "pictures" : "sound") + " of number " +
                             std::to_string(id));
}

class CFFSource final : public IAVSource, public IAVSourcePropertySet {
 public:
  CFFSource(std::shared_ptr<const FilmInfo> film, int video, int audio, bool threads)
      : film_(std::move(film)),
        videoStream_(Choose(*film_, stVideo, video)),
        audioStream_(Choose(*film_, stAudio, audio)),
        threads_(threads) {}

  void* GetInterface(const char* name) override {
    const std::string_view asked = name ? name : "";
    if (asked == "IKavroStream") return bytes_.Get(film_->path);
    return asked == "IAVSourceSetProperty" ? static_cast<IAVSourcePropertySet*>(this) : nullptr;
  }

  int Seek(unsigned ms) override {
    return Guard(0, [&] {
      start_ = time_ = static_cast<int>(std::min<unsigned>(ms, std::numeric_limits<int>::max() / 2));
      videoTime_ = audioTime_ = start_;
      flags_ = -1;
      videoEnded_ = videoStream_ < 0;
      audioEnded_ = audioStream_ < 0;
      ended_ = false;
      try {
        if (video_) video_->Seek(start_);
        if (audio_) audio_->Seek(start_);
      } catch (...) {
        // One stands there already and the other doesn't. Whoever reads on opens both anew.
        video_.reset();
        audio_.reset();
        throw;
      }
      return 1;
    });
  }

  int NextFrame() override { return 1; }
  int PreFrame() override { return 0; }
  int GetDuration() override { return static_cast<int>(film_->duration / audioTicksPerMs); }
  int GetCurTime() override { return time_; }

  int ReadFrame(IRawAudioFrame** audio, IRawVideoFrame** video, int* flags, DesireType want) override {
    if (audio) *audio = nullptr;
    if (video) *video = nullptr;
    return Guard(0, [&] {
      if (film_->scrambled) Throw(e_MissingStream, film_->path + " is copy-protected");
      NotNull(audio);
      NotNull(video);
      if (flags) *flags = flags_;
      const bool picture = want == dtVideo || (want != dtAudio && videoTime_ <= audioTime_);
      const bool done =
          picture ? ReadPicture(video) || ReadSound(audio) : ReadSound(audio) || ReadPicture(video);
      if (!done && !ended_) {
        CheckComplete(*film_, {IdOf(videoStream_), IdOf(audioStream_)}, std::max(videoTime_, audioTime_));
        ended_ = true;
      }
      return done ? 1 : 0;
    });
  }

  int Eof() override { return ended_; }
  void Free() override { delete this; }

  void HasAV(bool* video, bool* audio) override {
    if (video) *video = videoStream_ >= 0;
    if (audio) *audio = audioStream_ >= 0;
  }

  int SetProperty(T_AVSourcePropertyID id, int value) override {
    if (id == spMultiThreadedDecoding) threads_ = value != 0;
    if (id == spHoldLastPicture) holds_ = value != 0;
    if (id == spPassed && video_) video_->Pass(value);
    return id == spMultiThreadedDecoding || id == spDesireFromPlayer || id == spHoldLastPicture ||
           id == spPassed;
  }

 private:
  bool ReadPicture(IRawVideoFrame** video) {
    if (videoEnded_) return false;
    if (!video_) {
      auto reader = std::make_unique<CVideoReader>(film_, static_cast<size_t>(videoStream_), threads_);
      reader->Seek(start_);
      video_ = std::move(reader);
    }
    *video = video_->Read();
    videoEnded_ = !*video;
    if (videoEnded_) return false;
    time_ = (*video)->GetTimeStamp();
    videoTime_ = video_->GetEnd();
    // Pictures that break off are not held: who reads on learns that the file is incomplete.
    if (holds_ && video_->IsAtLast() &&
        videoTime_ + missingMs >= film_->Find(IdOf(videoStream_))->duration * 1000)
      (*video)->SetDuration(static_cast<unsigned>(std::max(videoTime_, GetDuration()) - time_));
    flags_ &= ~0xFFFF;
    return true;
  }

  bool ReadSound(IRawAudioFrame** audio) {
    if (audioEnded_) return false;
    if (!audio_) {
      auto reader = std::make_unique<CAudioReader>(film_, static_cast<size_t>(audioStream_));
      reader->Seek(start_);
      audio_ = std::move(reader);
    }
    *audio = audio_->Read();
    audioEnded_ = !*audio;
    if (audioEnded_) return false;
    audioTime_ = audio_->GetEnd();
    if (videoStream_ < 0) time_ = static_cast<int>((*audio)->GetTimeStamp() / audioTicksPerMs);
    flags_ &= 0xFFFF;
    return true;
  }

  // place: in film_->streams, -1 for none.
  int IdOf(int place) const { return place < 0 ? noStream : film_->streams[static_cast<size_t>(place)].id; }

  std::shared_ptr<const FilmInfo> film_;
  int videoStream_, audioStream_;  // places in film_->streams, -1 for none
  bool threads_, holds_ = false;
  CFileBytes bytes_;
  std::unique_ptr<CVideoReader> video_;
  std::unique_ptr<CAudioReader> audio_;
  bool videoEnded_ = videoStream_ < 0, audioEnded_ = audioStream_ < 0, ended_ = false;
  int start_ = 0, time_ = 0;
  int videoTime_ = 0, audioTime_ = 0;  // where the next picture and sound begin
  int flags_ = -1;
};

}  // namespace

IAVSource* MakeFFSource(std::shared_ptr<const FilmInfo> film, int video, int audio, bool threads) {
  return new CFFSource(std::move(film), video, audio, threads);
}

}  // namespace AVBased
