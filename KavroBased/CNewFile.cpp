#include "KavroBased/CNewFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/Paths.h"
#include "KavroBased/service/Exception.h"

namespace KavroBased {

namespace {

bool IsPlainFile(const std::string& path) {
  std::error_code missing;
  return std::filesystem::is_regular_file(path, missing);
}

[[noreturn]] void ThrowUnwritable(const std::string& path) {
  Throw(e_FileOperation, "Can't write " + path + ": " + std::strerror(errno));
}

bool Make(const std::string& path) {
  const int file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  if (file >= 0) ::close(file);
  return file >= 0;
}

// Nobody who couldn't read the older file reads the new one, not even in the making.
void MakeLike(const std::string& older, const std::string& path) {
  struct stat rights;
  if (::stat(older.c_str(), &rights) != 0 || !Make(path)) ThrowUnwritable(older);
  // Who may not give files away keeps the new one, and may still leave it to the older one's group. Another
  // group has the rights of strangers.
  if (::chown(path.c_str(), rights.st_uid, rights.st_gid) != 0 &&
      ::chown(path.c_str(), static_cast<uid_t>(-1), rights.st_gid) != 0)
    rights.st_mode = (rights.st_mode & ~static_cast<mode_t>(S_IRWXG)) | (rights.st_mode & S_IRWXO) << 3;
  ::chmod(path.c_str(), rights.st_mode & 0777);
}

// In folders that all share, like /tmp, a file can only be replaced by its owner or the folder's.
bool CanReplace(const std::string& path, const std::string& folder) {
  struct stat file, place;
  const uid_t user = ::geteuid();
  return ::access(folder.c_str(), W_OK | X_OK) == 0 && ::stat(folder.c_str(), &place) == 0 &&
         (!(place.st_mode & S_ISVTX) || user == 0 || user == place.st_uid ||
          ::stat(path.c_str(), &file) != 0 || user == file.st_uid);
}

}  // namespace

CNewFile::CNewFile(const std::string& path) : path_(path), written_(path) {
  const bool older = IsPlainFile(path);
  std::error_code unknown;
  if (older) {
    path_ = written_ = std::filesystem::canonical(path);  // a link goes on leading there
    if (::access(path_.c_str(), W_OK) != 0) ThrowUnwritable(path);
  } else if (std::filesystem::exists(std::filesystem::symlink_status(path, unknown))) {
    return;
  } else {
    path_ = written_ = std::filesystem::absolute(path, unknown);
    // Not every disk takes every name. Who opens the file learns why, and not when all is written.
    if (!Make(path_)) return;
    ::unlink(path_.c_str());
  }
  const std::string folder = extract_file_path(path_);
  if (!CanReplace(path_, folder)) return;
  written_ = CTmpFile(folder, extract_file_ext(path_)).GetFilePathName();
  if (older) MakeLike(path_, written_);
}

CNewFile::~CNewFile() {
  if (!kept_ && IsPlainFile(written_)) ::unlink(written_.c_str());
}

void CNewFile::Keep() {
  if (written_ != path_ && std::rename(written_.c_str(), path_.c_str()) != 0) ThrowUnwritable(path_);
  kept_ = true;
}

}  // namespace KavroBased
