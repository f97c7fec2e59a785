#pragma once

#include <functional>
#include <memory>
#include <string>

#include "KavroBased/CTmpFile.h"
#include "disc/author/Helpers.h"
#include "platform/IBurnnerMgr.h"

// What goes onto a disc: an ISO image as it is, or the image of a DVD-Video folder, made while it is written
// and never stored.
class CDiscSource {
 public:
  // Copies the texts. Throws when there is no whole DVD-Video folder and no ISO image at that place.
  explicit CDiscSource(const AVBased::BurnSetupInfo& info);
  ~CDiscSource();

  uint64_t Measure();  // the exact number of bytes, a multiple of a sector
  // Reads all that goes onto the disc, and throws the name of what can't be read. What `progress` throws ends
  // it.
  void Prove(const std::function<void(double percent)>& progress) const;
  int Open();     // to read the bytes from, once; returns when the first are there
  void Finish();  // throws when not all of them came

 private:
  std::vector<std::string> Arguments(const std::vector<std::string>& more) const;

  std::string iso_, folder_, label_;
  KavroBased::CTmpFile workFolder_{"", ".burn"};
  CHelpers helpers_;
  std::unique_ptr<CHelper> maker_;
  int file_ = -1;
};
