/*
 * Opens the source and the exporter of a conversion task, maps the source's streams to the
 * exporter's, passes frames on and closes the result. The profile decides which kinds are read
 * and, unless a name is given, which exporter is used. OutputStreamsOf needs an opened exporter,
 * and the indexes it returns are what Write and GetWritten use. Failures become exceptions, with
 * the pending reason preferred where a component may have left one.
 */
#include "avsrcutils/TaskMedia.h"

#include "avsrcutils/SourceHelpers.h"
#include "platform/IProfile.h"

namespace AVBased {

namespace {

IFormatParam* FormatOf(const SConvertTask& task) {
  IFormatParam* format = NotNull(task.profile)->GetFormatParam();
  if (!format) Throw(e_General, "Bad profile format");
  return format;
}

}  // namespace

void ThrowNothingRead(const ConvertTaskInfo& task) {
  // A start above 0 or a length of 0 or more counts as a range, so the range gets the blame. Start
  // 0 with length -1 is the whole source, and then the streams are at fault.
  if (task.startMs > 0 || task.lengthMs >= 0) Throw(e_BadParameter, emptyRange);
  Throw(e_MissingStream, "Nothing in the source can be decoded");
}

CSourceURL SourceURLOf(const SConvertTask& task) {
  CSourceURL url(NotNull(task.source));
  const int kind = FormatOf(task)->GetKind();
  // Overwrites whatever stream the URL named, so a sound-only profile never has pictures decoded
  // for it.
  if (kind == okAudioOnly) url.SetVideoStreamID(noStream);
  if (kind == okVideoOnly) url.SetAudioStreamID(noStream);
  return url;
}

STaskSource OpenTaskSource(IAVManager* manager, const SConvertTask& task) {
  int movie = noStream, video = noStream, audio = noStream;
  const MovieInfo* info = nullptr;
  Owned<IAVSource> source(manager->CreateSource(SourceURLOf(task).GetURL().c_str(), task.importer, &movie,
                                                &video, &audio, &info));
  if (!source) ThrowPending("No movie found in the source");
  // A start of 0 needs no seek, as a new source already stands there.
  if (task.info->startMs > 0) source->Seek(static_cast<unsigned>(task.info->startMs));
  // A kind that isn't read has the id noStream, for which the lookup finds no stream and gives
  // null. The descriptions found belong to the source, so they must not outlive frames.
  return {{GetStreamInfo(info, video), GetStreamInfo(info, audio)}, std::move(source)};
}

void RefuseOwnSource(IAVManager* manager, const SConvertTask& task, const char* path) {
  const Owned<ISourceFiles> files(static_cast<ISourceFiles*>(manager->CreateComponent("ISourceFiles")));
  if (files && files->Reads(task.source, path))
    Throw(e_BadParameter, std::string("The film can't replace its own source: ") + path);
}

Owned<IExporter> OpenExporter(IAVManager* manager, const SConvertTask& task, const char* path,
                              const char* name, const std::string& unopened) {
  // Has to come before Open, which empties the file. A task with its own output stream opens no
  // file, so path may be null then.
  if (!task.output) RefuseOwnSource(manager, task, NotNull(path));
  // The name is chosen in three steps: the argument, then the profile's exporter, then FFExporter
  // if that is null or empty.
  if (!name) name = FormatOf(task)->GetExporter();
  GetKavroException()->Clear();  // what is pending after a refusal is then its reason
  Owned<IExporter> exporter(manager->CreateExporter(name && *name ? name : "FFExporter"));
  if (!exporter) ThrowPending("There is no such exporter");
  if (!exporter->SetProfile(task.profile)) ThrowPending("Can't set profile for exporter");
  if (!(task.output ? exporter->OpenStream(task.output) : exporter->Open(path))) ThrowPending(unopened);
  return exporter;
}

// The file is closed before the copy protection is asked about, so this can throw although the
// file was completed.
void CloseExporter(IAVManager* manager, IExporter* exporter) {
  if (!exporter->Close()) ThrowPending(incompleteFile);
  if (const std::string reason = GetProperty(manager, "drmErrorCode"); !reason.empty())
    Throw(e_General, reason);
}

// Asks twice: without a buffer for the length, then with one that has two characters to spare.
// Returning through c_str() cuts the text at its first zero, so the padding doesn't reach the
// caller.
std::string GetProperty(IAVManager* manager, const char* name) {
  unsigned length = 0;
  manager->GetProperty(name, nullptr, &length);
  if (length == 0) return "";
  std::string text(length += 2, '\0');
  manager->GetProperty(name, text.data(), &length);
  return text.c_str();
}

// A null frame is skipped, so one call can carry pictures, sound or both.
void SOutputStreams::Write(IEncodingMuxer* muxer, const SFrames& frames) const {
  if (frames.video && !muxer->WriteVideo(video, frames.video)) ThrowPending("Can't write video");
  if (frames.audio && !muxer->WriteAudio(audio, frames.audio)) ThrowPending("Can't write audio");
}

SWritten SOutputStreams::GetWritten(IEncodingMuxer* muxer) const {
  SWritten pictures, sound;
  if (video != noStream) muxer->GetWritten(video, &pictures.bytes, &pictures.ms);
  if (audio != noStream) muxer->GetWritten(audio, &sound.bytes, &sound.ms);
  // Bytes are added up, but the time is that of the pictures if there are any: 2000000 bytes at
  // 10000 ms and 160000 bytes at 10020 ms give 2160000 bytes at 10000 ms.
  return {pictures.bytes + sound.bytes, video != noStream ? pictures.ms : sound.ms};
}

SOutputStreams OutputStreamsOf(IExporter* exporter, const SSourceStreams& source) {
  const MovieInfo* output = NotNull(exporter->GetMovieInfo());
  // A kind that the source lacks is not looked up, even if the exporter offers a stream for it, so
  // no stream is reported that would get no frames.
  const SOutputStreams streams{source.video ? GetFirstStreamID(output, nullptr, stVideo) : noStream,
                               source.audio ? GetFirstStreamID(output, nullptr, stAudio) : noStream};
  if (streams.video == noStream && streams.audio == noStream)
    Throw(e_BadParameter, "No video or audio streams");
  return streams;
}

}  // namespace AVBased
