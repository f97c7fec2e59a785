#pragma once

#include <sys/types.h>

#include <string>

namespace AVBased {

// Timelines play timelines. Each that is being opened or read counts as a level of its thread while its
// object lives; one level too many throws, before a timeline that plays itself ends the program.
class CNesting {
 public:
  CNesting();
  explicit CNesting(
      const std::string& path);  // of the file being opened; throws when that is under way already
  ~CNesting() { innermost_ = outer_; }
  CNesting(const CNesting&) = delete;
  CNesting& operator=(const CNesting&) = delete;

  // Throws when the file turned out to name itself, if only through others.
  void CheckLoop() const;

 private:
  static thread_local CNesting* innermost_;

  CNesting* outer_;
  int level_;
  std::string path_;
  dev_t device_ = 0;
  ino_t file_ = 0;  // 0: none
  bool playsItself_ = false;
};

}  // namespace AVBased
