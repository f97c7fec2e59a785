/*
 * Lets libheif decode HEVC through FFmpeg. libheif calls the functions in the table that Describe
 * fills: Begin makes a byte buffer, Push adds coded parts to it, Decode turns the whole buffer
 * into one picture, and End frees it. The buffer is the only state that the calls share, and it
 * must hold the complete picture before Decode, which sends it to FFmpeg as a single packet.
 */
#include <libheif/heif_plugin.h>

#include <cstring>
#include <iterator>
#include <vector>

#include "media/import/Handles.h"

// libheif's usual decoder of HEVC gives photos in 4:4:4 false colours, and phones write edited ones so. With
// this plug-in FFmpeg decodes them, and all others.

namespace {

using AVBased::AVOwned;
using AVBased::Take;
using Bytes = std::vector<uint8_t>;

constexpr heif_error success{heif_error_Ok, heif_suberror_Unspecified, "Success"};
constexpr heif_error failure{heif_error_Decoder_plugin_error, heif_suberror_Unspecified,
                             "FFmpeg can't decode the picture"};

heif_error Begin(void** bytes) {
  *bytes = new Bytes;
  return success;
}

void End(void* bytes) { delete static_cast<Bytes*>(bytes); }

// Before each part stands its length; the decoder wants a mark there. No picture is coded with many
// zeros in a row: they are room that was made for a copy, and would become green.
heif_error Push(void* bytes, const void* data, size_t size) {
  constexpr uint8_t mark[] = {0, 0, 0, 1}, room[512] = {};
  auto* all = static_cast<Bytes*>(bytes);
  const auto* part = static_cast<const uint8_t*>(data);
  // A round takes a big-endian length of four bytes and the part behind it: 00 00 00 05 and five
  // bytes are stored as 00 00 00 01 and the same five, and size falls from 9 to 0. A break, or one
  // to four bytes left over, keeps size above 0, which means failure.
  while (size > sizeof mark) {
    const size_t length = size_t(part[0]) << 24 | part[1] << 16 | part[2] << 8 | part[3];
    part += sizeof mark;
    size -= sizeof mark;
    // The length is compared first, or memmem would read beyond the data.
    if (length > size || memmem(part, length, room, sizeof room)) break;
    all->insert(all->end(), mark, std::end(mark));
    all->insert(all->end(), part, part + length);
    part += length;
    size -= length;
  }
  return size ? failure : success;
}

AVOwned<AVFrame> DecodeFrame(Bytes& bytes) {
  const auto codec = Take(avcodec_alloc_context3(avcodec_find_decoder(AV_CODEC_ID_HEVC)));
  codec->thread_count = 1;  // a photo's tiles are decoded side by side already
  codec->flags |= AV_CODEC_FLAG_UNALIGNED;
  const auto packet = Take(av_packet_alloc());
  auto frame = Take(av_frame_alloc());
  // Set before the buffer grows, so that the zeros FFmpeg needs behind its input don't count as
  // data. The pointer is taken afterwards, because growing may move the bytes.
  packet->size = static_cast<int>(bytes.size());
  bytes.resize(bytes.size() + AV_INPUT_BUFFER_PADDING_SIZE);
  packet->data = bytes.data();
  // The null packet says that nothing more follows; without it the decoder may hold the frame back
  // and wait for further input.
  if (avcodec_open2(codec.get(), nullptr, nullptr) < 0 ||
      avcodec_send_packet(codec.get(), packet.get()) < 0 || avcodec_send_packet(codec.get(), nullptr) < 0 ||
      avcodec_receive_frame(codec.get(), frame.get()) < 0)
    return nullptr;
  return frame;
}

// The numbers pass unchanged, since FFmpeg and libheif use the same standard code points: 18 is
// HLG in both.
void TellColours(heif_image* image, const AVFrame& frame) {
  heif_color_profile_nclx* colours = heif_nclx_color_profile_alloc();
  // What these don't know stays unspecified.
  heif_nclx_color_profile_set_color_primaries(colours, static_cast<uint16_t>(frame.color_primaries));
  heif_nclx_color_profile_set_transfer_characteristics(colours, static_cast<uint16_t>(frame.color_trc));
  heif_nclx_color_profile_set_matrix_coefficients(colours, static_cast<uint16_t>(frame.colorspace));
  colours->full_range_flag = frame.color_range == AVCOL_RANGE_JPEG;
  heif_image_set_nclx_color_profile(image, colours);
  heif_nclx_color_profile_free(colours);
}

heif_error Decode(void* bytes, heif_image** image) {
  const AVOwned<AVFrame> frame = DecodeFrame(*static_cast<Bytes*>(bytes));
  if (!frame) return failure;
  const AVPixFmtDescriptor& format = *av_pix_fmt_desc_get(static_cast<AVPixelFormat>(frame->format));
  const bool isGrey = format.nb_components == 1;
  // Height is asked first, because 4:2:0 halves both directions while 4:2:2 halves only the width.
  const heif_chroma chroma = isGrey                 ? heif_chroma_monochrome
                             : format.log2_chroma_h ? heif_chroma_420
                             : format.log2_chroma_w ? heif_chroma_422
                                                    : heif_chroma_444;
  heif_error error =
      heif_image_create(frame->width, frame->height,
                        isGrey ? heif_colorspace_monochrome : heif_colorspace_YCbCr, chroma, image);
  for (int i = 0; i < format.nb_components && error.code == heif_error_Ok; ++i) {
    const auto channel = static_cast<heif_channel>(heif_channel_Y + i);
    // Halved sizes round up: 1001 columns have 501 colour samples, which take 1002 bytes a row
    // above 8 bits.
    const int width = i ? AV_CEIL_RSHIFT(frame->width, format.log2_chroma_w) : frame->width;
    const int height = i ? AV_CEIL_RSHIFT(frame->height, format.log2_chroma_h) : frame->height;
    error = heif_image_add_plane(*image, channel, width, height, format.comp[i].depth);
    if (error.code != heif_error_Ok) break;
    int stride = 0;
    uint8_t* plane = heif_image_get_plane(*image, channel, &stride);
    av_image_copy_plane(plane, stride, frame->data[i], frame->linesize[i],
                        width * (format.comp[i].depth > 8 ? 2 : 1), height);
  }
  if (error.code == heif_error_Ok) TellColours(*image, *frame);
  return error;
}

heif_decoder_plugin Describe() {
  heif_decoder_plugin decoder{};
  decoder.plugin_api_version = 3;
  decoder.id_name = "ffmpeg";
  decoder.get_plugin_name = [] { return "FFmpeg"; };
  decoder.does_support_format = [](heif_compression_format format) {
    constexpr int usual = 100;
    // libheif prefers the decoder with the highest number, so 200 goes before the usual 100.
    return format == heif_compression_HEVC ? 2 * usual : 0;
  };
  decoder.new_decoder = Begin;
  decoder.free_decoder = End;
  decoder.push_data = Push;
  decoder.decode_image = Decode;
#if LIBHEIF_NUMERIC_VERSION >= 0x01150000  // 1.21
  decoder.plugin_api_version = 5;
  decoder.new_decoder2 = [](void** bytes, const heif_decoder_plugin_options*) { return Begin(bytes); };
  // Nothing is left to do here, since Decode itself tells FFmpeg where the data ends.
  decoder.flush_data = [](void*) { return success; };
#endif
  return decoder;
}

// Filled while the library is being loaded, thus before libheif can follow the pointer in
// plugin_info.
const heif_decoder_plugin decoder = Describe();

}  // namespace

// libheif looks this up by its name, so it must stay unmangled and visible. The extern also
// matters because a const at this level would otherwise be local to the file.
extern "C" __attribute__((visibility("default")))
const heif_plugin_info plugin_info{1, heif_plugin_type_decoder, &decoder, nullptr};
