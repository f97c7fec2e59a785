/*
 * Claims a hidden folder by creating it, marks it as in use with a file lock, and finally renames
 * the finished disc and image to free names beside it. The lock vanishes with its process, even a
 * killed one, which is how RemoveLeftovers tells abandoned folders from those of running jobs.
 * Data is flushed before the renaming, so that a final name doesn't stand for content that has yet
 * to reach the disk.
 */
#include "disc/author/CWorkFolder.h"

#include <fcntl.h>
#include <stdio.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <filesystem>

#include "KavroBased/Files.h"
#include "KavroBased/Texts.h"
#include "KavroBased/service/Guard.h"

namespace fs = std::filesystem;

namespace {

constexpr const char* lockName = "/disc-in-progress.lock";
constexpr size_t longestName = 200;  // bytes; the file system's limit is 255

[[noreturn]] void ThrowSystemError(const std::string& what) {
  Throw(e_FileOperation, what + ": " + std::strerror(errno));
}

std::string FileName(const std::string& label) {
  constexpr std::string_view refused = "/\\:*?\"<>|";  // all but the first by memory sticks and the like
  std::string name;
  // The cast keeps bytes from 0x80 up, and so the letters of UTF-8, from counting as negative and
  // being dropped.
  for (const char c : label)
    if (refused.find(c) == refused.npos && static_cast<unsigned char>(c) >= ' ' && c != 127) name += c;
  // A label of only dots and spaces gives npos, which min turns into the full length: the name
  // becomes empty, then "DVD".
  name.erase(0, std::min(name.find_first_not_of(". "), name.size()));
  if (name.size() > longestName) {
    size_t end = longestName;
    // When a two-byte character fills bytes 199 and 200, byte 200 is a continuation, so the cut
    // moves back to 199.
    while (end > 0 && (static_cast<unsigned char>(name[end]) & 0xC0) == 0x80)
      --end;  // not inside a character
    name.resize(end);
  }
  name = KavroBased::TrimRight(name, " ");
  return name.empty() ? "DVD" : name;
}

std::string Numbered(const std::string& name, int number) {
  return number == 1 ? name : name + " (" + std::to_string(number) + ")";
}

// -1 when another job holds it or nothing can be locked there.
int TryLock(const std::string& path, int flags) {
  // O_CLOEXEC matters: a child process that inherited the descriptor would keep the lock beyond
  // the end of this job.
  const int fd = ::open(path.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW | flags, 0600);
  if (fd >= 0 && ::flock(fd, LOCK_EX | LOCK_NB) == 0) return fd;
  if (fd >= 0) ::close(fd);
  return -1;
}

// Network and Windows disks keep a folder in which a file is open.
void Remove(const std::string& folder, int lock) {
  if (lock >= 0) ::close(lock);
  KavroBased::delete_dir(folder.c_str());
}

// In pieces, since a whole film may take a minute.
void Flush(const std::string& path, const CWorkFolder::GoOn& goOn) {
  constexpr off_t piece = 32 << 20;
  const int fd = KavroBased::file_open(path, 0);
  try {
    // A file of 70 MiB is reported as 32, 32 and 6 MiB. A folder skips the loop and gets only the
    // fsync.
    for (off_t at = 0; at < ::lseek(fd, 0, SEEK_END) && fs::is_regular_file(path); at += piece) {
      // What it tells, fsync doesn't tell again.
      if (::sync_file_range(
              fd, at, piece,
              SYNC_FILE_RANGE_WAIT_BEFORE | SYNC_FILE_RANGE_WRITE | SYNC_FILE_RANGE_WAIT_AFTER) != 0)
        ThrowSystemError("Can't write " + path);
      goOn(static_cast<double>(std::min(piece, ::lseek(fd, 0, SEEK_END) - at)));
    }
    // Still needed after the loop, since sync_file_range doesn't write the file's metadata.
    if (::fsync(fd) != 0) ThrowSystemError("Can't write " + path);
  } catch (...) {
    ::close(fd);
    throw;
  }
  ::close(fd);
}

void FlushTree(const std::string& folder, const CWorkFolder::GoOn& goOn) {
  for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder))
    Flush(entry.path().string(), goOn);
  // The iterator names what is inside the folder, not the folder itself.
  Flush(folder, goOn);
}

// False when something stands there already.
bool Move(const std::string& from, const std::string& to) {
  if (::renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return true;
  if (errno == EEXIST || errno == ENOTEMPTY) return false;
  if (errno != EINVAL && errno != ENOSYS) ThrowSystemError("Can't make " + to);
  // This file system can't promise it, so look first.
  if (fs::exists(fs::symlink_status(to))) return false;
  if (::rename(from.c_str(), to.c_str()) != 0) ThrowSystemError("Can't make " + to);
  return true;
}

}  // namespace

CWorkFolder::CWorkFolder(const std::string& output, const std::string& label)
    : output_(output), name_(FileName(label)) {
  KavroBased::make_dir(output.c_str());
  for (int number = 1;; ++number) {
    path_ = output + "/." + Numbered(name_, number) + ".part";
    // Creating is also the test for a free name, so two jobs can't get the same folder.
    if (::mkdir(path_.c_str(), 0777) == 0) break;
    if (errno != EEXIST) ThrowSystemError("Can't write into " + output);
  }
  lock_ = TryLock(path_ + lockName, O_CREAT);
}

void CWorkFolder::RemoveLeftovers(const std::string& output) {
  std::error_code ignored;
  for (const fs::directory_entry& entry : fs::directory_iterator(output, ignored)) {
    const std::string name = entry.path().filename().string();
    if (!name.starts_with('.') || !name.ends_with(".part") || entry.is_symlink(ignored)) continue;
    // Without O_CREAT, a folder that holds no lock file is left alone.
    const int lock = TryLock(entry.path().string() + lockName, 0);
    if (lock < 0) continue;
    Remove(entry.path(), lock);
  }
}

CWorkFolder::~CWorkFolder() { Remove(path_, lock_); }

void CWorkFolder::FlushDisc(const GoOn& goOn) const { FlushTree(GetDisc(), goOn); }
void CWorkFolder::FlushImage(const GoOn& goOn) const { Flush(GetImage(), goOn); }

// Only the folder is flushed here; for an image, FlushImage has to come first.
std::vector<std::string> CWorkFolder::Deliver(bool folder, bool image, const GoOn& goOn) {
  if (folder) FlushDisc(goOn);
  for (int number = 1;; ++number) {
    const std::string target = output_ + "/" + Numbered(name_, number);
    if (folder && !Move(GetDisc(), target)) continue;
    if (image && !Move(GetImage(), target + ".iso")) {
      // Both results share one number: if "Film" was free but "Film.iso" is taken, the folder goes
      // back and both try "Film (2)".
      if (folder && !Move(target, GetDisc())) ThrowSystemError("Can't make " + target);
      continue;
    }
    // The new names are entries of the output folder, which needs a flush of its own.
    Flush(output_, [](double) {});
    std::vector<std::string> results;
    if (folder) results.push_back(target);
    if (image) results.push_back(target + ".iso");
    return results;
  }
}
