#pragma once

#include <functional>
#include <string>
#include <vector>

// Where a disc grows until it is complete: a hidden folder beside its future place, so that finishing is only
// a change of name. It goes with this object.
class CWorkFolder {
 public:
  // output: made when missing. label: names the results; what a file name can't hold is left out. Throws.
  CWorkFolder(const std::string& output, const std::string& label);
  ~CWorkFolder();
  CWorkFolder(const CWorkFolder&) = delete;
  CWorkFolder& operator=(const CWorkFolder&) = delete;

  static void RemoveLeftovers(const std::string& output);  // of jobs that were killed

  std::string GetDisc() const { return path_ + "/disc"; }  // to hold VIDEO_TS
  std::string GetImage() const { return path_ + "/disc.iso"; }

  // Told the bytes that reached the disk since the last call; what it throws ends the work.
  using GoOn = std::function<void(double bytes)>;

  void FlushDisc(const GoOn& goOn) const;  // ahead of Deliver, while there is something else to wait for
  void FlushImage(const GoOn& goOn) const;

  // Flushes a folder that is kept to the disk, and moves what is kept to <output>/<name>/VIDEO_TS and
  // <output>/<name>.iso. A name that is taken gets a number: nothing is ever replaced. Returns where they are
  // now.
  std::vector<std::string> Deliver(bool folder, bool image, const GoOn& goOn);

 private:
  std::string output_, name_, path_;
  int lock_ = -1;
};
