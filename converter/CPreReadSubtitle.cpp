/*
 * Keeps copies of subtitle packets in arrival order and lends them out one at a time. Push copies
 * bytes, times and flags out of the source's frame; ReadFrame moves the oldest packet into
 * current_, which owns what the caller was given.
 */
#include "converter/CPreReadSubtitle.h"

#include <algorithm>

#include "KavroBased/service/Guard.h"

namespace AVBased {

void CPreReadSubtitle::Push(const FrameInfo* info) {
  constexpr size_t padding = 8;  // zeros, for readers that look ahead
  auto* from = static_cast<ICompressedFrame*>(info->frame);
  MyAVPacket& packet = packets_.emplace_back();
  packet.data.resize(from->GetSize() + padding);
  std::copy_n(static_cast<const uint8_t*>(from->GetFrameData()), from->GetSize(), packet.data.begin());
  // The size told leaves out the padding: a packet of 100 bytes is held in 108 and announced as
  // 100.
  packet.frame.SetDataSize(from->GetSize());
  packet.frame.SetTimeStamp(from->GetPresentTimeStamp(), from->GetDecompressTimeStamp());
  packet.frame.SetDuration(from->GetDuration());
  packet.frame.SetIsKeyFrame(from->IsKeyFrame());
  packet.frame.SetStreamPos(from->GetStreamPos());
  // With a base index of 3, stream 1 is handed out as stream 4.
  packet.streamIndex = info->stream + baseIndex_;
  packet.tag = info->tag;
}

long long CPreReadSubtitle::GetFontDecompressTimeStamp() {
  return packets_.empty() ? -1 : packets_.front().frame.GetDecompressTimeStamp();
}

bool CPreReadSubtitle::ReadFrame(FrameInfo* info) {
  return Guard(false, [&] {
    NotNull(info);
    if (packets_.empty()) return false;
    current_ = std::move(packets_.front());
    packets_.pop_front();
    // Push leaves the frame without a buffer; it gets one here, once the bytes lie in current_.
    current_.frame.SetBuffer(current_.data.data());
    *info = {static_cast<ICompressedFrame*>(&current_.frame),
             current_.streamIndex,
             current_.tag,
             true,
             -1,
             stSubtitle};
    return true;
  });
}

}  // namespace AVBased
