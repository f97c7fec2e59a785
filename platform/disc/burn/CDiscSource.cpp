/*
 * Supplies the bytes of a disc, either from an ISO image or from a DVD-Video folder that
 * genisoimage turns into one. The constructor settles which it is and refuses a folder whose
 * pictures are cut off; from then on, an empty iso_ means a folder. Measure tells the size, Prove
 * reads the files through, and Open returns the descriptor to read from, a file or the pipe of a
 * running genisoimage. Finish comes after the data have been read. Measure and Open build their
 * arguments in the same way, so that the size told fits the stream.
 */
#include "disc/burn/CDiscSource.h"

#include <poll.h>
#include <unistd.h>

#include <QtEndian>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "KavroBased/Files.h"
#include "KavroBased/service/Exception.h"
#include "disc/author/DVDReader.h"
#include "disc/image/IsoImage.h"

using KavroBased::CChildProcess;

namespace {

constexpr uint64_t sector = 2048;

// As its primary volume descriptor tells it; 0: this is no image.
uint64_t VolumeSize(const std::string& path) {
  constexpr int firstDescriptor = 16, primary = 1, blocksAt = 80, blockSizeAt = 128;
  std::ifstream file(path, std::ios::binary);
  file.seekg(firstDescriptor * sector);
  // Descriptors take one sector each, from byte 16 * 2048 = 32768 on. The search ends at the first
  // sector without the mark, or at the end of the file. A primary one with 1000 blocks of 2048
  // gives 2048000; the product is made in 64 bits, as large images exceed 32.
  for (char descriptor[sector];
       file.read(descriptor, sector) && std::string_view(descriptor + 1, 5) == "CD001";)
    if (descriptor[0] == primary)
      return uint64_t{qFromLittleEndian<uint32_t>(descriptor + blocksAt)} *
             qFromLittleEndian<uint16_t>(descriptor + blockSizeAt);
  return 0;
}

[[noreturn]] void ThrowUnreadable(const std::string& path, const std::string& reason) {
  Throw(e_FileOperation, "Can't read " + path + ": " + reason);
}

// Links are followed, as the image maker does.
void ListFiles(const std::filesystem::path& path, std::vector<std::filesystem::path>& files) {
  std::error_code error;
  const std::filesystem::file_status status = std::filesystem::status(path, error);
  if (std::filesystem::is_regular_file(status)) files.push_back(path);
  if (std::filesystem::is_directory(status))
    for (const auto& entry : std::filesystem::directory_iterator(path, error)) ListFiles(entry.path(), files);
  // A dangling link or a folder that can't be listed ends up here instead of being passed over.
  if (error) ThrowUnreadable(path, error.message());
}

// Whether the pictures that these chains play are all in their files.
bool HasCells(dvd_reader_t* disc, int titleset, dvd_read_domain_t domain, const pgcit_t* chains) {
  const DVDOwned<dvd_file_t> pictures(DVDOpenFile(disc, titleset, domain));
  // A missing file counts as 0 sectors, so any cell fails it. Sectors are numbered from 0: with
  // 1000 of them, a cell may end at 999 but not at 1000.
  const ssize_t sectors = pictures ? DVDFileSize(pictures.get()) : 0;
  for (int i = 0; chains && i < chains->nr_of_pgci_srp; ++i) {
    const pgc_t* chain = chains->pgci_srp[i].pgc;
    for (int cell = 0; chain && chain->cell_playback && cell < chain->nr_of_cells; ++cell)
      if (chain->cell_playback[cell].last_sector >= sectors) return false;
  }
  return true;
}

// The image maker puts zeros in the place of what a copy has lost. Tables that can't be read here are left to
// it: players forgive more than the library does.
void CheckPictures(const std::string& folder) {
  const DVDOwned<dvd_reader_t> disc = OpenDVD(folder);
  // last is 0 until the tables of title set 0 tell how many follow. With three title sets the loop
  // runs from 0 to 3; if those first tables can't be read, it ends after 0.
  for (int titleset = 0, last = 0; disc && titleset <= last; ++titleset) {
    const DVDOwned<ifo_handle_t> info(ifoOpen(disc.get(), titleset));
    if (!info) continue;
    if (info->vmgi_mat && titleset == 0) last = info->vmgi_mat->vmg_nr_of_title_sets;
    // Number 0 has no titles of its own, so only its menus are checked.
    bool whole = titleset == 0 || HasCells(disc.get(), titleset, DVD_READ_TITLE_VOBS, info->vts_pgcit);
    for (int language = 0; info->pgci_ut && language < info->pgci_ut->nr_of_lus; ++language)
      whole = whole && HasCells(disc.get(), titleset, DVD_READ_MENU_VOBS, info->pgci_ut->lu[language].pgcit);
    char name[24] = "VIDEO_TS";
    if (titleset > 0) std::snprintf(name, sizeof name, "VTS_%02d_*", titleset);
    if (!whole)
      Throw(e_MissingStream,
            std::string("The DVD folder is incomplete: ") + name + ".VOB is cut off or missing");
  }
}

}  // namespace

