/*
 * Keeps a copy of what a file says of a stream, so that it can be compared with another or written
 * to a new file. The constructor copies codec parameters, texts and, with older FFmpeg, side data,
 * so nothing here points into the file. FromCodecData turns the plain bytes of such an object back
 * into a shared one, and Describe puts the contents into an output stream.
 */
#include "media/import/StreamDescription.h"

#include <algorithm>

#include "KavroBased/service/Exception.h"

namespace AVBased {

namespace {

AVOwned<AVDictionary> Texts(const AVDictionary* from, std::initializer_list<const char*> keys) {
  AVDictionary* texts = nullptr;
  for (const char* key : keys)
    if (const AVDictionaryEntry* text = av_dict_get(from, key, nullptr, 0))
      av_dict_set(&texts, key, text->value, 0);
  // Still null if none of the keys was found, as av_dict_set allocates on the first entry.
  return AVOwned<AVDictionary>(texts);
}

}  // namespace

CStreamDescription::CStreamDescription(const AVFormatContext* file, const AVStream* stream)
    : codec_(Take(avcodec_parameters_alloc())),
      timeBase_(stream->time_base),
      frameRate_(stream->avg_frame_rate),
      aspect_(stream->sample_aspect_ratio.num > 0 ? stream->sample_aspect_ratio
                                                  : stream->codecpar->sample_aspect_ratio),
      disposition_(stream->disposition),
      turn_(ReadTurn(stream)),
      texts_(Texts(stream->metadata, {"language", "title"})),
      fileTexts_(
          Texts(file->metadata, {"title", "artist", "album", "album_artist", "composer", "track", "disc",
                                 "genre", "date", "creation_time", "location", "comment", "copyright"})) {
  if (avcodec_parameters_copy(codec_.get(), stream->codecpar) < 0) throw std::bad_alloc();
  // Without a known start it stays 0.
  if (stream->start_time != AV_NOPTS_VALUE)
    start_ = av_rescale_q(stream->start_time, stream->time_base, AV_TIME_BASE_Q);
#if LIBAVCODEC_VERSION_INT < AV_VERSION_INT(60, 31, 102)  // newer parameters hold it
  for (int i = 0; i < stream->nb_side_data; ++i) {
    const AVPacketSideData& data = stream->side_data[i];
    sideData_.push_back({data.type, {data.data, data.data + data.size}});
  }
#endif
}

std::shared_ptr<const CStreamDescription> CStreamDescription::FromCodecData(const void* data,
                                                                            unsigned bytes) {
  // The size is all that is checked before the cast. The object must also belong to a shared_ptr,
  // or shared_from_this throws.
  if (!data || bytes != sizeof(CStreamDescription)) Throw(e_BadParameter, "Bad codec data");
  return static_cast<const CStreamDescription*>(data)->shared_from_this();
}

void CStreamDescription::Describe(AVFormatContext* file, AVStream* stream) const {
  if (avcodec_parameters_copy(stream->codecpar, codec_.get()) < 0) throw std::bad_alloc();
  stream->time_base = timeBase_;
  stream->avg_frame_rate = frameRate_;
  // Comes after the copy of the parameters, which would overwrite the aspect with the codec's own.
  stream->sample_aspect_ratio = stream->codecpar->sample_aspect_ratio = aspect_;
  stream->disposition = disposition_;
  av_dict_copy(&stream->metadata, texts_.get(), 0);
  // Texts that the file already has stay, so where several streams are described to one file, the
  // first to bring a title wins.
  av_dict_copy(&file->metadata, fileTexts_.get(), AV_DICT_DONT_OVERWRITE);
#if LIBAVCODEC_VERSION_INT < AV_VERSION_INT(60, 31, 102)
  for (const SSideData& data : sideData_)
    if (uint8_t* copy = av_stream_new_side_data(stream, data.type, data.bytes.size()))
      std::ranges::copy(data.bytes, copy);
#endif
}

// Time base, frame rate and texts may differ, since they don't matter here. For subtitles the same
// codec is enough.
bool CStreamDescription::Continues(const CStreamDescription& other) const {
  const AVCodecParameters &a = *codec_, &b = *other.codec_;
  if (a.codec_id != b.codec_id) return false;
  if (a.codec_type == AVMEDIA_TYPE_SUBTITLE) return true;
  // A file tells once how its pictures are turned and stretched.
  const auto shape = [](AVRational aspect) { return aspect.num > 0 ? av_q2d(aspect) : 1; };
  // An unknown aspect counts as square: 0:1 continues 1:1, and 16:11 continues 32:22, but not 1:1.
  if (turn_ != other.turn_ || shape(aspect_) != shape(other.aspect_)) return false;
  // The extradata must agree in length and in each byte, as it holds the setup of the decoder.
  return a.width == b.width && a.height == b.height && a.format == b.format &&
         a.sample_rate == b.sample_rate && a.ch_layout.nb_channels == b.ch_layout.nb_channels &&
         std::equal(a.extradata, a.extradata + a.extradata_size, b.extradata, b.extradata + b.extradata_size);
}

}  // namespace AVBased
