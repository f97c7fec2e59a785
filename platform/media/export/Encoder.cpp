#include "media/export/Encoder.h"

#include "KavroBased/service/Exception.h"

namespace AVBased {

const AVCodec* FindEncoder(const std::string& name, AVMediaType type) {
  const AVCodec* codec = avcodec_find_encoder_by_name(name == "xvid" ? "mpeg4" : name.c_str());
  // The ones that are named as their codec may be unfinished, as those of Opus and Vorbis are.
  if (!codec || codec->capabilities & AV_CODEC_CAP_EXPERIMENTAL)
    if (const AVCodecDescriptor* descriptor = avcodec_descriptor_get_by_name(name.c_str()))
      codec = avcodec_find_encoder(descriptor->id);
  if (!codec || codec->type != type) Throw(e_NotOffered, "There is no encoder for \"" + name + "\"");
  return codec;
}

void CEncoder::Learn(CPassLog& log, AVDictionary*& options) {
  log_ = &log;
  log.BeginPass(context_.get(), options);
}

void CEncoder::Open(COutput& output, AVDictionary* options) {
  if (output.WantsGlobalHeader()) context_->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
  const std::string name = context_->codec->name;  // a refusal takes the codec away
  const int result = avcodec_open2(context_.get(), nullptr, &options);
  av_dict_free(&options);
  Check(result, ("Can't encode as " + name + " with these settings").c_str());
  output_ = &output;
  stream_ = output.Add(context_.get());
}

void CEncoder::Encode(const AVFrame* frame) {
  Check(avcodec_send_frame(context_.get(), frame), "Can't encode the film");
  for (;;) {
    const int result = avcodec_receive_packet(context_.get(), packet_.get());
    if (log_ && result != AVERROR(EAGAIN)) log_->Note(context_.get());
    if (result == AVERROR(EAGAIN) || result == AVERROR_EOF) return;
    Check(result, "Can't encode the film");
    if (packet_->duration == 0 && context_->codec_type == AVMEDIA_TYPE_VIDEO)
      packet_->duration = av_rescale_q(1, av_inv_q(context_->framerate), context_->time_base);
    Write(packet_.get());
  }
}

void CEncoder::Write(AVPacket* packet) { output_->Write(packet, context_->time_base, stream_); }

}  // namespace AVBased
