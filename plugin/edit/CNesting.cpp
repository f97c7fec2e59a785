/*
 * Counts how deeply timelines are nested on a thread and finds a file that is opened again inside
 * itself.
 */
#include "plugin/edit/CNesting.h"

#include <sys/stat.h>

#include "KavroBased/service/Exception.h"

namespace AVBased {

thread_local CNesting* CNesting::innermost_ = nullptr;

CNesting::CNesting() : outer_(innermost_), level_(outer_ ? outer_->level_ + 1 : 1) {
  // A disc needs seven.
  if (level_ > 16) Throw(e_General, "Timelines are nested too deeply");
  innermost_ = this;
}

// Once the delegated constructor is done, a throw below runs the destructor, which puts innermost_
// back.
CNesting::CNesting(const std::string& path) : CNesting() {
  path_ = path;
  struct stat found {};
  // A file that can't be looked up still counts as a level.
  if (::stat(path.c_str(), &found) != 0) return;
  device_ = found.st_dev;
  file_ = found.st_ino;
  for (const CNesting* above = outer_; above; above = above->outer_) {
    if (above->file_ != file_ || above->device_ != device_) continue;
    for (CNesting* inside = outer_; inside != above->outer_; inside = inside->outer_)
      inside->playsItself_ = true;
    Throw(e_General, "The timeline plays itself: " + path);
  }
}

void CNesting::CheckLoop() const {
  if (playsItself_) Throw(e_General, "The timeline plays itself: " + path_);
}

}  // namespace AVBased
