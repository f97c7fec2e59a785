#pragma once

#include <string>

#include "KavroBased/service/Exception.h"
#include "avsrcutils/CFrameReader.h"
#include "avsrcutils/CSourceURL.h"
#include "avsrcutils/CTaskProgress.h"
#include "platform/IAVManager.h"
#include "platform/IExporter.h"

// What a task reads and writes, for the worker and for the components that run a task for it. All of it
// throws.
namespace AVBased {

inline constexpr const char* incompleteFile = "The file can't be completed";
inline constexpr const char* emptyRange = "The range is empty";

// When not one frame came: there was none in the range, or, without one, none that can be decoded.
[[noreturn]] void ThrowNothingRead(const ConvertTaskInfo& task);

struct SSourceStreams {  // null: there is none, or it is not read
  const StreamInfo *video = nullptr, *audio = nullptr;
};

struct STaskSource : SSourceStreams {
  Owned<IAVSource> frames;  // the streams' descriptions are its own
};

CSourceURL SourceURLOf(const SConvertTask& task);  // without the kind that the profile leaves out
STaskSource OpenTaskSource(IAVManager* manager, const SConvertTask& task);  // at the start of the range

// With the task's profile, on its stream or else on that file. An exporter empties its file, so one that the
// source reads is refused. name: null takes the profile's. unopened: what to say when the exporter gives no
// reason.
Owned<IExporter> OpenExporter(IAVManager* manager, const SConvertTask& task, const char* path,
                              const char* name = nullptr,
                              const std::string& unopened = "Can't open exporter");
void RefuseOwnSource(IAVManager* manager, const SConvertTask& task, const char* path);
void CloseExporter(IAVManager* manager,
                   IExporter* exporter);  // throws also when the source was copy-protected

std::string GetProperty(IAVManager* manager, const char* name);  // "" when unset

// The exporter's indexes for pictures and sound; noStream for a kind that it or the source lacks.
struct SOutputStreams {
  int video = noStream, audio = noStream;

  void Write(IEncodingMuxer* muxer, const SFrames& frames) const;
  SWritten GetWritten(IEncodingMuxer* muxer) const;
};
SOutputStreams OutputStreamsOf(IExporter* exporter, const SSourceStreams& source);

}  // namespace AVBased
