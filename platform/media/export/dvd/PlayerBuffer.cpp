#include "media/export/dvd/PlayerBuffer.h"

#include <algorithm>

namespace AVBased {

double PlayerBuffer::Load(const Packets& group, bool endsFilm) const {
  const double between = size * 2 / 3;
  double load = 0;
  // No run of pictures may need more than was there before it and has come since.
  for (size_t first = 0; first < group.size(); ++first) {
    double needed = 0, there = first == 0 ? between : size;
    for (size_t i = first; i < group.size(); ++i, there += fill) {
      needed += 8.0 * group[i]->size;
      load = std::max(load, needed / there);
    }
    if (!endsFilm) load = std::max(load, needed / (there - between));
  }
  return load;
}

}  // namespace AVBased
