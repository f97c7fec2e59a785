/*
 * Maps a file shared by two processes and hands out places in its data area. The constructor makes
 * or opens the file, checks the length in its header and sets the limits that the other methods
 * test against. InsertData moves front_ up and MallcMemory moves back_ down, so the free room is
 * what lies between. These two marks live in the object, not in the file, so the other process
 * doesn't see them move.
 */
#include "KavroBased/CMemFileMapping.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <cstring>
#include <memory>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/Paths.h"
#include "KavroBased/service/Guard.h"
#include "KavroBased/service/Logger.h"

namespace KavroBased {
namespace {

constexpr unsigned headerSize = sizeof(int32_t);

// The mapping outlasts the descriptor, so the file can close as soon as the constructor ends.
struct SCloser {
  int fd;
  ~SCloser() { ::close(fd); }
};

std::unique_ptr<CMemFileMapping> instance;
std::string createdFile;  // the instance's, when this process made it

}  // namespace

CMemFileMapping* CMemFileMapping::GetInstance(unsigned size, const char* name) {
  if (instance) return instance.get();
  if (name) {
    instance.reset(OpenFileMap(name, size));
  } else {
    // The temporary only lends its name and is gone before the constructor makes the file, where
    // O_EXCL would fail on an existing one.
    const std::string path =
        CTmpFile(extract_file_path(GetKavroLogger()->GetPath()), ".share").GetFilePathName();
    instance = std::make_unique<CMemFileMapping>(path, size, Create);
    createdFile = path;
  }
  return instance.get();
}

void CMemFileMapping::FreeInstance() {
  instance.reset();
  if (!createdFile.empty()) ::unlink(createdFile.c_str());
  createdFile.clear();
}

CMemFileMapping* CMemFileMapping::OpenFileMap(std::string name, unsigned size) {
  return Guard<CMemFileMapping*>(nullptr, [&] { return new CMemFileMapping(name, size, Open); });
}

CMemFileMapping::CMemFileMapping(const std::string& name, unsigned size, Mode mode) {
  if (name.empty() || size <= headerSize) Throw(e_BadParameter, "Bad param");
  const int flags = O_RDWR | O_CLOEXEC | (mode == Create ? O_CREAT | O_EXCL : 0);
  const SCloser file{::open(name.c_str(), flags, 0600)};
  int error = file.fd < 0 ? errno : 0;
  // Touching a page that the disk has no room for would end the process.
  if (error == 0 && mode == Create) error = ::posix_fallocate(file.fd, 0, size);
  if (error != 0) Throw(e_FileOperation, "Can't open " + name + ", errno: " + std::strerror(error));

  struct stat info;
  // Touching a mapped page past the file's end raises SIGBUS, so a short file is refused
  // beforehand.
  if (::fstat(file.fd, &info) != 0 || info.st_size < size) Throw(e_MissingStream, name + " is too short");
  void* mapped = ::mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file.fd, 0);
  if (mapped == MAP_FAILED) Throw(e_General, "mmap file failed");
  auto* header = static_cast<int32_t*>(mapped);
  if (mode == Create) *header = static_cast<int32_t>(size - headerSize);
  // For a size of 4096 the header may say at most 4092. A throwing constructor runs no destructor,
  // hence the munmap here.
  if (*header < 0 || static_cast<unsigned>(*header) > size - headerSize) {
    ::munmap(mapped, size);
    Throw(e_MissingStream, name + " is damaged");
  }
  base_ = static_cast<char*>(mapped) + headerSize;
  size_ = back_ = static_cast<unsigned>(*header);
  mappedSize_ = size;
}

CMemFileMapping::~CMemFileMapping() { ::munmap(base_ - headerSize, mappedSize_); }

bool CMemFileMapping::ReadData(unsigned offset, unsigned count, void** out) {
  // Written as a subtraction because a sum could wrap: offset 4 and count 0xFFFFFFFF would add up
  // to 3.
  const bool inside = offset <= size_ && count <= size_ - offset;
  return Guard(false, [&] {
    *NotNull(out) = inside ? base_ + offset : nullptr;
    return inside;
  });
}

const char* CMemFileMapping::ReadText(unsigned offset) {
  if (offset == 0 || offset >= size_) return nullptr;
  const char* text = base_ + offset;
  // The search for the closing zero stops at the area's end, so a text without one gives null.
  return std::memchr(text, 0, size_ - offset) ? text : nullptr;
}

bool CMemFileMapping::InsertData(const void* data, unsigned count, void** out) {
  if (!Guard<const void*>(nullptr, [&] { return NotNull(data); }) || count > back_ - front_) return false;
  std::memcpy(base_ + front_, data, count);
  if (out) *out = base_ + front_;
  front_ += count;
  return true;
}

unsigned CMemFileMapping::MallcMemory(unsigned count, void** out) {
  if (count > back_ - front_) return 0;
  back_ -= count;
  std::memset(base_ + back_, 0, count);
  if (out) *out = base_ + back_;
  return back_;
}

bool CMemFileMapping::ReleaseData(unsigned count, void**) {
  front_ -= std::min(count, front_);
  return true;
}

}  // namespace KavroBased
