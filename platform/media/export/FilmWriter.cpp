/*
 * Distributes frames to the tracks of one output and keeps sound and pictures together. Without a
 * size limit they go straight to their tracks, and sound that stays away is replaced by silence.
 * With a limit, sound waits in waiting_ until the written pictures have passed it, so that both
 * can stop at the same place when the output is full. End lets the pictures out first, then the
 * waiting sound, then closes the output.
 */
#include "media/export/FilmWriter.h"

#include <algorithm>
#include <cmath>

#include "KavroBased/service/Exception.h"

namespace AVBased {

namespace {

// Silence then fills half of the gap allowed: a picture at 9000 over sound that ends at 3000
// brings silence until 6500.
constexpr double longestSilence = 5000;  // ms that the sound may lag behind before it counts as absent
constexpr double repeatAfter = 200;      // ms that a picture stands before it is written again

// In bit/s, copied sound included: tracks of 192000 and 128000 give 320000.
int SoundRateOf(const SFilmPlan& plan) {
  int rate = 0;
  for (const STrackPlan& track : plan.tracks) rate += track.type == stAudio ? track.bitRate : 0;
  return rate;
}

}  // namespace

CFilmWriter::CFilmWriter(COutput& output, const SFilmPlan& plan, const std::vector<double>& keyTimes,
                         unsigned threads, std::deque<CPassLog>& logs)
    : output_(output) {
  int streams = 0;
  for (const STrackPlan& wanted : plan.tracks) {
    // By the track's place in the plan, so there must be at least as many logs as tracks.
    CPassLog& log = logs.at(tracks_.size());
    STrack& track = tracks_.emplace_back();
    // The entry stays, empty, to keep the numbers of the later tracks. Frames for it are refused
    // by At.
    if (wanted.type == stNone || ((wanted.remux || wanted.type == stSubtitle) && !wanted.source)) continue;
    if (wanted.remux)
      track.copy.emplace(output, wanted.source);
    else if (wanted.type == stVideo)
      track.video.emplace(output, wanted, SoundRateOf(plan), keyTimes, threads, log);
    else if (wanted.type == stAudio)
      track.audio.emplace(output, wanted);
    else
      track.subtitles.emplace(output, wanted);
    output.Label(wanted);
    if (track.video) pictures_ = static_cast<int>(tracks_.size()) - 1;
    // Counts only what is really written: if the first of three tracks is passed over, tracks 1
    // and 2 are streams 0 and 1.
    track.stream = streams++;
  }
  output.AddChapters(plan.chapters);
  output.Begin();
}

template <class T>
T& CFilmWriter::At(int track, std::optional<T> STrack::*kind) {
  if (track < 0 || track >= std::ssize(tracks_) || !(tracks_[static_cast<size_t>(track)].*kind))
    Throw(e_BadParameter, "The output has no stream " + std::to_string(track) + " that takes such frames");
  return *(tracks_[static_cast<size_t>(track)].*kind);
}

void CFilmWriter::Write(int track, IRawVideoFrame* frame, double ms) {
  CVideoTrack& video = At(track, &STrack::video);
  // Later pictures are dropped without an error once the film is full.
  if (GetFullAt() >= 0) return;
  video.Write(frame, ms);
  if (output_.IsLimited()) {
    // Only a picture that stands long is kept for repeating. One from 1000 to 5000 may be repeated
    // from 1200 on.
    standing_.reset(video.GetEnd() - ms > repeatAfter ? frame->Clone() : nullptr);
    repeatFrom_ = ms + repeatAfter;
    WriteWaiting(false);
    // Sound that waits is not absent, so no silence may be put in its place.
    if (!waiting_.empty()) return;
    ms = GetReached();
  }
  // By the picture's start: the sound under one that stands for long is still to come.
  for (STrack& other : tracks_)
    if (other.audio && ms - other.audio->GetEnd() > longestSilence)
      other.audio->FillUntil(ms - longestSilence / 2);
}

void CFilmWriter::Write(int track, IRawAudioFrame* frame, double ms) {
  CAudioTrack& audio = At(track, &STrack::audio);
  if (!output_.IsLimited()) return audio.Write(frame, ms);
  // The frame is cloned, since it is written after this call has returned. The track's address
  // holds because tracks_ doesn't grow after the constructor.
  waiting_.push_back({&audio, Owned<IRawAudioFrame>(frame->Clone()), ms});
  if (!waiting_.back().frame) ThrowPending("No enough memory");
  if (standing_) KeepPictureUp(ms);
  WriteWaiting(false);
}

// With sound that has come as far as that.
void CFilmWriter::KeepPictureUp(double ms) {
  CVideoTrack& video = At(pictures_, &STrack::video);
  const double rest = video.GetEnd() - ms;
  // The duration is in whole milliseconds, so less than one is nothing to show. For a picture that
  // ends at 5000, sound at 1250 repeats it for 3750, and the next repeat waits until 1450.
  if (rest < 1 || ms < repeatFrom_) return;
  standing_->SetDuration(static_cast<unsigned>(rest));
  standing_->SetDuplicatedCount(1, 0);
  video.Write(standing_.get(), ms);
  repeatFrom_ = ms + repeatAfter;
}

double CFilmWriter::GetReached() const {
  unsigned ms = 0;
  // What the output has, not what the encoder was given; the encoder may still hold pictures back.
  GetWritten(pictures_, nullptr, &ms);
  return ms;
}

void CFilmWriter::WriteWaiting(bool isEnd) {
  for (; !waiting_.empty(); waiting_.pop_front()) {
    const auto& [audio, frame, ms] = waiting_.front();
    const unsigned samples = frame->GetSamplesCount(), rate = frame->GetSampleRate();
    const double end = ms + 1000.0 * samples / rate;
    const double reached = GetReached();
    // Usually the pictures find out where the film is full. Sound without them, or past the last
    // of them, has to ask for room itself.
    const bool isAlone = pictures_ == noStream || (isEnd && ms > reached);
    if (isAlone && GetFullAt() < 0 && !output_.HasRoomForSound(end))
      fullAt_ = static_cast<int>(std::ceil(std::max(audio->GetEnd(), reached)));
    const int full = GetFullAt();
    // The pictures up to here may still fill the output, and sound once written couldn't be taken
    // back.
    if (full < 0 && !isEnd && pictures_ != noStream && end > reached) return;
    if (full < 0 || end <= full) {
      audio->Write(frame.get(), ms);
      continue;
    }
    // The frame that crosses the end is cut: from 1990 with the film full at 2000, 10 ms remain,
    // 480 samples at 48000 Hz. One that starts later gives none, and all behind it in the queue is
    // dropped.
    const int64_t fits = SamplesIn(std::llround((full - ms) * audioTicksPerMs), rate);
    if (fits > 0) audio->Write(slice_.Cut(frame.get(), 0, static_cast<unsigned>(fits)), ms);
    return waiting_.clear();
  }
}

int CFilmWriter::GetFullAt() const {
  const int sound = fullAt_;
  return sound < 0 ? output_.GetFullAt() : sound;
}

void CFilmWriter::Write(int track, ISubtitleFrame* frame) {
  At(track, &STrack::subtitles).Write(frame->GetPacket());
}

void CFilmWriter::Write(int track, ICompressedFrame* frame) {
  // Empty packets are passed over before the track is even looked up.
  if (frame->GetSize() > 0) At(track, &STrack::copy).Write(frame);
}

void CFilmWriter::End() {
  double end = 0;
  for (STrack& track : tracks_) {
    if (track.subtitles) track.subtitles->End();
    if (track.copy) track.copy->End();
    if (!track.video) continue;
    // Ending the encoder may bring out pictures that fill the output, so the limit is asked for
    // again afterwards.
    track.video->End(GetFullAt() < 0 ? HUGE_VAL : GetFullAt());
    end = std::max(end, GetFullAt() < 0 ? track.video->GetEnd() : GetFullAt());
  }
  // After the pictures have ended, as no more will come for the sound to wait for.
  WriteWaiting(true);
  for (STrack& track : tracks_) {
    if (!track.audio) continue;
    // Sound that stops early gets silence up to the end of the pictures, which has to come before
    // its encoder is ended.
    track.audio->FillUntil(end);
    track.audio->End();
  }
  output_.End();
}

void CFilmWriter::GetWritten(int track, uint64_t* bytes, unsigned* ms) const {
  // An unknown track doesn't throw here, unlike in At; it is asked for as noStream.
  const bool known = track >= 0 && track < std::ssize(tracks_);
  output_.GetWritten(known ? tracks_[static_cast<size_t>(track)].stream : noStream, bytes, ms);
}

}  // namespace AVBased
