#include "jobs/CConvertTask.h"

#include <unistd.h>

#include <cstring>

#include "KavroBased/Paths.h"
#include "KavroBased/System.h"
#include "KavroBased/Texts.h"
#include "KavroBased/service/Guard.h"
#include "KavroBased/service/Logger.h"
#include "platform/IAVManager.h"
#include "platform/IDVDCreator.h"
#include "platform/IProfile.h"
#include "platform/Owned.h"

namespace AVBased {
namespace {

using KavroBased::CMemFileMapping;
using KavroBased::IntToStr;

// The data area begins with the offset of the task's record; the texts follow the record.
struct STaskArea {
  uint32_t record = 8, free = 0;
  ConvertTaskInfo task;
  uint32_t end = 0;
};
static_assert(sizeof(STaskArea) == 120 && offsetof(STaskArea, task) == 8);

constexpr unsigned roomForFailure = 1008;  // at the end of the area, the worker's
constexpr unsigned msUntilKilled = 10000;

// A text on the command line: its length, then its words, which the worker joins again.
void AddText(std::vector<std::string>& arguments, const std::string& text) {
  const std::string trimmed = KavroBased::TrimRight(text, " ");
  arguments.push_back(std::to_string(trimmed.size()));
  for (size_t begin = 0; begin < trimmed.size();) {
    const size_t end = std::min(trimmed.find(' ', begin), trimmed.size());
    arguments.push_back(trimmed.substr(begin, end - begin));
    begin = end + 1;
  }
}

// What the worker's own manager must know. Never a secret: everybody can read a command line.
std::string ManagerText(IAVManager* manager) {
  char version[32];
  unsigned length = sizeof version;
  const bool known = manager->GetProperty(optFFmpegVersion, version, &length) && length < sizeof version;
  return std::string(optFFmpegVersion) + "=" + (known && length > 0 ? version : "1");
}

bool MakesDisc(IProfile* profile) {
  ICustomParam* custom = profile->GetCustomParam();
  return custom && custom->GetInteger("remux") == 4;
}

// Which work had failed when nobody said so.
DiscError ErrorOfStage(const ConvertTaskInfo& task) {
  switch (task.stage) {
    case dsTitles:
      return deVideo;
    case dsMenus:
      return deMenu;
    case dsStructure:
      return deStructure;
    case dsImage:
      return task.subStage == dssErasing ? deErase : task.subStage == dssIso ? deIso : deBurn;
    default:
      return deFilesMissing;
  }
}

}  // namespace

CConvertTask::CConvertTask(IAVManager* manager, const char* source, const char* dest, IProfile* profile)
    : manager_(manager),
      makesDisc_(MakesDisc(NotNull(profile))),
      sharedPath_("", ".share"),
      profilePath_("", ".xml") {
  sharedPath_.SetOwned(true);
  profilePath_.SetOwned(true);
  const auto sourceSize = static_cast<unsigned>(std::strlen(NotNull(source))) + 1;
  const auto destSize = static_cast<unsigned>(std::strlen(NotNull(dest))) + 1;
  STaskArea area;
  area.task.state = 0;  // until the worker has read all
  area.task.source = sizeof area;
  area.task.dest = area.task.source + sourceSize;

  sharedSize_ = 4 + sizeof area + sourceSize + destSize + roomForFailure;
  shared_ =
      std::make_unique<CMemFileMapping>(sharedPath_.GetFilePathName(), sharedSize_, CMemFileMapping::Create);
  void* start = nullptr;
  shared_->InsertData(&area, sizeof area, &start);
  shared_->InsertData(source, sourceSize, nullptr);
  shared_->InsertData(dest, destSize, nullptr);
  record_ = &static_cast<STaskArea*>(start)->task;
  told_.state = tsRunning;
  if (!profile->Save(profilePath_.GetFilePathName().c_str())) ThrowPending("The profile can't be saved");
}

CConvertTask::~CConvertTask() = default;

void CConvertTask::Launch(int cores) {
  const std::string log = GetKavroLogger()->GetPath();
  std::vector<std::string> arguments{"0", "1", "1", "1"};  // all cores, encoding thread, statistics
  AddText(arguments, sharedPath_.GetFilePathName());
  AddText(arguments, profilePath_.GetFilePathName());
  AddText(arguments, ManagerText(manager_));
  AddText(arguments, "");  // the source decides on its importer
  arguments.push_back(std::to_string(sharedSize_));
  AddText(arguments, log.empty() ? "/dev/null" : log);

  KavroBased::CChildProcess::Options options;
  options.cores = cores;
  phase_ = Phase::Running;
  const bool started = Guard(false, [&] {
    const std::string folder = KavroBased::extract_file_path(KavroBased::get_executable_path());
    worker_.Start(folder + "convertworker", arguments, options);
    return true;
  });
  if (!started) End(tsFailed);
}

void CConvertTask::SetCores(int cores) { worker_.SetCores(cores); }

const ConvertTaskInfo* CConvertTask::Update() {
  if (phase_ != Phase::Running) return &told_;
  const bool ended = worker_.Wait(0);
  told_ = *record_;
  // The record lags behind the burner. An abort that came too late is void: the disc gets its true end.
  if (WritesDisc()) aborted_ = false;
  if (ended) {
    Conclude();
    return &told_;
  }
  // The worker has read its files: nothing stays behind, whatever happens to us.
  if (told_.state != 0) RemoveFiles();
  told_.state = tsRunning;
  if (aborted_) {
    // The worker may have written its own state over the request.
    SharedState(*record_) = tsCancelled;
    if (KavroBased::KavroBased_GetTicks() > patienceEnds_) worker_.Kill();
  }
  return &told_;
}

bool CConvertTask::Abort() {
  Update();
  const int state = SharedState(*record_);
  const bool isDone = state == tsFailed || state == tsFinished;  // the worker only has to end
  if (phase_ == Phase::Ended || isDone || WritesDisc()) return false;
  if (phase_ == Phase::Waiting) {
    End(tsCancelled);
  } else if (!aborted_) {
    aborted_ = true;
    patienceEnds_ = KavroBased::KavroBased_GetTicks() + msUntilKilled;
    SharedState(*record_) = tsCancelled;
  }
  return true;
}

bool CConvertTask::WritesDisc() const {
  return record_->stage == dsImage && (record_->subStage == dssErasing || record_->subStage == dssBurning);
}

void CConvertTask::Conclude() {
  if (makesDisc_ && worker_.GetExitCode() != 0) ClearUpDisc();
  const int state = told_.state;
  if (aborted_ || state == tsCancelled) return End(tsCancelled);
  if (state == tsFinished) return End(tsFinished);
  const std::string reason = GetReason();
  const std::string text = "ended with exit code " + IntToStr(worker_.GetExitCode()) + " in stage " +
                           IntToStr(told_.stage) + (reason.empty() ? "" : ": " + reason);
  GetKavroLogger()->Log(0, "convertworker", text.c_str(), 0, 0);
  End(tsFailed);
}

const char* CConvertTask::GetReason() const {
  const char* text = shared_->ReadText(told_.errorText);
  return text ? text : "";
}

void CConvertTask::End(TaskState state) {
  phase_ = Phase::Ended;
  told_.state = state;
  if (state == tsFailed && told_.error == deNone) told_.error = ErrorOfStage(told_);
  RemoveFiles();
}

// A worker that was killed left half a disc. Loading its project deletes that.
void CConvertTask::ClearUpDisc() {
  const Owned<IDVDCreator> creator(static_cast<IDVDCreator*>(manager_->CreateComponent("IDVDCreator")));
  if (creator) creator->Load(shared_->ReadText(record_->source));
}

void CConvertTask::RemoveFiles() {
  ::unlink(sharedPath_.GetFilePathName().c_str());
  ::unlink(profilePath_.GetFilePathName().c_str());
}

}  // namespace AVBased
