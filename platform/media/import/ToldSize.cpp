#include "media/import/ToldSize.h"

#include <algorithm>
#include <array>

extern "C" {
#include <libavutil/avstring.h>
}

namespace AVBased {

namespace {

constexpr uint32_t unknownSize = 0x7FFFF000;  // and more: written to a pipe, where nobody knew it yet

// Only the chunk with the media counts: cameras write wrong sizes around it.
int64_t EndOfRiff(AVIOContext* file, int64_t size) {
  int64_t at = 0;
  for (int chunks = 0; chunks < 1000 && at + 12 <= size; ++chunks) {
    avio_seek(file, at, SEEK_SET);
    const uint32_t id = avio_rl32(file), length = avio_rl32(file), kind = avio_rl32(file);
    if (id == MKTAG('R', 'I', 'F', 'F')) {
      at += 12;
      continue;
    }
    if (length == 0 || length >= unknownSize) return 0;
    const bool media = id == MKTAG('d', 'a', 't', 'a') ||
                       (id == MKTAG('L', 'I', 'S', 'T') && kind == MKTAG('m', 'o', 'v', 'i'));
    at += 8 + int64_t{length} + length % 2;
    if (at > size) return media ? at : 0;
  }
  return 0;
}

int64_t EndOfASF(AVIOContext* file) {
  constexpr uint8_t properties[] = {0xA1, 0xDC, 0xAB, 0x8C, 0x47, 0xA9, 0xCF, 0x11,
                                    0x8E, 0xE4, 0x00, 0xC0, 0x0C, 0x20, 0x53, 0x65};
  constexpr int toSize = 40, toFlags = 88, broadcast = 1;
  std::array<uint8_t, 1 << 16> start{};
  avio_seek(file, 0, SEEK_SET);
  avio_read(file, start.data(), static_cast<int>(start.size()));
  const auto found = std::ranges::search(start, properties).begin() - start.begin();
  if (found + toFlags >= static_cast<ptrdiff_t>(start.size())) return 0;
  avio_seek(file, found + toFlags, SEEK_SET);
  if (avio_rl32(file) & broadcast) return 0;
  avio_seek(file, found + toSize, SEEK_SET);
  return static_cast<int64_t>(avio_rl64(file));
}

}  // namespace

int64_t FindMissingEnd(CInput& input) {
  const int64_t size = avio_size(input->pb);
  int64_t end = 0;
  if (av_match_name(input->iformat->name, "avi,wav")) end = EndOfRiff(input->pb, size);
  if (av_match_name(input->iformat->name, "asf")) end = EndOfASF(input->pb);
  return end > size ? end : 0;
}

}  // namespace AVBased
