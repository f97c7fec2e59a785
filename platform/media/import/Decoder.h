#pragma once

#include "media/import/Film.h"

namespace AVBased {

// The true format of what a codec with that tag is decoded to. Windows's bitmaps have no alpha: FFmpeg takes
// their fourth byte for it, but that means nothing, and is often 0.
int WithoutFalseAlpha(int pixels, AVCodecID codec, unsigned tag);

// One stream of a film, decoded in order. It reads the file on its own, so that whoever wants only pictures,
// or sound far ahead of them, never makes the other kind pile up. A film that was written anew since it was
// looked at is read as it is now, from the next seek on. After a call that threw, all may be called again.
class CDecoder {
 public:
  // stream: a place in film->streams. Opens at the beginning.
  CDecoder(std::shared_ptr<const FilmInfo> film, size_t stream, bool threads);

  // The next frame, valid until the next call; null at the end. Damaged parts are skipped. Throws when the
  // file can't be read on.
  const AVFrame* Next();
  int64_t GetTime() const { return time_; }      // of that frame, in ticks from the film's first instant
  int64_t GetLength() const { return length_; }  // as the file says, ticks

  // Next will begin at or before the time, or at the stream's first frame. Pictures before the one
  // on screen at that time may be left out.
  void Seek(int64_t time);

 private:
  void Open();  // changes nothing when it throws
  const AVFrame* Decode();
  bool IsPassedOver();  // the picture of packet_
  bool ReadPacket();
  void FindShift();
  void ReadUpTo(int64_t time);
  bool Position(int64_t time);
  void Forget();
  bool FindKey(int64_t time);
  int64_t Stamp(const AVFrame* frame);
  int64_t Straighten(int64_t time) const;

  std::shared_ptr<const FilmInfo> film_;
  const StreamInfo& stream_;
  const StreamDetails& details_;
  const int index_;  // in the file
  bool threads_;
  std::unique_ptr<CInput> input_;
  AVOwned<AVCodecContext> codec_;
  AVOwned<AVPacket> packet_;
  AVOwned<AVFrame> frame_;
  FileState opened_;                  // the file as it was when it was opened last
  bool fresh_ = true;                 // nothing was read since opening
  bool found_ = false;                // Seek has decoded the frame that Next returns
  bool waiting_ = false;              // packet_ is the next one to decode
  bool draining_ = false;             // the file is read, the decoder holds the last frames
  int64_t time_ = 0, length_ = 0;     // of the last frame
  int64_t shift_ = 0;                 // what the clock leapt by, on the way from the last seek
  int64_t sought_ = 0, nearest_ = 0;  // the last seek's time; the latest packet so far that is not beyond
  bool timed_ = false;                // time_ is known
  bool lost_ = false;                 // since a seek only a stamp can tell the time
};

}  // namespace AVBased
