#include "media/export/Playable.h"

#include <algorithm>
#include <map>
#include <span>
#include <sstream>

#include "media/export/Output.h"
#include "media/import/Film.h"

extern "C" {
#include <libavutil/avstring.h>
}

namespace AVBased {

namespace {

constexpr int64_t tolerance = missingMs * 1000;  // µs
constexpr int64_t heardSpan = 2 * AV_TIME_BASE;  // of sound that is compared

// Begins to decode a stream of the file.
class CTaster {
 public:
  // sound: how much of it, in µs, its first seconds must hold.
  CTaster(const AVStream* stream, int enough, int64_t sound = 0)
      : type_(stream->codecpar->codec_type),
        enough_(type_ == AVMEDIA_TYPE_SUBTITLE ? 1 : enough),
        sound_(sound) {
    const AVCodec* codec = avcodec_find_decoder(stream->codecpar->codec_id);
    if (!codec) return;
    decoder_ = Take(avcodec_alloc_context3(codec));
    if (avcodec_parameters_to_context(decoder_.get(), stream->codecpar) < 0) throw std::bad_alloc();
    decoder_->pkt_timebase = stream->time_base;
    decoder_->flags2 |= AV_CODEC_FLAG2_SKIP_MANUAL;  // not every file tells what isn't to be heard
    if (avcodec_open2(decoder_.get(), codec, nullptr) < 0) decoder_.reset();
  }

  AVMediaType GetType() const { return type_; }
  const AVChannelLayout* GetSpeakers() const { return good_ > 0 ? &decoder_->ch_layout : nullptr; }

  // A packet that was cut in the wrong place may still give the first frame of those in it.
  bool IsSure() { return good_ - bad_ >= enough_ && (left_ <= 0 || !LacksSound()); }

  // µs, in its first seconds. Where clips are joined, what both hold counts once.
  int64_t GetHeard() const { return std::min(heard_, heardSpan - std::max<int64_t>(left_, 0)); }
  bool LacksSound() const {
    constexpr int64_t unnoticed = AV_TIME_BASE / 10;
    return heard_ + longest_ + unnoticed < sound_;
  }

  void Taste(AVPacket* packet, AVRational timeBase) {
    if (type_ == AVMEDIA_TYPE_SUBTITLE) return TasteSubtitle(packet);
    if (!decoder_) return;
    if (packet && packet->pts != AV_NOPTS_VALUE) {
      const int64_t time = av_rescale_q(packet->pts, timeBase, AV_TIME_BASE_Q);
      if (begin_ == AV_NOPTS_VALUE) begin_ = time;
      left_ = begin_ + heardSpan - time;
    }
    if (enough_ == 1 && !begun_ && type_ == AVMEDIA_TYPE_VIDEO) {
      // Decoders hold a picture back until they know which others come before it. One is enough here.
      begun_ = true;
      Decode(packet);
      Decode(nullptr);
      if (IsSure()) return;
      avcodec_flush_buffers(decoder_.get());
      good_ = bad_ = 0;
    }
    Decode(packet);
  }

  bool Plays() {  // at the file's end
    if (IsSure()) return true;
    if (type_ != AVMEDIA_TYPE_SUBTITLE) Taste(nullptr, {});
    return good_ > 2 * bad_;
  }

 private:
  void Decode(AVPacket* packet) {  // null: what was held back
    int result = avcodec_send_packet(decoder_.get(), packet);
    while (result >= 0) {
      result = avcodec_receive_frame(decoder_.get(), frame_.get());
      if (result < 0) break;
      ++good_;
      if (type_ == AVMEDIA_TYPE_AUDIO) Hear();
    }
    if (result != AVERROR(EAGAIN) && result != AVERROR_EOF) ++bad_;
  }

  void Hear() {
    const int64_t length = av_rescale(frame_->nb_samples, AV_TIME_BASE, std::max(frame_->sample_rate, 1));
    heard_ += std::clamp<int64_t>(left_, 0, length);
    left_ -= length;
    longest_ = std::max(longest_, length);
  }

  void TasteSubtitle(AVPacket* packet) {
    AVSubtitle subtitle;
    int got = 0;
    // Some kinds can only be copied.
    const bool good = !decoder_ || avcodec_decode_subtitle2(decoder_.get(), &subtitle, &got, packet) >= 0;
    if (got) avsubtitle_free(&subtitle);
    ++(good ? good_ : bad_);
  }

