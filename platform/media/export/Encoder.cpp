#include "media/export/Encoder.h"

#include <cmath>
#include <cstdio>

#include "KavroBased/service/Exception.h"
#include "frame/FFmpegFrame.h"

namespace AVBased {

namespace {

// All that MPEG-1 and MPEG-2 have. What their encoders list beside them is no standard, and refused by some.
constexpr AVRational mpegRates[] = {{60, 1}, {60000, 1001}, {50, 1},       {30, 1}, {30000, 1001},
                                    {25, 1}, {24, 1},       {24000, 1001}, {0, 0}};

// The slowest of them at which each picture stands equally long; else the rate itself.
double RepeatedForMPEG(double rate) {
  for (double repeated = rate; repeated < 61; repeated += rate)
    for (const AVRational& own : mpegRates)
      if (own.num > 0 && std::abs(repeated / av_q2d(own) - 1) < 0.0005) return av_q2d(own);
  return rate;
}

// Tapes have one size, one rate and mostly one kind of pixels for each television system.
bool IsNTSCTape(const AVCodec* codec, int height) {
  return codec->id == AV_CODEC_ID_DVVIDEO && height == 480;
}

// The encoder's own rate next to the one asked for; film and NTSC rates are often rounded.
AVRational ExactRate(const AVCodec* codec, double rate, int height) {
  if (!(rate >= 1 && rate <= 120)) Throw(e_BadParameter, "Bad frame rate");
  if (IsNTSCTape(codec, height)) return {30000, 1001};
  if (codec->id == AV_CODEC_ID_DVVIDEO && height == 576) return {25, 1};
  const bool isMPEG = codec->id == AV_CODEC_ID_MPEG1VIDEO || codec->id == AV_CODEC_ID_MPEG2VIDEO;
  if (isMPEG) rate = RepeatedForMPEG(rate);
  const int whole = static_cast<int>(std::lround(rate));
  AVRational exact = av_d2q(rate, 65535);  // MPEG-4 counts no finer
  if (std::abs(rate - whole) < 0.001)
    exact = {whole, 1};
  else if (std::abs(rate - whole / 1.001) < 0.005)
    exact = {whole * 1000, 1001};
  const AVRational* own = isMPEG ? mpegRates : TakenBy(codec).frameRates;
  return own ? own[av_find_nearest_q_idx(exact, own)] : exact;
}

AVRational SampleAspect(const char* display, int width, int height) {
  int x = 0, y = 0;
  if (!display || std::sscanf(display, "%d:%d", &x, &y) != 2 || x <= 0 || y <= 0) return {1, 1};
  AVRational aspect;
  av_reduce(&aspect.num, &aspect.den, int64_t{x} * height, int64_t{y} * width, 1 << 16);
  return aspect;
}

}  // namespace

const AVCodec* FindEncoder(const std::string& name, AVMediaType type) {
  const AVCodec* codec = avcodec_find_encoder_by_name(name == "xvid" ? "mpeg4" : name.c_str());
  // The ones that are named as their codec may be unfinished, as those of Opus and Vorbis are.
  if (!codec || codec->capabilities & AV_CODEC_CAP_EXPERIMENTAL)
    if (const AVCodecDescriptor* descriptor = avcodec_descriptor_get_by_name(name.c_str()))
      codec = avcodec_find_encoder(descriptor->id);
  if (!codec || codec->type != type) Throw(e_NotOffered, "There is no encoder for \"" + name + "\"");
  return codec;
}

std::optional<PixelFormat> EncoderFormat(const AVCodec* codec) {
  if (codec->id == AV_CODEC_ID_MJPEG) return std::nullopt;  // it lists them, but wants the full range
  const AVPixelFormat* const pixels = TakenBy(codec).pixels;
  for (const PixelFormat format : {pfYUV420P, pfYUV422P, pfYUV444P, pfYUV411P, pfBGRA, pfRGB24})
    for (const AVPixelFormat* taken = pixels; !taken || *taken != AV_PIX_FMT_NONE; ++taken)
      if (!taken || *taken == ToAVPixelFormat(format)) return format;
  return std::nullopt;
}

void SetUp(AVCodecContext* encoder, const SStreamParams& wanted) {
  const AVCodec* codec = encoder->codec;
  if (codec->capabilities & AV_CODEC_CAP_EXPERIMENTAL)  // the only one for what was asked for
    encoder->strict_std_compliance = FF_COMPLIANCE_EXPERIMENTAL;
  if (wanted.type == stAudio) {
    encoder->sample_rate = wanted.sampleRate;
    encoder->bit_rate = wanted.bitRate;
    const AVSampleFormat* const samples = TakenBy(codec).samples;
    encoder->sample_fmt = samples ? samples[0] : AV_SAMPLE_FMT_FLT;
    encoder->time_base = {1, encoder->sample_rate};
    if (encoder->sample_rate <= 0 ||
        av_channel_layout_from_mask(&encoder->ch_layout, static_cast<uint64_t>(wanted.layout)) < 0 ||
        encoder->ch_layout.nb_channels != wanted.channels)
      Throw(e_BadParameter, "Bad sound parameters");
    return;
  }
  if (wanted.width < 2 || wanted.height < 2) Throw(e_BadParameter, "Bad picture size");
  const std::optional<PixelFormat> format = EncoderFormat(codec);
  encoder->width = wanted.width;
  encoder->height = wanted.height;
  encoder->pix_fmt = format ? ToAVPixelFormat(*format) : TakenBy(codec).pixels[0];
  if (IsNTSCTape(codec, wanted.height)) encoder->pix_fmt = AV_PIX_FMT_YUV411P;
  encoder->framerate = ExactRate(codec, wanted.frameRate, wanted.height);
  encoder->time_base = av_inv_q(encoder->framerate);
  encoder->sample_aspect_ratio = SampleAspect(wanted.aspect.c_str(), encoder->width, encoder->height);
  encoder->bit_rate = int64_t{wanted.bitRate} * 1000;
  // DNxHD's files always tell the colours of high definition.
  encoder->colorspace = codec->id == AV_CODEC_ID_DNXHD ? AVCOL_SPC_BT709 : AVCOL_SPC_SMPTE170M;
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

void CEncoder::Write(AVPacket* packet) {
  output_->Expect(packet, context_->time_base, stream_);
  output_->Write(packet, context_->time_base, stream_);
}

}  // namespace AVBased
