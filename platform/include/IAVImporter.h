#pragma once

#include <cstdint>

#include "platform/IAVSource.h"

namespace KavroBased {
struct IKavroStream;
}

namespace AVBased {

struct IAVCompressedSource;
struct IAVSource2;
struct SMItemInfo;

enum StreamType : int32_t { stNone = 0, stVideo = 1, stAudio = 2, stSubtitle = 3 };

struct StreamInfo {
  StreamType type = stNone;
  int id = -1;                  // FFmpeg's stream index
  const char* codec = nullptr;  // FFmpeg's name of it
  int width = 0, height = 0;    // as displayed: a rotated film is reported turned
  unsigned rateDen = 0, rateNum = 0;
  unsigned pixelAspect = 0;  // numerator << 16 | denominator
  int sampleRate = 0, channels = 0;
  long long layout = 0;  // which speakers the channels are for, as FFmpeg's mask; 0: not told
  unsigned bitRate = 0;
  double duration = 0;    // s, the container's when the stream tells none
  char language[4] = {};  // three letters; "" when the file tells none
};

struct MovieChapter {
  int start = 0, end = 0;  // ms
  const char* name = "";
};

struct MovieInfo {
  int id = 0;
  unsigned streamCount = 0;
  StreamInfo* streams = nullptr;  // subtitles come last; attached cover pictures are not among them
  const char* format = nullptr;
  unsigned chapterCount = 0;
  const MovieChapter* chapters = nullptr;
};

struct ImporterInfo {
  unsigned size = 0;
  const char* name = nullptr;
  unsigned w2 = 0, w3 = 0, w4 = 0;
};

// Stream choice of CreateRawSource: an id, or one of these.
inline constexpr int noStream = -1;
inline constexpr int firstStream = -2;

// Opens files of one kind. What it hands out belongs to it, except sources, which the caller ends.
struct IAVImporter {
  virtual const ImporterInfo* GetImporterInfo() = 0;
  virtual void* GetInterface(const char* name) = 0;
  virtual bool Open(const char* path) = 0;  // false: refused, with the reason as last exception
  virtual bool OpenFromStream(KavroBased::IKavroStream* stream) = 0;
  virtual unsigned GetMovieCount() = 0;
  virtual const MovieInfo* GetMovieInfo(unsigned movie) = 0;  // valid until Open, Close or the next call
  virtual bool SupportMultipleSource() = 0;
  // Any number of independent sources, which outlive the importer. Null: the last exception says why.
  virtual IAVSource* CreateRawSource(unsigned movie, int video, int audio) = 0;
  virtual IAVCompressedSource* CreateCompressedSource(unsigned movie, unsigned count, const int* ids) = 0;
  virtual void Close() = 0;
  virtual void Free() = 0;
  // As above. An item whose id is no stream of its type in the movie is refused, and so is an empty list.
  virtual IAVSource2* CreateRawSource2(unsigned movie, SMItemInfo* items, unsigned count) = 0;

 protected:
  ~IAVImporter() = default;
};

struct IMovieInfoExt {  // "IMovieInfoExt", of importers
  // "is_interlace", "is_scrambled", "is_incomplete" (cut off: it lasts as long as its rest),
  // "has_unknown_pictures", "has_unknown_sound" (and none that can be decoded): "1" or null
  virtual const char* GetText(const char* key) = 0;

 protected:
  ~IMovieInfoExt() = default;
};

}  // namespace AVBased
