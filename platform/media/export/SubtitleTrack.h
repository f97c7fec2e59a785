#pragma once

#include <string>
#include <vector>

#include "media/export/Encoder.h"
#include "media/export/FilmPlan.h"
#include "platform/Frames.h"

namespace AVBased {

// Subtitles of one codec as another: texts as texts, pictures as pictures.
class CSubtitleTrack {
 public:
  CSubtitleTrack(COutput& output, const STrackPlan& wanted);
  ~CSubtitleTrack() { avsubtitle_free(&shown_); }

  void Write(ICompressedFrame* frame);
  void End();

 private:
  struct SText {
    std::string line;  // in ASS
    int64_t end;       // ms
  };

  void OpenDecoder(std::shared_ptr<const CStreamDescription> source);
  bool TellsItsEnd(const AVSubtitle& subtitle) const;
  void Encode(int64_t end);
  void EncodeTextsUntil(int64_t time);
  void Encode(AVSubtitle subtitle, int64_t start, int64_t end);
  void WriteEncoded();

  CEncoder encoder_;
  std::shared_ptr<const CStreamDescription> source_;
  AVOwned<AVCodecContext> decoder_;
  AVOwned<AVPacket> packet_ = Take(av_packet_alloc());
  AVSubtitle shown_{};  // not written yet: some only end with the next one
  // Where only one subtitle can stand at a time, it holds all texts of that time.
  std::vector<SText> texts_;
  std::vector<AVOwned<AVPacket>> encoded_;
  int64_t textsFrom_ = 0;  // ms; what lies before is written
};

}  // namespace AVBased
