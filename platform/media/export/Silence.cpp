/*
 * Makes one packet of encoded silence in the same format as a given sound. SilenceFor opens an
 * encoder with the sound's parameters, feeds it a silent frame until it has given two packets, and
 * keeps the second. EncoderLike decides whether the result would fit the sound and gives null if
 * not, which SilenceFor hands on. AAC that comes without extradata also gets an ADTS header.
 */
#include "media/export/Silence.h"

#include <algorithm>

#include "media/import/Film.h"

extern "C" {
#include <libavutil/avstring.h>
#include <libavutil/opt.h>
}

namespace AVBased {

namespace {

constexpr int plainSamples = 256;  // where packets may have any length
constexpr int lowComplexity = 1;   // AAC's usual profile

AVOwned<AVCodecContext> EncoderLike(const AVCodecParameters& codec) {
  const char* name = avcodec_get_name(codec.codec_id);
  const bool plain = av_strstart(name, "pcm_", nullptr) && av_get_exact_bits_per_sample(codec.codec_id) > 0;
  const AVCodec* kind = avcodec_find_encoder(codec.codec_id);
  if (!kind || !(plain || av_match_name(name, "aac,ac3,mp2,mp3"))) return nullptr;
  AVOwned<AVCodecContext> encoder = Take(avcodec_alloc_context3(kind));
  encoder->sample_fmt = TakenBy(kind).samples[0];
  encoder->sample_rate = codec.sample_rate;
  encoder->bit_rate = codec.bit_rate;
  // Any other order, such as an unspecified one, is replaced by the usual layout for that many
  // channels.
  if (codec.ch_layout.order == AV_CHANNEL_ORDER_NATIVE)
    encoder->ch_layout = codec.ch_layout;
  else
    av_channel_layout_default(&encoder->ch_layout, codec.ch_layout.nb_channels);
  av_opt_set_int(encoder.get(), "reservoir", 0, AV_OPT_SEARCH_CHILDREN);  // MP3 borrows from earlier packets
  if (avcodec_open2(encoder.get(), kind, nullptr) < 0) return nullptr;
  if (codec.codec_id != AV_CODEC_ID_AAC) return encoder;
  // These bytes name AAC's profile, rate and channels.
  const bool alike = codec.extradata_size < 2
                         ? codec.profile == lowComplexity && codec.ch_layout.nb_channels <= 2
                         : std::equal(codec.extradata, codec.extradata + 2, encoder->extradata);
  return alike ? std::move(encoder) : nullptr;
}

// Where a file doesn't tell what kind its AAC is, each packet does.
void PutADTSHeaderInto(AVPacket* packet, const uint8_t* kind) {
  constexpr int bytes = 7;
  // Both sizes are taken first, since av_grow_packet changes packet->size.
  const int own = packet->size, all = own + bytes;
  // The bytes 0x12 0x10 give rate index 4, which is 44100 Hz, and 2 channels. Two bits are enough
  // for the channels, as EncoderLike takes no more than 2 of them without extradata.
  const int rate = (kind[0] & 7) << 1 | kind[1] >> 7, channels = kind[1] >> 3 & 3;
  const int header[bytes] = {
      0xFF, 0xF1, 0x40 | rate << 2, channels << 6 | all >> 11, all >> 3, all << 5 | 0x1F, 0xFC};
  if (av_grow_packet(packet, bytes) < 0) throw std::bad_alloc();
  // The old and the new place overlap, so the copy runs from the end.
  std::copy_backward(packet->data, packet->data + own, packet->data + all);
  std::ranges::transform(header, packet->data, [](int byte) { return static_cast<uint8_t>(byte); });
}

}  // namespace

AVOwned<AVPacket> SilenceFor(const AVCodecParameters& codec) {
  const AVOwned<AVCodecContext> encoder = EncoderLike(codec);
  if (!encoder) return nullptr;
  const AVOwned<AVFrame> frame = Take(av_frame_alloc());
  frame->format = encoder->sample_fmt;
  frame->ch_layout = encoder->ch_layout;
  // PCM encoders have no frame size of their own.
  frame->nb_samples = encoder->frame_size > 0 ? encoder->frame_size : plainSamples;
  if (av_frame_get_buffer(frame.get(), 0) < 0) throw std::bad_alloc();
  av_samples_set_silence(frame->extended_data, 0, frame->nb_samples, frame->ch_layout.nb_channels,
                         encoder->sample_fmt);
  // When there is nothing to receive, the encoder wants more input and gets the same frame again.
  // Receiving drops what the packet held, so only the second one stays.
  AVOwned<AVPacket> packet = Take(av_packet_alloc());
  // The first one tells of the encoder and its run-up.
  for (int packets = 0; packets < 2;)
    if (avcodec_receive_packet(encoder.get(), packet.get()) >= 0)
      ++packets;
    else if (avcodec_send_frame(encoder.get(), frame.get()) < 0)
      return nullptr;
  if (codec.codec_id == AV_CODEC_ID_AAC && codec.extradata_size < 2)
    PutADTSHeaderInto(packet.get(), encoder->extradata);
  packet->duration = av_rescale(frame->nb_samples, ticksPerSecond, codec.sample_rate);
  return packet;
}

}  // namespace AVBased
