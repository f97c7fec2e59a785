#pragma once

#include <memory>
#include <optional>
#include <string>

#include "KavroBased/CChildProcess.h"

namespace AVBased {

// A program that lies beside this one, named by a command line as parse_cmd_line reads it.
// Before it has been run, all that asks about it throws "The process has not run".
class CSubProcess {
 public:
  static constexpr unsigned notStarted = 254, killed = 0xFFFFFFFF;  // exit codes that are not the program's

  explicit CSubProcess(const std::string& commandLine) : commandLine_(commandLine) {}
  ~CSubProcess();

  static std::string Quote(const std::string& text);  // as one argument of a command line

  // suspended: it waits for Resume. These throw while it runs already.
  bool Run(bool suspended) { return RunInternal(suspended, false); }
  bool RunBackgroundly(bool suspended) { return RunInternal(suspended, true); }  // a hang-up doesn't end it

  bool Wait(unsigned ms);            // true: it has ended. All bits set: no limit
  bool GetExitCode(unsigned& code);  // false: it still runs
  int Suspend();                     // 0: done
  int Resume();
  bool Terminate(unsigned code);                               // its exit code then; false: it had ended
  void SetWaitWhenDestruct(bool wait) { waitsAtEnd_ = wait; }  // else it runs on

 private:
  bool RunInternal(bool suspended, bool background);
  KavroBased::CChildProcess& Child();

  const std::string commandLine_;
  std::unique_ptr<KavroBased::CChildProcess> child_;
  std::optional<unsigned> exitCode_;  // instead of its own
  bool waitsAtEnd_ = true;
};

}  // namespace AVBased
