#include "media/export/Output.h"

#include <sys/stat.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <span>
#include <utility>

#include "media/export/Units.h"
#include "media/import/Film.h"

extern "C" {
#include <libavutil/avstring.h>
}

namespace AVBased {

namespace {

constexpr const char* programStreams = "mpeg,vob,dvd,vcd,svcd";
constexpr int streamBuffer = 256 * 1024;
constexpr int64_t longestWait = 10 * AV_TIME_BASE;  // for a stream that may have nothing to say

template <class Byte>  // const since FFmpeg 7
int WriteStream(void* stream, Byte* data, int bytes) {
  auto* to = static_cast<KavroBased::IKavroStream*>(stream);
  for (int done = 0; done < bytes;) {
    const long written = to->Write(data + done, static_cast<unsigned long>(bytes - done));
    if (written <= 0) return AVERROR(EIO);
    done += static_cast<int>(written);
  }
  return bytes;
}

int64_t SeekStream(void* stream, int64_t offset, int origin) {
  auto* in = static_cast<KavroBased::IKavroStream*>(stream);
  return origin == AVSEEK_SIZE ? in->GetSize() : in->Seek(offset, origin & ~AVSEEK_FORCE);
}

// A film that is being read would be emptied by writing to it, whatever name it goes by.
void RefuseOpenFile(const std::string& path) {
  struct stat target, open;
  if (::stat(path.c_str(), &target) != 0 || !S_ISREG(target.st_mode)) return;
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd"))
    if (::stat(entry.path().c_str(), &open) == 0 && open.st_dev == target.st_dev &&
        open.st_ino == target.st_ino)
      Throw(e_FileOperation, path + " is being read, so it can't be written");
}

// MPEG's muxers take any bytes, and write a stream that no player knows.
bool Holds(const AVOutputFormat* format, const AVCodecParameters& codec) {
  const char* name = avcodec_get_name(codec.codec_id);
  if (av_match_name(format->name, "mp4,ipod,webm"))
    return avformat_query_codec(format, codec.codec_id, FF_COMPLIANCE_NORMAL) != 0;
  // AVI takes all packets of a sound to be equally long.
  if (av_match_name(format->name, "avi") && codec.codec_id == AV_CODEC_ID_VORBIS) return false;
  // Pictures without a code would pass for bare pixels.
  if (av_match_name(format->name, "avi") && codec.codec_type == AVMEDIA_TYPE_VIDEO)
    return codec.codec_tag != 0 || codec.codec_id == AV_CODEC_ID_RAWVIDEO ||
           av_codec_get_tag(format->codec_tag, codec.codec_id) != 0;
  if (av_match_name(format->name, "mpegts"))
    return av_match_name(name,
                         "mpeg1video,mpeg2video,mpeg4,h264,hevc,vc1,mp2,mp3,aac,aac_latm,ac3,eac3,dts,truehd,"
                         "opus,s302m,dvb_subtitle,dvb_teletext");
  if (!av_match_name(format->name, programStreams)) return true;
  if (av_match_name(name, "h264,hevc")) return LengthBytes(codec) == 0;
  return av_match_name(name, "mpeg1video,mpeg2video,mpeg4,mp2,mp3,ac3,dts,pcm_s16be,pcm_dvd,dvd_subtitle");
}

// One stamp that doesn't rise makes a muxer refuse the film. They happen where clips are joined. Some take
// equal ones, and count so coarsely that short packets of sound need them.
void KeepRising(AVPacket* packet, int64_t last, const AVStream* stream, const AVOutputFormat* format) {
  const bool isSound = stream->codecpar->codec_type == AVMEDIA_TYPE_AUDIO;
  const int64_t next = isSound && format->flags & AVFMT_TS_NONSTRICT ? last : last + 1;
  if (last == AV_NOPTS_VALUE || packet->dts == AV_NOPTS_VALUE || packet->dts >= next) return;
  if (av_rescale_q(last - packet->dts, stream->time_base, AV_TIME_BASE_Q) > longestWait)
    Throw(e_MissingStream,
          std::string("The film's times run backwards, or are too close for the format ") + format->name);
  packet->dts = next;
  packet->pts = std::max(packet->pts, packet->dts);
}

// Matroska's readers take Opus's run-up off its stamps. Only FFmpeg 6 and later put it on.
void AddCodecDelay(AVPacket* packet, AVRational timeBase, const AVOutputFormat* format,
                   const AVCodecParameters& codec) {
  if (LIBAVFORMAT_VERSION_MAJOR >= 60 || codec.codec_id != AV_CODEC_ID_OPUS ||
      !av_match_name(format->name, "matroska,webm"))
    return;
  const int64_t delay = av_rescale_q(codec.initial_padding, {1, 48000}, timeBase);
  packet->pts += delay;
  packet->dts += delay;
}

// In bits/s, before any sound is there to tell. Lossless codecs don't know theirs.
double ExpectedRate(const AVCodecParameters& sound) {
  constexpr double perSample = 16;
  return sound.bit_rate > 0 ? static_cast<double>(sound.bit_rate)
                            : perSample * sound.sample_rate * sound.ch_layout.nb_channels;
}

}  // namespace

int Check(int result, const char* what, std::source_location where) {
  if (result >= 0) return result;
  char reason[AV_ERROR_MAX_STRING_SIZE] = {};
  av_strerror(result, reason, sizeof reason);
  Throw(result == AVERROR(ENOMEM) ? e_NoMemory : e_FileOperation, std::string(what) + ": " + reason, where);
}

COutput::COutput(const std::string& container, const std::string& path) {
  Make(container, path);
  RefuseOpenFile(path);
  file_.emplace(path);
  Check(avio_open(&context_->pb, ("file:" + file_->GetPath()).c_str(), AVIO_FLAG_WRITE),
        ("Can't write " + path).c_str());
}

COutput::COutput(const std::string& container, KavroBased::IKavroStream* stream) {
  Make(container, "");
  auto* buffer = static_cast<uint8_t*>(av_malloc(streamBuffer));
  context_->pb = avio_alloc_context(buffer, streamBuffer, 1, stream, nullptr, WriteStream,
                                    stream->IsStream() ? nullptr : SeekStream);
  if (!context_->pb) {
    av_free(buffer);
    throw std::bad_alloc();
  }
}

void COutput::Make(const std::string& container, const std::string& path) {
  AVFormatContext* made = nullptr;
  avformat_alloc_output_context2(&made, nullptr, container.empty() ? nullptr : container.c_str(),
                                 path.c_str());
  if (!made) Throw(e_BadParameter, "There is no file format for " + (container.empty() ? path : container));
  context_.reset(made);
  // Playlists and series of pictures write files under names of their own, over whatever is there.
  if (made->oformat->flags & AVFMT_NOFILE)
    Throw(e_BadParameter, std::string("The format ") + made->oformat->name + " is not one file");
  context_->flush_packets = 0;
  isDVD_ = std::string_view(context_->oformat->name) == "dvd";
}

COutput::~COutput() {
  if (file_) {
    avio_closep(&context_->pb);
  } else {
    av_freep(&context_->pb->buffer);
    avio_context_free(&context_->pb);
  }
}

bool COutput::IsFlac() const { return av_match_name(context_->oformat->name, "flac"); }

bool COutput::IsBroadcast() const {
  return av_match_name(context_->oformat->name, "mpegts") ||
         av_match_name(context_->oformat->name, programStreams);
}

bool COutput::TellsWhenToShow() const { return !av_match_name(context_->oformat->name, "avi"); }

bool COutput::TellsPadding() const { return av_match_name(context_->oformat->name, "matroska,webm"); }

bool COutput::TakesUnevenPictures() const {
  return av_match_name(context_->oformat->name, "mp4,mov,ipod,3gp,matroska,flv,mpegts");
}

AVStream* COutput::NewStream() {
  AVStream* stream = avformat_new_stream(context_.get(), nullptr);
  if (!stream) throw std::bad_alloc();
  progress_.emplace_back();
  return stream;
}

AVStream* COutput::Add(const AVCodecContext* encoder) {
  AVStream* stream = NewStream();
  if (encoder->codec_type == AVMEDIA_TYPE_SUBTITLE) fedEvenly_ = false;
  Check(avcodec_parameters_from_context(stream->codecpar, encoder), "Can't describe the stream");
#if LIBAVCODEC_VERSION_INT < AV_VERSION_INT(60, 31, 102)   // later the parameters hold it
  for (int i = 0; i < encoder->nb_coded_side_data; ++i) {  // among it the buffer size that a DVD tells
    const AVPacketSideData& data = encoder->coded_side_data[i];
    if (uint8_t* copy = av_stream_new_side_data(stream, data.type, data.size))
      std::copy_n(data.data, data.size, copy);
  }
#endif
  stream->time_base = encoder->time_base;
  stream->avg_frame_rate = encoder->framerate;
  stream->sample_aspect_ratio = encoder->sample_aspect_ratio;
  return stream;
}

AVStream* COutput::Add(const CStreamDescription& copied) {
  AVStream* stream = NewStream();
  fedEvenly_ = false;
  copied.Describe(context_.get(), stream);
  progress_.back().span.source = copied.GetStart();
  // The code of one kind of file may mean nothing in another.
  AVCodecParameters& codec = *stream->codecpar;
  if (av_codec_get_id(context_->oformat->codec_tag, codec.codec_tag) != codec.codec_id) codec.codec_tag = 0;
  // Else AVI times the blocks of ADPCM by a bit rate that files often tell wrongly.
  if (codec.frame_size == 0 && av_strstart(avcodec_get_name(codec.codec_id), "adpcm_", nullptr))
    codec.frame_size = av_get_audio_frame_duration2(&codec, codec.block_align);
  // AVI's usual one promises start codes.
  if (!TellsWhenToShow() && codec.codec_id == AV_CODEC_ID_H264 && LengthBytes(codec) > 0)
    codec.codec_tag = MKTAG('a', 'v', 'c', '1');
  return stream;
}

void COutput::Label(const SStreamParams& wanted) {
  AVStream* stream = context_->streams[context_->nb_streams - 1];
  if (!wanted.language.empty()) av_dict_set(&stream->metadata, "language", wanted.language.c_str(), 0);
  // Other kinds of file name their codecs in ways of their own.
  if (wanted.fourCC == 0 || !av_match_name(context_->oformat->name, "mov,mp4,ipod,3gp,avi,asf")) return;
  stream->codecpar->codec_tag = wanted.fourCC;
  context_->strict_std_compliance = FF_COMPLIANCE_UNOFFICIAL;  // else the muxer puts its own choice there
}

void COutput::AddChapters(const std::vector<SChapterParams>& chapters) {
  for (const SChapterParams& wanted : chapters) {
    if (wanted.start < 0 || wanted.end < wanted.start)
      Throw(e_BadParameter, "Bad times of the chapter \"" + wanted.name + "\"");
    auto* chapter = static_cast<AVChapter*>(av_mallocz(sizeof(AVChapter)));
    if (!chapter || av_dynarray_add_nofree(&context_->chapters,
                                           reinterpret_cast<int*>(&context_->nb_chapters), chapter) < 0) {
      av_free(chapter);
      throw std::bad_alloc();
    }
    *chapter = {context_->nb_chapters, {1, 1000}, wanted.start, wanted.end, nullptr};
    av_dict_set(&chapter->metadata, "title", wanted.name.c_str(), 0);
    if (!wanted.language.empty()) av_dict_set(&chapter->metadata, "language", wanted.language.c_str(), 0);
  }
}

void COutput::Begin() {
  if (context_->nb_streams == 0) Throw(e_BadParameter, "There is no stream to write");
  const auto needsClock = [&](const AVStream* stream) {
    const AVCodecParameters& codec = *stream->codecpar;
    return codec.codec_type == AVMEDIA_TYPE_AUDIO && (!fedEvenly_ || CSoundClock::IsNeededBy(codec.codec_id));
  };
  if (!TellsWhenToShow() &&
      std::any_of(context_->streams, context_->streams + context_->nb_streams, needsClock))
    clock_.emplace(context_.get());
  else
    WriteHeader();
}

void COutput::WriteHeader() {
  begun_ = true;
  const std::string file = std::string("file of the format ") + context_->oformat->name;
  std::string codecs;
  for (AVStream* stream : std::span(context_->streams, context_->nb_streams)) {
    const std::string codec = avcodec_get_name(stream->codecpar->codec_id);
    if (!Holds(context_->oformat, *stream->codecpar))
      Throw(e_NotOffered, "A " + file + " can't hold " + codec);
    // In MP4 FFmpeg calls these an experiment, but players have long known them.
    if (stream->codecpar->codec_id == AV_CODEC_ID_FLAC || stream->codecpar->codec_id == AV_CODEC_ID_TRUEHD)
      context_->strict_std_compliance = FF_COMPLIANCE_EXPERIMENTAL;
    if (clock_) stream->time_base = clock_->TimeBaseFor(stream);
    codecs += (codecs.empty() ? " with " : ", ") + codec;
  }
  AVDictionary* options = nullptr;
  if (isDVD_) {
    context_->packet_size = 2048;
    context_->max_delay = 700000;  // µs
    av_dict_set_int(&options, "muxrate", 10080000, 0);
  }
  // 0 waits for the other stream, however late it is, and holds all packets until then. A disc's pictures
  // are long under way, since their encoder looks ahead.
  context_->max_interleave_delta = fedEvenly_ ? 0 : isDVD_ ? 6 * longestWait : longestWait;
  const int result = avformat_write_header(context_.get(), &options);
  av_dict_free(&options);
  Check(result, ("Can't begin a " + file + codecs).c_str());
}

// What is made from a picture that is shown later comes right behind that one, so a film can only end where
// the next picture is shown after all others.
bool COutput::Takes(const AVPacket* picture, AVRational timeBase) {
  const int64_t from = av_rescale_q(picture->pts, timeBase, AV_TIME_BASE_Q);
  if (fullAt_ < 0 && from >= shownUntil_) {
    largestGroup_ = std::max(largestGroup_, size_ - std::exchange(groupFrom_, size_));
    if (shownUntil_ > 0 &&
        GetRoom(static_cast<double>(shownUntil_) / 1000) < std::max<int64_t>(largestGroup_, picture->size))
      fullAt_ = static_cast<int>((shownUntil_ + 999) / 1000);
  }
  if (fullAt_ >= 0) return from < shownUntil_;
  shownUntil_ =
      std::max(shownUntil_, av_rescale_q(picture->pts + picture->duration, timeBase, AV_TIME_BASE_Q));
  return true;
}

// Beside all sound up to that time, which follows the pictures and waits in its encoder.
int64_t COutput::GetRoom(double untilMs) const {
  constexpr unsigned enough = 500;  // ms that tell a rate
  double rest = 0;
  for (size_t i = 0; i < progress_.size(); ++i) {
    const AVCodecParameters& codec = *context_->streams[i]->codecpar;
    if (codec.codec_type != AVMEDIA_TYPE_AUDIO) continue;
    const auto bytes = static_cast<double>(progress_[i].bytes);
    const unsigned ms = progress_[i].ms;
    const double perMs = ms >= enough ? bytes / ms : ExpectedRate(codec) / 8000;
    rest += std::max(perMs * untilMs - bytes, 0.0);
  }
  return static_cast<int64_t>(largest_) - size_ - std::llround(rest);
}

bool COutput::HasRoomForSound(double untilMs) const { return GetRoom(untilMs) > 0; }

void COutput::Expect(const AVPacket* packet, AVRational timeBase, const AVStream* stream) {
  if (stream->codecpar->codec_type == AVMEDIA_TYPE_AUDIO)
    progress_.at(static_cast<size_t>(stream->index)).span.Remember(packet, timeBase);
}

void COutput::Write(AVPacket* packet, AVRational timeBase, const AVStream* stream) {
  constexpr int indexEntry = 24;  // bytes, of the index that comes last
  Progress& progress = progress_.at(static_cast<size_t>(stream->index));
  const int size = packet->size;
  const int64_t end = packet->pts + packet->duration;
  const auto ms = static_cast<unsigned>(std::max<int64_t>(0, av_rescale_q(end, timeBase, {1, 1000})));
  packet->stream_index = stream->index;
  {
    std::lock_guard lock(mutex_);
    if (IsLimited() && stream->codecpar->codec_type == AVMEDIA_TYPE_VIDEO && !Takes(packet, timeBase))
      return av_packet_unref(packet);
    if (clock_) {
      av_packet_rescale_ts(packet, timeBase, ticks);
      clock_->Put(packet);
      WriteDue();
    } else {
      Mux(packet, timeBase);
    }
    payload_ += size;
    overhead_ = static_cast<uint64_t>(std::max<int64_t>(avio_tell(context_->pb) - payload_, 0));
    index_ += indexEntry;
    size_ = payload_ + static_cast<int64_t>(overhead_) + index_;
  }
  progress.bytes += static_cast<unsigned>(size);
  progress.ms = std::max<unsigned>(progress.ms, ms);
}

void COutput::WriteDue() {
  while (const AVOwned<AVPacket> packet = clock_->Take()) {
    if (!begun_) WriteHeader();
    Mux(packet.get(), ticks);
  }
}

void COutput::Mux(AVPacket* packet, AVRational timeBase) {
  const AVStream* stream = context_->streams[packet->stream_index];
  int64_t& last = progress_[static_cast<size_t>(stream->index)].decoded;
  AddCodecDelay(packet, timeBase, context_->oformat, *stream->codecpar);
  av_packet_rescale_ts(packet, timeBase, stream->time_base);
  progress_[static_cast<size_t>(packet->stream_index)].span.Add(packet, stream->time_base);
  KeepRising(packet, last, stream, context_->oformat);
  last = packet->dts;
  Check(av_interleaved_write_frame(context_.get(), packet), "Can't write the film");
}

void COutput::End() {
  if (clock_) {
    clock_->End();
    WriteDue();
  }
  if (!begun_) WriteHeader();
  Check(av_write_trailer(context_.get()), "Can't write the film");
  avio_flush(context_->pb);
  Check(context_->pb->error, "Can't write the film");
  if (file_) Check(avio_closep(&context_->pb), "Can't write the film");
}

void COutput::Keep() {
  if (!file_) return;
  if (std::filesystem::is_regular_file(file_->GetPath())) {  // a pipe can't be read again
    std::vector<SWrittenSpan> spans;
    for (const Progress& progress : progress_) spans.push_back(progress.span);
    CheckPlayable(file_->GetPath(), *context_, spans);
  }
  file_->Keep();
}

void COutput::GetWritten(int stream, uint64_t* bytes, unsigned* ms) const {
  const bool known = stream >= 0 && static_cast<size_t>(stream) < progress_.size();
  if (bytes)
    *bytes = known ? progress_[static_cast<size_t>(stream)].bytes + (stream == 0 ? overhead_.load() : 0) : 0;
  if (ms) *ms = known ? progress_[static_cast<size_t>(stream)].ms.load() : 0;
}

}  // namespace AVBased
