#include "KavroBased/Files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <filesystem>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/Paths.h"
#include "KavroBased/Texts.h"
#include "KavroBased/service/Guard.h"

namespace fs = std::filesystem;

namespace KavroBased {
namespace {

[[noreturn]] void ThrowSystemError(const char* operation, const std::string& path,
                                   std::source_location where = std::source_location::current()) {
  const std::string reason = std::strerror(errno);
  Throw(e_FileOperation, std::string(operation) + " " + path + ", errno: " + reason, where);
}

std::string PathOf(int fd) {
  const int before = errno;
  std::error_code unknown;
  const fs::path path = fs::read_symlink("/proc/self/fd/" + IntToStr(fd), unknown);
  errno = before;
  return path.string();
}

int Open(const char* operation, const std::string& path, int flags) {
  const int fd = ::open(path.c_str(), flags | O_CLOEXEC, 0666);
  if (fd < 0) ThrowSystemError(operation, path);
  return fd;
}

}  // namespace

bool dir_exists(const char* path) {
  GetKavroException()->Clear();
  return Guard(false, [&] {
    struct stat info;
    if (::stat(NotNull(path), &info) != 0)
      Throw(e_General, std::string("dir_exist: Can't stat the directory, dir = ") + path);
    if (!S_ISDIR(info.st_mode))
      Throw(e_General, std::string("dir_exist: It's not a directory, dir = ") + path);
    return true;
  });
}

bool file_exists(const std::string& path) {
  return Guard(false, [&] {
    struct stat info;
    if (::stat(path.c_str(), &info) != 0) Throw(e_General, "file_exist: Can't stat the file, path = " + path);
    return true;
  });
}

void make_dir(const char* path) {
  // A trailing "/" would make the last part look missing.
  const std::string folder = TrimRight(NotNull(path), "/");
  std::error_code failed;
  fs::create_directories(folder, failed);
  if (!folder.empty() && !fs::is_directory(folder, failed))
    Throw(e_General, std::string("Can't create directory, DirName = ") + path);
}

void delete_dir(const char* path) noexcept {
  Guard([&] {
    // With a trailing "/" a link would be followed.
    const std::string tree = TrimRight(NotNull(path), "/");
    std::error_code failed;
    fs::remove_all(tree, failed);
    if (failed) Throw(e_General, "War: Remove " + tree + " folder is failed");
  });
}

int file_open(const std::string& path, unsigned short mode) {
  return Open("file_open", path, mode & O_ACCMODE);
}

int file_create(const std::string& path) { return Open("file_create", path, O_RDWR | O_CREAT | O_TRUNC); }

long long file_seek(int fd, long long offset, int origin) {
  const long long position = ::lseek(fd, offset, origin);
  if (position < 0) ThrowSystemError("file_seek", PathOf(fd));
  return position;
}

unsigned file_write(int fd, const void* data, unsigned count) {
  const char* next = static_cast<const char*>(data);
  for (unsigned left = count; left > 0;) {
    const ssize_t written = ::write(fd, next, left);
    if (written < 0 && errno != EINTR) ThrowSystemError("file_write", PathOf(fd));
    if (written <= 0) continue;
    next += written;
    left -= static_cast<unsigned>(written);
  }
  return count;
}

void file_close(int fd) {
  const std::string path = PathOf(fd);
  if (::close(fd) != 0 && errno != EINTR) ThrowSystemError("file_close", path);
}

void file_delete(const std::string& path) {
  if (::unlink(path.c_str()) != 0) ThrowSystemError("file_delete", path);
}

void replace_file(const std::string& path, const std::string& content) {
  const std::string folder = extract_file_path(path);
  CTmpFile beside(folder.empty() ? "./" : folder, ".new");
  beside.SetOwned(true);
  const int fd = Open("replace_file", beside.GetFilePathName(), O_WRONLY | O_CREAT | O_EXCL);
  try {
    file_write(fd, content.data(), static_cast<unsigned>(content.size()));
    if (::fsync(fd) != 0) ThrowSystemError("replace_file", path);
  } catch (...) {
    ::close(fd);
    throw;
  }
  file_close(fd);
  if (::rename(beside.GetFilePathName().c_str(), path.c_str()) != 0) ThrowSystemError("replace_file", path);
}

}  // namespace KavroBased
