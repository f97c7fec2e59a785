#pragma once

#include "media/export/FlacLength.h"
#include "media/export/Output.h"
#include "platform/Frames.h"

namespace AVBased {

// The frame as FFmpeg's packet, with its times in ticks. The bytes are shared where they can be.
void FillPacket(AVPacket* packet, ICompressedFrame* frame);
const CStreamDescription* DescriptionOf(ICompressedFrame* frame);  // null when it doesn't tell

// A stream whose packets are written as they come.
class CCopyTrack {
 public:
  CCopyTrack(COutput& output, std::shared_ptr<const CStreamDescription> source);

  void Write(ICompressedFrame* frame);  // throws for one that the stream's decoder couldn't take
  void End();

 private:
  int64_t HeardLength() const;  // of the packet of sound, ticks
  void FillGap(int64_t until);
  bool IsSurplus(bool newClip);

  COutput& output_;
  std::shared_ptr<const CStreamDescription> source_;  // of the last packet
  const AVStream* stream_;
  AVOwned<AVPacket> packet_ = Take(av_packet_alloc());
  int64_t last_ = AV_NOPTS_VALUE;  // when the last one is decoded, ticks
  int64_t end_ = 0, surplus_ = 0;  // of sound: where it has come to, and how much more than that was written
  std::optional<CFlacLength> flac_;     // of a file that tells its length nowhere else
  int64_t shownFrom_ = AV_NOPTS_VALUE;  // earlier pictures would be made from those of another clip
};

}  // namespace AVBased
