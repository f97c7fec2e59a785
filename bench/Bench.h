#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/Files.h"

// What the benchmarks share: a film, a clock and a fair comparison.

class CBenchFolder {
 public:
  CBenchFolder() { KavroBased::make_dir(path_.c_str()); }
  ~CBenchFolder() { KavroBased::delete_dir(path_.c_str()); }
  std::string operator/(const std::string& name) const { return path_ + "/" + name; }

 private:
  const std::string path_ = KavroBased::CTmpFile("", "").GetFilePathName();
};

inline void Run(const std::string& command) {
  if (std::system(command.c_str()) == 0) return;
  std::fprintf(stderr, "failed: %s\n", command.c_str());
  std::exit(1);
}

// 1080p H.264 with a little grain, as a camera writes it, and stereo sound.
inline void MakeFilm(const std::string& path, int seconds) {
  const std::string length = ":d=" + std::to_string(seconds);
  Run("ffmpeg -v error -y -f lavfi -i testsrc2=s=1920x1080:r=25" + length +
      ",noise=alls=8:allf=t -f lavfi -i sine=440:r=48000" + length +
      " -ac 2 -c:v libx264 -preset veryfast -b:v 10M -c:a aac " + path);
}

// Prints how long `ours` takes for each second of `theirs`. They alternate, so that a busy machine hinders
// both.
template <class Ours, class Theirs>
void Compare(const char* what, Ours ours, Theirs theirs, int rounds = 3) {
  const auto seconds = [](auto& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  };
  std::vector<double> ratios;
  for (int i = 0; i < rounds; ++i) {
    const double time = seconds(ours);
    ratios.push_back(time / seconds(theirs));
  }
  std::sort(ratios.begin(), ratios.end());
  std::printf("%s: %.2f (%.2f to %.2f)\n", what, ratios[ratios.size() / 2], ratios.front(), ratios.back());
}
