/*
 * Implements the importer around a single timeline, which editors reach through GetInterface and
 * Open fills from a file. Sources for playing get the timeline as it is at that moment. Failures
 * inside Guard come back as null or false.
 */
#include "plugin/CTesselin.h"

#include <string_view>

#include "KavroBased/service/Guard.h"
#include "plugin/play/CSimpleEditAVSource2.h"

namespace AVBased {

namespace {
constexpr ImporterInfo gImporterInfo = {20, "Tesselin", 0x01000000, 0x11, 0};
}

const ImporterInfo* CTesselin::GetImporterInfo() { return &gImporterInfo; }

void* CTesselin::GetInterface(const char* name) {
  return Guard<void*>(nullptr, [&]() -> void* {
    const std::string_view asked = NotNull(name);
    // The casts matter: a void pointer has to hold the address of the very base that the caller
    // will cast it back to.
    if (asked == ISimpleEditTimeLineName) return static_cast<ISimpleEditTimeLine*>(&timeline_);
    if (asked == IUpdateSEAVSourceName) return static_cast<IUpdateSEAVSource*>(this);
    if (asked == "IAVSourceSetProperty") return static_cast<IAVSourcePropertySet*>(this);
    Throw(e_NotOffered, name);
  });
}

bool CTesselin::Open(const char* path) {
  // The old timeline goes first, so a failed load leaves an empty one.
  Close();
  return !path || timeline_.LoadFromFile(path);
}

bool CTesselin::OpenFromStream(KavroBased::IKavroStream*) {
  return Guard(false, []() -> bool { Throw(e_NotOffered, "Not implement"); });
}

const MovieInfo* CTesselin::GetMovieInfo(unsigned movie) {
  return Guard<const MovieInfo*>(nullptr, [&] {
    if (movie != 0) Throw(e_BadIndex, "Bad movie index");
    // The result points into this object and is overwritten by the next call or Close.
    timeline_.GetMovieInfo(&movie_);
    return &movie_;
  });
}

IAVSource* CTesselin::CreateRawSource(unsigned, int, int audio) {
  return Guard<IAVSource*>(nullptr, [&] {
    CSimpleEditTimeLine played = timeline_;
    // Leaving out the sound changes the copy, not the edited timeline.
    if (audio == noStream && played.mode == tmAudioAndVideo) played.mode = tmVideoOnly;
    auto* source = new CSimpleEditAVSource(manager_, played, threads_);
    lastSource_ = source->Watch();
    return source;
  });
}

IAVSource* CTesselin::UpdateSEAVSource() {
  return Guard<IAVSource*>(nullptr, [&] {
    // Throws, and so returns null, when the latest source is gone. Sources from CreateRawSource2
    // are not remembered here.
    NotNull(lastSource_.lock().get())->Free();
    return CreateRawSource(0, firstStream, firstStream);
  });
}

int CTesselin::SetProperty(T_AVSourcePropertyID id, int value) {
  if (id != spMultiThreadedDecoding) return 0;
  threads_ = value != 0;
  return 1;
}

IAVCompressedSource* CTesselin::CreateCompressedSource(unsigned, unsigned, const int*) {
  return Guard<IAVCompressedSource*>(
      nullptr, []() -> IAVCompressedSource* { Throw(e_NotOffered, "IAVCompressedSource"); });
}

IAVSource2* CTesselin::CreateRawSource2(unsigned movie, SMItemInfo* items, unsigned count) {
  return Guard<IAVSource2*>(
      nullptr, [&] { return new CSimpleEditAVSource2(manager_, timeline_, movie, items, count); });
}

void CTesselin::Close() {
  // The thread setting survives, as it belongs to the importer.
  timeline_.Reset();
  movie_ = {};
}

}  // namespace AVBased
