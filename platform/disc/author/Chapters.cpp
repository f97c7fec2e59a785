/*
 * Moves each asked chapter to the time of a picture, keeps it if there is room around it, and
 * notes for each request which chapter NumberOf shall give.
 */
#include "disc/author/Chapters.h"

#include <algorithm>
#include <cstddef>

#include "media/export/KeyPictures.h"
#include "platform/IDVDCreator.h"

DiscChapters::DiscChapters(const std::vector<double>& askedMs, double titleMs, double rate) {
  constexpr size_t most = AVBased::mostDiscChapters;
  constexpr double room = AVBased::shortestChapterMs;
  for (const double ms : askedMs) {
    const double exact = static_cast<double>(AVBased::PictureFrom(ms, rate)) * 1000 / rate;
    if (exact >= times.back() + room && exact <= titleMs - room && times.size() < most)
      times.push_back(exact);
    // The chapters up to this time, counted, are the number of the one that holds it.
    const auto after = std::upper_bound(times.begin(), times.end(), exact);
    numbers_.push_back(static_cast<int>(std::max<std::ptrdiff_t>(1, after - times.begin())));
  }
}

int DiscChapters::NumberOf(int asked) const {
  if (numbers_.empty()) return 1;
  return numbers_[static_cast<size_t>(std::clamp(asked, 1, static_cast<int>(numbers_.size()))) - 1];
}
