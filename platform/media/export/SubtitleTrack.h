#pragma once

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
  void OpenDecoder(std::shared_ptr<const CStreamDescription> source);
  void Encode(int64_t end);

  CEncoder encoder_;
  std::shared_ptr<const CStreamDescription> source_;
  AVOwned<AVCodecContext> decoder_;
  AVOwned<AVPacket> packet_ = Take(av_packet_alloc());
  AVSubtitle shown_{};  // not written yet: some only end with the next one
};

}  // namespace AVBased
