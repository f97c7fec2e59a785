#include <sys/stat.h>

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <string_view>

#include "KavroBased/service/Exception.h"
#include "media/import/Film.h"
#include "media/import/LateStreams.h"

extern "C" {
#include <libavutil/avstring.h>
}

namespace AVBased {

namespace {

// Lists of other files or addresses: who opens a film wants that film.
constexpr const char* playlists[] = {"hls", "dash", "concat", "sdp", "rtsp", "rtp", "imf"};

// Their readers refuse what is none, so for these a name is enough: a large cover picture may hide where the
// song begins, and a copied part of a stream begins anywhere.
constexpr const char* knownByName = "aac,ac3,ape,dts,eac3,flac,h264,hevc,libopenmpt,m4v,mp3,mpc,mpc8,tta,wv";

// name: null to look at the content alone. Null when nothing is recognised.
const AVInputFormat* Guess(AVIOContext* file, const std::string& path, const char* name) {
  const AVInputFormat* format = nullptr;
  const int error = av_probe_input_buffer2(file, &format, name, nullptr, 0, 0);
  if (error < 0 && error != AVERROR_INVALIDDATA) ThrowAV(path, error);
  return format;
}

// By a name alone texts would pass for films, and any bytes for sound.
const AVInputFormat* Recognise(AVIOContext* file, const std::string& path) {
  const AVInputFormat* named = Guess(file, path, path.c_str());
  const AVInputFormat* format = Guess(file, path, nullptr);
  for (const char* playlist : playlists)
    for (const AVInputFormat* guess : {named, format})
      if (guess && av_match_name(playlist, guess->name))
        Throw(e_MissingStream, path + " is a list of other files, not a film itself");
  if (named && av_match_name(named->name, knownByName)) return named;
  // The few bits that begin a bare H.263 stream stand in many a scanned picture too. A TGA has no mark of its
  // own, and its even areas look like the sound of telephones.
  const bool byChance =
      format && format != named && (av_match_name("h263", format->name) || av_match_ext(path.c_str(), "tga"));
  if (!format || byChance)
    Throw(e_MissingStream, "There is no film, picture or sound that can be recognised in " + path);
  return format;
}

int RefuseToOpen(AVFormatContext*, AVIOContext**, const char*, int, AVDictionary**) { return AVERROR(EPERM); }

}  // namespace

void ThrowAV(const std::string& path, int error, std::source_location where) {
  char text[AV_ERROR_MAX_STRING_SIZE] = {};
  av_strerror(error, text, sizeof text);
  Throw(error == AVERROR_INVALIDDATA ? e_MissingStream : e_FileOperation, "Can't read " + path + ": " + text,
        where);
}

int64_t FilmTime(int64_t stamp, AVRational base, int64_t origin) {
  constexpr int64_t longest = static_cast<int64_t>(longestFilm) * ticksPerSecond;
  const int64_t clock = stamp == AV_NOPTS_VALUE ? stamp : av_rescale_q(stamp, base, ticks);
  if (clock < INT64_MIN / 2 || clock > INT64_MAX / 2) return AV_NOPTS_VALUE;
  return std::abs(clock - origin) <= longest ? clock - origin : AV_NOPTS_VALUE;
}

CInput::CInput(const std::string& path, bool analyse) : path_(path) {
  struct stat status {};
  if (::stat(path.c_str(), &status) != 0) ThrowAV(path, AVERROR(errno));
  if (!S_ISREG(status.st_mode)) Throw(e_FileOperation, path + " is not a file");
  if (status.st_size == 0) Throw(e_MissingStream, path + " is empty");
  AVIOContext* file = nullptr;
  int error = avio_open2(&file, ("file:" + path).c_str(), AVIO_FLAG_READ, nullptr, nullptr);
  if (error < 0) ThrowAV(path, error);
  file_.reset(file);
  const AVInputFormat* format = Recognise(file, path);

  AVFormatContext* context = Take(avformat_alloc_context()).release();
  context->pb = file;
  context->io_open = RefuseToOpen;
  context->protocol_whitelist = av_strdup("file");
  error = avformat_open_input(&context, path.c_str(), format, nullptr);  // frees it on failure
  if (error == AVERROR_INVALIDDATA) Throw(e_MissingStream, path + " is damaged, or was never finished");
  if (error < 0) ThrowAV(path, error);
  context_.reset(context);
  if (analyse) error = avformat_find_stream_info(context, nullptr);
  if (error < 0) ThrowAV(path, error);
}

CInput::CInput(const std::string& path) : CInput(path, true) {
  hasLateStreams_ = DescribeLateStreams(path, get());
}

CInput::CInput(const FilmInfo& film, bool analyse) : CInput(film.path, analyse) {
  if (film.hasLateStreams || GetFileState(film.path) != film.state)
    hasLateStreams_ = DescribeLateStreams(film.path, get());
}

bool CInput::Read(AVPacket* packet) {
  constexpr int mostFailures = 100;  // in a row
  for (int failures = 0;;) {
    av_packet_unref(packet);
    const int error = av_read_frame(get(), packet);
    if (file_->error < 0 && file_->error != AVERROR_EOF) ThrowAV(path_, file_->error);
    if (error >= 0 || error == AVERROR_EOF) return error >= 0;
    if (++failures == mostFailures) ThrowAV(path_, error);
  }
}

}  // namespace AVBased
