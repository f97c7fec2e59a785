#include <filesystem>
#include <optional>

#include "KavroBased/CFileStream.h"
#include "converter/CAVConverterSubProcess.h"

namespace AVBased {
namespace {

using KavroBased::CFileStream;
using KavroBased::IKavroStream;

// A file that goes again unless it gets complete.
class CNewFile {
 public:
  explicit CNewFile(const std::string& path) : path_(path), stream_(path, CFileStream::Create) {}
  ~CNewFile() {
    std::error_code ignored;
    if (!complete_ && std::filesystem::is_regular_file(path_, ignored))
      std::filesystem::remove(path_, ignored);
  }

  IKavroStream* GetStream() { return &stream_; }
  void Keep() { complete_ = true; }

 private:
  const std::string path_;
  CFileStream stream_;
  bool complete_ = false;
};

}  // namespace

void CAVConverterSubProcess::DoCopy(IAVSource* source) {
  auto* from = static_cast<IKavroStream*>(NotNull(source)->GetInterface("IKavroStream"));
  if (!from) Throw(e_General, "The source not support directly copy");
  std::optional<CNewFile> file;
  if (!task_.output) {
    RefuseOwnSource(manager_, task_, NotNull(task_.dest));
    file.emplace(task_.dest);
  }
  IKavroStream* to = file ? file->GetStream() : task_.output;
  if (!from->IsStream()) from->Seek(0, 0);
  const auto size = static_cast<uint64_t>(from->GetSize());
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
    if (++blocks % 60 == 0) progress_.TellCopied(copied, size);
    return true;
  });
  if (file) file->Keep();
}

}  // namespace AVBased
