/*
 * Offers an open file as a stream over its descriptor. Seek, Read and Write run inside Guard, so a
 * failure comes back as -1, while a failure to open leaves the constructor as an exception.
 */
#include "KavroBased/CFileStream.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "KavroBased/Files.h"
#include "KavroBased/service/Guard.h"

namespace KavroBased {

CFileStream::CFileStream(const std::string& path, unsigned short mode)
    : fd_(mode == Create ? file_create(path) : file_open(path, mode)) {}

CFileStream::~CFileStream() { ::close(fd_); }

long long CFileStream::Seek(long long offset, int origin) {
  return Guard(-1LL, [&] { return file_seek(fd_, offset, origin); });
}

long long CFileStream::GetSize() {
  struct stat info;
  return ::fstat(fd_, &info) == 0 ? info.st_size : -1;
}

// Compares the position with the present size, so it can be true before a Read has returned 0.
bool CFileStream::Eof() { return ::lseek(fd_, 0, SEEK_CUR) >= GetSize(); }

long CFileStream::Read(void* buffer, unsigned long count) {
  return Guard(-1L, [&] {
    ssize_t got;
    do got = ::read(fd_, buffer, count);
    while (got < 0 && errno == EINTR);
    if (got < 0) Throw(e_FileOperation, std::string("Reading failed, errno: ") + std::strerror(errno));
    return static_cast<long>(got);
  });
}

// Goes in steps of at most 1 GiB, so 2.5 GiB need at least three.
long CFileStream::Write(const void* buffer, unsigned long count) {
  return Guard(-1L, [&] {
    // The system takes at most 2 GB at once.
    for (unsigned long done = 0; done < count;)
      done += file_write(fd_, static_cast<const char*>(buffer) + done,
                         static_cast<unsigned>(std::min(count - done, 1ul << 30)));
    return static_cast<long>(count);
  });
}

}  // namespace KavroBased
