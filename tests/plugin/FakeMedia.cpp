/*
 * Makes media out of nothing for tests, so that real timelines can run on clips with known
 * contents. The manager looks a path up in its clips; CFakeImporter describes the clip as streams,
 * and CFakeSource makes its pictures and samples from counters that Seek sets and ReadFrame moves
 * on. Paths ending in .qvl go to a real CTesselin, which gets the same manager. A picture carries
 * its own start time, which SourceTime reads back, and each sample tells its place.
 */
#include "plugin/FakeMedia.h"

#include <cmath>
#include <cstring>
#include <vector>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/CRawAudioFrame.h"
#include "avsrcutils/CRawVideoFrame.h"
#include "avsrcutils/SourceHelpers.h"
#include "plugin/CTesselin.h"

using namespace AVBased;

namespace {

class CFakeSource final : public IAVSource, public IAVSourcePropertySet {
 public:
  CFakeSource(const FakeClip& clip, bool video, bool audio)
      : clip_(clip),
        video_(video && clip.fps > 0),
        audio_(audio && clip.rate > 0),
        picture_(CRawVideoFrame::Allocate(pfYUV420P, 64, 48)),
        sound_(sfS16, true, true, clip.rate, clip.channels, 0, false) {
    // A negative end stands for the clip's whole length.
    if (clip_.soundToMs < 0) clip_.soundToMs = clip_.lengthMs;
    if (clip_.picturesToMs < 0) clip_.picturesToMs = clip_.lengthMs;
    Seek(0);
  }

  void* GetInterface(const char* name) override {
    return std::strcmp(name, "IAVSourceSetProperty") == 0 ? static_cast<IAVSourcePropertySet*>(this)
                                                          : nullptr;
  }
  int SetProperty(T_AVSourcePropertyID id, int value) override {
    // Moves the end of the pictures along with the length, but leaves the end of the sound alone.
    if (id == spPictureDuration) clip_.lengthMs = clip_.picturesToMs = value;
    return 1;
  }

  int Seek(unsigned ms) override {
    from_ = static_cast<int>(ms);
    // Picks the picture that is on show at this time: at 25 a second, 1010 ms gives 25.25 and so
    // picture 25. The tiny addition keeps a product just below a whole number from losing a
    // picture.
    nextPicture_ = static_cast<int>(std::floor(ms * clip_.fps / 1000 + 1e-6));
    // Takes the first sample that is not before this time, or the clip's first sound if that comes
    // later. At 44.1 samples per ms, 1 ms gives sample 45.
    nextSample_ = std::max(std::llround(std::ceil(ms * SamplesPerMs() - 1e-6)),
                           std::llround(clip_.soundFromMs * SamplesPerMs()));
    flags_ = -1;
    return 1;
  }
  int NextFrame() override { return 1; }
  int PreFrame() override { return 0; }
  int GetDuration() override { return clip_.lengthMs; }
  int GetCurTime() override { return 0; }

  int ReadFrame(IRawAudioFrame** audio, IRawVideoFrame** video, int* flags, DesireType want) override {
    *audio = nullptr;
    *video = nullptr;
    const bool anyPicture = video_ && PictureTime(nextPicture_) < clip_.picturesToMs;
    const bool anySound = audio_ && nextSample_ < std::llround(clip_.soundToMs * SamplesPerMs());
    if (!anyPicture && !anySound) return 0;
    if (flags) *flags = flags_;
    // Without a wish the earlier one goes first, and a picture wins a tie. A wish is only a
    // preference: when the wanted kind has run out, the other is delivered.
    const bool pictureIsNext = want == dtEither ? PictureTime(nextPicture_) <= SoundTime() : want == dtVideo;
    const bool picture = anyPicture && (!anySound || pictureIsNext);
    // Judged by the time of what would come next, so the other kind can still be read up to the
    // same time. The result is 0 as at the end; only Eof tells the two apart, through failed_.
    if (clip_.breaksAtMs >= 0 && (picture ? PictureTime(nextPicture_) : SoundTime()) >= clip_.breaksAtMs) {
      failed_ = true;
      return Guard(0, []() -> int { Throw(e_FileOperation, "The disk went away"); });
    }
    if (picture)
      *video = NextPicture();
    else
      *audio = NextSound();
    // After a seek all bits are set. The first picture clears the low 16 and the first sound the
    // high ones, so each half stays set up to and including the first frame of its kind. The
    // caller's copy was taken before this.
    flags_ &= picture ? ~0xFFFF : 0xFFFF;
    return 1;
  }
  int Eof() override { return !failed_; }
  void Free() override { delete this; }
  void HasAV(bool* video, bool* audio) override {
    *video = video_;
    *audio = audio_;
  }

