#pragma once

#include <deque>
#include <future>
#include <map>
#include <memory>

#include "media/export/Encoder.h"
#include "media/export/dvd/PlayerBuffer.h"
#include "media/export/dvd/SizeControl.h"

namespace AVBased {

// Encodes a DVD's film: no larger than its rate promises, and so that a player's buffer never runs dry.
//
// Each group of pictures is encoded by itself, on a thread of its own, as soon as it is complete; its
// quantiser is a guess then. It waits with its pictures while the next seconds show what they need, and is
// encoded again only if the guess has turned out bad. In a film that goes on as it began, few are.
// The result doesn't depend on which thread is faster.
class CGroupWriter {
 public:
  // encoder: opened, and left unused but for the film's properties; it must outlive this object.
  // lookAhead: ms of film that wait, unpacked, in memory.
  CGroupWriter(CEncoder& encoder, unsigned lookAhead, unsigned threads);

  // Takes a reference; throws what a group failed with. isKey: a group has to start here.
  void Add(const AVFrame* picture, bool isKey);
  void End();

 private:
  struct Group {
    std::shared_ptr<const Pictures> pictures;
    bool endsFilm = false;
    CSizeCurve curve{static_cast<int>(pictures->size())};
    std::map<int, std::shared_future<Packets>> tries{};  // by rung; none that the player can't take
    int running = -1;                                    // the rung of a try that the curve doesn't know yet
  };

  void CloseAll(bool endsFilm);                // what is collected, evenly divided
  void Close(size_t pictures, bool endsFilm);  // a group of the first ones that are collected
  void Start(size_t index, int rung);
  void Finish(Group& group);
  int GetLevel() const;
  int Choose(const Group& group, int level) const;
  void WriteOldest();

  CEncoder& encoder_;
  const size_t longest_, shortest_;  // groups, in pictures
  const size_t mostWaiting_;         // groups
  const size_t threads_;  // a third of those at most: what a group needs is unknown while it is encoded
  const PlayerBuffer player_;
  CSizeControl size_;
  Pictures collected_;
  std::deque<Group> waiting_;
  int guess_;              // the rung for the next group
  long long written_ = 0;  // pictures
};

}  // namespace AVBased
