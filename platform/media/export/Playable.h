#pragma once

#include <string>
#include <vector>

#include "media/import/Handles.h"

namespace AVBased {

// When the packets that a stream got are shown, in µs.
struct SWrittenSpan {
  void Add(const AVPacket* packet, AVRational timeBase);
  void Remember(const AVPacket* sound, AVRational timeBase);
  bool IsEmpty() const { return packets == 0; }

  int64_t begin = INT64_MAX, last = INT64_MIN, end = INT64_MIN;  // last: where the last one begins
  int packets = 0;
  int64_t source = 0;                              // where a copied stream begins in its own film
  std::vector<std::shared_ptr<AVPacket>> opening;  // the first seconds of sound as it came, written or not
};

// Opens a finished file as a player does. Throws what is wrong with it, unless it holds every stream that got
// packets, with its pictures as upright and its sound for as many speakers as they were, each begins to
// decode, its sound as fully as it came, and it lasts as long as they do. Pictures may only begin later than
// the sound as far as they did in the film that they are copied from. What a kind of file can't tell is not
// held against it. written: what its muxer was told.
void CheckPlayable(const std::string& path, const AVFormatContext& written,
                   const std::vector<SWrittenSpan>& spans);

}  // namespace AVBased