CDiscSource::CDiscSource(const AVBased::BurnSetupInfo& info) : label_(info.label ? info.label : "") {
  constexpr int image = 2, folder = 3;
  if (info.kind == image) {
    iso_ = info.iso ? info.iso : "";
    if (VolumeSize(iso_) == 0) Throw(e_BadParameter, iso_ + " is not an ISO image");
    return;
  }
  if (info.kind != folder) Throw(e_BadParameter, "Only folders and ISO images can be burned");
  const std::filesystem::path path = info.folder ? info.folder : "";
  CheckPictures(path);
  KavroBased::make_dir(workFolder_.GetFilePathName().c_str());
  if (std::filesystem::exists(path / "VIDEO_TS" / "VIDEO_TS.IFO")) {
    folder_ = path;
  } else if (std::filesystem::exists(path / "VIDEO_TS.IFO")) {
    // It goes onto the disc under its proper name, without what lies beside it.
    folder_ = workFolder_.GetFilePathName() + "/disc";
    std::filesystem::create_directory(folder_);
    // The target is made absolute because a relative one would be looked up from the folder that
    // holds the link.
    std::filesystem::create_directory_symlink(std::filesystem::absolute(path), folder_ + "/VIDEO_TS");
    std::filesystem::create_directory(folder_ + "/AUDIO_TS");  // which old players look for
  } else {
    // The destructor doesn't run when a constructor throws, so the work folder is removed here.
    KavroBased::delete_dir(workFolder_.GetFilePathName().c_str());
    Throw(e_BadParameter, path.string() + " is not a DVD-Video folder");
  }
}

CDiscSource::~CDiscSource() {
  // After a failed burn genisoimage may still be writing into a pipe that nobody reads, so it is
  // cancelled before maker_ goes. The work folder goes last, since genisoimage may be reading
  // through the link in it.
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
    // Only an image shorter than its volume is refused; a longer one, with padding at its end,
    // passes.
    if (const uint64_t whole = VolumeSize(iso_); size < whole)
      Throw(e_BadParameter, iso_ + " is incomplete: it has " + std::to_string(size) + " of " +
                                std::to_string(whole) + " bytes");
    return size;
  }
  CHelper measuring(helpers_, "genisoimage", Arguments({"-print-size"}), workFolder_.GetFilePathName(),
                    CChildProcess::Null, CChildProcess::Pipe);
  std::string told;
  char part[64];
  for (ssize_t count; (count = ::read(measuring.Child().Out(), part, sizeof part)) > 0;)
    told.append(part, static_cast<size_t>(count));
  measuring.Finish();
  // The output is taken as a count of sectors: "1000" makes 2048000 bytes. Text without a leading
  // number gives 0 and is refused.
  const uint64_t sectors = std::strtoull(told.c_str(), nullptr, 10);
  if (sectors == 0) Throw(e_MissingStream, "The size of " + folder_ + " can't be told");
  return sectors * sector;
}

// The image maker leaves out a file that it can't open, and calls that a success.
void CDiscSource::Prove(const std::function<void(double percent)>& progress) const {
  std::vector<std::filesystem::path> files;
  ListFiles(iso_.empty() ? folder_ : iso_, files);
  // Starting at 1 avoids a division by zero when the files are empty.
  double total = 1, done = 0;
  for (const auto& path : files) total += static_cast<double>(std::filesystem::file_size(path));
  std::vector<char> part(1 << 20);
  for (const auto& path : files) {
    std::ifstream file(path, std::ios::binary);
    // Only full parts of 1 MiB are reported: a file of 2.5 MiB calls progress twice, and its last
    // half ends the loop. progress may throw, which is how a cancel gets out of here.
    while (file.read(part.data(), std::ssize(part)))
      progress(100 * (done += static_cast<double>(part.size())) / total);
    // A short last part sets eof. A file that couldn't be opened, or that failed midway, doesn't,
    // and is reported.
    if (!file.eof()) ThrowUnreadable(path, std::strerror(errno));
  }
}

int CDiscSource::Open() {
  if (!iso_.empty()) return file_ = KavroBased::file_open(iso_, 0);
  maker_ = std::make_unique<CHelper>(helpers_, "genisoimage", Arguments({}), workFolder_.GetFilePathName(),
                                     CChildProcess::Null, CChildProcess::Pipe);
  // Waits until genisoimage has either written something or closed its output. poll takes nothing
  // out of the pipe, so the reader still gets the image from its first byte.
  pollfd image{maker_->Child().Out(), POLLIN, 0};
  while (::poll(&image, 1, -1) < 0 && errno == EINTR) {
  }
  // This descriptor stays with maker_ and isn't put into file_, which the destructor closes.
  if (image.revents & POLLIN) return image.fd;
  maker_->Finish();
  Throw(e_MissingStream, "No image of " + folder_ + " was made");
}

void CDiscSource::Finish() {
  if (maker_) maker_->Finish();
}
