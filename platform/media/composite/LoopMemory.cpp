#include "media/composite/LoopMemory.h"

#include <algorithm>

namespace AVBased {

namespace {

constexpr int interval = 40;  // ms between the pictures of a menu page
constexpr int64_t mostBytes =
    16 << 20;  // a page has several windows, and a disc is made of several pages at once

}  // namespace

void LoopMemory::Keep(int length, int ms, const QImage& picture) {
  const int64_t pictures = std::max<int64_t>(length / interval, std::ssize(shown_)) + 1;
  if (length > 0 && pictures * picture.sizeInBytes() <= mostBytes)
    shown_[ms % length] = {ms / length, picture.copy()};
}

const QImage* LoopMemory::Find(int length, int ms) const {
  const auto after = length > 0 ? shown_.upper_bound(ms % length) : shown_.begin();
  if (after == shown_.begin()) return nullptr;
  const auto& [time, shown] = *std::prev(after);
  return shown.round < ms / length && ms % length - time < interval ? &shown.picture : nullptr;
}

}  // namespace AVBased
