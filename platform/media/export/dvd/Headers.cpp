#include "media/export/dvd/Headers.h"

#include <algorithm>

#include "media/export/Output.h"

namespace AVBased {

namespace {

// What follows the bytes 0, 0, 1; and the kinds of extension.
constexpr uint8_t firstSlice = 0x01, extension = 0xB5, sequenceEnd = 0xB7, groupStart = 0xB8;
constexpr int ofSequence = 1, ofPicture = 8;

// 25 bits, of which the first (dropped frames) stays 0. The pictures count to the next whole rate.
void SetTimeCode(uint8_t* header, long long picture, AVRational rate) {
  const int perSecond = (rate.num + rate.den - 1) / rate.den;
  const long long seconds = picture / perSecond, marker = 1;
  const long long code = (seconds / 3600 % 24) << 19 | (seconds / 60 % 60) << 13 | marker << 12 |
                         (seconds % 60) << 6 | picture % perSecond;
  for (int i = 0; i < 3; ++i) header[i] = static_cast<uint8_t>(code >> (17 - 8 * i));
  header[3] = static_cast<uint8_t>((header[3] & 0x7F) | (code & 1) << 7);
}

}  // namespace

void MendHeaders(AVPacket* picture, const AVCodecContext* film, long long first) {
  constexpr uint8_t progressiveSequence = 0x08, topFieldFirst = 0x80;
  // The rows of blocks of an interlaced sequence come in pairs, as they do in both standards' pictures.
  const bool canBeInterlaced = film->height % 32 == 0;
  Check(av_packet_make_writable(picture), "Can't write the film");
  for (uint8_t *at = picture->data, *end = at + picture->size; end - at >= 8; ++at) {
    if (at[0] != 0 || at[1] != 0 || at[2] != 1) continue;
    uint8_t* header = at + 4;
    if (at[3] == firstSlice) return;
    if (at[3] == groupStart) SetTimeCode(header, first, film->framerate);
    if (at[3] != extension || !canBeInterlaced) continue;
    if (header[0] >> 4 == ofSequence) header[1] &= ~progressiveSequence;
    if (header[0] >> 4 == ofPicture) header[3] |= topFieldFirst;
  }
}

void EndSequence(AVPacket* picture) {
  constexpr uint8_t code[] = {0, 0, 1, sequenceEnd};
  Check(av_grow_packet(picture, sizeof code), "Can't write the film");
  std::ranges::copy(code, picture->data + picture->size - sizeof code);
}

}  // namespace AVBased
