#include "KavroBased/CNewFile.h"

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

}  // namespace

CNewFile::CNewFile(const std::string& path) : path_(path), written_(path) {
  if (!IsPlainFile(path)) return;
  path_ = written_ = std::filesystem::canonical(path);  // a link goes on leading there
  if (::access(path_.c_str(), W_OK) != 0) ThrowUnwritable(path);
  const std::string folder = extract_file_path(path_);
  if (::access(folder.c_str(), W_OK | X_OK) == 0)
    written_ = CTmpFile(folder, extract_file_ext(path_)).GetFilePathName();
}

CNewFile::~CNewFile() {
  if (!kept_ && IsPlainFile(written_)) ::unlink(written_.c_str());
}

void CNewFile::Keep() {
  if (written_ != path_ && std::rename(written_.c_str(), path_.c_str()) != 0) ThrowUnwritable(path_);
  kept_ = true;
}

}  // namespace KavroBased
