#include "converter/CAVConverterSubProcess.h"

#include <sys/prctl.h>

#include <algorithm>

#include "KavroBased/CSharedString.h"
#include "KavroBased/Texts.h"
#include "KavroBased/service/Guard.h"
#include "converter/OutputParameters.h"
#include "converter/SourceCheck.h"

namespace AVBased {
namespace {

enum class Way { Split, MultiStream, AccurateTrim, Disc, StreamCopy, FileCopy, Convert };

uint64_t FileSizeOf(ICustomParam* custom) {
  const double bytes = custom->GetDouble("ExportPerFileSize");
  return bytes >= 1 ? static_cast<uint64_t>(std::min(bytes, 1e18)) : 0;
}

// The first that the profile asks for.
Way ChooseWay(ICustomParam* custom) {
  if (!custom) return Way::Convert;
  if (FileSizeOf(custom) > 0) return Way::Split;
  if (custom->GetInteger("MultiStream") == 1) return Way::MultiStream;
  switch (custom->GetInteger("remux")) {
    case rxStreamCopy:
      return Way::StreamCopy;
    case rxFileCopy:
      return Way::FileCopy;
    case rxAccurateTrim:
      return Way::AccurateTrim;
    case rxDisc:
      return Way::Disc;
    default:
      return Way::Convert;
  }
}

void CheckNumbers(const ConvertTaskInfo& task) {
  constexpr int mostPasses = 100;
  if (task.startMs < 0 || task.lengthMs < -1 || task.passes < 0 || task.passes > mostPasses)
    Throw(e_BadParameter, "The task's range or its number of passes makes no sense");
}

}  // namespace

CAVConverterSubProcess::CAVConverterSubProcess(IAVManager* manager, bool useAllCores, bool encodingThread,
                                               bool statistics, const SConvertTask& task)
    : manager_(NotNull(manager)),
      useAllCores_(useAllCores),
      statistics_(statistics),
      task_(task),
      encodingThread_(encodingThread),
      progress_(task) {
  // From here on we notice ourselves when the program is gone, and first finish a disc that is being written.
  ::prctl(PR_SET_PDEATHSIG, 0);
  task.info->state = tsRunning;
}

void CAVConverterSubProcess::Execute() {
  ICustomParam* custom = task_.profile->GetCustomParam();
  IVideoParam* video = task_.profile->GetVideoParam();
  appendsTimecode_ = video && IsProResCodec(video->GetCodec());
  if (appendsTimecode_) encodingThread_ = false;
  const Way way = ChooseWay(custom);
  // These two set the final state themselves.
  const bool byComponent = way == Way::Disc || way == Way::AccurateTrim;
  const bool done = Guard(false, [&] {
    if (!task_.profile->GetFormatParam()) Throw(e_General, "Bad profile format");
    CheckNumbers(*task_.info);
    if (way != Way::Disc && way != Way::FileCopy) CheckSource(manager_, task_);
    switch (way) {
      case Way::Split:
        DoExportBySize(FileSizeOf(custom));
        break;
      case Way::MultiStream:
        DoMultiExportExecute();
        break;
      case Way::AccurateTrim:
        DoAccurateTrim();
        break;
      case Way::Disc:
        DoDiscCreator();
        break;
      case Way::StreamCopy:
        CopyStreams();
        break;
      case Way::FileCopy:
        DoCopy(OpenTaskSource(manager_, task_).frames.get());
        break;
      case Way::Convert:
        Convert();
        break;
    }
    return true;
  });
  if (byComponent) {
    if (!done) SetState(tsFailed);
  } else if (done) {
    task_.info->percent = 100;
    SetState(tsFinished);
  } else {
    ReportFailure();
  }
}

void CAVConverterSubProcess::Cancel() { SetState(tsCancelled); }

void CAVConverterSubProcess::Pause(bool pause) { SetState(pause ? tsPaused : tsRunning); }

void CAVConverterSubProcess::SetState(TaskState state) { SharedState(*task_.info).store(state); }

void CAVConverterSubProcess::ReportFailure() {
  // Not Request(): when the program is gone, others may still read here that nothing came of the task.
  const int state = SharedState(*task_.info);
  if (state != tsRunning && state != tsPaused) return;
  const IKavroException* failure = GetKavroException();
  int line = 0;
  const std::string file = failure->GetExceptionSource(&line);
  const std::string text = "Kavro Exception Code: " + KavroBased::IntToStr(failure->GetExceptionCode()) +
                           "\nMsg: " + failure->GetExceptionMsg() + "\nFile: " + file +
                           "\nLine: " + KavroBased::IntToStr(line);
  TellReason(text);
  SetState(tsFailed);
}

void CAVConverterSubProcess::TellReason(std::string text) {
  constexpr size_t longest = 999;
  if (text.size() > longest) text.resize(longest);
  task_.info->errorText = KavroBased::CSharedString(text.c_str()).m_offset;
}

}  // namespace AVBased
