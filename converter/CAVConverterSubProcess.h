#pragma once

#include <sys/types.h>

#include "converter/ConvertTask.h"
#include "platform/IAVManager.h"

namespace AVBased {

struct DiscStatus;
struct IDVDCreator;
struct IEncodingMuxer;

// Runs one task, as its profile asks, and tells its state and progress in the task's record.
class CAVConverterSubProcess {
 public:
  // From here on the record says that the task runs.
  CAVConverterSubProcess(IAVManager* manager, bool useAllCores, bool encodingThread, bool statistics,
                         const SConvertTask& task);

  void Execute();  // the outcome is in the record

 private:
  void Convert();
  void DoAccurateTrim();
  void DoDiscCreator();
  bool CancelDisc(IDVDCreator* creator, const DiscStatus& status);

  // Returns when the source or the range ends, or when the task is cancelled; throws when it fails.
  // The source stands at the range's start. An index of -1: that kind is not exported.
  void DoExport(IAVSource* source, int videoIndex, int audioIndex, int pass, int passes,
                IEncodingMuxer* muxer);

  // What the program asks for. When it is gone, nobody waits for the task: that is a cancel, too.
  TaskState Request() const;
  void SetState(TaskState state);
  void ReportFailure();

  IAVManager* const manager_;
  const bool useAllCores_, encodingThread_, statistics_;
  const SConvertTask task_;
  const pid_t program_;
};

}  // namespace AVBased
