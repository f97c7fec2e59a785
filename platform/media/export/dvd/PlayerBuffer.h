#pragma once

#include "media/export/dvd/GroupEncoder.h"

namespace AVBased {

// What a player holds of a film: it fills at the highest rate until it is full, and each picture must be in
// it when it is due. A group may count on finding it two thirds full, and has to leave it so. Groups that
// keep to that can follow each other in any order, so each is judged by itself.
struct PlayerBuffer {
  double size, fill;  // bits; and what comes during a picture

  // By how much the group is larger than it may be where it is tightest: it fits up to 1.
  double Load(const Packets& group, bool endsFilm) const;
};

}  // namespace AVBased
