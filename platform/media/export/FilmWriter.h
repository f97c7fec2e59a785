#pragma once

#include <deque>
#include <optional>

#include "avsrcutils/CSoundSlice.h"
#include "media/export/AudioTrack.h"
#include "media/export/CopyTrack.h"
#include "media/export/SubtitleTrack.h"
#include "media/export/VideoTrack.h"

namespace AVBased {

// One pass over an output: its tracks from the file's header to its end. Tracks are named by their place in
// the plan. Decoded pictures and sound come from one thread, all else may come from another. Everything
// throws.
class CFilmWriter {
 public:
  // logs: one for each track; they and the output outlive this.
  CFilmWriter(COutput& output, const SFilmPlan& plan, const std::vector<double>& keyTimes, unsigned threads,
              std::deque<CPassLog>& logs);

  void Write(int track, IRawVideoFrame* frame, double ms);  // in the output's time
  void Write(int track, IRawAudioFrame* frame, double ms);
  void Write(int track, ISubtitleFrame* frame);
  void Write(int track, ICompressedFrame* frame);
  void End();

  // From any thread.
  void GetWritten(int track, uint64_t* bytes, unsigned* ms) const;
  int GetFullAt() const;  // ms in the output: what comes from there on has no room; -1: there is room

 private:
  struct STrack {  // at most one of them
    std::optional<CVideoTrack> video;
    std::optional<CAudioTrack> audio;
    std::optional<CSubtitleTrack> subtitles;
    std::optional<CCopyTrack> copy;
    int stream = noStream;  // of the file
  };

  // A file that may get full ends with its last picture, so its sound waits until the pictures beside it have
  // left their encoder; behind the last one until the film ends, since only that tells that no more come. A
  // picture that stands for long is encoded as its sound comes.
  struct SSound {
    CAudioTrack* track;
    Owned<IRawAudioFrame> frame;
    double ms;
  };

  double GetReached() const;  // by the pictures in the output, ms
  void KeepPictureUp(double ms);
  void WriteWaiting(bool isEnd);

  template <class T>
  T& At(int track, std::optional<T> STrack::*kind);

  COutput& output_;
  std::deque<STrack> tracks_;
  int pictures_ = noStream;  // the track of them
  std::deque<SSound> waiting_;
  Owned<IRawVideoFrame> standing_;  // the last picture, if it stands for long
  double repeatFrom_ = 0;           // ms
  std::atomic<int> fullAt_ = -1;    // of sound alone
  CSoundSlice slice_;
};

}  // namespace AVBased
