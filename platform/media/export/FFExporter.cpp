/*
 * Writes a film from the frames it is given, in one or several passes. The calls go in order:
 * SetProfile, Open or OpenStream, then whatever changes the plan, then BeginWriting, frames and
 * EndWriting for each pass, and Close at the end. Opening turns the profile into plan_, and
 * BeginWriting makes a CFilmWriter from that plan which sends the frames on to output_. Errors on
 * the writing path go through Writing, which keeps the first one for good.
 */
#include <algorithm>
#include <functional>
#include <mutex>
#include <thread>

#include "KavroBased/service/Guard.h"
#include "media/Codecs.h"
#include "media/export/FilmWriter.h"
#include "platform/IExporter.h"

namespace AVBased {

namespace {

// Its three writers are views of one: they differ in the plan that they write by.
class CFFExporter final : public IExporter,
                          public IEncodingMuxer,
                          public INoEncodingMuxer,
                          public IMultiMuxer2 {
 public:
  bool SetProfile(IProfile* profile) override {
    return Guard(false, [&] {
      profile_.reset(NotNull(profile)->Clone());
      if (!profile_) ThrowPending("Can't copy the profile");
      return true;
    });
  }

  bool Open(const char* path) override {
    return Guard(false, [&] {
      // Run again for each further pass, so it keeps its own copy of the path and asks for the
      // container anew.
      makeOutput_ = [this, file = std::string(NotNull(path))] {
        return std::make_unique<COutput>(Container(), file);
      };
      return Open(makeOutput_());
    });
  }

  bool OpenStream(KavroBased::IKavroStream* stream) override {
    // Without it SetEncodingPass refuses more than one pass, and BeginWriting refuses to start
    // again after the first.
    makeOutput_ = nullptr;
    return Guard(false, [&] { return Open(std::make_unique<COutput>(Container(), NotNull(stream))); });
  }

  const MovieInfo* GetMovieInfo() override { return output_ ? &movie_ : nullptr; }

  void SetKeyFrames(const double* ms, unsigned count) override {
    Guard([&] { keyTimes_.assign(ms, ms + count); });
  }

  IEncodingMuxer* GetEncodingMuxer() override { return this; }

  INoEncodingMuxer* GetPacketMuxer() override {
    // Changes only the plan as it stands, so it has its effect after Open and before BeginWriting.
    // Each track then needs SetCodecData, since the writer passes over a copied one without a
    // source.
    for (STrackPlan& track : plan_.tracks) track.remux = true;
    return this;
  }

  IMultiMuxer2* GetMultiMuxer() override {
    return Guard<IMultiMuxer2*>(nullptr, [&] {
      // Once per Open: planning again would throw away what SetCodecData or SetLookAhead have put
      // into the tracks.
      if (!listsStreams_) Follow(PlanStreams(NotNull(profile_.get())));
      listsStreams_ = true;
      return this;
    });
  }

  bool Close() override {
    return Writing([&] {
      // A film without its end never gets to Keep. After a successful Close output_ is empty, so
      // that a second call does nothing and succeeds.
      if (!complete_) Throw(e_ProcessState, "The film was not written to its end");
      writer_.reset();
      if (output_) output_->Keep();
      output_.reset();
    });
  }

  void Release() override { delete this; }

  void SetThreadCount(unsigned count) override { threads_ = std::clamp(count, 1u, 64u); }

  void SetLookAhead(unsigned ms) override {
    // Lost when the plan is made anew by Open or by the first GetMultiMuxer.
    for (STrackPlan& track : plan_.tracks) track.lookAhead = ms;
  }

  void SetLargestSize(uint64_t bytes) override { largestSize_ = bytes; }

  int GetFullFrom() override {
    const int place = writer_ ? writer_->GetFullAt() : -1;
    // The writer counts from the film's start, the caller in its own times: a start of 1500.4 and
    // a place of 2000 give 3501. Without a limit reached it is -1.
    return place < 0 ? -1 : static_cast<int>(std::ceil(start_.value_or(0) + place));
  }

  bool SetEncodingPass(int passes) override {
    return Guard(false, [&] {
      if (passes < 0) Throw(e_BadParameter, "Bad number of passes");
      if (passes > 1 && !makeOutput_) Throw(e_NotOffered, "Only a file can be written in several passes");
      // Only logs that BeginWriting has yet to make take this number, so it has to be set before
      // the first pass.
      passes_ = passes;
      return true;
    });
  }

  void SetCodecData(int stream, const void* data, unsigned bytes) override {
    Writing([&] {
      // A negative number becomes a huge index, for which at() throws as for any other that is too
      // large.
      plan_.tracks.at(static_cast<size_t>(stream)).source = CStreamDescription::FromCodecData(data, bytes);
    });
  }

  void SetAudioInfo(int, const AudioFrameInfo*) override {}

  bool BeginWriting() override {
    return Writing([&] {
      // The first pass needs only an output. Another one needs the last to have come through
      // EndWriting, and a file that can be made again.
      if (!output_ || (writer_ && !(complete_ && makeOutput_)))
        Throw(e_ProcessState, "Open the exporter first");
      if (writer_) {
        // The writer refers to the output and goes first. The old output must be gone before the
        // new one is made, as both have the same path.
        writer_.reset();
        output_.reset();  // the last pass's file
        output_ = makeOutput_();
      }
      complete_ = false;
      // Each pass finds its start again from its first frame, so that equal input gets equal
      // times.
      start_.reset();
      while (logs_.size() < plan_.tracks.size()) logs_.emplace_back(passes_);
      output_->SetLargestSize(largestSize_);
      writer_.emplace(*output_, plan_, keyTimes_, threads_, logs_);
    });
  }

  bool WriteVideo(int stream, IRawVideoFrame* frame) override {
    return Writing([&] { Writer().Write(stream, frame, Time(NotNull(frame)->GetTimeStamp())); });
  }

  bool WriteAudio(int stream, IRawAudioFrame* frame) override {
    return Writing([&] {
      Writer().Write(stream, frame,
                     Time(static_cast<double>(NotNull(frame)->GetTimeStamp()) / audioTicksPerMs));
    });
  }

  bool Write(int stream, ICompressedFrame* frame) override {
    return Writing([&] { Writer().Write(stream, NotNull(frame)); });
  }

  bool Write(int stream, bool compressed, StreamType type, void* frame) override {
    // A void pointer is cast without adjustment, so the caller must have passed exactly a pointer
    // to this interface and not to the class behind it.
    if (compressed) return Write(stream, static_cast<ICompressedFrame*>(frame));
    if (type == stVideo) return WriteVideo(stream, static_cast<IRawVideoFrame*>(frame));
    if (type == stAudio) return WriteAudio(stream, static_cast<IRawAudioFrame*>(frame));
    return Writing([&] { Writer().Write(stream, NotNull(static_cast<ISubtitleFrame*>(frame))); });
  }

  void GetWritten(int stream, uint64_t* bytes, unsigned* ms) override {
    if (writer_) return writer_->GetWritten(stream, bytes, ms);
    if (bytes) *bytes = 0;
    if (ms) *ms = 0;
  }

  bool EndWriting() override {
    return Writing([&] {
      Writer().End();
      // Only once End has returned. From here Writer() refuses frames until the next BeginWriting,
      // while GetWritten and GetFullFrom still answer.
      complete_ = true;
    });
  }

 private:
  std::string Container() const {
    IFormatParam* format = profile_ ? profile_->GetFormatParam() : nullptr;
    if (!format) Throw(e_ProcessState, "The exporter has no profile");
    return format->GetContainer() ? format->GetContainer() : "";
  }

  bool Open(std::unique_ptr<COutput> output) {
    writer_.reset();
    output_ = std::move(output);
    listsStreams_ = false;
    // The profile is there: both callers have asked Container() for the output, which throws
    // without one.
    Follow(PlanFilm(profile_.get()));
    return true;
  }

  void Follow(SFilmPlan plan) {
    // Moved into place first, since the codec names below are taken by pointer from the tracks and
    // have to outlive this call.
    plan_ = std::move(plan);
    streams_.clear();
    for (const STrackPlan& track : plan_.tracks) {
      StreamInfo& stream = streams_.emplace_back();
      stream.type = track.type;
      stream.id = static_cast<int>(streams_.size()) - 1;
      stream.codec = track.codec.c_str();
      stream.width = track.width;
      stream.height = track.height;
      stream.sampleRate = track.sampleRate;
      stream.channels = track.channels;
      // Pictures are planned in kbit/s and sound in bit/s; here both are told in bit/s, so 4000
      // for pictures becomes 4000000.
      stream.bitRate = static_cast<unsigned>(track.bitRate) * (track.type == stVideo ? 1000 : 1);
      if (const int64_t rate = track.type == stVideo ? LosslessRate(track) : 0)
        stream.bitRate = static_cast<unsigned>(std::min<int64_t>(rate, UINT_MAX));
    }
    // Points into streams_, so what GetMovieInfo gave out holds only until the next plan.
    movie_.streamCount = static_cast<unsigned>(streams_.size());
    movie_.streams = streams_.data();
  }

  CFilmWriter& Writer() {
    if (!writer_ || complete_) Throw(e_ProcessState, "Nothing was begun");
    return *writer_;
  }

  // The first error ends the export: every later call fails with its reason.
  template <class F>
  bool Writing(F body) {
    return Guard(false, [&] {
      try {
        // The bodies return nothing; the comma makes their normal end a true.
        if (!failed_) return body(), true;
      } catch (...) {
        RecordCurrentException();
        // If several threads fail at once, one copies its error and the others wait for it.
        // Setting failed_ only afterwards means that whoever sees it finds failure_ complete.
        std::call_once(failing_, [&] { failure_.Copy(GetKavroException()); });
        failed_ = true;
      }
      // Thrown outside the try, so that Guard turns it into false. A thread whose own error came
      // second reports the first one too.
      throw failure_;
    });
  }

  // What is written first begins the output; the other stream keeps its distance to it.
  double Time(double ms) {
    // If the first frame is at 1000, it goes to 0, one at 1040 to 40 and one at 980 to -20. Listed
    // streams keep their times as they are.
    if (!start_) start_ = listsStreams_ ? 0 : ms;
    return ms - *start_;
  }

  Owned<IProfile> profile_;
  SFilmPlan plan_;
  bool listsStreams_ = false;
  std::vector<StreamInfo> streams_;
  MovieInfo movie_;
  std::vector<double> keyTimes_;
  unsigned threads_ = std::max(1u, std::thread::hardware_concurrency());
  int passes_ = 1;
  uint64_t largestSize_ = 0;
  // Kept from pass to pass. A deque, because adding logs at its end leaves references to the
  // earlier ones valid.
  std::deque<CPassLog> logs_;
  std::function<std::unique_ptr<COutput>()> makeOutput_;  // for the next pass; none of a stream
  std::unique_ptr<COutput> output_;
  std::optional<CFilmWriter> writer_;  // after the logs and the output, which it writes to
  std::optional<double> start_;
  bool complete_ = false;
  std::once_flag failing_;
  CBaseException failure_;  // read once failed_ is set
  std::atomic<bool> failed_ = false;
};

}  // namespace

}  // namespace AVBased

// The caller owns it and gives it back with Release, which deletes it.
AVBased::IExporter* CreateFilmExporter(AVBased::IAVManager*) { return new AVBased::CFFExporter; }
