#pragma once

#include <memory>
#include <source_location>
#include <string>
#include <vector>

#include "media/import/Handles.h"
#include "platform/IAVImporter.h"

namespace AVBased {

inline constexpr int64_t ticksPerSecond = 10'000'000;  // times of films count in 100 ns
inline constexpr AVRational ticks{1, ticksPerSecond};

struct FilmInfo;

// An open film or sound file. Reads this one file and nothing else: no network, no other files.
class CInput {
 public:
  // Throws why it can't be read. Looks into the streams for what the header leaves out.
  explicit CInput(const std::string& path);
  // Opens a known film again. analyse: looks into the streams, too.
  CInput(const FilmInfo& film, bool analyse);

  AVFormatContext* operator->() const { return context_.get(); }
  AVFormatContext* get() const { return context_.get(); }

  bool Read(AVPacket* packet);  // the next one that is whole; false at the end. Throws when it can't go on.
  bool HasLateStreams() const { return hasLateStreams_; }

 private:
  CInput(const std::string& path, bool analyse);

  std::string path_;
  AVOwned<AVIOContext> file_;
  AVOwned<AVFormatContext> context_;
  bool hasLateStreams_ = false;
};

// How stored pictures become upright: transposed first, then flipped.
struct Turn {
  bool transpose = false, flipX = false, flipY = false;
  bool None() const { return !transpose && !flipX && !flipY; }
  bool operator==(const Turn&) const = default;
};

Turn ReadTurn(const AVStream* stream);

// What a decoder of the stream needs to know.
struct StreamDetails {
  Turn turn;
  AVOwned<AVCodecParameters> codec;
  int64_t start = AV_NOPTS_VALUE;  // its first stamp
};

// Where a film whose clock starts anew on its way can be entered.
struct Place {
  int64_t time = 0;      // ticks from the film's first instant
  int64_t position = 0;  // byte of the file
  int64_t shift = 0;     // what to add to the clock there
};

struct Chapter {
  int start = 0, end = 0;  // ms
  std::string name;
};

// Tells whether a file was written since.
struct FileState {
  int64_t size = -1, seconds = 0, nanoseconds = 0;  // of the last change; size -1: there is no such file
  bool operator==(const FileState&) const = default;
};

FileState GetFileState(const std::string& path);

// What is known of a film without decoding it.
struct FilmInfo {
  std::string path;
  FileState state;  // before it was looked at
  const char* format = "";
  int64_t origin = 0;                  // the file's first instant on its own clock, in ticks
  int64_t duration = 0;                // ticks
  bool lengthFromHeader = false;       // else it was found by reading
  bool cutOff = false;                 // its header tells of more; the lengths here are the true ones
  std::vector<StreamInfo> streams;     // pictures and sound only; texts live as long as the program
  std::vector<StreamDetails> details;  // of each stream
  bool selfDescribing = false;         // the header tells all: opening it again needs no analysis
  bool hasLateStreams = false;         // some begin where the usual analysis doesn't look
  std::vector<Place> places;           // in order; empty when stamps tell the time all through the file
  bool entersRoughly = false;          // places are only found by reading up to them
  bool interlaced = false;
  bool unknownPictures = false, unknownSound = false;  // there are some, and no others that can be decoded
  bool scrambled = false;                              // copy-protected: nothing can be decoded
  std::string timecode, timecodeRate;  // as the manager's properties tell them; "": the file has none
  std::vector<StreamInfo> subtitles;
  std::vector<Chapter> chapters;

  const StreamInfo* Find(int id) const;  // of any kind; null when there is none
};

// A file whose rest can't be decoded, as after a broken copy, ends like any other. Throws when the streams
// with these ids ended at that time, in ms, though the file promises more.
void CheckComplete(const FilmInfo& film, const std::vector<int>& read, int reached);

// Looks into the file, or remembers what it saw when neither size nor time of the file have changed since.
std::shared_ptr<const FilmInfo> ProbeFilm(const std::string& path);

// For whoever opens a film again: throws when the file has no such stream any more, as after another film
// took its name.
void CheckStream(const FilmInfo& film, int id, const AVFormatContext* file);

// A stamp of the file as time from the film's first instant. AV_NOPTS_VALUE for none, and for the nonsense of
// damaged files, so that times can be reckoned with.
int64_t FilmTime(int64_t stamp, AVRational base, int64_t origin);

inline constexpr int missingMs = 2000;             // more than rounding and the last picture's length explain
inline constexpr double longestFilm = 400 * 3600;  // s; its ms still fit into 32 bits

// "what: film.mp4: FFmpeg's reason"
[[noreturn]] void ThrowAV(const std::string& path, int error,
                          std::source_location where = std::source_location::current());

}  // namespace AVBased
