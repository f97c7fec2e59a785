#pragma once

#include <vector>

#include "media/import/Handles.h"

namespace AVBased {

// Some closed groups of pictures, which are encoded by themselves.
struct Piece {
  struct Picture {
    AVOwned<AVFrame> pixels;
    bool startsGroup = false;
  };
  long long first = 0;  // the place of its first picture in the film
  std::vector<Picture> pictures;
};

// What to expect of a film's next piece, as learned from those before.
struct Expectation {
  double coarseness = 8;  // the quantiser that leads to the wanted size
  double steepness = 1;   // how much faster than the quantiser the size changes
};

struct EncodedPiece {
  std::vector<AVOwned<AVPacket>> packets;
  double bits = 0;
  Expectation learned;
};

// What a player holds of a film that comes at the highest rate: never more than its size, and each picture
// must have arrived when it is due.
struct PlayerBuffer {
  double size, fill;  // bits; what comes during a picture
  double held;

  bool Play(const EncodedPiece& piece);  // false: a picture came too late
};

// Encodes pieces of a DVD's film, each to a size that is given. Several may be encoded at once.
class CPieceEncoder {
 public:
  // pattern: an opened encoder with the film's properties; it must outlive this object.
  explicit CPieceEncoder(const AVCodecContext* pattern) : pattern_(pattern) {}

  // What to expect of a film that begins like this. Takes little longer than encoding the piece once.
  Expectation Learn(const Piece& piece, double bits) const;
  // buffer: as it is at least when the piece begins.
  EncodedPiece ToSize(const Piece& piece, double bits, Expectation expected,
                      const PlayerBuffer& buffer) const;

 private:
  EncodedPiece Approach(const Piece& piece, double bits, Expectation expected,
                        const PlayerBuffer& buffer) const;
  EncodedPiece Encode(const Piece& piece, double coarseness) const;

  const AVCodecContext* const pattern_;
};

}  // namespace AVBased
