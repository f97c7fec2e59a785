/*
 * Locates the units in a packet, whether start codes or lengths divide them, and turns an H.264
 * header's parameter sets into units with the packets' own length prefix. LengthBytes reads the
 * kind of prefix from the codec's header, and UnitsOf needs that result since it doesn't detect
 * it.
 */
#include "media/export/Units.h"

#include <span>

namespace AVBased {

int LengthBytes(const AVCodecParameters& codec) {
  if (codec.codec_id != AV_CODEC_ID_H264 && codec.codec_id != AV_CODEC_ID_HEVC) return 0;
  const int place = codec.codec_id == AV_CODEC_ID_H264 ? 4 : 21;
  // A first byte of 1 marks the header form that goes with lengths; its low two bits hold the size
  // less one, so 0xFF gives 4.
  return codec.extradata_size > place && codec.extradata[0] == 1 ? (codec.extradata[place] & 3) + 1 : 0;
}

std::vector<int> UnitsOf(const AVPacket* packet, int lengthBytes) {
  std::vector<int> units;
  const uint8_t* data = packet->data;
  for (int at = 3; lengthBytes == 0 && at < packet->size; ++at)
    if (data[at - 3] == 0 && data[at - 2] == 0 && data[at - 1] == 1) units.push_back(at);
  // 64 bits keep a huge length from overflowing; it just ends the loop. With 4-byte prefixes and a
  // first length of 6, units begin at 4 and 14.
  for (int64_t at = 0; lengthBytes > 0 && at + lengthBytes < packet->size;) {
    int64_t length = 0;
    for (int i = 0; i < lengthBytes; ++i) length = length << 8 | data[at++];
    units.push_back(static_cast<int>(at));
    at += length;
  }
  return units;
}

std::vector<uint8_t> HeaderUnits(const AVCodecParameters& codec) {
  const std::span<const uint8_t> header(codec.extradata, static_cast<size_t>(codec.extradata_size));
  if (codec.codec_id == AV_CODEC_ID_MPEG4) return {header.begin(), header.end()};
  // The muxer serves H.264's IDR pictures, but not the key pictures of open groups.
  const int lengthBytes = LengthBytes(codec);
  if (codec.codec_id != AV_CODEC_ID_H264 || lengthBytes == 0) return {};
  std::vector<uint8_t> units;
  size_t at = 5;
  // The first count shares its byte with three other bits: 0xE1 means one set.
  for (const int countBits : {0x1F, 0xFF})  // the sets of the sequence, then those of the pictures
    for (int count = at < header.size() ? header[at++] & countBits : 0; count > 0; --count) {
      if (at + 2 > header.size()) return {};
      const size_t length = size_t{header[at]} << 8 | header[at + 1];
      at += 2;
      if (at + length > header.size()) return {};
      for (int i = lengthBytes - 1; i >= 0; --i) units.push_back(static_cast<uint8_t>(length >> 8 * i));
      for (const uint8_t byte : header.subspan(at, length)) units.push_back(byte);
      at += length;
    }
  return units;
}

}  // namespace AVBased
