/*
 * Edits the stream and chapter lists inside a profile's custom XML element. It holds no list of
 * its own: each call finds the list again and picks the child at the given index, so changes land
 * in the profile directly. Only the two records handed out to callers are stored here, and their
 * texts are released before they are filled anew.
 */
#include "profile/CMultiProfile.h"

#include <cstdlib>
#include <cstring>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/StreamParams.h"

using namespace AVBased;

namespace {

// Uses malloc's heap, since the records' texts are released with free, here or by a caller.
char* Copy(const std::string& text) {
  char* copy = ::strdup(text.c_str());
  if (!copy) throw std::bad_alloc();
  return copy;
}

// An index of -1, or one equal to the count, gives null rather than an error. AddStream relies on
// this to append.
ITixmlNode* ChildAt(ITixmlNode* list, int index) {
  const std::vector<ITixmlNode*> children = ChildrenOf(list);
  return index >= 0 && index < std::ssize(children) ? children[static_cast<size_t>(index)] : nullptr;
}

void Write(ITixmlNode* element, const ProfileInfo& info) {
  // Read before writing, so that a null text in info keeps the old one. Numbers, type and remux
  // have no such fallback and are overwritten, even by 0.
  const SStreamParams old = ReadStream(element);
  WriteStream(element, {info.type, info.remux, info.codecName ? info.codecName : old.codec,
                        info.language ? info.language : old.language, info.bitrate, info.width, info.height,
                        info.frameRate, info.aspect ? info.aspect : old.aspect, info.fourCC, info.sampleRate,
                        info.channels});
}

}  // namespace

IMultiProfile* CreateMultiProfile() {
  // An older failure must not pass for the reason of this one.
  GetKavroException()->Clear();
  return Guard<IMultiProfile*>(nullptr, [] { return new CMultiProfile; });
}

CMultiProfile::~CMultiProfile() {
  ReBuildInfo();
  ClearChapter();
}

void CMultiProfile::ReBuildInfo() {
  // Whatever a caller put into these four fields is freed too, so it must come from malloc. Null
  // is fine for free, and the reset below prevents a second release.
  for (char* text : {stream_.text, stream_.codecName, stream_.language, stream_.aspect}) std::free(text);
  stream_ = {};
}

void CMultiProfile::ClearChapter() {
  for (char* text : {chapter_.name, chapter_.language}) std::free(text);
  chapter_ = {};
}

bool CMultiProfile::SetProfile(IProfile* profile) {
  return Guard(false, [&] {
    profile_ = NotNull(profile);
    return true;
  });
}

ITixmlNode* CMultiProfile::List(const char* name) {
  ITixmlNode* custom = profile_ ? CustomElementOf(profile_) : nullptr;
  if (!custom) return nullptr;
  ITixmlNode* list = custom->FirstChild(name);
  // Even counting adds an empty list to a profile that has none.
  return list ? list : custom->AddChild(name);
}

ITixmlNode* CMultiProfile::GetStreamParams() { return List(streamListName); }
ITixmlNode* CMultiProfile::GetChapterParams() { return List(chapterListName); }
ITixmlNode* CMultiProfile::GetNode(int index) { return ChildAt(GetStreamParams(), index); }

int CMultiProfile::GetStreamCount() { return static_cast<int>(ChildrenOf(GetStreamParams()).size()); }

bool CMultiProfile::AddStream(int index, const ProfileInfo* info) {
  Write(NotNull(GetStreamParams())->AddChild(ElementNameOf(NotNull(info)->type), GetNode(index)), *info);
  return true;
}

int CMultiProfile::DelStream(int index) {
  // An index without a stream changes nothing, and the result is 0 either way.
  if (ITixmlNode* element = GetNode(index)) GetStreamParams()->RemoveChild(element);
  return 0;
}

ProfileInfo* CMultiProfile::GetStreamInfo(int index) {
  ReBuildInfo();
  ITixmlNode* element = GetNode(index);
  if (!element) return nullptr;
  const SStreamParams read = ReadStream(element);
  // The values follow the order of ProfileInfo's fields. Texts start as null, so if a copy below
  // throws, the record holds only pointers that can be freed.
  stream_ = {nullptr,        read.type, nullptr,         read.fourCC,   nullptr,      read.width, read.height,
             read.frameRate, nullptr,   read.sampleRate, read.channels, read.bitRate, read.remux};
  if (read.type == stNone) return &stream_;
  stream_.codecName = Copy(read.codec);
  stream_.language = Copy(read.language);
  if (read.type == stVideo) stream_.aspect = Copy(read.aspect);
  return &stream_;
}

bool CMultiProfile::SetStreamInfo(int index, const ProfileInfo* info) {
  ITixmlNode* element = GetNode(index);
  if (element) Write(element, *NotNull(info));
  return element != nullptr;
}

bool CMultiProfile::AddChapter(const ChapterInfo* chapter) {
  // Stands outside the guard, so a missing profile reaches the caller as an exception, while later
  // failures return false.
  NotNull(profile_);
  return Guard(false, [&] {
    const SChapterParams params{NotNull(chapter)->start, chapter->end, chapter->name ? chapter->name : "",
                                chapter->language ? chapter->language : ""};
    WriteChapter(NotNull(GetChapterParams())->AddChild(chapterElementName), params);
    return true;
  });
}

ChapterInfo* CMultiProfile::GetChapterInfo(int index) {
  return Guard<ChapterInfo*>(nullptr, [&]() -> ChapterInfo* {
    ITixmlNode* element = ChildAt(GetChapterParams(), index);
    if (!element) return nullptr;
    const SChapterParams read = ReadChapter(element);
    // The former record goes only once the new chapter has been read; a wrong index leaves it
    // intact.
    ClearChapter();
    chapter_.start = read.start;
    chapter_.end = read.end;
    chapter_.name = Copy(read.name);
    chapter_.language = Copy(read.language);
    return &chapter_;
  });
}

int CMultiProfile::GetChapterCount() {
  return Guard(-1, [&] { return static_cast<int>(ChildrenOf(GetChapterParams()).size()); });
}
