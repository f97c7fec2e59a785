#pragma once

#include <vector>

// The chapters that a title gets on the disc. A DVD takes 99, each with some room after it; what was asked
// for beyond that is dropped, and whoever names such a chapter gets the one before.
struct DiscChapters {
  DiscChapters() = default;
  DiscChapters(const std::vector<double>& askedMs, double titleMs, double rate);

  int NumberOf(int asked) const;  // both from 1

  std::vector<double> times{0};  // ms, exactly those of the I pictures that they begin with

 private:
  std::vector<int> numbers_;  // for each that was asked for
};
