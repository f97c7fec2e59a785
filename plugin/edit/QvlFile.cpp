/*
 * Turns a timeline into a qvl file, which is XML, and back. The attributes of each element are
 * listed once, in a template that takes either a CWriter or a CReader, so both directions agree on
 * the names. Reading checks the nesting, parses the whole file and then builds the timeline from
 * the top down. Absent attributes keep the value the field had, so defaults have to be in place
 * before the attributes are read. Writing builds the complete document first and then saves it
 * under a temporary name. Both entry points throw when they fail.
 */
#include "plugin/edit/QvlFile.h"

#include <tinyxml.h>

#include <charconv>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <sstream>
#include <type_traits>

#include "KavroBased/service/Exception.h"

namespace AVBased {

namespace {

// Values as text. Numbers never depend on the user's language.

template <class T>
std::string ToText(const T& value) {
  if constexpr (std::is_same_v<T, std::string>) {
    return value;
  } else if constexpr (std::is_same_v<T, double>) {
    // The longest double in fixed notation has a sign, 309 digits, a point and the six decimals,
    // 317 characters in all, so the conversion always has room.
    char text[400];
    return std::string(text, std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, 6).ptr);
  } else if constexpr (std::is_same_v<T, uint64_t>) {
    // Has a branch of its own because a packed frame rate would lose its upper half, the
    // numerator, in the int32_t below.
    return std::to_string(value);
  } else {
    // Integers, enums and bools end up here. A large unsigned value is written as negative, so
    // 4294967294 becomes "-2", and FromText() turns it back.
    return std::to_string(static_cast<int32_t>(value));
  }
}

// from_chars takes neither leading blanks nor a plus sign, so they are skipped first. It leaves
// value alone when there is no number or it doesn't fit, which makes the result 0. Anything behind
// the number is ignored: "12px" gives 12.
template <class T>
T Number(const char* text) {
  const char* end = text + std::strlen(text);
  text += std::strspn(text, " \t\r\n");
  if (*text == '+') ++text;
  T value{};
  std::from_chars(text, end, value);
  return value;
}

template <class T>
void FromText(const char* text, T& value) {
  if constexpr (std::is_same_v<T, std::string>) {
    value = text;
  } else if constexpr (std::is_same_v<T, double>) {
    value = Number<double>(text);
  } else if constexpr (std::is_same_v<T, uint64_t>) {
    value = Number<uint64_t>(text);
  } else if constexpr (std::is_same_v<T, bool>) {
    // Only numbers count: "1" gives true, but the word "true" has no digits and gives false.
    value = Number<int64_t>(text) != 0;
  } else {
    // The detour through int64_t lets both spellings of a large unsigned value arrive at the same
    // number: "-2" and "4294967294" both give 4294967294.
    value = static_cast<T>(Number<int64_t>(text));
  }
}

// Writer and reader of one element have the same operations, so that each attribute stands below only once.

class CWriter {
 public:
  // The element belongs to its document. Copies of the writer share it, which is why the attribute
  // templates can take their node by value.
  explicit CWriter(TiXmlElement* element) : element_(element) {}

  template <class T>
  void Value(const char* name, const T& value) {
    element_->SetAttribute(name, ToText(value).c_str());
  }
  template <class T>
  void ValueUnless(const T& usual, const char* name, const T& value) {
    // Compares the texts, so a value that would look like the usual one in the file is left out as
    // well: 1.0000001 is written as "1.000000", just like 1.0. The usual value has to be the
    // field's default, because that is what reading yields for an absent attribute.
    if (ToText(value) != ToText(usual)) Value(name, value);
  }
  void Flag(const char* name, int32_t value) { Value(name, value != 0); }
  // Takes the characters up to the first null, so the array has to be terminated. CReader::Path()
  // sees to that for paths that were read.
  void Path(const char* name, const char (&path)[512]) { Value(name, std::string(path)); }
  void FrameRate(const char* name, unsigned numerator, unsigned denominator) {
    // Widened before the shift, as shifting a 32-bit number by 32 is undefined. 30/1 becomes
    // 128849018881. A rate of 0/0 is not written.
    ValueUnless(uint64_t{0}, name, uint64_t{numerator} << 32 | denominator);
  }

