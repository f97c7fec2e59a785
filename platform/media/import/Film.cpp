#include "media/import/Film.h"

#include <sys/stat.h>

#include <algorithm>
#include <cmath>
#include <set>

#include "KavroBased/service/Exception.h"

namespace AVBased {

// The row-major matrix says where the axes of the stored picture point on the screen.
Turn ReadTurn(const AVStream* stream) {
  const int32_t* matrix = DisplayMatrix(stream);
  if (!matrix) return {};
  const double a = matrix[0], b = matrix[1], c = matrix[3], d = matrix[4];
  if (std::abs(a) + std::abs(d) >= std::abs(b) + std::abs(c)) return {false, a < 0, d < 0};
  return {true, c < 0, b < 0};
}

const StreamInfo* FilmInfo::Find(int id) const {
  for (const std::vector<StreamInfo>* list : {&streams, &subtitles})
    if (const auto found = std::ranges::find(*list, id, &StreamInfo::id); found != list->end())
      return &*found;
  return nullptr;
}

FileState GetFileState(const std::string& path) {
  struct stat status {};
  if (::stat(path.c_str(), &status) != 0) return {};
  return {status.st_size, status.st_mtim.tv_sec, status.st_mtim.tv_nsec};
}

void CheckStream(const FilmInfo& film, int id, const AVFormatContext* file) {
  constexpr AVMediaType types[] = {AVMEDIA_TYPE_UNKNOWN, AVMEDIA_TYPE_VIDEO, AVMEDIA_TYPE_AUDIO,
                                   AVMEDIA_TYPE_SUBTITLE};
  const StreamInfo* known = film.Find(id);
  if (!known || id >= static_cast<int>(file->nb_streams) ||
      file->streams[id]->codecpar->codec_type != types[known->type])
    Throw(e_MissingStream, film.path + " has changed since it was looked at");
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
