/*
 * Copies a source's bytes unchanged, in blocks of up to 65536, to the task's output stream or,
 * without one, to a new file at its destination. The loop is a callback of progress_.Run and
 * returns false at the end of the data.
 */
#include <optional>

#include "KavroBased/CFileStream.h"
#include "KavroBased/CNewFile.h"
#include "converter/CAVConverterSubProcess.h"

namespace AVBased {

using KavroBased::CFileStream;
using KavroBased::IKavroStream;

void CAVConverterSubProcess::DoCopy(IAVSource* source) {
  auto* from = static_cast<IKavroStream*>(NotNull(source)->GetInterface("IKavroStream"));
  if (!from) Throw(e_General, "The source not support directly copy");
  std::optional<KavroBased::CNewFile> file;
  std::optional<CFileStream> stream;
  if (!task_.output) {
    RefuseOwnSource(manager_, task_, NotNull(task_.dest));
    file.emplace(task_.dest);
    stream.emplace(file->GetPath(), CFileStream::Create);
  }
  IKavroStream* to = stream ? &*stream : task_.output;
  // A source that calls itself a stream is read from where it stands.
  if (!from->IsStream()) from->Seek(0, 0);
  const auto size = static_cast<uint64_t>(from->GetSize());
  // In seconds: 2500 ms gives 2.5, and a duration of 0 is recorded as 1.0.
  task_.info->duration = source->GetDuration() == 0 ? 1.0 : source->GetDuration() / 1000.0;

  std::vector<char> block(65536);
  uint64_t copied = 0;
  unsigned blocks = 0;
  progress_.Run([&] {
    const long bytes = from->Read(block.data(), block.size());
    if (bytes < 0) ThrowPending("The source can't be read to its end");
    if (bytes == 0) return false;
    if (to->Write(block.data(), static_cast<unsigned long>(bytes)) != bytes) ThrowPending(incompleteFile);
    copied += static_cast<uint64_t>(bytes);
    // Full blocks make this a report every 3932160 bytes.
    if (++blocks % 60 == 0) progress_.TellCopied(copied, size);
    return true;
  });
  // Reached only when nothing above threw, so a failed copy is not kept by this call.
  if (file) file->Keep();
}

}  // namespace AVBased
