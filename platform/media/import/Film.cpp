#include "media/import/Film.h"

#include <algorithm>

#include "KavroBased/service/Exception.h"

namespace AVBased {

const StreamInfo* FilmInfo::Find(int id) const {
  for (const std::vector<StreamInfo>* list : {&streams, &subtitles})
    if (const auto found = std::ranges::find(*list, id, &StreamInfo::id); found != list->end())
      return &*found;
  return nullptr;
}

void CheckComplete(const FilmInfo& film, const std::vector<StreamType>& read, int reached) {
  constexpr int missingMs = 2000;  // more than rounding and the last picture's length explain
  const bool everything = std::ranges::all_of(
      film.streams, [&](const StreamInfo& info) { return std::ranges::count(read, info.type) > 0; });
  const int length = static_cast<int>(film.duration / audioTicksPerMs);
  if (film.lengthFromHeader && everything && reached + missingMs < length)
    Throw(e_MissingStream, film.path + " is incomplete: it ends after " + std::to_string(reached / 1000) +
                               " of " + std::to_string(length / 1000) + " seconds");
}

}  // namespace AVBased
