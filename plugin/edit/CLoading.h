#pragma once

#include <sys/types.h>

#include <string>

namespace AVBased {

// A timeline file that this thread is reading, while the object lives. Looking into the media that a file
// names reads the timelines among them: this finds out when one of those is under way already.
class CLoading {
 public:
  explicit CLoading(const std::string& path);  // throws when the file is being read further up
  ~CLoading() { innermost_ = outer_; }
  CLoading(const CLoading&) = delete;
  CLoading& operator=(const CLoading&) = delete;

  // Throws when the file turned out to play itself, if only through others.
  void CheckLoop() const;

 private:
  static thread_local CLoading* innermost_;

  CLoading* outer_;
  std::string path_;
  dev_t device_ = 0;
  ino_t file_ = 0;  // 0: none
  bool playsItself_ = false;
};

}  // namespace AVBased
