#pragma once

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <string>
#include <vector>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/Files.h"

// What the benchmarks share: a film, a clock and a fair comparison.

// The program's folder for films. They are large, so it also goes when a benchmark gives up or is stopped.
class CBenchFolder {
 public:
  CBenchFolder() {
    KavroBased::make_dir(path_.c_str());
    std::atexit(Remove);
    for (const int end : {SIGINT, SIGTERM})
      std::signal(end, [](int number) {
        Remove();
        std::_Exit(128 + number);
      });
  }
  std::string operator/(const std::string& name) const { return path_ + "/" + name; }

 private:
  static void Remove() { KavroBased::delete_dir(path_.c_str()); }
  static inline const std::string path_ = KavroBased::CTmpFile("", "").GetFilePathName();
};

inline void Run(const std::string& command) {
  if (std::system(command.c_str()) == 0) return;
  std::fprintf(stderr, "failed: %s\n", command.c_str());
  std::exit(1);
}

struct Cost {
  double seconds, processors, megabytes;  // the last of its largest process
};

inline Cost CostOf(const std::string& command) {
  const auto start = std::chrono::steady_clock::now();
  const pid_t child = ::fork();
  if (child == 0) ::_exit(std::system(command.c_str()) != 0);
  int status = 0;
  rusage usage;
  ::wait4(child, &status, 0, &usage);
  if (status != 0) std::fprintf(stderr, "failed: %s\n", command.c_str()), std::exit(1);
  const auto seconds = [](timeval time) { return double(time.tv_sec) + double(time.tv_usec) / 1e6; };
  return {std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count(),
          seconds(usage.ru_utime) + seconds(usage.ru_stime), double(usage.ru_maxrss) / 1024};
}

inline double GetCpuSeconds(int who) {
  rusage used;
  getrusage(who, &used);
  const auto add = [](const timeval& time) { return double(time.tv_sec) + time.tv_usec / 1e6; };
  return add(used.ru_utime) + add(used.ru_stime);
}

// Films finish a picture only for those who want its pixels.
inline void LookAt(auto* picture) { picture->GetBuffer(0, nullptr, nullptr, nullptr); }

// 1080p H.264 with a little grain, as a camera writes it, and stereo sound.
inline void MakeFilm(const std::string& path, int seconds) {
  const std::string length = ":d=" + std::to_string(seconds);
  Run("ffmpeg -v error -y -f lavfi -i testsrc2=s=1920x1080:r=25" + length +
      ",noise=alls=8:allf=t -f lavfi -i sine=440:r=48000" + length +
      " -ac 2 -c:v libx264 -preset veryfast -b:v 10M -c:a aac " + path);
}

inline double OwnMs() {  // of this thread's processor, which other work on the machine changes little
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

// Prints how long `ours` takes for each second of `theirs`, also in seconds of all processors, which other
// work on the machine changes little. They alternate, so that it hinders both.
template <class Ours, class Theirs>
void Compare(const char* what, Ours ours, Theirs theirs, int rounds = 3) {
  const auto processors = [] {
    double seconds = 0;
    for (const auto whose : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
      rusage usage;
      getrusage(whose, &usage);
      for (const timeval& time : {usage.ru_utime, usage.ru_stime})
        seconds += static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) / 1e6;
    }
    return seconds;
  };
  const auto seconds = [&](auto& work, double& busy) {
    const auto start = std::chrono::steady_clock::now();
    busy -= processors();
    work();
    busy += processors();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  };
  std::vector<double> ratios;
  double busy = 0, theirsBusy = 0;
  for (int i = 0; i < rounds; ++i) {
    const double time = seconds(ours, busy);
    ratios.push_back(time / seconds(theirs, theirsBusy));
  }
  std::sort(ratios.begin(), ratios.end());
  std::printf("%s: %.2f (%.2f to %.2f), processors %.2f\n", what, ratios[ratios.size() / 2], ratios.front(),
              ratios.back(), busy / theirsBusy);
}
