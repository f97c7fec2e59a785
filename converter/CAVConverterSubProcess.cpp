#include "converter/CAVConverterSubProcess.h"

#include <sys/prctl.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>

#include "KavroBased/System.h"
#include "KavroBased/Texts.h"
#include "KavroBased/service/Guard.h"
#include "avsrcutils/CSourceURL.h"
#include "avsrcutils/SourceHelpers.h"
#include "converter/OutputParameters.h"
#include "platform/IExporter.h"

namespace AVBased {
namespace {

enum class Way { Split, MultiStream, AccurateTrim, Disc, Copy, Convert };
enum Kind { kdAudioOnly = 1, kdVideoOnly = 2 };

// The first that the profile asks for.
Way ChooseWay(ICustomParam* custom) {
  if (!custom) return Way::Convert;
  if (custom->GetDouble("ExportPerFileSize") >= 1) return Way::Split;
  if (custom->GetInteger("MultiStream") == 1) return Way::MultiStream;
  switch (custom->GetInteger("remux")) {
    case 1:
    case 2:
      return Way::Copy;
    case 3:
      return Way::AccurateTrim;
    case 4:
      return Way::Disc;
    default:
      return Way::Convert;
  }
}

[[noreturn]] void Refuse(const char* what) {
  Throw(e_NotOffered, std::string("The output profile asks for ") + what + ", which is not offered");
}

// An exporter empties its file before the first picture is read.
void RefuseOwnSource(const std::string& source, const char* dest) {
  std::error_code missing;
  if (std::filesystem::equivalent(source, dest, missing))
    Throw(e_BadParameter, std::string("The film can't replace its own source: ") + dest);
}

Owned<IAVSource> OpenSource(IAVManager* manager, const SConvertTask& task, const std::string& url, int* movie,
                            int* video, int* audio, const MovieInfo** info) {
  Owned<IAVSource> source(manager->CreateSource(url.c_str(), task.importer, movie, video, audio, info));
  if (!source) ThrowPending("No movie found in the source");
  if (task.info->startMs != 0) source->Seek(static_cast<unsigned>(task.info->startMs));
  return source;
}

Owned<IExporter> OpenExporter(IAVManager* manager, const SConvertTask& task) {
  const char* name = task.profile->GetFormatParam()->GetExporter();
  Owned<IExporter> exporter(manager->CreateExporter(name && *name ? name : "FFExporter"));
  if (!exporter) ThrowPending("There is no such exporter");
  if (!exporter->SetProfile(task.profile)) ThrowPending("Can't set profile for exporter");
  if (!exporter->Open(task.dest)) ThrowPending("Can't open exporter");
  return exporter;
}

void ThrowIfProtected(IAVManager* manager) {
  unsigned length = 0;
  manager->GetProperty("drmErrorCode", nullptr, &length);
  if (length == 0) return;
  std::string reason(length + 2, '\0');
  length = static_cast<unsigned>(reason.size());
  manager->GetProperty("drmErrorCode", reason.data(), &length);
  Throw(e_General, reason.c_str());
}

}  // namespace

CAVConverterSubProcess::CAVConverterSubProcess(IAVManager* manager, bool useAllCores, bool encodingThread,
                                               bool statistics, const SConvertTask& task)
    : manager_(NotNull(manager)),
      useAllCores_(useAllCores),
      encodingThread_(encodingThread),
      statistics_(statistics),
      task_(task),
      program_(::getppid()) {
  // From here on we notice ourselves when the program is gone, and first finish a disc that is being written.
  ::prctl(PR_SET_PDEATHSIG, 0);
  SetState(tsRunning);
}

void CAVConverterSubProcess::Execute() {
  const Way way = ChooseWay(task_.profile->GetCustomParam());
  // These two set the final state themselves, and the reason of their failure is in the log alone.
  const bool byComponent = way == Way::Disc || way == Way::AccurateTrim;
  const bool done = Guard(false, [&] {
    switch (way) {
      case Way::Split:
        Refuse("files of a certain size");
      case Way::MultiStream:
        Refuse("several streams of a kind");
      case Way::Copy:
        Refuse("a copy without encoding");
      case Way::AccurateTrim:
        DoAccurateTrim();
        break;
      case Way::Disc:
        DoDiscCreator();
        break;
      case Way::Convert:
        Convert();
        break;
    }
    return true;
  });
  if (byComponent && !done) SetState(tsFailed);
  if (!byComponent) done ? SetState(tsFinished) : ReportFailure();
}

void CAVConverterSubProcess::Convert() {
  IFormatParam* format = task_.profile->GetFormatParam();
  if (!format) Throw(e_General, "Bad profile format");
  IVideoParam* videoParam = task_.profile->GetVideoParam();
  if (videoParam && IsProResCodec(videoParam->GetCodec())) Refuse("a codec that needs a start timecode");

  CSourceURL url(NotNull(task_.source));
  const int kind = format->GetKind();
  if (kind == kdAudioOnly) url.SetVideoStreamID(noStream);
  if (kind == kdVideoOnly) url.SetAudioStreamID(noStream);
  RefuseOwnSource(url.GetFilePath(), NotNull(task_.dest));

  int movie = noStream, video = noStream, audio = noStream;
  const MovieInfo* info = nullptr;
  Owned<IAVSource> source = OpenSource(manager_, task_, url.GetURL(), &movie, &video, &audio, &info);
  CompleteProfile(task_.profile, GetStreamInfo(info, video), GetStreamInfo(info, audio));

  const Owned<IExporter> exporter = OpenExporter(manager_, task_);
  // A kind that the source lacks would never reach the end of the range.
  const MovieInfo* output = exporter->GetMovieInfo();
  const int videoIndex = video == noStream ? noStream : GetFirstStreamID(output, nullptr, stVideo);
  const int audioIndex = audio == noStream ? noStream : GetFirstStreamID(output, nullptr, stAudio);

  IEncodingMuxer* muxer = exporter->GetEncodingMuxer();
  if (!muxer) ThrowPending("The exporter can't encode");
  if (useAllCores_) muxer->SetThreadCount(static_cast<unsigned>(KavroBased::get_cpu_count()));
  const int passes = kind == kdAudioOnly ? 1 : task_.info->passes;
  if (!muxer->SetEncodingPass(passes)) ThrowPending("Can't SetEncodingPass");

  for (int pass = 0; pass < passes; ++pass) {
    if (pass > 0) {
      source.reset();
      source = OpenSource(manager_, task_, url.GetURL(), nullptr, nullptr, nullptr, nullptr);
    }
    if (!muxer->BeginWriting()) ThrowPending("Can't BeginWriting");
    DoExport(source.get(), videoIndex, audioIndex, pass, passes, muxer);
    if (!muxer->EndWriting()) ThrowPending("The file can't be completed");
  }
  if (!exporter->Close()) ThrowPending("The file can't be completed");
  ThrowIfProtected(manager_);
}

TaskState CAVConverterSubProcess::Request() const {
  if (::getppid() != program_) return tsCancelled;
  return static_cast<TaskState>(SharedState(*task_.info).load());
}

void CAVConverterSubProcess::SetState(TaskState state) { SharedState(*task_.info).store(state); }

void CAVConverterSubProcess::ReportFailure() {
  const TaskState request = Request();
  if (request != tsRunning && request != tsPaused) return;
  const IKavroException* failure = GetKavroException();
  int line = 0;
  const std::string file = failure->GetExceptionSource(&line);
  std::string text = "Kavro Exception Code: " + KavroBased::IntToStr(failure->GetExceptionCode()) +
                     "\nMsg: " + failure->GetExceptionMsg() + "\nFile: " + file +
                     "\nLine: " + KavroBased::IntToStr(line);
  constexpr size_t longest = 999;
  if (text.size() > longest) text.resize(longest);
  void* place = nullptr;
  const auto bytes = static_cast<unsigned>(text.size()) + 1;
  task_.info->errorText = task_.file->MallcMemory(bytes, &place);
  if (place) std::memcpy(place, text.c_str(), bytes);
  SetState(tsFailed);
}

}  // namespace AVBased
