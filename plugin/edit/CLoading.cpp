/*
 * Chains the files a thread is reading, innermost first, and compares them by device and inode, so
 * that two paths to one file count as the same.
 */
#include "plugin/edit/CLoading.h"

#include <sys/stat.h>

#include "KavroBased/service/Exception.h"

namespace AVBased {

thread_local CLoading* CLoading::innermost_ = nullptr;

CLoading::CLoading(const std::string& path) : outer_(innermost_), path_(path) {
  struct stat found {};
  if (::stat(path.c_str(), &found) == 0) {
    device_ = found.st_dev;
    file_ = found.st_ino;
  }
  for (CLoading* same = outer_; same && file_ != 0; same = same->outer_) {
    if (same->file_ != file_ || same->device_ != device_) continue;
    // If A reads B and B reads A, both are marked, so CheckLoop still throws in each if this
    // exception is caught on the way.
    for (CLoading* inside = outer_; inside != same->outer_; inside = inside->outer_)
      inside->playsItself_ = true;
    same->CheckLoop();
  }
  innermost_ = this;
}

void CLoading::CheckLoop() const {
  if (playsItself_) Throw(e_General, "The timeline plays itself: " + path_);
}

}  // namespace AVBased