 private:
  TiXmlElement* element_;
};

// Mirrors CWriter operation by operation. An operation added to one is needed in the other too, or
// the attribute templates no longer compile for both.
class CReader {
 public:
  explicit CReader(const TiXmlElement* element) : element_(element) {}

  template <class T>
  void Value(const char* name, T& value) {  // an absent attribute leaves it
    // An attribute that is there but empty is not absent: it sets a number to 0 and a string to
    // empty.
    if (const char* text = element_->Attribute(name)) FromText(text, value);
  }
  template <class T>
  void ValueUnless(const T&, const char* name, T& value) {
    // The usual value is of no use here, since the field already holds its default.
    Value(name, value);
  }
  void Flag(const char* name, int32_t& value) {
    // Goes through a bool so that the result is 0 or 1 whatever number the file has. Without the
    // attribute the old truth value remains.
    bool flag = value != 0;
    Value(name, flag);
    value = flag;
  }
  void Path(const char* name, char (&path)[512]) {
    // Starts empty, so unlike Value() an absent attribute clears the path. snprintf cuts text
    // beyond 511 characters and still terminates it.
    std::string text;
    Value(name, text);
    std::snprintf(path, sizeof path, "%s", text.c_str());
  }
  void FrameRate(const char* name, unsigned& numerator, unsigned& denominator) {
    // Without the attribute both parts become 0, which matches the rate that the writer leaves
    // out.
    uint64_t rate = 0;
    Value(name, rate);
    numerator = static_cast<unsigned>(rate >> 32);
    denominator = static_cast<unsigned>(rate);
  }

