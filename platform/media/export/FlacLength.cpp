/*
 * Counts samples by parsing each FLAC packet given to Add, without decoding it; GetHeader then
 * puts that count into a copy of the song's header, so it has to come after the last Add.
 */
#include "media/export/FlacLength.h"

#include <algorithm>

extern "C" {
#include <libavutil/intreadwrite.h>
}

namespace AVBased {

namespace {

constexpr int headerBytes = 34, toLength = 10, toSum = 18;
constexpr uint64_t length = (uint64_t{1} << 36) - 1;  // these bits of 64

}  // namespace

CFlacLength::CFlacLength(const AVCodecParameters& song)
    : codec_(Take(avcodec_alloc_context3(nullptr))), parser_(av_parser_init(song.codec_id), av_parser_close) {
  if (!parser_ || avcodec_parameters_to_context(codec_.get(), &song) < 0) throw std::bad_alloc();
  // Each packet is one whole frame. Without this the parser would look for frame borders itself
  // and hold bytes back until later packets come.
  parser_->flags |= PARSER_FLAG_COMPLETE_FRAMES;
}

void CFlacLength::Add(const AVPacket* packet) {
  uint8_t* parsed = nullptr;
  int size = 0;
  av_parser_parse2(parser_.get(), codec_.get(), &parsed, &size, packet->data, packet->size, AV_NOPTS_VALUE,
                   AV_NOPTS_VALUE, -1);
  samples_ += static_cast<uint64_t>(std::max(parser_->duration, 0));
}

AVOwned<AVPacket> CFlacLength::GetHeader() const {
  if (codec_->extradata_size < headerBytes) return nullptr;
  const uint64_t told = AV_RB64(codec_->extradata + toLength);
  if ((told & length) == samples_) return nullptr;
  AVOwned<AVPacket> packet = Take(av_packet_alloc());
  uint8_t* header = av_packet_new_side_data(packet.get(), AV_PKT_DATA_NEW_EXTRADATA, headerBytes);
  if (!header) throw std::bad_alloc();
  std::copy_n(codec_->extradata, headerBytes, header);
  // The upper 28 of the 64 bits tell the sample rate, channels and sample size and must stay; only
  // the lower 36 take the count.
  AV_WB64(header + toLength, (told & ~length) | (samples_ & length));
  std::fill(header + toSum, header + headerBytes, uint8_t{0});  // unknown
  return packet;
}

}  // namespace AVBased