 private:
  // A soundClock of 2 spreads the samples over twice the time: 48000 Hz then gives 24 per ms.
  double SamplesPerMs() const { return clip_.rate / 1000.0 / clip_.soundClock; }
  // Whole ms, rounded down: at 30 pictures a second they begin at 0, 33, 66 and 100.
  int PictureTime(int k) const { return static_cast<int>(std::floor(k * 1000 / clip_.fps + 1e-6)); }
  double SoundTime() const { return nextSample_ / SamplesPerMs(); }

  IRawVideoFrame* NextPicture() {
    // The first picture after a seek is cut at the front: from 1010 at 25 a second it has the
    // stamp 1010 and lasts 30 ms. The start must be worked out before the counter moves on for the
    // end.
    const int start = std::max(from_, PictureTime(nextPicture_)),
              end = std::min(PictureTime(++nextPicture_), clip_.picturesToMs);
    picture_->SetTimeStamp(start);
    picture_->SetDuration(static_cast<unsigned>(end - start));
    picture_->SetDuplicatedCount(1, 0);
    std::memcpy(picture_->GetBuffer(0).data, &start, sizeof start);
    // The source keeps the frame and writes the next picture into the same one, so it is good only
    // until the next read.
    return picture_.get();
  }

  IRawAudioFrame* NextSound() {
    const long long left = std::llround(clip_.soundToMs * SamplesPerMs()) - nextSample_;
    const int count = static_cast<int>(std::min<long long>(1024, left));
    samples_.resize(static_cast<size_t>(count) * clip_.channels);
    // Each channel gets the same value, which counts up from 1 and starts over after
    // fakeSampleCycle. It is not 0 at the start of a cycle, so the first sample differs from
    // silence.
    for (size_t i = 0; i < samples_.size(); ++i)
      samples_[i] = static_cast<int16_t>((nextSample_ + i / clip_.channels) % fakeSampleCycle + 1);
    *sound_.GetBuffer(0) = {reinterpret_cast<uint8_t*>(samples_.data()),
                            static_cast<unsigned>(samples_.size() * sizeof samples_[0])};
    // Must come before the counter moves, as SoundTime is worked out from it.
    sound_.SetTimeStamp(std::llround(SoundTime() * audioTicksPerMs));
    nextSample_ += count;
    return &sound_;
  }

  FakeClip clip_;
  bool video_, audio_, failed_ = false;
  Owned<CRawVideoFrame> picture_;
  CRawAudioFrame sound_;
  // The sound frame points into this, so it has to last until the caller has finished with the
  // frame.
  std::vector<int16_t> samples_;
  int from_ = 0, nextPicture_ = 0, flags_ = -1;
  long long nextSample_ = 0;
};

class CFakeImporter final : public IAVImporter {
 public:
  // Only a reference is kept, so the manager must outlive its importers.
  explicit CFakeImporter(const CFakeManager& manager) : manager_(manager) {}