  const AVMediaType type_;
  const int enough_;  // frames
  AVOwned<AVCodecContext> decoder_;
  AVOwned<AVFrame> frame_ = Take(av_frame_alloc());
  int good_ = 0, bad_ = 0;
  bool begun_ = false;
  // In µs. left_: of the first seconds, behind the packet's start.
  const int64_t sound_;
  int64_t begin_ = AV_NOPTS_VALUE, left_ = heardSpan, heard_ = 0, longest_ = 0;
};

// Of each stream, in their order. None where one got no packets: not every file lists those.
std::vector<int64_t> SoundsOf(const AVFormatContext& written, const std::vector<SWrittenSpan>& spans) {
  std::vector<int64_t> sounds;
  for (size_t i = 0; i < spans.size(); ++i) {
    if (written.streams[i]->codecpar->codec_type != AVMEDIA_TYPE_AUDIO) continue;
    if (spans[i].IsEmpty()) return {};
    CTaster taster(written.streams[i], 1);
    for (const auto& packet : spans[i].opening) taster.Taste(packet.get(), AV_TIME_BASE_Q);
    sounds.push_back(taster.GetHeard());
  }
  return sounds;
}

// Their headers tell all that is asked here, and where each packet ends. Large pictures take a while to
// decode.
bool TellsAll(const AVInputFormat* format) {
  return av_match_name("mov", format->name) || av_match_name("matroska", format->name);
}

bool IsReadByFFmpeg(const AVOutputFormat& format) {
  if (av_find_input_format(format.name)) return true;
  std::istringstream extensions(format.extensions ? format.extensions : "");
  for (std::string extension; std::getline(extensions, extension, ',');) {
    void* at = nullptr;
    while (const AVInputFormat* reader = av_demuxer_iterate(&at))
      if (av_match_ext(("." + extension).c_str(), reader->extensions)) return true;
  }
  return false;
}

// Null when the file doesn't tell what its readers must know.
AVOwned<AVFormatContext> Open(const std::string& path, const AVOutputFormat& format,
                              const AVInputFormat* reader) {
  AVFormatContext* opened = nullptr;
  int error = avformat_open_input(&opened, ("file:" + path).c_str(), reader, nullptr);
  AVOwned<AVFormatContext> file(opened);
  if (error == AVERROR(EINVAL) || (error == AVERROR_INVALIDDATA && !IsReadByFFmpeg(format))) return nullptr;
  if (error >= 0 && !TellsAll(opened->iformat)) error = avformat_find_stream_info(opened, nullptr);
  Check(error, "The finished file can't be read");
  return file;
}

std::vector<Turn> TurnsOf(const AVFormatContext& file) {
  std::vector<Turn> turns;
  for (const AVStream* stream : std::span(file.streams, file.nb_streams))
    if (stream->codecpar->codec_type == AVMEDIA_TYPE_VIDEO) turns.push_back(ReadTurn(stream));
  return turns;
}

bool TellsOnlySomeLengths(const AVFormatContext& file) {
  const std::span streams(file.streams, file.nb_streams);
  const auto tells = [](const AVStream* stream) { return stream->duration != AV_NOPTS_VALUE; };
  return std::ranges::any_of(streams, tells) && !std::ranges::all_of(streams, tells);
}

void CheckLength(const AVFormatContext& file, const AVFormatContext& written,
                 const std::vector<SWrittenSpan>& spans) {
  if (written.oformat->flags & AVFMT_NOTIMESTAMPS || file.duration <= 0 ||
      file.duration_estimation_method == AVFMT_DURATION_FROM_BITRATE)
    return;
  SWrittenSpan all;
  for (const SWrittenSpan& span : spans) {
    all.begin = std::min(all.begin, span.begin);
    all.last = std::max(all.last, span.last);
    all.end = std::max(all.end, span.end);
  }
  // Not every file tells how long its last picture stands, or counts from its first one; and it may hide what
  // lies before 0. AVI doesn't tell how long bare samples last, and is then as long as its pictures.
  if ((file.duration + tolerance >= all.last - std::max<int64_t>(all.begin, 0) ||
       TellsOnlySomeLengths(file)) &&
      file.duration - tolerance <= all.end - std::min<int64_t>(all.begin, 0))
    return;
  Throw(e_MissingStream, "The finished file lasts " + std::to_string(file.duration / AV_TIME_BASE) +
                             " instead of " + std::to_string((all.end - all.begin) / AV_TIME_BASE) +
                             " seconds");
}

void CheckBeginning(const AVFormatContext& written, const std::vector<SWrittenSpan>& spans) {
  SWrittenSpan pictures, sound;
  for (size_t i = 0; i < spans.size(); ++i) {
    const AVMediaType type = written.streams[i]->codecpar->codec_type;
    if (type != AVMEDIA_TYPE_VIDEO && type != AVMEDIA_TYPE_AUDIO) continue;
    SWrittenSpan& first = type == AVMEDIA_TYPE_VIDEO ? pictures : sound;
    if (spans[i].begin < first.begin) first = spans[i];
  }
  if (pictures.IsEmpty() || sound.IsEmpty()) return;
  const int64_t late = pictures.begin - sound.begin,
                own = std::max<int64_t>(pictures.source - sound.source, 0);
  if (late > own + tolerance)
    Throw(e_MissingStream, "The first " + std::to_string(late / AV_TIME_BASE) +
                               " seconds of the finished file have no pictures");
}

// What is only samples doesn't tell its speakers everywhere. Players then take the usual ones.
void CheckSpeakers(const AVFormatContext& written, const std::vector<SWrittenSpan>& spans,
                   const std::vector<CTaster>& tasters) {
  auto heard = tasters.begin();
  for (size_t i = 0; i < spans.size(); ++i) {
    const AVCodecParameters& codec = *written.streams[i]->codecpar;
    if (spans[i].IsEmpty() || codec.codec_type != AVMEDIA_TYPE_AUDIO) continue;
    heard = std::find_if(heard, tasters.end(), [](const CTaster& taster) {
      return taster.GetType() == AVMEDIA_TYPE_AUDIO && taster.GetSpeakers();
    });
    if (heard == tasters.end()) return;
    const AVChannelLayout& speakers = *heard++->GetSpeakers();
    const bool named = speakers.order != AV_CHANNEL_ORDER_UNSPEC || speakers.nb_channels <= 2 ||
                       codec.ch_layout.order == AV_CHANNEL_ORDER_UNSPEC ||
                       av_get_bits_per_sample(codec.codec_id) > 0;
    if (!named || speakers.nb_channels < codec.ch_layout.nb_channels)
      Throw(e_NotOffered, std::string("The finished file doesn't tell the speakers of its ") +
                              avcodec_get_name(codec.codec_id));
  }
}

void CheckReadBy(const AVInputFormat* reader, const std::string& path, const AVFormatContext& written,
                 const std::vector<SWrittenSpan>& spans) {
  const AVOwned<AVFormatContext> file = Open(path, *written.oformat, reader);
  if (!file) return;
  const int enough = TellsAll(file->iformat) ? 1 : 5;
  std::vector<CTaster> tasters;  // of the file's streams, some of which only show on the way
  std::vector<int64_t> sounds = SoundsOf(written, spans);
  const auto addTaster = [&] {
    const AVStream* stream = file->streams[tasters.size()];
    const bool isSound = stream->codecpar->codec_type == AVMEDIA_TYPE_AUDIO && !sounds.empty();
    tasters.emplace_back(stream, enough, isSound ? sounds.front() : 0);
    if (isSound) sounds.erase(sounds.begin());
  };
  const auto findMissing = [&](bool (CTaster::*plays)()) -> const AVStream* {
    std::map<AVMediaType, int> found;
    for (CTaster& taster : tasters) found[taster.GetType()] += (taster.*plays)();
    for (size_t i = 0; i < spans.size(); ++i)
      if (!spans[i].IsEmpty() && found[written.streams[i]->codecpar->codec_type]-- <= 0)
        return written.streams[i];
    return nullptr;
  };
  const AVOwned<AVPacket> packet = Take(av_packet_alloc());
  while (findMissing(&CTaster::IsSure) && av_read_frame(file.get(), packet.get()) >= 0) {
    const auto index = static_cast<size_t>(packet->stream_index);
    while (tasters.size() <= index) addTaster();
    tasters[index].Taste(packet.get(), file->streams[index]->time_base);
    if (tasters[index].IsSure()) file->streams[index]->discard = AVDISCARD_ALL;
    av_packet_unref(packet.get());
  }
  const std::string kind = std::string("A file of the format ") + written.oformat->name;
  if (const AVStream* missing = findMissing(&CTaster::Plays))
    Throw(e_NotOffered, kind + " can't hold this " + avcodec_get_name(missing->codecpar->codec_id) +
                            ": it can't be played from there");
  if (std::ranges::any_of(tasters, &CTaster::LacksSound))
    Throw(e_NotOffered, kind + " can't hold this sound: some of it is lost there");
  CheckSpeakers(written, spans, tasters);
  if (TurnsOf(*file) != TurnsOf(written))
    Throw(e_NotOffered, kind + " can't tell that its pictures are turned");
  CheckLength(*file, written, spans);
}

}  // namespace

void SWrittenSpan::Add(const AVPacket* packet, AVRational timeBase) {
  const int64_t time = av_rescale_q(packet->pts, timeBase, AV_TIME_BASE_Q);
  begin = std::min(begin, time);
  last = std::max(last, time);
  end = std::max(end, time + av_rescale_q(packet->duration, timeBase, AV_TIME_BASE_Q));
  ++packets;
}

void SWrittenSpan::Remember(const AVPacket* sound, AVRational timeBase) {
  const int64_t time = av_rescale_q(sound->pts, timeBase, AV_TIME_BASE_Q);
  if (sound->size == 0 || (!opening.empty() && time - opening.front()->pts >= heardSpan)) return;
  opening.push_back(Take(av_packet_clone(sound)));
  av_packet_rescale_ts(opening.back().get(), timeBase, AV_TIME_BASE_Q);
}

void CheckPlayable(const std::string& path, const AVFormatContext& written,
                   const std::vector<SWrittenSpan>& spans) {
  CheckBeginning(written, spans);
  // What has no header could pass for something else, or hold something else that players know all the same.
  CBaseException failure;
  for (const AVInputFormat* reader : {av_find_input_format(written.oformat->name), {}}) {
    try {
      return CheckReadBy(reader, path, written, spans);
    } catch (const CBaseException& wrong) {
      if (failure.GetCode() == 0) failure = wrong;
    }
  }
  throw failure;
}

}  // namespace AVBased
