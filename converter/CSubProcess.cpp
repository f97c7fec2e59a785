/*
 * Runs a program from this executable's own directory and keeps track of how it ended. RunInternal
 * makes the child, Child guards the calls that need one, and GetExitCode prefers exitCode_ to what
 * the child reports. That field holds notStarted until a launch succeeds, and Terminate's code
 * after a kill.
 */
#include "converter/CSubProcess.h"

#include <csignal>

#include "KavroBased/Paths.h"
#include "KavroBased/Texts.h"
#include "KavroBased/service/Guard.h"

namespace AVBased {

using namespace KavroBased;

CSubProcess::~CSubProcess() {
  if (!child_) return;
  if (waitsAtEnd_)
    child_->Wait();
  else
    child_->Detach();
}

std::string CSubProcess::Quote(const std::string& text) {
  std::string quoted = "\"";
  for (const char c : text) {
    // The text a"b becomes "a\"b", with the outer quotes included.
    if (c == '"' || c == '\\') quoted += '\\';
    quoted += c;
  }
  return quoted + '"';
}

bool CSubProcess::RunInternal(bool suspended, bool background) {
  // Wait(0) only asks, so the same object can be run again once its former child has ended.
  if (child_ && !child_->Wait(0)) Throw(e_ProcessState, "The process has run already");
  child_ = std::make_unique<CChildProcess>();
  exitCode_ = notStarted;
  // If the command line has no words or Start throws, exitCode_ keeps notStarted, and GetExitCode
  // gives 254 once the child counts as ended.
  Guard([&] {
    std::vector<std::string> words;
    if (parse_cmd_line(commandLine_, words) == 0) return;
    CChildProcess::Options options;
    options.suspended = suspended;
    options.background = background;
    child_->Start(extract_file_path(get_executable_path()) + words.front(), {words.begin() + 1, words.end()},
                  options);
    exitCode_.reset();
  });
  return true;
}

CChildProcess& CSubProcess::Child() {
  if (!child_) Throw(e_ProcessState, "The process has not run");
  return *child_;
}

bool CSubProcess::Wait(unsigned ms) { return Child().Wait(ms); }

bool CSubProcess::GetExitCode(unsigned& code) {
  if (!Wait(0)) return false;
  code = exitCode_.value_or(child_->WasKilled() ? killed : static_cast<unsigned>(child_->GetExitCode()));
  return true;
}

int CSubProcess::Suspend() { return Child().Signal(SIGSTOP) ? 0 : -1; }

int CSubProcess::Resume() { return Child().Signal(SIGCONT) ? 0 : -1; }

bool CSubProcess::Terminate(unsigned code) {
  if (!Child().Signal(SIGKILL)) return false;
  child_->Wait();
  exitCode_ = code;
  return true;
}

}  // namespace AVBased
