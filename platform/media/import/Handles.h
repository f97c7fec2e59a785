/*
 * Gives FFmpeg's C objects owners that free them by the right call, and hides where its releases
 * differ. EndAV chooses the call by the pointer's type, AVOwned carries it, and Take turns a
 * failed allocation into an exception before an owner exists. The other functions pick fields or
 * calls by library version at compile time, so that their callers are written once.
 */
#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/imgutils.h>
#include <libavutil/pixdesc.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include <memory>
#include <new>

namespace AVBased {

// unique_ptr calls these only for what isn't null. Each gets a copy of the pointer, so where
// FFmpeg nulls it through its address, only that copy changes.
struct EndAV {
  void operator()(AVCodecContext* context) const { avcodec_free_context(&context); }
  void operator()(AVCodecParameters* parameters) const { avcodec_parameters_free(&parameters); }
  void operator()(AVDictionary* texts) const { av_dict_free(&texts); }
  // An AVIOContext that was set as pb before opening stays open here. CInput therefore owns it
  // separately, declared before the context so that it is closed after it.
  void operator()(AVFormatContext* context) const { avformat_close_input(&context); }
  void operator()(AVFrame* frame) const { av_frame_free(&frame); }
  void operator()(AVIOContext* file) const { avio_closep(&file); }
  void operator()(AVPacket* packet) const { av_packet_free(&packet); }
  void operator()(SwrContext* context) const { swr_free(&context); }
  void operator()(SwsContext* context) const { sws_freeContext(context); }
};

template <class T>
using AVOwned = std::unique_ptr<T, EndAV>;

// What FFmpeg allocates is null only without memory.
template <class T>
AVOwned<T> Take(T* object) {
  if (!object) throw std::bad_alloc();
  return AVOwned<T>(object);
}

// What newer releases of FFmpeg keep elsewhere.

inline const int32_t* DisplayMatrix(const AVStream* stream) {
#if LIBAVCODEC_VERSION_INT >= AV_VERSION_INT(60, 31, 102)
  const AVPacketSideData* data = av_packet_side_data_get(
      stream->codecpar->coded_side_data, stream->codecpar->nb_coded_side_data, AV_PKT_DATA_DISPLAYMATRIX);
  // Nine 32-bit numbers take 36 bytes; a shorter entry counts as none, so callers may read all
  // nine. They belong to the stream.
  return data && data->size >= 36 ? reinterpret_cast<const int32_t*>(data->data) : nullptr;
#else
  size_t size = 0;
  const uint8_t* data = av_stream_get_side_data(stream, AV_PKT_DATA_DISPLAYMATRIX, &size);
  return data && size >= 36 ? reinterpret_cast<const int32_t*>(data) : nullptr;
#endif
}

inline int64_t DurationOf(const AVFrame* frame) {  // as the file says, in the stream's time base; 0: unknown
#if LIBAVUTIL_VERSION_INT >= AV_VERSION_INT(57, 30, 100)
  return frame->duration;
#else
  return frame->pkt_duration;
#endif
}

// What a codec takes, the usual first. The lists end with a mark of their own; null: it takes all.
struct Taken {
  const AVPixelFormat* pixels = nullptr;
  const AVSampleFormat* samples = nullptr;
  const int* sampleRates = nullptr;
  const AVChannelLayout* layouts = nullptr;
  const AVRational* frameRates = nullptr;
};

inline Taken TakenBy(const AVCodec* codec) {
#if LIBAVCODEC_VERSION_INT >= AV_VERSION_INT(61, 13, 100)
  // found stays null where a codec names no limits, which is how Taken says that it takes all. The
  // lists belong to FFmpeg and aren't freed.
  const auto list = [codec](AVCodecConfig kind) {
    const void* found = nullptr;
    avcodec_get_supported_config(nullptr, codec, kind, 0, &found, nullptr);
    return found;
  };
  return {static_cast<const AVPixelFormat*>(list(AV_CODEC_CONFIG_PIX_FORMAT)),
          static_cast<const AVSampleFormat*>(list(AV_CODEC_CONFIG_SAMPLE_FORMAT)),
          static_cast<const int*>(list(AV_CODEC_CONFIG_SAMPLE_RATE)),
          static_cast<const AVChannelLayout*>(list(AV_CODEC_CONFIG_CHANNEL_LAYOUT)),
          static_cast<const AVRational*>(list(AV_CODEC_CONFIG_FRAME_RATE))};
#else
  return {codec->pix_fmts, codec->sample_fmts, codec->supported_samplerates, codec->ch_layouts,
          codec->supported_framerates};
#endif
}

struct Fields {
  bool interlaced, topFirst;
};

inline Fields FieldsOf(const AVFrame* frame) {
#if LIBAVUTIL_VERSION_INT >= AV_VERSION_INT(58, 7, 100)
  return {(frame->flags & AV_FRAME_FLAG_INTERLACED) != 0,
          (frame->flags & AV_FRAME_FLAG_TOP_FIELD_FIRST) != 0};
#else
  return {frame->interlaced_frame != 0, frame->top_field_first != 0};
#endif
}

inline void SetFields(AVFrame* frame, Fields fields) {
#if LIBAVUTIL_VERSION_INT >= AV_VERSION_INT(58, 7, 100)
  frame->flags &= ~(AV_FRAME_FLAG_INTERLACED | AV_FRAME_FLAG_TOP_FIELD_FIRST);
  // A bool counts as 0 or 1 here, so {true, false} sets the first flag alone. Both were cleared
  // before; the frame's other flags stay.
  frame->flags |=
      fields.interlaced * AV_FRAME_FLAG_INTERLACED | fields.topFirst * AV_FRAME_FLAG_TOP_FIELD_FIRST;
#else
  frame->interlaced_frame = fields.interlaced;
  frame->top_field_first = fields.topFirst;
#endif
}

}  // namespace AVBased
