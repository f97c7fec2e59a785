#include "disc/burn/CDiscSource.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "KavroBased/Files.h"
#include "KavroBased/service/Exception.h"
#include "disc/image/IsoImage.h"

using KavroBased::CChildProcess;

namespace {

constexpr uint64_t sector = 2048;

bool IsImage(const std::string& path) {
  // The first volume descriptor stands in sector 16.
  std::ifstream file(path, std::ios::binary);
  char start[6] = {};
  file.seekg(16 * sector).read(start, sizeof start);
  return file && std::string(start + 1, 5) == "CD001";
}

}  // namespace

CDiscSource::CDiscSource(const AVBased::BurnSetupInfo& info) : label_(info.label ? info.label : "") {
  constexpr int image = 2, folder = 3;
  if (info.kind == image) {
    iso_ = info.iso ? info.iso : "";
    if (!IsImage(iso_)) Throw(e_BadParameter, iso_ + " is not an ISO image");
    return;
  }
  if (info.kind != folder) Throw(e_BadParameter, "Only folders and ISO images can be burned");
  const std::filesystem::path path = info.folder ? info.folder : "";
  KavroBased::make_dir(workFolder_.GetFilePathName().c_str());
  if (std::filesystem::exists(path / "VIDEO_TS" / "VIDEO_TS.IFO")) {
    folder_ = path;
  } else if (std::filesystem::exists(path / "VIDEO_TS.IFO")) {
    // It goes onto the disc under its proper name, without what lies beside it.
    folder_ = workFolder_.GetFilePathName() + "/disc";
    std::filesystem::create_directory(folder_);
    std::filesystem::create_directory_symlink(std::filesystem::absolute(path), folder_ + "/VIDEO_TS");
    std::filesystem::create_directory(folder_ + "/AUDIO_TS");  // which old players look for
  } else {
    KavroBased::delete_dir(workFolder_.GetFilePathName().c_str());
    Throw(e_BadParameter, path.string() + " is not a DVD-Video folder");
  }
}

CDiscSource::~CDiscSource() {
  helpers_.Cancel();
  maker_.reset();
  if (file_ >= 0) ::close(file_);
  KavroBased::delete_dir(workFolder_.GetFilePathName().c_str());
}

std::vector<std::string> CDiscSource::Arguments(const std::vector<std::string>& more) const {
  std::vector<std::string> all{"-f"};  // our own link to VIDEO_TS
  all.insert(all.end(), more.begin(), more.end());
  return IsoArguments(label_, folder_, all);
}

uint64_t CDiscSource::Measure() {
  if (!iso_.empty()) {
    const uint64_t size = std::filesystem::file_size(iso_);
    if (size % sector != 0) Throw(e_BadParameter, iso_ + " is incomplete: its last sector is cut off");
    return size;
  }
  CHelper measuring(helpers_, "genisoimage", Arguments({"-print-size"}), workFolder_.GetFilePathName(),
                    CChildProcess::Null, CChildProcess::Pipe);
  std::string told;
  char part[64];
  for (ssize_t count; (count = ::read(measuring.Child().Out(), part, sizeof part)) > 0;)
    told.append(part, static_cast<size_t>(count));
  measuring.Finish();
  const uint64_t sectors = std::strtoull(told.c_str(), nullptr, 10);
  if (sectors == 0) Throw(e_MissingStream, "The size of " + folder_ + " can't be told");
  return sectors * sector;
}

int CDiscSource::Open() {
  if (!iso_.empty()) return file_ = KavroBased::file_open(iso_, 0);
  maker_ = std::make_unique<CHelper>(helpers_, "genisoimage", Arguments({}), workFolder_.GetFilePathName(),
                                     CChildProcess::Null, CChildProcess::Pipe);
  return maker_->Child().Out();
}

void CDiscSource::Finish() {
  if (maker_) maker_->Finish();
}
