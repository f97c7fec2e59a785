#pragma once

#include <vector>

#include "avsrcutils/CRawAudioFrame.h"
#include "media/import/Decoder.h"
#include "media/import/PictureMaker.h"
#include "media/import/ReadAhead.h"

namespace AVBased {

// The pictures of a film: each with its true duration, from the one on screen at the start time.
class CVideoReader {
 public:
  CVideoReader(std::shared_ptr<const FilmInfo> film, size_t stream,
               bool threads);  // a place in film->streams
  void Seek(int ms);
  void Pass(int ms) { passed_ = ms; }          // until the next seek Read leaves out what ends by then
  IRawVideoFrame* Read();                      // null at the end; valid until the next call
  int GetEnd() const { return end_; }          // of the last picture read, ms
  bool IsAtLast() const { return !fetched_; }  // no other follows that one

 private:
  bool Fetch();

  std::shared_ptr<const FilmInfo> film_;
  const StreamInfo& stream_;
  CReadAhead decoder_;
  CPictureMaker maker_;
  AVOwned<AVFrame> picture_, next_;  // one ahead: only its start ends a picture
  bool fetched_ = false;             // next_ holds a picture
  bool started_ = false;             // a picture was delivered since the last seek
  int start_ = 0, time_ = 0, nextTime_ = 0, end_ = 0;
  int passed_ = noVideoTime;
};

// The sound of a film, packed, from the sample of the start time. Where stamps are only rounded it goes on
// without a gap.
class CAudioReader {
 public:
  CAudioReader(std::shared_ptr<const FilmInfo> film, size_t stream);
  void Seek(int ms);
  IRawAudioFrame* Read();  // null at the end; valid until the next call
  int GetEnd() const { return static_cast<int>(TimeOf(count_) / audioTicksPerMs); }  // of the last sound, ms

 private:
  int Convert(const AVFrame* sound);
  int64_t TimeOf(int64_t sample) const;

  const std::shared_ptr<const FilmInfo> film_;
  const StreamInfo& stream_;
  CDecoder decoder_;
  AVOwned<SwrContext> converter_;
  AVOwned<AVFrame> input_;  // of the format that the converter was made for
  std::vector<int16_t> samples_;
  CRawAudioFrame frame_;
  int64_t start_ = 0;               // ticks
  bool delivered_ = false;          // some sound since the last seek
  int64_t begin_ = 0, count_ = -1;  // an unbroken run of sound: its start and its samples so far; -1: none
};

}  // namespace AVBased
