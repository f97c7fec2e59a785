#include "media/import/ToldSize.h"

#include <algorithm>
#include <array>

extern "C" {
#include <libavutil/avstring.h>
}

namespace AVBased {

namespace {

// And more: written to a pipe, where nobody knew it yet. Some round 0x7FFFF000 down to whole samples.
constexpr int64_t unknownSize = 0x7FFF0000, unknownInAIFF = 0x7F000000;

// Only the chunk with the media counts: cameras write wrong sizes around it.
int64_t EndOfRiff(AVIOContext* file, int64_t size) {
  int64_t at = 0, large = 0;  // what 32 bits don't hold
  bool aiff = false;
  for (int chunks = 0; chunks < 1000 && at + 12 <= size; ++chunks) {
    avio_seek(file, at, SEEK_SET);
    const uint32_t id = avio_rl32(file);
    aiff = aiff || id == MKTAG('F', 'O', 'R', 'M');
    int64_t length = aiff ? avio_rb32(file) : avio_rl32(file);
    const uint32_t kind = avio_rl32(file);
    if (id == MKTAG('R', 'I', 'F', 'F') || id == MKTAG('R', 'F', '6', '4') ||
        id == MKTAG('F', 'O', 'R', 'M')) {
      at += 12;
      continue;
    }
    if (id == MKTAG('d', 's', '6', '4')) {
      avio_seek(file, at + 16, SEEK_SET);
      large = static_cast<int64_t>(avio_rl64(file));
    }
    if (length == UINT32_MAX && large > 0 && large < INT64_MAX / 2)
      length = large;
    else if (length == 0 || length >= (aiff ? unknownInAIFF : unknownSize))
      return 0;
    const bool media = id == MKTAG('d', 'a', 't', 'a') || id == MKTAG('S', 'S', 'N', 'D') ||
                       (id == MKTAG('L', 'I', 'S', 'T') && kind == MKTAG('m', 'o', 'v', 'i'));
    at += 8 + length + length % 2;
    if (at > size) return media ? at : 0;
  }
  return 0;
}

// Programs that join and cut such files leave wrong sizes in them, so the length must agree.
int64_t EndOfASF(AVIOContext* file, double length) {
  constexpr uint8_t properties[] = {0xA1, 0xDC, 0xAB, 0x8C, 0x47, 0xA9, 0xCF, 0x11,
                                    0x8E, 0xE4, 0x00, 0xC0, 0x0C, 0x20, 0x53, 0x65};
  constexpr int toSize = 40, toPlayTime = 64, broadcast = 1;
  std::array<uint8_t, 1 << 16> start{};
  avio_seek(file, 0, SEEK_SET);
  avio_read(file, start.data(), static_cast<int>(start.size()));
  const auto found = std::ranges::search(start, properties).begin() - start.begin();
  avio_seek(file, found + toSize, SEEK_SET);
  const auto size = static_cast<int64_t>(avio_rl64(file));
  avio_seek(file, found + toPlayTime, SEEK_SET);
  const double playTime = static_cast<double>(avio_rl64(file)) / ticksPerSecond;
  avio_skip(file, 8);  // how long it takes to send
  const double before = static_cast<double>(avio_rl64(file)) / 1000;
  const bool told = !(avio_rl32(file) & broadcast) && found < static_cast<ptrdiff_t>(start.size());
  return told && playTime - before > length + missingMs / 1000. ? size : 0;
}

}  // namespace

bool TellsSize(const AVInputFormat* format) { return av_match_name(format->name, "avi,wav,aiff,asf"); }

bool IsShorterThanTold(CInput& input, double length) {
  const int64_t size = avio_size(input->pb);
  int64_t end = 0;
  if (av_match_name(input->iformat->name, "avi,wav,aiff")) end = EndOfRiff(input->pb, size);
  if (av_match_name(input->iformat->name, "asf")) end = EndOfASF(input->pb, length);
  return length * static_cast<double>(end - size) > missingMs / 1000. * static_cast<double>(size);
}

}  // namespace AVBased
