#pragma once

#include <deque>
#include <map>

#include "media/import/Film.h"

namespace AVBased {

// AVI and bare streams tell when a picture is decoded, but not when it is shown. This reads their packets and
// stamps those of one stream by the numbers in the pictures themselves, with the times a decoder gives them.
class CShowingOrder {
 public:
  static bool IsNeeded(const FilmInfo& film, const AVStream* stream);

  CShowingOrder(CInput& input, const AVStream* stream);

  bool Read(AVPacket* packet);  // as CInput's; all streams keep their order

 private:
  void Decode(AVPacket* packet);
  void ShowNext();

  CInput& input_;
  const AVStream* const stream_;
  AVOwned<AVCodecContext> codec_;
  std::unique_ptr<AVCodecParserContext, decltype(&av_parser_close)> parser_;
  std::deque<AVOwned<AVPacket>> held_;                     // from the first one that is not shown yet
  std::multimap<std::pair<int, int>, AVPacket*> waiting_;  // by round and number
  int round_ = 0, highest_ = 0;                            // the numbers begin anew with most key pictures
  int64_t step_ = 1, now_ = 0;                             // on the stream's clock
};

}  // namespace AVBased
