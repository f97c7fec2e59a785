#include "media/export/dvd/GroupEncoder.h"

#include <algorithm>

#include "media/export/Output.h"

namespace AVBased {

namespace {

constexpr const char* cantEncode = "Can't encode the film";

uint16_t* FlatMatrix(int weight) {
  auto* matrix = static_cast<uint16_t*>(av_malloc_array(64, sizeof(uint16_t)));
  if (!matrix) throw std::bad_alloc();
  std::fill_n(matrix, 64, std::min(weight, 255));
  return matrix;
}

AVOwned<AVCodecContext> OpenEncoder(const AVCodecContext* film, const Quantiser& quantiser) {
  AVOwned<AVCodecContext> encoder = Take(avcodec_alloc_context3(film->codec));
  encoder->width = film->width;
  encoder->height = film->height;
  encoder->pix_fmt = film->pix_fmt;
  encoder->framerate = film->framerate;
  encoder->time_base = film->time_base;
  encoder->sample_aspect_ratio = film->sample_aspect_ratio;
  encoder->thread_count = 1;

  const bool isPal = film->framerate.den == 1 && film->framerate.num == 25;
  encoder->color_primaries = isPal ? AVCOL_PRI_BT470BG : AVCOL_PRI_SMPTE170M;
  encoder->color_trc = isPal ? AVCOL_TRC_GAMMA28 : AVCOL_TRC_SMPTE170M;
  encoder->colorspace = isPal ? AVCOL_SPC_BT470BG : AVCOL_SPC_SMPTE170M;

  // The limits are for the header only: the encoder would keep them by squeezing single pictures.
  encoder->bit_rate = film->bit_rate;
  encoder->rc_max_rate = film->rc_max_rate;
  encoder->rc_buffer_size = film->rc_buffer_size;
  encoder->rc_max_available_vbv_use = 1000;
  encoder->log_level_offset = 100;

  encoder->flags = AV_CODEC_FLAG_QSCALE | AV_CODEC_FLAG_CLOSED_GOP;
  encoder->gop_size = 600;  // never reached
  // Single B pictures gain more than 1 dB on grainy film and lose little elsewhere; pairs of them lose more.
  encoder->max_b_frames = 1;
  // Weighing each coefficient and searching longer gains 0.4 dB for twice the time, which is spent where
  // errors can be seen. Far beyond the scale's end the encoder misjudges what a bit is worth.
  const bool isCareful = quantiser.Step() >= 3 && quantiser.weight <= 32;
  encoder->trellis = isCareful;
  encoder->bidir_refine = isCareful ? 2 : 1;
  encoder->me_sub_cmp = isCareful ? FF_CMP_SATD : FF_CMP_SSE;
  encoder->inter_matrix = FlatMatrix(quantiser.weight);
  encoder->intra_matrix =
      FlatMatrix(quantiser.weight * 5 / 4);  // as fine: these values are rounded, not cut off
  encoder->intra_matrix[0] = 8;              // by the standard

  AVDictionary* options = nullptr;
  av_dict_set_int(&options, "sc_threshold", 1000000000, 0);  // no other I picture at a cut
  av_dict_set_int(&options, "intra_vlc", 1, 0);
  av_dict_set(&options, "video_format", isPal ? "pal" : "ntsc", 0);
  const int opened = avcodec_open2(encoder.get(), nullptr, &options);
  av_dict_free(&options);
  Check(opened, cantEncode);
  return encoder;
}

AVPictureType TypeAt(size_t place, size_t count) {
  if (place == 0) return AV_PICTURE_TYPE_I;
  return place % 2 == 0 || place + 1 == count ? AV_PICTURE_TYPE_P : AV_PICTURE_TYPE_B;
}

// No other picture inherits the errors of a B picture.
double Coarser(bool isB) { return isB ? 1.5 : 1; }

}  // namespace

Packets EncodeGroup(const AVCodecContext* film, const Pictures& pictures, const Quantiser& quantiser) {
  const AVOwned<AVCodecContext> encoder = OpenEncoder(film, quantiser);
  Packets packets;
  const auto encode = [&](const AVFrame* frame) {
    // A picture's quality says what a bit is worth, and its limits pin the scale. They hold for the picture
    // that is encoded next, and a B picture follows the P picture that is shown after it.
    const bool isB = !packets.empty() && packets.size() % 2 == 0;
    encoder->qmin = encoder->qmax = static_cast<int>(quantiser.scale * Coarser(isB));
    Check(avcodec_send_frame(encoder.get(), frame), cantEncode);
    for (;;) {
      AVOwned<AVPacket> packet = Take(av_packet_alloc());
      const int result = avcodec_receive_packet(encoder.get(), packet.get());
      if (result == AVERROR(EAGAIN) || result == AVERROR_EOF) return;
      Check(result, cantEncode);
      packets.push_back(std::move(packet));
    }
  };
  for (size_t i = 0; i < pictures.size(); ++i) {
    const AVOwned<AVFrame> frame = Take(av_frame_clone(pictures[quantiser.holds ? 0 : i].get()));
    frame->pts = static_cast<int64_t>(i);
    frame->pict_type = TypeAt(i, pictures.size());
    frame->quality =
        static_cast<int>(quantiser.Price() * Coarser(frame->pict_type == AV_PICTURE_TYPE_B) * FF_QP2LAMBDA);
    encode(frame.get());
  }
  encode(nullptr);
  return packets;
}

}  // namespace AVBased
