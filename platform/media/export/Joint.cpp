#include "media/export/Joint.h"

#include "media/export/Output.h"
#include "media/export/Units.h"

namespace AVBased {

namespace {

// Only an IDR picture starts the count of pictures anew; any other would be sorted among those before it.
bool JoinH264(const AVPacket* key, const AVCodecParameters& codec) {
  constexpr int idr = 5;
  for (const int at : UnitsOf(key, LengthBytes(codec)))
    if ((key->data[at] & 0x1F) == idr) return false;
  Throw(e_BadParameter,
        "A clip begins with an open group of H.264 pictures, so it can't be copied behind another one");
}

// HEVC has a kind of picture for just this: the "broken link" is a clean entry that starts the count anew.
bool JoinHEVC(AVPacket* key, const AVCodecParameters& codec) {
  constexpr int brokenLink = 16, cleanEntry = 21;
  Check(av_packet_make_writable(key), "Can't copy the packet");
  bool open = false;
  for (const int at : UnitsOf(key, LengthBytes(codec))) {
    if (key->data[at] >> 1 == cleanEntry) key->data[at] = brokenLink << 1 | (key->data[at] & 1);
    open = open || key->data[at] >> 1 == brokenLink;
  }
  return open;
}

// The header of a group tells, in that bit of that byte behind its code.
bool IsClosed(const AVPacket* key, int code, int byte, int bit) {
  for (const int at : UnitsOf(key, 0))
    if (key->data[at] == code && at + byte < key->size) return key->data[at + byte] & bit;
  return false;
}

}  // namespace

bool JoinAt(AVPacket* key, const AVCodecParameters& codec) {
  switch (codec.codec_id) {
    case AV_CODEC_ID_H264:
      return JoinH264(key, codec);
    case AV_CODEC_ID_HEVC:
      return JoinHEVC(key, codec);
    case AV_CODEC_ID_MPEG1VIDEO:
    case AV_CODEC_ID_MPEG2VIDEO:
      return !IsClosed(key, 0xB8, 4, 0x40);
    case AV_CODEC_ID_MPEG4:
      return !IsClosed(key, 0xB3, 3, 0x20);
    default:
      return true;
  }
}

}  // namespace AVBased
