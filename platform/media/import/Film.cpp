#include "media/import/Film.h"

#include <algorithm>
#include <set>

#include "KavroBased/service/Exception.h"

namespace AVBased {

const StreamInfo* FilmInfo::Find(int id) const {
  for (const std::vector<StreamInfo>* list : {&streams, &subtitles})
    if (const auto found = std::ranges::find(*list, id, &StreamInfo::id); found != list->end())
      return &*found;
  return nullptr;
}

void CheckComplete(const FilmInfo& film, const std::vector<int>& read, int reached) {
  std::set<StreamType> kinds, kindsRead;
  int length = 0;
  for (const StreamInfo& info : film.streams) {
    kinds.insert(info.type);
    if (!std::ranges::count(read, info.id)) continue;
    kindsRead.insert(info.type);
    length = std::max(length, static_cast<int>(info.duration * 1000));
  }
  // Some headers tell only the length of the whole, which one kind alone need not reach.
  if (film.lengthFromHeader && kindsRead == kinds && reached + missingMs < length)
    Throw(e_MissingStream, film.path + " is incomplete: it ends after " + std::to_string(reached / 1000) +
                               " of " + std::to_string(length / 1000) + " seconds");
}

}  // namespace AVBased
