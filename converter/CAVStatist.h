#pragma once

#include <vector>

#include "avsrcutils/CCompressedFrame.h"
#include "platform/IAVSource2.h"

namespace AVBased {

struct StreamStatist {  // times count in 100 ns
  StreamType type = stNone;
  long long frameCount = 0, blankCount = 0;
  long long lastTime = 0;  // of a real frame or a blank one
  long long lastFrameTime = 0, lastBlankTime = 0;
};

// The clocks of a multi-stream output during one pass. Subtitles are sparse: where one of their streams falls
// behind the first video stream (without one, the first sound), it makes an empty packet for it.
class CAVStatist {
 public:
  CAVStatist(const SMItemInfo* items, int count);

  void SetCreateSubTime(long long lag) { createSubTime_ = lag; }
  void SetFrequency(long long spacing) { frequency_ = spacing; }
  int GetCount() const { return static_cast<int>(items_.size()); }
  StreamStatist* GetItems(int position);  // null outside the list

  // Records a frame's time; unknown and negative ones don't count. Returns 0: the frame keeps its stamps.
  long long UpDateStreamStatist(long long, long long ms, int position, StreamType);

  // Three policies. Each gives null, or a packet that is valid until the next one, with its stream and type.
  // For streams with few subtitles, once they lag by SetCreateSubTime (a minute).
  ICompressedFrame* CheckConstructFrame(int* position, StreamType* type);
  // One each SetFrequency (8 s), twice that far behind.
  ICompressedFrame* CheckConstructFrame2(int* position, StreamType* type);
  // Close behind, and always before `limit`, the next real subtitle. Tells the leading stream's time.
  ICompressedFrame* CheckConstructFrame3(int* position, StreamType* type, long long limit,
                                         long long* reference);

 private:
  static constexpr long long second = 1000 * audioTicksPerMs;

  const StreamStatist* Leading() const;
  StreamStatist* Lagging();
  ICompressedFrame* Blank(StreamStatist& stream, long long time, int* position, StreamType* type);

  std::vector<StreamStatist> items_;
  long long createSubTime_ = 60 * second, frequency_ = 8 * second;
  CCompressedFrame blank_{false};
};

}  // namespace AVBased
