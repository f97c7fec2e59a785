/*
 * Keeps sound in one run without gaps, two values to a sample: Put and FillTo lengthen it, Take
 * copies from its front and drops that.
 */
#include "player/CSoundBuffer.h"

#include <algorithm>

namespace {

constexpr int64_t heard = 441;  // 10 ms: less is rounding

}  // namespace

void CSoundBuffer::Start(int64_t at) {
  samples_.clear();
  begin_ = at;
}

void CSoundBuffer::Put(int64_t at, const int16_t* samples, int count) {
  const int64_t gap = at - GetEnd();
  if (gap > heard) FillTo(at);
  // An overlap of more than 10 ms is cut: with the end at 1000, 1024 samples put at 400 lose their
  // first 600.
  const int64_t known = gap < -heard ? std::min<int64_t>(-gap, count) : 0;
  samples_.insert(samples_.end(), samples + known * 2, samples + count * 2);
}

void CSoundBuffer::FillTo(int64_t end) {
  if (end > GetEnd()) samples_.resize(static_cast<size_t>(end - begin_) * 2);
}

void CSoundBuffer::Take(int64_t at, int count, int16_t* to) {
  std::fill_n(to, count * 2, int16_t{0});
  // Both are clamped to the run, so what lies outside it stays silent.
  const int64_t from = std::clamp(at, begin_, GetEnd()), until = std::clamp(at + count, begin_, GetEnd());
  const auto last = samples_.begin() + (until - begin_) * 2;
  if (from < until) std::copy(samples_.begin() + (from - begin_) * 2, last, to + (from - at) * 2);
  samples_.erase(samples_.begin(), last);
  begin_ = until;
}
