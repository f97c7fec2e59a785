/*
 * Limits how deep sources may open and read one another. CNesting raises a count per thread for
 * its scope, and the mark `tooDeep` outlives the level that overran, so the levels above fail too.
 * CNestingLevel lends both to helper threads, and CNestedSource opens such a scope around seeking
 * and reading.
 */
#include "media/NestedSource.h"

#include <utility>

#include "KavroBased/service/Guard.h"

namespace AVBased {

namespace {

constexpr int deepest = 16;
thread_local int depth = 0;
thread_local bool tooDeep = false;

class CNestedSource final : public IAVSource {
 public:
  explicit CNestedSource(OpenedSource opened) : opened_(std::move(opened)) {}

  void* GetInterface(const char* name) override { return opened_.source->GetInterface(name); }
  int Seek(unsigned ms) override {
    return Nested([&] { return opened_.source->Seek(ms); });
  }
  int NextFrame() override {
    return Nested([&] { return opened_.source->NextFrame(); });
  }
  int PreFrame() override {
    return Nested([&] { return opened_.source->PreFrame(); });
  }
  int GetDuration() override { return opened_.source->GetDuration(); }
  int GetCurTime() override { return opened_.source->GetCurTime(); }
  int ReadFrame(IRawAudioFrame** audio, IRawVideoFrame** video, int* flags, DesireType want) override {
    return Nested([&] { return opened_.source->ReadFrame(audio, video, flags, want); });
  }
  // After a failed call this denies the end, so that a failure isn't taken for a source that is
  // finished.
  int Eof() override { return !failed_ && opened_.source->Eof(); }
  void Free() override { delete this; }
  void HasAV(bool* video, bool* audio) override { opened_.source->HasAV(video, audio); }

 private:
  template <class F>
  int Nested(F&& body) {
    // Assumed until the body and the check have passed, since Guard swallows the exception.
    failed_ = true;
    return Guard(0, [&] {
      const CNesting nesting;
      const int result = body();
      CNesting::Check();
      failed_ = false;
      return result;
    });
  }

  OpenedSource opened_;
  bool failed_ = false;
};

}  // namespace

CNesting::CNesting() {
  // The outermost level starts afresh; otherwise one overrun would fail all later calls on this
  // thread.
  if (depth == 0) tooDeep = false;
  tooDeep = tooDeep || depth == deepest;
  // Must throw before the count is raised, because a constructor that throws gets no destructor
  // call to lower it.
  Check();
  ++depth;
}

CNesting::~CNesting() { --depth; }

void CNesting::Check() {
  if (tooDeep) Throw(e_General, "Timelines are nested too deeply, or one contains itself");
}

CNestingLevel::CNestingLevel() : depth_(depth) {}

CNestingLevel::~CNestingLevel() {
  if (tooDeep_) tooDeep = true;
}

void CNestingLevel::Run(const std::function<void()>& body) {
  // The helper's own values are put back below; Guard lets no exception skip that.
  const int depthHere = std::exchange(depth, depth_);
  const bool tooDeepHere = std::exchange(tooDeep, tooDeep_.load());
  Guard(body);
  if (tooDeep) tooDeep_ = true;
  depth = depthHere;
  tooDeep = tooDeepHere;
}

IAVSource* MakeNestedSource(OpenedSource opened) { return new CNestedSource(std::move(opened)); }

}  // namespace AVBased
