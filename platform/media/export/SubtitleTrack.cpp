/*
 * Decodes subtitles and encodes them again for another kind of file. Write keeps the decoded one
 * in shown_, because its end may only be known when the next arrives; End finishes the last. For
 * MOV text, subtitles that overlap are collected in texts_ and cut into spans that follow each
 * other, as EncodeTextsUntil moves textsFrom_ forward. Packets gather in encoded_ until
 * WriteEncoded hands them to the muxer.
 */
#include "media/export/SubtitleTrack.h"

#include <algorithm>
#include <span>

#include "media/export/CopyTrack.h"
#include "media/import/Film.h"

namespace AVBased {

namespace {

constexpr AVRational milliseconds{1, 1000};
constexpr int largest = 1 << 20;     // bytes of one subtitle
constexpr int64_t lastLasts = 5000;  // ms, when nothing ends it

bool IsText(AVCodecID codec) {
  const AVCodecDescriptor* descriptor = avcodec_descriptor_get(codec);
  return descriptor && descriptor->props & AV_CODEC_PROP_TEXT_SUB;
}

}  // namespace

CSubtitleTrack::CSubtitleTrack(COutput& output, const STrackPlan& wanted)
    : encoder_(FindEncoder(wanted.codec, AVMEDIA_TYPE_SUBTITLE)) {
  // Needs encoder_ to compare the kinds, and must come before encoder_ is opened, which takes its
  // size and styles from the decoder.
  OpenDecoder(wanted.source);
  encoder_->time_base = milliseconds;
  encoder_->width = decoder_->width;
  encoder_->height = decoder_->height;
  if (decoder_->subtitle_header) {  // the styles of texts
    encoder_->subtitle_header_size = decoder_->subtitle_header_size;
    // FFmpeg frees this with the context, so it must be a copy from FFmpeg's own allocator. The
    // extra byte keeps it terminated by zero.
    encoder_->subtitle_header = static_cast<uint8_t*>(av_mallocz(decoder_->subtitle_header_size + 1u));
    std::copy_n(decoder_->subtitle_header, decoder_->subtitle_header_size,
                NotNull(encoder_->subtitle_header));
  }
  encoder_.Open(output, nullptr);
}

void CSubtitleTrack::OpenDecoder(std::shared_ptr<const CStreamDescription> source) {
  source_ = std::move(source);
  const AVCodecID id = source_->GetCodec().codec_id;
  const AVCodec* codec = avcodec_find_decoder(id);
  // Text only becomes text and pictures only become pictures; nothing here draws or reads letters.
  if (!codec || IsText(id) != IsText(encoder_->codec->id))
    Throw(e_NotOffered, std::string("Subtitles in ") + avcodec_get_name(id) + " can't be turned into " +
                            encoder_->codec->name);
  decoder_ = Take(avcodec_alloc_context3(codec));
  Check(avcodec_parameters_to_context(decoder_.get(), &source_->GetCodec()), "Can't read the subtitles");
  decoder_->pkt_timebase = ticks;
  Check(avcodec_open2(decoder_.get(), codec, nullptr), "Can't read the subtitles");
}

void CSubtitleTrack::Write(ICompressedFrame* frame) {
  if (frame->GetSize() == 0) return;
  // The source may change midway. Only the decoder is opened anew, the encoder goes on.
  if (const CStreamDescription* from = DescriptionOf(frame); from && from != source_.get())
    OpenDecoder(from->shared_from_this());
  FillPacket(packet_.get(), frame);
  const int64_t ms = packet_->pts / audioTicksPerMs;
  // The arrival of this one ends the one that waits. That has to be encoded before decoding
  // overwrites shown_. An empty subtitle thus clears the one before it.
  Encode(ms);
  int decoded = 0;
  // A damaged one is skipped, as damaged pictures are.
  if (avcodec_decode_subtitle2(decoder_.get(), &shown_, &decoded, packet_.get()) < 0 || !decoded) return;
  shown_.pts = av_rescale_q(ms, milliseconds, AV_TIME_BASE_Q);
  // Need not wait for the next. The time passed here is not used, since Encode prefers the end
  // that the subtitle tells.
  if (TellsItsEnd(shown_)) Encode(ms);
}

// Broadcasts tell only how long a subtitle may stand if what follows it is lost.
bool CSubtitleTrack::TellsItsEnd(const AVSubtitle& subtitle) const {
  // The greatest value means that no end is known, and so does an end that isn't after the start,
  // such as 0 and 0.
  return decoder_->codec_id != AV_CODEC_ID_DVB_SUBTITLE && subtitle.end_display_time != UINT32_MAX &&
         subtitle.end_display_time > subtitle.start_display_time;
}

// A last subtitle at 60000 ms without an end stands until 65000. Afterwards textsFrom_ is at its
// greatest value, so no further text would be taken: this must be the last call.
void CSubtitleTrack::End() {
  Encode(av_rescale_q(shown_.pts, AV_TIME_BASE_Q, milliseconds) + lastLasts);
  EncodeTextsUntil(INT64_MAX);
}

// Writes the subtitle that waits, if any. The time ends it unless it tells its own end.
void CSubtitleTrack::Encode(int64_t end) {
  if (shown_.num_rects > 0) {
    const int64_t stamp = av_rescale_q(shown_.pts, AV_TIME_BASE_Q, milliseconds);
    const int64_t start = stamp + shown_.start_display_time;
    if (TellsItsEnd(shown_)) end = stamp + shown_.end_display_time;
    if (encoder_->codec_id == AV_CODEC_ID_MOV_TEXT) {
      // What stands before this start can't change any more, so it is encoded before the new text
      // joins.
      EncodeTextsUntil(start);
      for (const AVSubtitleRect* rect : std::span(shown_.rects, shown_.num_rects))
        if (rect->ass && end > textsFrom_) texts_.push_back({rect->ass, end});
    } else {
      Encode(shown_, start, end);
      // There it stands until another comes, be it an empty one.
      if (encoder_->codec_id == AV_CODEC_ID_DVB_SUBTITLE) Encode(AVSubtitle(), end, end);
      WriteEncoded();
    }
  }
  avsubtitle_free(&shown_);
}

// Encodes one packet for each span in which the same texts stand. With A from 1000 to 4000 and B
// from 2000 to 3000, B's arrival yields A until 2000; later calls yield A and B until 3000, then A
// alone until 4000.
void CSubtitleTrack::EncodeTextsUntil(int64_t time) {
  while (!texts_.empty() && textsFrom_ < time) {
    const int64_t end = std::min(time, std::ranges::min(texts_, {}, &SText::end).end);
    std::vector<std::string> lines;
    // The reset keeps the styles of one text from reaching the next. Comparing addresses finds the
    // last one even if two texts are equal.
    for (const SText& text : texts_) lines.push_back(text.line + (&text == &texts_.back() ? "" : "{\\r}\\N"));
    std::vector<AVSubtitleRect> rects(lines.size());
    std::vector<AVSubtitleRect*> list;
    for (size_t i = 0; i < lines.size(); ++i) {
      rects[i].type = SUBTITLE_ASS;
      // Only borrowed: lines, rects and list must keep their places until Encode returns, and all
      // must not be freed by FFmpeg.
      rects[i].ass = lines[i].data();
      list.push_back(&rects[i]);
    }
    AVSubtitle all{};
    all.num_rects = static_cast<unsigned>(list.size());
    all.rects = list.data();
    Encode(all, textsFrom_, end);
    textsFrom_ = end;
    std::erase_if(texts_, [&](const SText& text) { return text.end <= end; });
  }
  // Without a pause the packets stay in encoded_ for now.
  if (textsFrom_ >= time) return;
  // Only before a pause: the muxer puts a blank behind a text whose next one keeps it waiting.
  WriteEncoded();
  textsFrom_ = time;
}

// Works on a shallow copy, so the caller's times stay as they are and the rects remain the
// caller's to free.
void CSubtitleTrack::Encode(AVSubtitle subtitle, int64_t start, int64_t end) {
  subtitle.pts = av_rescale_q(start, milliseconds, AV_TIME_BASE_Q);
  subtitle.start_display_time = 0;
  // At least 1 ms, which is also what the blank for DVB gets, as it starts and ends at the same
  // time.
  subtitle.end_display_time = static_cast<uint32_t>(std::max<int64_t>(end - start, 1));
  AVOwned<AVPacket> packet = Take(av_packet_alloc());
  std::vector<uint8_t> room(largest);
  const int bytes = Check(avcodec_encode_subtitle(encoder_.Get(), room.data(), largest, &subtitle),
                          "Can't encode the subtitles");
  // This resets the packet's fields, so stamps and flags are set after it.
  Check(av_new_packet(packet.get(), bytes), "Can't encode the subtitles");
  std::copy_n(room.data(), bytes, packet->data);
  packet->pts = packet->dts = start;
  packet->duration = subtitle.end_display_time;
  packet->flags |= AV_PKT_FLAG_KEY;
  if (bytes > 0) encoded_.push_back(std::move(packet));
}

void CSubtitleTrack::WriteEncoded() {
  for (const AVOwned<AVPacket>& packet : encoded_) encoder_.Write(packet.get());
  encoded_.clear();
}

}  // namespace AVBased
