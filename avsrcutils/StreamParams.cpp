/*
 * Converts stream and chapter descriptions between plain structs and two stores: the XML elements
 * of a profile and the profile's single video and audio parameter objects. StreamType indexes the
 * tables of element and attribute names, so reading and writing an element use the same spelling.
 * Each ReadStream has a WriteStream that handles the same fields; a field that a store doesn't
 * carry keeps its default when read and is ignored when written.
 */
#include "avsrcutils/StreamParams.h"

namespace AVBased {

namespace {

// By StreamType.
constexpr const char* elementNames[] = {"", "VideoParam", "AudioParam", "SubtitleParam"};
// The order must follow the values of StreamType, as in the table above.
constexpr const char* codecAttributes[] = {"", "VideoCodecName", "AudioCodecName", "SubtitleCodecName"};

// Guards the table lookups: stNone or a value outside the enum must not be used as an index.
bool IsKnown(StreamType type) { return type >= stVideo && type <= stSubtitle; }

// A std::string can't be built from null, so an attribute that yields null reads as empty.
std::string Text(const char* text) { return text ? text : ""; }

}  // namespace

ITixmlNode* CustomElementOf(IProfile* profile) {
  ICustomParam* custom = profile->GetCustomParam();
  return custom ? static_cast<ITixmlNode*>(custom->GetInterface("ITixmlNode")) : nullptr;
}

// Collects the pointers first, so that a caller can walk the vector without following sibling
// links itself. The nodes still belong to their document.
std::vector<ITixmlNode*> ChildrenOf(ITixmlNode* list) {
  std::vector<ITixmlNode*> children;
  for (ITixmlNode* child = list ? list->FirstChild() : nullptr; child; child = child->NextSibling())
    children.push_back(child);
  return children;
}

const char* ElementNameOf(StreamType type) { return IsKnown(type) ? elementNames[type] : ""; }

SStreamParams ReadStream(ITixmlNode* element) {
  SStreamParams stream;
  stream.remux = element->GetIntAttribute("Remux") != 0;
  // The element's name decides the type. An unknown name leaves stNone, and the return below then
  // keeps just the remux flag, since there is no codec attribute to look up.
  for (const StreamType type : {stVideo, stAudio, stSubtitle})
    if (Text(element->GetName()) == elementNames[type]) stream.type = type;
  if (stream.type == stNone) return stream;
  stream.language = Text(element->GetAttribute("Language"));
  stream.codec = Text(element->GetAttribute(codecAttributes[stream.type]));
  stream.fromSource = element->GetIntAttribute("FromSource");
  if (stream.type == stVideo) {
    stream.width = element->GetIntAttribute("Width");
    stream.height = element->GetIntAttribute("Height");
    stream.bitRate = element->GetIntAttribute("VideoBitrate");
    stream.frameRate = element->GetDoubleAttribute("FrameRate");
    stream.aspect = Text(element->GetAttribute("Aspect"));
    const std::string code = Text(element->GetAttribute("FourCC"));
    // Packs up to four letters, the first in the low byte: "H264" becomes 0x34363248. The cast to
    // uint8_t keeps a letter above 127 from spreading its sign over the higher bytes. A shorter
    // code leaves the upper bytes zero.
    for (size_t i = 0; i < 4 && i < code.size(); ++i)
      stream.fourCC |= uint32_t{static_cast<uint8_t>(code[i])} << 8 * i;
  } else if (stream.type == stAudio) {
    stream.channels = element->GetIntAttribute("Channel");
    stream.bitRate = element->GetIntAttribute("AudioBitrate");
    stream.sampleRate = element->GetIntAttribute("Samplerate");
    stream.layout = element->GetIntAttribute("Layout");
  }
  return stream;
}

void WriteStream(ITixmlNode* element, const SStreamParams& stream) {
  element->SetIntAttribute("Remux", stream.remux);
  // Remux is already written by now; an unknown type gets nothing more, which matches what
  // ReadStream takes from such an element.
  if (!IsKnown(stream.type)) return;
  element->SetAttribute("Language", stream.language.c_str());
  element->SetAttribute(codecAttributes[stream.type], stream.codec.c_str());
  element->SetIntAttribute("FromSource", stream.fromSource);
  if (stream.type == stVideo) {
    element->SetIntAttribute("Width", stream.width);
    element->SetIntAttribute("Height", stream.height);
    element->SetIntAttribute("VideoBitrate", stream.bitRate);
    element->SetDoubleAttribute("FrameRate", stream.frameRate);
    element->SetAttribute("Aspect", stream.aspect.c_str());
    // The fifth byte stays zero and ends the string. A fourCC of 0 is therefore written as an
    // empty attribute, which reads back as 0.
    char code[5] = {};
    // The reverse of the packing in ReadStream: the shift brings byte i down and the cast drops
    // the rest, so 0x34363248 gives "H264" again.
    for (int i = 0; i < 4; ++i) code[i] = static_cast<char>(stream.fourCC >> 8 * i);
    element->SetAttribute("FourCC", code);
  } else if (stream.type == stAudio) {
    element->SetIntAttribute("Channel", stream.channels);
    element->SetIntAttribute("AudioBitrate", stream.bitRate);
    element->SetIntAttribute("Samplerate", stream.sampleRate);
    element->SetIntAttribute("Layout", static_cast<int>(stream.layout));
  }
}

// The braces fill SChapterParams by position, so the order here must follow its members: start,
// end, name, language.
SChapterParams ReadChapter(ITixmlNode* element) {
  return {element->GetIntAttribute("start"), element->GetIntAttribute("end"),
          Text(element->GetAttribute("name")), Text(element->GetAttribute("language"))};
}

void WriteChapter(ITixmlNode* element, const SChapterParams& chapter) {
  element->SetIntAttribute("start", chapter.start);
  element->SetIntAttribute("end", chapter.end);
  element->SetAttribute("name", chapter.name.c_str());
  element->SetAttribute("language", chapter.language.c_str());
}

// Remux, language and fourCC are not read from this interface and keep their defaults: an encoded
// stream without a language or code.
SStreamParams ReadStream(IVideoParam* video) {
  SStreamParams stream;
  stream.type = stVideo;
  stream.codec = Text(video->GetCodec());
  stream.bitRate = video->GetBitRate();
  stream.width = video->GetWidth();
  stream.height = video->GetHeight();
  stream.frameRate = video->GetFrameRate();
  stream.aspect = Text(video->GetAspect());
  stream.fromSource = video->GetFromSource();
  return stream;
}

SStreamParams ReadStream(IAudioParam* audio) {
  SStreamParams stream;
  stream.type = stAudio;
  stream.codec = Text(audio->GetCodec());
  stream.bitRate = audio->GetBitRate();
  stream.sampleRate = audio->GetSampleRate();
  stream.channels = audio->GetChannels();
  stream.layout = audio->GetLayout();
  stream.fromSource = audio->GetFromSource();
  return stream;
}

// Doesn't look at stream.type, so the caller must pick the overload for the right kind. The remux
// flag, language and fourCC are not passed on.
void WriteStream(IVideoParam* video, const SStreamParams& stream) {
  video->SetCodec(stream.codec.c_str());
  video->SetBitRate(stream.bitRate);
  video->SetWidth(stream.width);
  video->SetHeight(stream.height);
  video->SetFrameRate(stream.frameRate);
  video->SetAspect(stream.aspect.c_str());
  video->SetFromSource(stream.fromSource);
}

// The layout goes through SetLayout as it is, beside the channel count; neither is derived from
// the other or checked against it here.
void WriteStream(IAudioParam* audio, const SStreamParams& stream) {
  audio->SetCodec(stream.codec.c_str());
  audio->SetBitRate(stream.bitRate);
  audio->SetSampleRate(stream.sampleRate);
  audio->SetChannels(stream.channels);
  audio->SetLayout(stream.layout);
  audio->SetFromSource(stream.fromSource);
}

}  // namespace AVBased