  const ImporterInfo* GetImporterInfo() override { return nullptr; }
  void* GetInterface(const char*) override { return nullptr; }
  bool Open(const char* path) override {
    const auto found = manager_.clips.find(path);
    if (found == manager_.clips.end())
      return Guard(false, [&]() -> bool { Throw(e_FileOperation, std::string("No such file: ") + path); });
    clip_ = found->second;
    const double seconds = clip_.lengthMs / 1000.0;
    streams_.clear();
    if (clip_.fps > 0) {
      StreamInfo& video = streams_.emplace_back();
      video.type = stVideo;
      video.id = 0;
      video.width = 64;
      video.height = 48;
      video.rateNum = static_cast<unsigned>(clip_.fps);
      video.rateDen = 1;
      video.duration = seconds;
    }
    if (clip_.rate > 0) {
      StreamInfo& audio = streams_.emplace_back();
      audio.type = stAudio;
      audio.id = 1;
      audio.sampleRate = static_cast<int>(clip_.rate);
      audio.channels = static_cast<int>(clip_.channels);
      audio.duration = seconds;
    }
    // Filled last, because adding a stream can move the vector's contents and leave an earlier
    // pointer dangling.
    movie_ = {0, static_cast<unsigned>(streams_.size()), streams_.data(), "fake"};
    return true;
  }
  bool OpenFromStream(KavroBased::IKavroStream*) override { return false; }
  unsigned GetMovieCount() override { return 1; }
  const MovieInfo* GetMovieInfo(unsigned) override { return &movie_; }
  bool SupportMultipleSource() override { return true; }
  IAVSource* CreateRawSource(unsigned, int video, int audio) override {
    // Only whether a stream is wanted counts here; the id itself is not looked at.
    return new CFakeSource(clip_, video != noStream, audio != noStream);
  }
  IAVCompressedSource* CreateCompressedSource(unsigned, unsigned, const int*) override { return nullptr; }
  void Close() override {}
  void Free() override { delete this; }
  IAVSource2* CreateRawSource2(unsigned, SMItemInfo*, unsigned) override { return nullptr; }

 private:
  const CFakeManager& manager_;
  FakeClip clip_;
  std::vector<StreamInfo> streams_;
  MovieInfo movie_;
};

// Keeps the importer for as long as its source.
class COwningSource final : public IAVSource {
 public:
  explicit COwningSource(OpenedSource opened) : opened_(std::move(opened)) {}
  void* GetInterface(const char* name) override { return opened_.source->GetInterface(name); }
  int Seek(unsigned ms) override { return opened_.source->Seek(ms); }
  int NextFrame() override { return opened_.source->NextFrame(); }
  int PreFrame() override { return opened_.source->PreFrame(); }
  int GetDuration() override { return opened_.source->GetDuration(); }
  int GetCurTime() override { return opened_.source->GetCurTime(); }
  int ReadFrame(IRawAudioFrame** audio, IRawVideoFrame** video, int* flags, DesireType want) override {
    return opened_.source->ReadFrame(audio, video, flags, want);
  }
  int Eof() override { return opened_.source->Eof(); }
  void Free() override { delete this; }
  void HasAV(bool* video, bool* audio) override { opened_.source->HasAV(video, audio); }

 private:
  OpenedSource opened_;
};

}  // namespace

IAVImporter* CFakeManager::CreateImporterByName(const char* name) {
  if (std::strcmp(name, "Tesselin") == 0) return new CTesselin(this);
  return new CFakeImporter(*this);
}

IAVImporter* CFakeManager::CreateImporterByFile(const char* path) {
  const bool timeline = std::string(path).ends_with(".qvl");
  Owned<IAVImporter> importer(CreateImporterByName(timeline ? "Tesselin" : ""));
  // Passes the importer on only once it is open; otherwise Owned frees it on return.
  return importer->Open(path) ? importer.release() : nullptr;
}

IAVSource* CFakeManager::CreateSource(const char* url, const char* importer, int* movie, int* video,
                                      int* audio, const MovieInfo** info) {
  return Guard<IAVSource*>(nullptr, [&] {
    OpenedSource opened = OpenSourceFromURL(this, url, importer ? importer : "");
    // These must be read before the move below, which empties opened. Each result may be left out
    // by passing null.
    if (movie) *movie = opened.movie->id;
    if (video) *video = opened.video;
    if (audio) *audio = opened.audio;
    if (info) *info = opened.movie;
    return new COwningSource(std::move(opened));
  });
}

// Gives the time that NextPicture stored in the first bytes of the picture, which may differ from
// the frame's own stamp once a timeline has moved it.
int SourceTime(IRawVideoFrame* frame) {
  unsigned rowBytes, stride, rows;
  int time;
  std::memcpy(&time, frame->GetBuffer(0, &rowBytes, &stride, &rows), sizeof time);
  return time;
}
