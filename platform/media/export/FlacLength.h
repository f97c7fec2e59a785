#pragma once

#include "media/import/Handles.h"

namespace AVBased {

// The header of a FLAC song tells its length and a sum of all its samples. A copied part needs its own.
class CFlacLength {
 public:
  explicit CFlacLength(const AVCodecParameters& song);

  void Add(const AVPacket* packet);
  AVOwned<AVPacket> GetHeader() const;  // to be written last; null: the song's own is still true

 private:
  AVOwned<AVCodecContext> codec_;
  std::unique_ptr<AVCodecParserContext, decltype(&av_parser_close)> parser_;
  uint64_t samples_ = 0;
};

}  // namespace AVBased
