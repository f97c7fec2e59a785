#pragma once

#include <deque>
#include <map>

#include "media/import/Handles.h"

namespace AVBased {

// AVI has no stamps for its sound: that begins with the file and goes on without gaps. Copied sound can't be
// cut or filled to fit, so the pictures are moved to where it is heard.
class CSoundClock {
 public:
  explicit CSoundClock(const AVFormatContext* file) : file_(file) {}

  // Whether also encoded sound needs it, since AVI must know how large its packets are.
  static bool IsNeededBy(AVCodecID sound) { return sound == AV_CODEC_ID_DTS || sound == AV_CODEC_ID_EAC3; }

  // Takes the content, stamped in ticks. Throws when the sound leaves a gap that can't be made up for.
  void Put(AVPacket* packet);
  AVOwned<AVPacket> Take();  // stamped for the file; null: none is due yet
  void End() { ended_ = true; }

  // A time base in which the stream's pictures can be placed; known once Take has given a packet.
  AVRational TimeBaseFor(const AVStream* pictures) const;

 private:
  struct SSound {
    int64_t samples = 0;  // so far
    int packetSize = 0;   // of all its packets; 0: any
  };

  void Count(AVPacket* packet, const AVStream* stream);

  const AVFormatContext* const file_;
  std::map<int, SSound> sounds_;        // by stream
  int leading_ = -1;                    // the sound that came first: the others go by it
  int64_t lead_ = 0, reached_ = 0;      // how far its stamps are ahead of its samples, and the last one
  std::deque<AVOwned<AVPacket>> held_;  // until it has come as far
  std::map<int, int64_t> firsts_;       // when each stream of pictures is first decoded
  bool ended_ = false;
};

}  // namespace AVBased
