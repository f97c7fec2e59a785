#pragma once

#include <vector>

#include "avsrcutils/TaskMedia.h"
#include "converter/CPreReadSubtitle.h"

namespace AVBased {

struct DiscStatus;
struct IDVDCreator;

// Runs one task, as its profile asks, and tells its state and progress in the task's record. Each way of
// running one stands in a file of its own, and throws when it fails or is cancelled: its unfinished file is
// gone then. The text of a failure goes into the process's CMemFileMapping.
class CAVConverterSubProcess {
 public:
  // From here on the record says that the task runs.
  CAVConverterSubProcess(IAVManager* manager, bool useAllCores, bool encodingThread, bool statistics,
                         const SConvertTask& task);

  void Execute();  // the outcome is in the record

  // For another thread of this process; the program writes the same into the record.
  KAVRO_API void Cancel();
  KAVRO_API void Pause(bool pause);

  // An exporter that is open on that file, for the caller to release; null with a reason. What the profile
  // leaves open is taken from the source, once for all files.
  IExporter* PrepareExporter(std::string name);

  // Reads all of a source's copied subtitles ahead of the other streams; their indexes begin at baseIndex.
  void DoPreReadSubtitle(IAVSource2* source, int baseIndex);

 private:
  void Convert();
  void DoExportBySize(uint64_t fileSize);
  void DoMultiExportExecute();
  void CopyStreams();
  void DoCopy(IAVSource* source);
  void DoAccurateTrim();
  void DoDiscCreator();
  bool CancelDisc(IDVDCreator* creator, const DiscStatus& status);

  // One pass into one file, from BeginWriting to EndWriting. Ends with the source, the range or when the file
  // is full.
  void DoExport(CFrameReader& source, SOutputStreams streams, int pass, int passes, IEncodingMuxer* muxer);
  void DoMultiExport(IAVSource2* source, const std::vector<SMItemInfo>& items, IMultiMuxer2* muxer, int pass,
                     int passes);
  // Returns the source's time, in ms, that the copy begins with.
  int DoReMux(IAVCompressedSource* source, const SSourceStreams& from, SOutputStreams to,
              INoEncodingMuxer* muxer);
  IEncodingMuxer* PrepareMuxer(IExporter* exporter, int passes) const;

  // For editing codecs, gives a finished file the timecode that the source has at that time. Its failure
  // costs no task.
  bool WriteTimecodeToProRes(const std::string& path, int sourceMs);

  TaskState Request() const { return progress_.Request(); }
  void SetState(TaskState state);
  void ReportFailure();
  void TellReason(std::string text);

  IAVManager* const manager_;
  const bool useAllCores_, statistics_;
  const SConvertTask task_;
  bool encodingThread_;
  bool appendsTimecode_ = false;
  bool profileIsComplete_ = false;
  CTaskProgress progress_;
  CPreReadSubtitle preReadSubtitle_;
  bool usePreReadSubtitle_ = false;
};

}  // namespace AVBased
