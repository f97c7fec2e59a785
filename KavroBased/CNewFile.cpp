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

// Nobody who couldn't read the older file may read the new one, not even in the making.
void MakePrivate(const std::string& path) {
  const int file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  if (file < 0) ThrowUnwritable(path);
  ::close(file);
}

void TakeRights(const std::string& older, const std::string& path) {
  struct stat rights;
  if (::stat(older.c_str(), &rights) != 0) return;  // it was deleted meanwhile
  // Who may not give files away keeps the new one, and may still leave it to the older one's group.
  if (::chown(path.c_str(), rights.st_uid, rights.st_gid) != 0 &&
      ::chown(path.c_str(), static_cast<uid_t>(-1), rights.st_gid) != 0)
    rights.st_mode &= ~static_cast<mode_t>(S_IRWXG);
  ::chmod(path.c_str(), rights.st_mode & 0777);
}

}  // namespace

CNewFile::CNewFile(const std::string& path) : path_(path), written_(path) {
  if (!IsPlainFile(path)) return;
  path_ = written_ = std::filesystem::canonical(path);  // a link goes on leading there
  if (::access(path_.c_str(), W_OK) != 0) ThrowUnwritable(path);
  const std::string folder = extract_file_path(path_);
  if (::access(folder.c_str(), W_OK | X_OK) != 0) return;
  written_ = CTmpFile(folder, extract_file_ext(path_)).GetFilePathName();
  MakePrivate(written_);
}

CNewFile::~CNewFile() {
  if (!kept_ && IsPlainFile(written_)) ::unlink(written_.c_str());
}

void CNewFile::Keep() {
  if (written_ != path_) {
    TakeRights(path_, written_);
    if (std::rename(written_.c_str(), path_.c_str()) != 0) ThrowUnwritable(path_);
  }
  kept_ = true;
}

}  // namespace KavroBased
