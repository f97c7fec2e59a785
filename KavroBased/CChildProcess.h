#pragma once

#include <sys/types.h>

#include <mutex>
#include <string>
#include <vector>

namespace KavroBased {

// A child program: never through a shell, with LC_ALL=C, in a process group of its own and with none of our
// open files. Whatever the group leaves running is killed when the program ends, or with this object.
// When we die ourselves it is killed as well, and also when the thread that started it ends: start it on the
// thread that waits for it.
// All but Start, Write and CloseIn may be called from any thread.
class CChildProcess {
 public:
  static constexpr int Null = -1;  // /dev/null
  static constexpr int Pipe = -2;  // our end is In, Out or Err

  struct Options {
    int in = Null, out = Null, err = Null;  // or a descriptor of ours, which stays ours
    std::string folder;                     // to work in; "": ours
    int cores = 0;                          // how many processors it may use; 0: as many as we
    bool suspended = false;                 // it waits for SIGCONT; if it can't be run then, it ends with 127
    bool background = false;                // it ignores a hang-up, and doesn't die with us
  };

  CChildProcess() = default;
  ~CChildProcess();
  CChildProcess(const CChildProcess&) = delete;
  CChildProcess& operator=(const CChildProcess&) = delete;

  // program: an absolute path. Returns when the program runs, else throws with the reason.
  void Start(const std::string& program, const std::vector<std::string>& arguments, const Options& options);
  void Start(const std::string& program, const std::vector<std::string>& arguments);

  int In() const { return in_; }
  int Out() const { return out_; }
  int Err() const { return err_; }
  void Write(const void* data, size_t count);  // all of it to In; throws, also when the child has closed it
  void CloseIn();                              // the child then reads the end

  bool Wait(unsigned ms = 0xFFFFFFFF);  // true: it has ended
  int GetExitCode() const;              // 128 + signal when one ended it; -1 before the end
  bool WasKilled() const;               // a signal ended it
  bool Signal(int number);              // false: it has ended
  void Detach();                        // it runs on without this object
  void SetCores(int cores);             // as in Options, for the running program
  void Kill();                          // the whole group, at once; Wait then tells the end

 private:
  bool Reap();

  mutable std::mutex mutex_;
  pid_t pid_ = 0;  // 0: none to wait for
  int exitCode_ = -1;
  bool killed_ = false;
  int in_ = -1, out_ = -1, err_ = -1;
};

// The absolute path of a program that was installed with the system; throws when it is missing.
std::string FindProgram(const std::string& name);

}  // namespace KavroBased
