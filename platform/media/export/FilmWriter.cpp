#include "media/export/FilmWriter.h"

#include <algorithm>

namespace AVBased {

namespace {

constexpr double longestSilence = 5000;  // ms that the sound may lag behind before it counts as absent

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
    CPassLog& log = logs.at(tracks_.size());
    STrack& track = tracks_.emplace_back();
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
  video.Write(frame, ms);
  // By the picture's start: the sound under one that stands for long is still to come.
  for (STrack& other : tracks_)
    if (other.audio && ms - other.audio->GetEnd() > longestSilence)
      other.audio->FillUntil(ms - longestSilence / 2);
}

void CFilmWriter::Write(int track, IRawAudioFrame* frame, double ms) {
  At(track, &STrack::audio).Write(frame, ms);
}

void CFilmWriter::Write(int track, ISubtitleFrame* frame) {
  At(track, &STrack::subtitles).Write(frame->GetPacket());
}

void CFilmWriter::Write(int track, ICompressedFrame* frame) {
  if (frame->GetSize() > 0) At(track, &STrack::copy).Write(frame);
}

void CFilmWriter::End() {
  double end = 0;
  for (STrack& track : tracks_) {
    if (track.subtitles) track.subtitles->End();
    if (!track.video) continue;
    track.video->End();
    end = std::max(end, track.video->GetEnd());
  }
  for (STrack& track : tracks_) {
    if (!track.audio) continue;
    track.audio->FillUntil(end);
    track.audio->End();
  }
  output_.End();
}

void CFilmWriter::GetWritten(int track, uint64_t* bytes, unsigned* ms) const {
  const bool known = track >= 0 && track < std::ssize(tracks_);
  output_.GetWritten(known ? tracks_[static_cast<size_t>(track)].stream : noStream, bytes, ms);
}

}  // namespace AVBased
