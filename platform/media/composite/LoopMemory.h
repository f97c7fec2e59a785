#pragma once

#include <QImage>
#include <map>

namespace AVBased {

// The finished pictures of a short film in a small window, so that only the first round of its loop has to be
// decoded. Later rounds show the same pictures, at most one of them late. Keeps nothing of longer films.
class LoopMemory {
 public:
  // length: of the film; ms: counts on through all rounds.
  void Keep(int length, int ms, const QImage& picture);
  const QImage* Find(int length, int ms) const;  // what an earlier round showed; null: it has to be read

 private:
  struct Shown {
    int round;
    QImage picture;
  };
  std::map<int, Shown> shown_;  // by their time in the film
};

}  // namespace AVBased
