#pragma once

#include <string>
#include <vector>

#include "platform/IAVImporter.h"
#include "platform/IProfile.h"

// The streams and chapters of a multi-stream output, as a profile's custom element lists them:
//   <StreamParams><VideoParam Remux="0" VideoCodecName="h264" Width="640" …/><AudioParam …/></StreamParams>
//   <ChapterParams><ChapterParam start="0" end="60000" name="" language=""/></ChapterParams>
namespace AVBased {

inline constexpr const char* streamListName = "StreamParams";
inline constexpr const char* chapterListName = "ChapterParams";
inline constexpr const char* chapterElementName = "ChapterParam";

struct SStreamParams {
  StreamType type = stNone;
  bool remux = false;  // copied, not encoded
  std::string codec, language;
  int bitRate = 0;  // kbit/s of pictures, bit/s of sound
  int width = 0, height = 0;
  double frameRate = 0;
  std::string aspect;   // of the display, "16:9"
  uint32_t fourCC = 0;  // the first letter in the low byte
  int sampleRate = 0, channels = 0;
  long long layout = 0;  // the source's speakers, as FFmpeg's mask; 0: not told
  int fromSource = 0;    // SourceValues
};

struct SChapterParams {
  int start = 0, end = 0;  // ms of the output
  std::string name, language;
};

ITixmlNode* CustomElementOf(IProfile* profile);         // null when it has none
std::vector<ITixmlNode*> ChildrenOf(ITixmlNode* list);  // none of null
const char* ElementNameOf(StreamType type);             // "" for stNone

SStreamParams ReadStream(ITixmlNode* element);
void WriteStream(ITixmlNode* element, const SStreamParams& stream);  // the attributes of its type
SChapterParams ReadChapter(ITixmlNode* element);
void WriteChapter(ITixmlNode* element, const SChapterParams& chapter);

// The one stream of each kind that other outputs have.
SStreamParams ReadStream(IVideoParam* video);
SStreamParams ReadStream(IAudioParam* audio);
void WriteStream(IVideoParam* video, const SStreamParams& stream);
void WriteStream(IAudioParam* audio, const SStreamParams& stream);

}  // namespace AVBased
