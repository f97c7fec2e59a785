/*
 * Brings each picture to the pixel format, colours and field order of its encoder. Finish converts
 * only where the format differs or the encoder wants BT.709, and otherwise labels the picture it
 * was given, in place.
 */
#include "media/export/PictureFinisher.h"

#include "media/export/Output.h"

namespace AVBased {

AVFrame* CPictureFinisher::Finish(AVFrame* picture, const AVCodecContext* encoder) {
  if (picture->format != encoder->pix_fmt || encoder->colorspace == AVCOL_SPC_BT709) {
    Convert(picture, encoder);
    picture = converted_.get();
  }
  // Set after the conversion, which starts from a blank frame and carries over just the time and
  // the picture type.
  SetFields(picture, {encoder->field_order > AV_FIELD_PROGRESSIVE, encoder->field_order == AV_FIELD_TT});
  picture->colorspace = encoder->colorspace;
  picture->color_primaries = encoder->color_primaries;
  picture->color_trc = encoder->color_trc;
  return picture;
}

void CPictureFinisher::Convert(const AVFrame* picture, const AVCodecContext* encoder) {
  if (!converter_) {
    // Made once, from the first picture, so all later ones must have the same size and format.
    converter_.reset(sws_getContext(
        picture->width, picture->height, static_cast<AVPixelFormat>(picture->format), picture->width,
        picture->height, encoder->pix_fmt, SWS_BICUBIC | SWS_ACCURATE_RND, nullptr, nullptr, nullptr));
    if (!converter_) Throw(e_NotOffered, std::string("Pictures can't be encoded as ") + encoder->codec->name);
    // Pixels come in with BT.601 coefficients and leave with those of BT.709, both in limited
    // range.
    if (encoder->colorspace == AVCOL_SPC_BT709)
      sws_setColorspaceDetails(converter_.get(), sws_getCoefficients(SWS_CS_ITU601), 0,
                               sws_getCoefficients(SWS_CS_ITU709), 0, 0, 1 << 16, 1 << 16);
  }
  av_frame_unref(converted_.get());  // the encoder may still hold the last one
  converted_->format = encoder->pix_fmt;
  converted_->width = picture->width;
  converted_->height = picture->height;
  Check(av_frame_get_buffer(converted_.get(), 0), "Can't convert the picture");
  Check(sws_scale(converter_.get(), picture->data, picture->linesize, 0, picture->height, converted_->data,
                  converted_->linesize),
        "Can't convert the picture");
  converted_->pts = picture->pts;
  converted_->pict_type = picture->pict_type;
}

}  // namespace AVBased
