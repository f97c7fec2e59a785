/*
 * Converts to 4:2:0 in one of two ways: the shrinker gets pictures that are 4:2:0 already, and
 * libswscale does whatever it turns down. The libswscale context is kept from call to call.
 */
#include "frame/ScalerTo420.h"

extern "C" {
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

#include "KavroBased/service/Exception.h"

namespace AVBased {

void CScalerTo420::EndContext::operator()(SwsContext* context) const { sws_freeContext(context); }

void CScalerTo420::Scale(const uint8_t* const* from, const int* fromStrides, Size fromSize,
                         AVPixelFormat format, uint8_t* const* to, const int* toStrides, Size toSize) {
  if (format == AV_PIX_FMT_YUV420P && shrinker_.Shrink(from, fromStrides, fromSize, to, toStrides, toSize))
    return;
  // Released first, because sws_getCachedContext itself frees the old context or gives it back.
  context_.reset(sws_getCachedContext(context_.release(), fromSize.width, fromSize.height, format,
                                      toSize.width, toSize.height, AV_PIX_FMT_YUV420P, SWS_BICUBIC, nullptr,
                                      nullptr, nullptr));
  const char* name = av_get_pix_fmt_name(format);
  if (!context_)
    Throw(e_NotOffered, std::string("Pictures of the format ") + (name ? name : "?") + " can't be converted");
  const int* ours = sws_getCoefficients(SWS_CS_ITU601);
  // Table and range are the same on both sides, so YUV samples aren't remapped; 1 << 16 is 1.0 in
  // fixed point.
  sws_setColorspaceDetails(context_.get(), ours, 0, ours, 0, 0, 1 << 16, 1 << 16);
  if (sws_scale(context_.get(), from, fromStrides, 0, fromSize.height, to, toStrides) <= 0)
    Throw(e_General, "Can't convert the picture");
}

}  // namespace AVBased
