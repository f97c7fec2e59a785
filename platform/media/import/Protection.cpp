#include "media/import/Protection.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>
#include <fstream>
#include <span>
#include <vector>

#include "KavroBased/service/Exception.h"

extern "C" {
#include <libavutil/avstring.h>
}

namespace AVBased {

namespace {

constexpr size_t sectorSize = 2048, sectorsAtOnce = 64;
constexpr int places = 16;  // spread over the file: some parts of a protected disc are in the clear

// A sector is one pack: its header, then packets whose own header tells whether they are scrambled.
bool IsScrambledSector(const uint8_t* sector) {
  constexpr uint8_t packStart[] = {0, 0, 1, 0xBA};
  if (std::memcmp(sector, packStart, sizeof packStart) != 0) return false;
  const uint8_t* packet = sector + 14 + (sector[13] & 7);
  const uint8_t id = packet[3];
  const bool hasHeader = id == 0xBD || (id >= 0xC0 && id <= 0xEF);
  const bool starts = packet[0] == 0 && packet[1] == 0 && packet[2] == 1;
  return starts && hasHeader && (packet[6] & 0xC0) == 0x80 && (packet[6] & 0x30) != 0;
}

}  // namespace

bool IsScrambled(const std::string& path) {
  std::ifstream file(path, std::ios::binary | std::ios::ate);
  const std::streamoff size = file.tellg();
  std::array<uint8_t, sectorSize * sectorsAtOnce> data{};
  const auto read = [&](std::streamoff from) {
    file.clear();
    file.seekg(from);
    file.read(reinterpret_cast<char*>(data.data()), data.size());
    return static_cast<size_t>(file.gcount());
  };
  if (read(0) < sectorSize) return false;
  if (std::memcmp(data.data(), "TiVo", 4) == 0)
    Throw(e_MissingStream, path + " is an encrypted TiVo recording");
  if (std::memcmp(data.data(), "\0\0\1\xBA", 4) != 0) return false;
  for (int place = 0; place < places; ++place) {
    const size_t sectors = read(size / places * place / sectorSize * sectorSize) / sectorSize;
    for (size_t i = 0; i < sectors; ++i)
      if (IsScrambledSector(data.data() + i * sectorSize)) return true;
  }
  return false;
}

// Receivers also record what they can't unlock, be it only the first seconds or a programme beside the wanted
// one. So a film is only encrypted where nothing of its pictures, or of its sound, is in the clear at its
// middle.
bool IsEncryptedBroadcast(CInput& input) {
  if (!av_match_name("mpegts", input->iformat->name)) return false;
  std::vector<uint8_t> data(1 << 20);
  const int64_t place = avio_tell(input->pb);
  avio_seek(input->pb, avio_size(input->pb) / 2, SEEK_SET);
  data.resize(static_cast<size_t>(std::max(avio_read(input->pb, data.data(), 1 << 20), 0)));
  avio_seek(input->pb, place, SEEK_SET);

  constexpr uint8_t mark = 0x47;  // begins each packet
  bool clear[AVMEDIA_TYPE_NB] = {}, scrambled[AVMEDIA_TYPE_NB] = {};
  for (const size_t length : {188, 192, 204})
    for (size_t at = 0; at + 2 * length < data.size();) {
      const uint8_t* packet = &data[at];
      const bool isPacket = packet[0] == mark && packet[length] == mark && packet[2 * length] == mark;
      at += isPacket ? length : 1;
      for (const AVStream* stream : std::span(input->streams, isPacket ? input->nb_streams : 0))
        if (stream->id == ((packet[1] & 0x1F) << 8 | packet[2]) && stream->codecpar->codec_type >= 0)
          (packet[3] & 0xC0 ? scrambled : clear)[stream->codecpar->codec_type] = true;
    }
  return (scrambled[AVMEDIA_TYPE_VIDEO] && !clear[AVMEDIA_TYPE_VIDEO]) ||
         (scrambled[AVMEDIA_TYPE_AUDIO] && !clear[AVMEDIA_TYPE_AUDIO]);
}

bool IsEncrypted(CInput& input, int64_t middle) {
  if (av_dict_get(input->metadata, "encryption", nullptr, 0)) return true;
  for (const AVStream* stream : std::span(input->streams, input->nb_streams)) {
    const unsigned tag = stream->codecpar->codec_tag;
    if (tag == MKTAG('d', 'r', 'm', 's') || tag == MKTAG('d', 'r', 'm', 'i') ||
        av_dict_get(stream->metadata, "enc_key_id", nullptr, 0))
      return true;
  }
  // The others tell it with each packet. They may begin in the clear.
  if (!av_match_name("mov", input->iformat->name)) return false;
  av_seek_frame(input.get(), -1, middle, AVSEEK_FLAG_BACKWARD);
  const AVOwned<AVPacket> packet = Take(av_packet_alloc());
  for (int i = 0; i < 10 && av_read_frame(input.get(), packet.get()) >= 0; ++i) {
    const bool encrypted = av_packet_get_side_data(packet.get(), AV_PKT_DATA_ENCRYPTION_INFO, nullptr);
    av_packet_unref(packet.get());
    if (encrypted) return true;
  }
  return false;
}

}  // namespace AVBased
