#pragma once

#include <string>

#include "media/import/Handles.h"

namespace AVBased {

// What the encoder of one stream learns in a pass, for the next one.
class CPassLog {
 public:
  explicit CPassLog(int passes) : passes_(passes) {}
  ~CPassLog();
  CPassLog(const CPassLog&) = delete;
  CPassLog& operator=(const CPassLog&) = delete;

  void BeginPass(AVCodecContext* encoder, AVDictionary*& options);  // before it is opened; this outlives it
  void Note(const AVCodecContext* encoder);                         // after each packet, and at the end

 private:
  std::string File();

  const int passes_;
  int pass_ = 0;
  std::string learnt_, learning_;
  std::string folder_;  // for encoders that keep their notes only in files
};

}  // namespace AVBased