 private:
  const TiXmlElement* element_;
};

// T is a const timeline when writing and a plain one when reading. A new setting needs one line
// here to be both saved and loaded.
template <class Node, class T>
void TimeLineAttributes(Node node, T& timeline) {
  node.Value("replace_audio_loop", timeline.replace_audio_loop);
  node.Value("mode", timeline.mode);
  node.Value("width", timeline.width);
  node.Value("height", timeline.height);
  node.Value("fps", timeline.fps);
  node.Value("pix_fmt", timeline.pix_fmt);
  node.Value("samplerate", timeline.samplerate);
  node.Value("channels", timeline.channels);
  // This spelling is part of the file format, like "feture" among the item attributes. Corrected,
  // it would no longer be found in existing files, and the setting would silently fall back to its
  // default.
  node.Value("littlendian", timeline.little_endian);
  node.Value("sampleformat", timeline.sampleformat);
  node.Value("replace_audio_source", timeline.replace_audio_source);
  node.Value("replace_audio_importer", timeline.replace_audio_importer);
}

template <class Node, class T>
void ItemAttributes(Node node, T& item) {
  node.Value("source", item.source);
  node.Value("replace_audio_source", item.replace_audio_source);
  node.Value("trim_start", item.trim_start);
  node.Value("trim_start_feture", item.trim_start_feature);
  node.Value("trim_end", item.trim_end);
  node.Value("trim_end_feture", item.trim_end_feature);
  node.Value("crop_left", item.crop_left);
  node.Value("crop_top", item.crop_top);
  node.Value("crop_right", item.crop_right);
  node.Value("crop_bottom", item.crop_bottom);
  node.Value("pad_left", item.pad_left);
  node.Value("pad_top", item.pad_top);
  node.Value("pad_right", item.pad_right);
  node.Value("pad_bottom", item.pad_bottom);
  node.Value("source_importer", item.source_importer);
  node.Value("replace_audio_importer", item.replace_audio_importer);
  node.Value("replace_audio_loop", item.replace_audio_loop);
  node.Value("deinterlace", item.deinterlace);
  node.ValueUnless(1.0, "sound_scale", item.sound_scale);
  node.ValueUnless(0u, "audio_fadein", item.audio_fadein);
  node.ValueUnless(0u, "audio_fadeout", item.audio_fadeout);
  // A plain auto& stays const for the writer and changeable for the reader. These are the facts
  // told by the maker; what was found by opening the file is not saved.
  auto& info = item.av_info;
  node.ValueUnless(0, "org_aspect", info.org_aspect);
  node.ValueUnless(0u, "org_width", info.org_width);
  node.ValueUnless(0u, "org_height", info.org_height);
  node.ValueUnless(0u, "org_duration", info.org_duration);
  node.ValueUnless(0u, "org_samplerate", info.org_samplerate);
  node.ValueUnless(0u, "org_channels", info.org_channels);
  node.FrameRate("org_framerate", info.org_framerate_num, info.org_framerate_den);
  node.Value("replace_audio_trim_start", item.replace_audio_trim_start);
  node.Value("replace_audio_trim_end", item.replace_audio_trim_end);
}

// When reading, the caller has to set up the clip first, as several of its fields have defaults
// other than 0.
template <class Node, class T>
void WaterMarkAttributes(Node node, T& watermark) {
  auto& clip = watermark.clip;
  node.Value("source", watermark.source);
  node.Value("text", watermark.text);
  node.Flag("loop", clip.loop);
  node.Value("start", clip.start);
  node.Value("duration", clip.duration);
  node.Value("watermark_item_offset", clip.watermark_item_offset);
  node.Value("width", clip.width);
  node.Value("height", clip.height);
  node.Value("x", clip.x);
  node.Value("y", clip.y);
  node.Value("xAlign", clip.xAlign);
  node.Value("yAlign", clip.yAlign);
  node.Value("zIndex", clip.zIndex);
  node.Value("x_end", clip.x_end);
  node.Value("y_end", clip.y_end);
  node.Value("run_start_time", clip.run_start_time);
  node.Value("run_end_time", clip.run_end_time);
  node.Path("any_shape_watermark_mask_path", clip.any_shape_watermark_mask_path);
  node.Path("any_shape_watermark_mask_ring_path", clip.any_shape_watermark_mask_ring_path);
  node.Value("watermark_transparent_begin", clip.watermark_transparent_begin);
  node.Value("watermark_transparent_end", clip.watermark_transparent_end);
}

// Writing

TiXmlElement* Append(TiXmlElement* parent, const char* name) {
  // The parent takes over the new element and deletes it in the end, so nobody here frees one.
  return parent->LinkEndChild(new TiXmlElement(name))->ToElement();
}

// Without withTimes, a start of 0 and a duration of toTheEnd are left out, and ReadItem() passes
// toTheEnd as the duration to assume. The watermark reader assumes another duration, so watermark
// effects are written with both times.
void WriteEffects(TiXmlElement* parent, const std::list<tagEffectNode>& effects, bool withTimes) {
  TiXmlElement* list = Append(parent, "video_effects");
  for (const tagEffectNode& effect : effects) {
    TiXmlElement* element = Append(list, "effect");
    CWriter node(element);
    node.Value("name", effect.name);
    if (withTimes || effect.start != 0) node.Value("start", effect.start);
    if (withTimes || effect.duration != toTheEnd) node.Value("duration", effect.duration);
    for (const auto& [name, value] : effect.params) {
      CWriter param(Append(element, "param"));
      param.Value("name", name);
      param.Value("value", value);
    }
  }
}

void WriteItem(TiXmlElement* timeline, const SETimeLineItem& item) {
  TiXmlElement* element = Append(timeline, "item");
  ItemAttributes(CWriter(element), item);
  if (!item.video_effects.empty()) WriteEffects(element, item.video_effects, false);
  if (item.watermarks.empty()) return;
  TiXmlElement* watermarks = Append(element, "watermarks");
  for (const tagWaterMarkNode& watermark : item.watermarks) {
    TiXmlElement* node = Append(watermarks, "watermark");
    WaterMarkAttributes(CWriter(node), watermark);
    WriteEffects(node, watermark.video_effects, true);
  }
}

// Reading

const TiXmlElement* Child(const TiXmlNode* parent, const char* name) {
  // Accepts null and passes it on, so lookups can be nested without a check at each level.
  return parent ? parent->FirstChildElement(name) : nullptr;
}

// Reads matching children in file order and skips elements of other names. With a null parent
// nothing is read, so an absent list is the same as an empty one.
template <class F>
void EachChild(const TiXmlElement* parent, const char* name, F&& read) {
  for (const TiXmlElement* child = Child(parent, name); child; child = child->NextSiblingElement(name))
    read(child);
}

std::list<tagEffectNode> ReadEffects(const TiXmlElement* list, unsigned usualDuration) {
  std::list<tagEffectNode> effects;
  EachChild(list, "effect", [&](const TiXmlElement* element) {
    // An effect without a name is dropped along with its params, before anything is added to the
    // list.
    if (!element->Attribute("name")) return;
    tagEffectNode& effect = effects.emplace_back();
    effect.duration = usualDuration;
    CReader node(element);
    node.Value("name", effect.name);
    node.Value("start", effect.start);
    node.Value("duration", effect.duration);
    EachChild(element, "param", [&](const TiXmlElement* param) {
      const char *name = param->Attribute("name"), *value = param->Attribute("value");
      // A param needs both halves; with either missing it is skipped and the effect stays.
      if (name && value) effect.params.emplace(name, value);
    });
  });
  return effects;
}

tagWaterMarkNode ReadWaterMark(const TiXmlElement* element) {
  tagWaterMarkNode watermark;
  tagClipInfo& clip = watermark.clip;
  // Has to come before the attributes are read, since those that are absent leave their fields
  // alone. A watermark without a zIndex thus gets -1 and not 0.
  clip.loop = 1;
  clip.duration = -2;
  clip.zIndex = clip.x_end = clip.y_end = clip.run_start_time = clip.run_end_time = -1;
  clip.watermark_transparent_begin = clip.watermark_transparent_end = -1;
  WaterMarkAttributes(CReader(element), watermark);
  // Only in files written by hand.
  const char* importer = element->Attribute("source_importer");
  if (importer && *importer && watermark.source.find("://") == std::string::npos)
    watermark.source = std::string(importer) + "://" + watermark.source;
  watermark.video_effects = ReadEffects(Child(element, "video_effects"), static_cast<unsigned>(-2));
  return watermark;
}

// Crops that leave next to nothing of the picture were made for another one.
bool Fits(unsigned size, unsigned before, unsigned after) {
  // An unknown size gives nothing to judge by, and without a crop there is nothing to object to,
  // however small the picture is.
  if (size == 0 || (before == 0 && after == 0)) return true;
  // More than 32 pixels have to remain. Of 640, cutting 300 on both sides passes (632 < 640), but
  // 304 on both sides does not (640 < 640 is false).
  return before + after + 32 < size;
}

// One direction that doesn't fit clears all four sides, because the crop as a whole then belongs
// to another picture. The size comes from the file's own attributes, so no media is opened for
// this.
void CheckCropArea(SETimeLineItem& item) {
  if (!Fits(item.av_info.org_width, item.crop_left, item.crop_right) ||
      !Fits(item.av_info.org_height, item.crop_top, item.crop_bottom))
    item.crop_left = item.crop_top = item.crop_right = item.crop_bottom = 0;
}

SETimeLineItem ReadItem(const TiXmlElement* element) {
  SETimeLineItem item;
  ItemAttributes(CReader(element), item);
  item.video_effects = ReadEffects(Child(element, "video_effects"), toTheEnd);
  EachChild(Child(element, "watermarks"), "watermark", [&](const TiXmlElement* watermark) {
    // The attribute has to exist but may be empty. The writer always puts it in, so a watermark
    // that has only text survives saving and loading.
    if (watermark->Attribute("source")) item.watermarks.push_back(ReadWaterMark(watermark));
  });
  // Needs both the crop and the size, so it runs after the attributes have been read.
  CheckCropArea(item);
  return item;
}

// The XML reader calls itself for each level, so a file that is nothing but levels would end the program.
bool IsTooDeep(const std::string& xml) {
  // Counts tags without parsing: an opening tag adds a level, "</" or "/>" takes one away.
  // "<a><b/></a>" goes 1, 2, 1, 0. Comments and declarations start with "<!" or "<?" and add
  // nothing.
  int depth = 0;
  // Written as i + 1 < size because size - 1 would wrap around for an empty file. It also keeps
  // next inside the string.
  for (size_t i = 0; i + 1 < xml.size(); ++i) {
    const char next = xml[i + 1];
    if (xml[i] == '<' && next != '/' && next != '!' && next != '?') {
      // Plenty of room: the deepest element that WriteQvlFile() makes, a param of a watermark's
      // effect, is at level 8.
      if (++depth > 100) return true;
    } else if ((xml[i] == '<' && next == '/') || (xml[i] == '/' && next == '>')) {
      --depth;
    }
  }
  return false;
}

}  // namespace

