#pragma once

#include <deque>
#include <vector>

#include "avsrcutils/CCompressedFrame.h"
#include "platform/IAVSource2.h"

namespace AVBased {

// Subtitle packets that were read ahead of the other streams, in the order they came.
class CPreReadSubtitle {
 public:
  void SetBaseIndex(int index) { baseIndex_ = index; }  // is added to the stream of what is pushed
  void Push(const FrameInfo* info);                     // of a packet, which is copied

  long long GetFontDecompressTimeStamp();  // of the next one; -1: there is none
  int GetQueueSize() const { return static_cast<int>(packets_.size()); }
  bool ReadFrame(FrameInfo* info);  // the packet is valid until the next call; false: there is none

 private:
  struct MyAVPacket {
    CCompressedFrame frame{false};
    std::vector<uint8_t> data;
    int streamIndex = 0, tag = 0;
  };

  std::deque<MyAVPacket> packets_;
  MyAVPacket current_;
  int baseIndex_ = 0;
};

}  // namespace AVBased
