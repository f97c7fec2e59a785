/*
 * Keeps a film's edits and the facts that bound them behind one mutex, and hands out copies only.
 * Trims and crop are fitted against those facts as they are set, so the film has to be set first:
 * with a size of 0 a crop collapses to nothing. Replacing all edits at once skips this fitting.
 */
#include "ProjectData/IRZVideoEditInfo.h"

#include <algorithm>

// A mutex can't be copied; the new object gets its own, and the values are read under the other's
// lock.
IRZVideoEditInfo::IRZVideoEditInfo(const IRZVideoEditInfo& other)
    : m_edits(other.GetEdits()), m_film(other.GetFilm()) {}

RZVideoEdits IRZVideoEditInfo::GetEdits() const {
  std::lock_guard lock(m_lock);
  return m_edits;
}

void IRZVideoEditInfo::SetEdits(const RZVideoEdits& edits) {
  std::lock_guard lock(m_lock);
  m_edits = edits;
}

IRZVideoEditInfo::Film IRZVideoEditInfo::GetFilm() const {
  std::lock_guard lock(m_lock);
  return m_film;
}

void IRZVideoEditInfo::SetFilm(const Film& film, bool newPicture) {
  std::lock_guard lock(m_lock);
  m_film = film;
  if (newPicture) m_edits.crop = {0, 0, static_cast<float>(film.width), static_cast<float>(film.height)};
}

void IRZVideoEditInfo::SetTrimStartPoint(const CBaseTime& time, bool raw) {
  std::lock_guard lock(m_lock);
  // In a film of 10000 ms with its end trim at 8000, a start of 9000 becomes 8000. Raw values skip
  // the bounds, so both trims can be replaced in either order.
  m_edits.trimStart = raw ? time : std::min({std::max(time, CBaseTime(0)), m_film.duration, m_edits.trimEnd});
}

void IRZVideoEditInfo::SetTrimEndPoint(const CBaseTime& time, bool raw) {
  std::lock_guard lock(m_lock);
  m_edits.trimEnd = raw ? time : std::max(std::min(time, m_film.duration), m_edits.trimStart);
}

namespace {

constexpr float UsualSmallest = 40;

// Cuts one pair of edges to the picture. Of a pair that is too close together, one moves towards the
// picture's inside, or both stay as they were.
void Fit(float& from, float& to, float oldFrom, float oldTo, float size) {
  if (size <= UsualSmallest) {
    from = 0, to = size;
    return;
  }
  // `to` goes first, as it is the upper bound for `from`.
  to = std::clamp(to, 0.f, size);
  from = std::clamp(from, 0.f, to);
  if (to - from >= UsualSmallest) return;
  // With a size of 640, 10 to 20 becomes 8 to 40, and 620 to 630 becomes 590 to 630; 300 to 310
  // brings back the old pair.
  if (to < UsualSmallest)
    to = UsualSmallest, from = std::min(from, to - IRZVideoEditInfo::SmallestCrop);
  else if (from + UsualSmallest > size)
    from = to - UsualSmallest;
  else
    from = oldFrom, to = oldTo;
}

}  // namespace

void IRZVideoEditInfo::SetCrop(const rect_t& crop) {
  std::lock_guard lock(m_lock);
  // Fitted in a copy, because `old` refers to the stored crop and is needed until both pairs are
  // done.
  rect_t fitted = crop;
  const rect_t& old = m_edits.crop;
  Fit(fitted.left, fitted.right, old.left, old.right, m_film.width);
  Fit(fitted.top, fitted.bottom, old.top, old.bottom, m_film.height);
  m_edits.crop = fitted;
}

rect_t IRZVideoEditInfo::GetShownCrop() const {
  std::lock_guard lock(m_lock);
  rect_t crop = m_edits.crop;
  const float width = m_film.width, height = m_film.height;
  // The edges swap roles so that left stays the smaller: at width 640, 100 to 300 becomes 340 to
  // 540.
  if (m_edits.mirror) crop = {width - crop.right, crop.top, width - crop.left, crop.bottom};
  if (m_edits.verReverse) crop = {crop.left, height - crop.bottom, crop.right, height - crop.top};
  return crop;
}