SETimeLine ReadQvlFile(const std::string& path) {
  std::ostringstream content;
  // A file that can't be opened leaves the text empty, so it ends in the same exception as a
  // damaged one.
  content << std::ifstream(path, std::ios::binary).rdbuf();
  const std::string xml = content.str();
  TiXmlDocument document;
  // When the nesting is too deep the document simply stays empty. No timeline is found in it and
  // the exception below follows.
  if (!IsTooDeep(xml)) document.Parse(xml.c_str());
  // The error is checked first because a broken file can leave part of a tree behind, which must
  // not pass for a shorter timeline.
  const TiXmlElement* element = document.Error() ? nullptr : Child(Child(&document, "qvl"), "timeline");
  if (!element) Throw(e_MissingStream, "Bad qvl file");

  SETimeLine timeline;
  TimeLineAttributes(CReader(element), timeline);
  // FromText() casts any number to the enum without a check. Values beyond the last known mode are
  // treated as tmAudioAndVideo, so later comparisons meet a mode they know.
  if (timeline.mode > tmAudioOnly) timeline.mode = tmAudioAndVideo;
  EachChild(element, "item", [&](const TiXmlElement* item) { timeline.items.push_back(ReadItem(item)); });
  return timeline;
}

void WriteQvlFile(const SETimeLine& timeline, const std::string& path) {
  TiXmlDocument document;
  TiXmlElement* root = document.LinkEndChild(new TiXmlElement("qvl"))->ToElement();
  TiXmlElement* element = Append(root, "timeline");
  TimeLineAttributes(CWriter(element), timeline);
  for (const SETimeLineItem& item : timeline.items) WriteItem(element, item);

  // The text goes to a neighbouring name first and takes the real one only when complete, so a
  // half-written file never appears under path. Being in the same directory, it can normally be
  // renamed without copying.
  const std::string beside = path + ".part";
  std::FILE* file = std::fopen(beside.c_str(), "wb");
  const bool written = file && document.SaveFile(file);
  // Closing writes out what is still buffered, so a full disk may show only here. It is done even
  // when saving failed, so that the file is not left open, and before the rename.
  const bool closed = file && std::fclose(file) == 0;
  if (written && closed && std::rename(beside.c_str(), path.c_str()) == 0) return;
  std::remove(beside.c_str());
  std::remove(path.c_str());
  Throw(e_FileOperation, "can not save to file:" + path);
}

}  // namespace AVBased
