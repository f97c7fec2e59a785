#include <malloc.h>

#include <csignal>
#include <cstdio>

#include "KavroBased/CMemFileMapping.h"
#include "KavroBased/Paths.h"
#include "KavroBased/service/Guard.h"
#include "KavroBased/service/Logger.h"
#include "converter/Arguments.h"
#include "converter/CAVConverterSubProcess.h"
#include "converter/GetAVManager.h"
#include "platform/IProfile.h"

using namespace AVBased;

namespace {

SConvertTask ReadTask(const SArguments& arguments, KavroBased::CMemFileMapping& file, IProfile* profile) {
  const auto at = [&](unsigned offset, unsigned size) {
    void* place = nullptr;
    if (!file.ReadData(offset, size, &place)) Throw(e_MissingStream, "The task file is damaged");
    return place;
  };
  if (arguments.task < 0 || arguments.task > 0xFFFF) Throw(e_BadIndex, "Bad task index");
  const auto record = *static_cast<uint32_t*>(at(static_cast<unsigned>(arguments.task) * 4, 4));
  if (record == 0) Throw(e_MissingStream, "The task file is damaged");

  SConvertTask task;
  task.info = static_cast<ConvertTaskInfo*>(at(record, sizeof(ConvertTaskInfo)));
  // An address that another process wrote means nothing here.
  if (task.info->outStream != 0) Throw(e_MissingStream, "The task file names a stream to write to");
  task.source = file.ReadText(task.info->source);
  task.dest = file.ReadText(task.info->dest);
  if (!task.source || !task.dest) Throw(e_MissingStream, "The task file names no source or destination");
  task.importer = arguments.importer.empty() ? nullptr : arguments.importer.c_str();
  task.profile = profile;
  return task;
}

bool Run(const SArguments& arguments) {
  GetKavroLogger()->Open(arguments.log.c_str(), 0);
  const Owned<IAVManager> manager(
      GetAVManager(KavroBased::extract_file_path(KavroBased::get_executable_path()).c_str(), nullptr));
  const Owned<IProfile> profile(CreateProfile());
  if (!manager || !profile) return false;
  manager->SetWorkerText(arguments.managerText.c_str());
  if (!profile->Load(arguments.profile.c_str())) return false;

  auto* file = KavroBased::CMemFileMapping::GetInstance(arguments.taskFileSize, arguments.taskFile.c_str());
  if (!file) return false;
  const SConvertTask task = ReadTask(arguments, *file, profile.get());
  GetKavroLogger()->Log(1, "SourcePath", task.source, 0, 0);
  GetKavroLogger()->Log(1, "DestationPath", task.dest, 0, 0);
  CAVConverterSubProcess(manager.get(), arguments.useAllCores, arguments.encodingThread, arguments.statistics,
                         task)
      .Execute();
  return true;
}

}  // namespace

int main(int argc, char** argv) {
  SArguments arguments;
  if (!arguments.Parse(argc, argv)) {
    std::fputs("convertworker runs one task of the program and is not started by hand\n", stderr);
    return -1;
  }
  // A helper that ends early, or a file that may not grow, must cost the task, not the worker.
  ::signal(SIGPIPE, SIG_IGN);
  ::signal(SIGXFSZ, SIG_IGN);
  // Threads come and go with titles and pages. With a heap for each, the pictures that one has freed would
  // stay in memory while the next asks the system for more.
  ::mallopt(M_ARENA_MAX, 1);
  return Guard(false, [&] { return Run(arguments); }) ? 0 : -1;
}
