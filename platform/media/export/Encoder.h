#pragma once

#include <optional>
#include <string>

#include "avsrcutils/CRawVideoFrame.h"
#include "media/export/Output.h"
#include "media/export/PassLog.h"

namespace AVBased {

// Picks FFmpeg's encoder by its own name or by the codec's; throws when there is none of that kind.
const AVCodec* FindEncoder(const std::string& name, AVMediaType type);
// How we hand it pictures. None: it takes no format of ours.
std::optional<PixelFormat> EncoderFormat(const AVCodec* codec);
// Everything that a stream's description says. Throws what can't be true of any encoder.
void SetUp(AVCodecContext* encoder, const SStreamParams& wanted);

// One stream's encoder and its place in the output.
class CEncoder {
 public:
  explicit CEncoder(const AVCodec* codec) : context_(Take(avcodec_alloc_context3(codec))) {}

  AVCodecContext* operator->() { return context_.get(); }  // to set it up before Open
  const AVCodecContext* operator->() const { return context_.get(); }
  AVCodecContext* Get() { return context_.get(); }

  void Learn(CPassLog& log, AVDictionary*& options);  // before Open, to take part in several passes
  void Open(COutput& output, AVDictionary* options);  // consumes the options
  void Encode(const AVFrame* frame);                  // null: the end; writes what is ready
  void Write(AVPacket* packet);  // of this stream, encoded elsewhere, in the encoder's time

 private:
  AVOwned<AVCodecContext> context_;
  AVOwned<AVPacket> packet_ = Take(av_packet_alloc());
  COutput* output_ = nullptr;
  AVStream* stream_ = nullptr;
  CPassLog* log_ = nullptr;
};

}  // namespace AVBased
