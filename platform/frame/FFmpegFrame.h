#pragma once

extern "C" {
#include <libavutil/channel_layout.h>
#include <libavutil/pixfmt.h>
}

#include "avsrcutils/CRawVideoFrame.h"

// AV_PIX_FMT_NONE for a format that FFmpeg has no equal of.
inline AVPixelFormat ToAVPixelFormat(unsigned format) {
  switch (static_cast<AVBased::PixelFormat>(format)) {
    case AVBased::pfYUV420P:
      return AV_PIX_FMT_YUV420P;
    case AVBased::pfRGB24:
      return AV_PIX_FMT_RGB24;
    case AVBased::pfBGR24:
      return AV_PIX_FMT_BGR24;
    case AVBased::pfYUV422P:
      return AV_PIX_FMT_YUV422P;
    case AVBased::pfYUV444P:
      return AV_PIX_FMT_YUV444P;
    case AVBased::pfYUV410P:
      return AV_PIX_FMT_YUV410P;
    case AVBased::pfYUV411P:
      return AV_PIX_FMT_YUV411P;
    case AVBased::pfBGRA:
      return AV_PIX_FMT_BGRA;
    case AVBased::pfYUVA420P:
      return AV_PIX_FMT_YUVA420P;
    case AVBased::pfYUVA444P:
      return AV_PIX_FMT_YUVA444P;
    case AVBased::pfNone:
      break;
  }
  return AV_PIX_FMT_NONE;
}

// The speakers of sound that names none; from 9 to 15 channels are the tracks of a recorder, without any.
inline AVChannelLayout UsualSpeakers(int channels) {
  AVChannelLayout layout{};
  if (channels > 8 && channels < 16)  // FFmpeg 7 takes some for speakers of cinemas
    layout.nb_channels = channels;
  else
    av_channel_layout_default(&layout, channels);
  return layout;
}

// All that a helper passes on beside the pixels.
inline void CopyAttributes(AVBased::IRawVideoFrame* from, AVBased::CRawVideoFrame* to) {
  unsigned interval = 0;
  const unsigned count = from->GetDuplicatedCount(&interval);
  to->SetTimeStamp(from->GetTimeStamp());
  to->SetDuration(from->GetDuration());
  to->SetDuplicatedCount(count, interval);
  to->SetInterlaced(from->IsInterlaced());
  to->SetTopFieldFirst(from->IsTopFieldFirst());
  to->SetDAR(from->GetDAR());
  void* border = nullptr;
  int bytes = 0;
  from->GetBorderData(&border, &bytes);
  to->SetBorderData(border ? border : &bytes, border ? bytes : 0);  // none also replaces an older one
}
