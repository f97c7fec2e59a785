#pragma once

#include <deque>
#include <future>
#include <memory>

#include "media/export/Encoder.h"
#include "media/export/PieceEncoder.h"
#include "media/export/SizeControl.h"

namespace AVBased {

// Encodes a DVD's film on several threads: cut between groups into pieces, which are joined in their order.
// The result is as large as it should be, and a player's buffer can take it.
class CPieceWriter {
 public:
  // encoder: opened, and left unused but for the film's properties; it must outlive this object.
  // bitRate: on average.
  CPieceWriter(CEncoder& encoder, int64_t bitRate, unsigned threads);

  void Add(const AVFrame* picture, bool startsGroup);  // takes a reference; throws what a piece failed with
  void End();

 private:
  struct Job {
    std::shared_ptr<const Piece> piece;
    double bits;
    std::future<EncodedPiece> encoded;
  };

  void Dispatch();
  void Join();  // writes the oldest piece

  CEncoder& output_;
  const CPieceEncoder encoder_;
  const size_t threads_;
  CSizeControl size_;
  PlayerBuffer player_;  // when the next piece to be written begins
  Expectation expected_;
  bool learned_ = false;  // from the first group
  std::shared_ptr<Piece> next_ = std::make_shared<Piece>();
  std::deque<Job> jobs_;
};

}  // namespace AVBased
