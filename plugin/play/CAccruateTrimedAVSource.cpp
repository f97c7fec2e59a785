/*
 * Moves the cuts of a clip onto the pictures whose diagonal sums match the given features, then
 * leaves the playing to a CTrimedAVSource made from the corrected clip. The constructor does the
 * searching: it seeks to some way before a cut, reads on from there and ranks the pictures by
 * nearness and likeness. Search and playing share one source, so it is led back to the start
 * before inner_ gets it.
 */
#include "plugin/play/CAccruateTrimedAVSource.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>

#include "KavroBased/service/Guard.h"
#include "plugin/play/Opening.h"

namespace AVBased {

namespace {

constexpr int window = 3000;       // ms around a cut in which its picture is looked for
constexpr int latestStart = 1000;  // ms
// So near its time, a picture may differ so much: decoders round differently.
constexpr int nearMs = 499, nearFeature = 9;

}  // namespace

// clip_ keeps the cuts as they were asked for, while the parameter takes those that were found and
// goes to inner_. Both searches read clip_, so a moved start doesn't shift the search for the end.
CAccruateTrimedAVSource::CAccruateTrimedAVSource(TrimedClip clip, int startFeature, int endFeature)
    : clip_(clip), startFeature_(startFeature) {
  bool sound = false;
  NotNull(clip.source)->HasAV(&hasPictures_, &sound);
  if (hasPictures_ && startFeature != 0 && clip.position == 0) clip.start = FindStart();
  if (hasPictures_ && endFeature != 0 && clip.end != toTheEnd && clip_.start < clip.end)
    clip.end = FindEnd(endFeature);
  Seek(static_cast<int>(clip.start));
  inner_.reset(new CTrimedAVSource(clip));
}

void CAccruateTrimedAVSource::Seek(int ms) {
  if (!clip_.source->Seek(static_cast<unsigned>(std::max(ms, 0)))) ThrowAbout(clip_.path, "Seeking failed");
}

int CAccruateTrimedAVSource::InnerSeekTo(int ms) {
  return Guard(-1, [&] {
    const bool searches = hasPictures_ && startFeature_ != 0;
    Seek(searches ? ms - window : ms);
    // A time of 5000 gives 2000, one of 1200 gives 0.
    return searches ? std::max(ms - window, 0) : -1;
  });
}

unsigned CAccruateTrimedAVSource::FindStart() {
  const int cut = static_cast<int>(clip_.start);
  if (InnerSeekTo(cut) < 0) ThrowPending("Seeking failed");
  if (const auto found = Find(startFeature_, cut, cut + latestStart))
    return static_cast<unsigned>(found->start);
  Guard([&] { Throw(e_General, clip_.source->Eof() ? "read to end" : "can't find accurate frame feature"); });
  return clip_.start;
}

// With the cut at 10000, a match at 9960 that lasts 40 ms ends at 10000. A still of 5000 ms that
// begins at 9900 ends at 10399, nearMs after its start.
unsigned CAccruateTrimedAVSource::FindEnd(int feature) {
  const int cut = static_cast<int>(clip_.end);
  Seek(std::max(cut - window, static_cast<int>(clip_.start)));
  // It is shown for its own time, unless it is a still that lasts far beyond the cut.
  if (const auto found = Find(feature, cut, cut + window))
    return static_cast<unsigned>(found->start +
                                 std::min(found->duration, std::max(cut - found->start, nearMs)));
  Guard([&] {
    Throw(e_General, "can't find accurate end,trim start:" + std::to_string(clip_.start) + ", trim end:" +
                         std::to_string(cut) + ", trimend feature:" + std::to_string(feature));
  });
  return clip_.end;
}

// The best one, not the first: in a quiet scene many pass, and those before the cut were cut away.
auto CAccruateTrimedAVSource::Find(int feature, int expected, int until) -> std::optional<Shown> {
  std::optional<Shown> best;
  std::tuple<bool, long long, int> bestRank;
  IRawAudioFrame* sound = nullptr;
  IRawVideoFrame* picture = nullptr;
  while (clip_.source->ReadFrame(&sound, &picture, nullptr, dtVideo)) {
    // Sound is read past, but its time too can tell that the search has gone beyond its limit.
    const long long time = picture ? picture->GetTimeStamp() : sound->GetTimeStamp() / audioTicksPerMs;
    if (time > until) return best;
    if (!picture) continue;
    const Shown shown{picture->GetTimeStamp(),
                      static_cast<int>(picture->GetDuration() * picture->GetDuplicatedCount(nullptr))};
    const int distance = std::abs(shown.start - expected);
    const long long difference = std::abs(0LL + GetVideoFrameFeather(picture) - feature);
    // Near goes before far, then likeness counts, then distance; on a tie the earlier picture
    // stays. For feature 5000 at 10000, a picture at 9980 with 5004 ranks (false, 4, 20) and beats
    // one at 8000 with 5000, which ranks (true, 0, 2000). Beyond nearMs nothing but an equal
    // feature passes.
    const std::tuple rank(distance > nearMs, difference, distance);
    if (difference > (distance > nearMs ? 0 : nearFeature) || (best && bestRank <= rank)) continue;
    best = shown;
    bestRank = rank;
  }
  // Reaching the end of the source just ends the search; a read that stops before it is an error.
  if (!clip_.source->Eof()) ThrowAbout(clip_.path, "Reading failed");
  return best;
}

int CAccruateTrimedAVSource::GetVideoFrameFeather(IRawVideoFrame* frame) {
  return Guard(-1, [&] {
    unsigned rowBytes = 0, stride = 0, rows = 0;
    const uint8_t* plane = NotNull(frame)->GetBuffer(0, &rowBytes, &stride, &rows);
    int sum = 0;
    // stride + 1 goes one row down and one byte to the right.
    for (size_t i = 0; i < std::min({rows, rowBytes, 300u}); ++i) sum += plane[i * (stride + 1)];
    return sum;
  });
}

CRawAudioFrame* CAccruateTrimedAVSource::TrimAudioFrame(IRawAudioFrame* frame, int from, int to) {
  const long long count = NotNull(frame)->GetSamplesCount();
  // At 44100 Hz, 5 ms are 220 samples. Times outside the frame are clamped to its ends.
  const auto sample = [&](int ms) {
    return static_cast<unsigned>(std::clamp(1LL * ms * frame->GetSampleRate() / 1000, 0LL, count));
  };
  const unsigned first = sample(from),
                 end = to == -1 ? static_cast<unsigned>(count) : std::max(sample(to), first);
  CSoundSlice slice;
  auto* copy = static_cast<CRawAudioFrame*>(slice.Cut(frame, first, end - first)->Clone());
  if (!copy) ThrowPending("No enough memory");
  copy->SetTimeStamp(frame->GetTimeStamp() + from * audioTicksPerMs);
  return copy;
}

}  // namespace AVBased
