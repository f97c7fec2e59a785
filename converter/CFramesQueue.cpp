/*
 * A first-in, first-out queue under a mutex that doesn't wait for room or for work: full or empty
 * is reported at once, and the caller tries again.
 */
#include "converter/CFramesQueue.h"

namespace AVBased {

bool CFramesQueue::Push(SFramePair& frames) {
  // An empty pair would look like an empty queue to whoever pops it, so it is accepted and
  // dropped.
  if (!frames.video && !frames.audio) return true;
  std::lock_guard lock(mutex_);
  if (filled_.size() >= capacity_) return false;
  filled_.push_back(std::move(frames));
  return true;
}

SFramePair CFramesQueue::Pop() {
  std::lock_guard lock(mutex_);
  if (filled_.empty()) return {};
  SFramePair frames = std::move(filled_.front());
  filled_.pop_front();
  return frames;
}

size_t CFramesQueue::GetCount() const {
  std::lock_guard lock(mutex_);
  return filled_.size();
}

}  // namespace AVBased
