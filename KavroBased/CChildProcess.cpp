/*
 * Runs another program as a child process and follows it to its end. Start gathers pipes,
 * arguments and environment in an SLaunch, forks through Spawn, and reads a report pipe whose
 * silent end means that the program runs. RunChild does the child's half with system calls alone.
 * From then on pid_ is the state that threads share under mutex_: it stays nonzero until Reap has
 * collected the end or Detach has given the child up. Wait, Signal and Detach go through Reap
 * before they rely on it.
 */
#include "KavroBased/CChildProcess.h"

#include <fcntl.h>
#include <sched.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <utility>

#include "KavroBased/System.h"
#include "KavroBased/Texts.h"
#include "KavroBased/service/Exception.h"

namespace fs = std::filesystem;

namespace KavroBased {
namespace {

// Owns one descriptor, -1 for none, and closes it when it goes, so that a throw halfway through
// Start leaks nothing.
class CDescriptor {
 public:
  explicit CDescriptor(int fd = -1) : fd_(fd) {}
  CDescriptor(CDescriptor&& other) noexcept : fd_(std::exchange(other.fd_, -1)) {}
  CDescriptor& operator=(CDescriptor&& other) noexcept {
    std::swap(fd_, other.fd_);
    return *this;
  }
  ~CDescriptor() { Close(); }
  void Close() {
    if (fd_ >= 0) ::close(std::exchange(fd_, -1));
  }
  int Get() const { return fd_; }
  int Release() { return std::exchange(fd_, -1); }

 private:
  int fd_;
};

[[noreturn]] void ThrowStartFailure(const std::string& program, int error) {
  Throw(e_ProcessState, "Can't start " + program + ": " + std::strerror(error));
}

struct SPipe {
  CDescriptor read, write;
  explicit SPipe(const std::string& program) {
    int ends[2];
    if (::pipe2(ends, O_CLOEXEC) != 0) ThrowStartFailure(program, errno);
    read = CDescriptor(ends[0]);
    write = CDescriptor(ends[1]);
  }
};

// The pointers lead into the strings themselves, so these must stay alive and unchanged until
// execve has read them. execve finds the end by the null.
std::vector<char*> Pointers(std::vector<std::string>& texts) {
  std::vector<char*> pointers;
  for (std::string& text : texts) pointers.push_back(text.data());
  pointers.push_back(nullptr);
  return pointers;
}

std::vector<std::string> Environment() {
  std::vector<std::string> variables;
  for (char** variable = environ; *variable; ++variable)
    if (!std::string_view(*variable).starts_with("LC_ALL=")) variables.emplace_back(*variable);
  variables.emplace_back("LC_ALL=C");
  return variables;
}

// The first of the processors that we may use ourselves; 0: all of them.
cpu_set_t Processors(int count) {
  cpu_set_t processors;
  CPU_ZERO(&processors);
  ::sched_getaffinity(0, sizeof processors, &processors);
  // Strikes out the processors past the count: with 2, 3, 6 and 7 allowed and a count of 2, 6 and
  // 7 go.
  for (int i = 0, kept = 0; i < CPU_SETSIZE && count > 0; ++i)
    if (CPU_ISSET(i, &processors) && ++kept > count) CPU_CLR(i, &processors);
  return processors;
}

// All that the child needs between fork and exec, made before: there it may only call the system.
struct SLaunch {
  const char* program;
  char** arguments;
  char** environment;
  const char* folder;  // null: stay
  int streams[3];
  int report;  // takes errno when the program can't be started
  pid_t parent;
  cpu_set_t processors;
  bool suspended, background;
};

[[noreturn]] void RunChild(const SLaunch& launch) {
  // Ignored signals would stay ignored in the new program, and our handlers must be gone before
  // the mask opens below, as they could run in memory borrowed from the parent.
  for (int number = 1; number < NSIG; ++number) ::signal(number, SIG_DFL);
  sigset_t none;
  sigemptyset(&none);
  ::sigprocmask(SIG_SETMASK, &none, nullptr);

  ::setpgid(0, 0);
  if (launch.background)
    ::signal(SIGHUP, SIG_IGN);
  else
    ::prctl(PR_SET_PDEATHSIG, SIGKILL);
  // If the parent died before prctl, no death signal will come; a changed parent gives that away.
  if (::getppid() != launch.parent) ::_exit(127);
  ::sched_setaffinity(0, sizeof launch.processors, &launch.processors);

  // First out of the way, then into place: one stream's source may be another one's number.
  int sources[3];
  const int report = ::fcntl(launch.report, F_DUPFD_CLOEXEC, 3);
  bool ready = report >= 0;
  // Say out is descriptor 7 and err is our own 1: a direct dup2 of 7 onto 1 would send err to 7 as
  // well. The copies, numbered 3 or higher, keep the old 1 reachable.
  for (int i = 0; i < 3; ++i) ready = ready && (sources[i] = ::fcntl(launch.streams[i], F_DUPFD, 3)) >= 0;
  for (int i = 0; i < 3; ++i) ready = ready && ::dup2(sources[i], i) >= 0;
  // dup3 refuses equal numbers, hence the test for 3.
  ready = ready && (report == 3 || ::dup3(report, 3, O_CLOEXEC) >= 0);
  ready = ready && (!launch.folder || ::chdir(launch.folder) == 0);
  if (ready) {
    ::closefrom(launch.suspended ? 3 : 4);
    // A suspended child has just closed 3 as well, or Start would wait on the report pipe while
    // the child is stopped. A later failure of execve therefore shows only as exit code 127.
    if (launch.suspended) ::kill(::getpid(), SIGSTOP);
    ::execve(launch.program, launch.arguments, launch.environment);
  }
  const int error = errno;
  [[maybe_unused]] const ssize_t told = ::write(ready ? 3 : report, &error, sizeof error);
  ::_exit(127);
}

// The child borrows our memory until its program starts. After a fork, every page that we have would fault
// again when it is next written, which costs a worker full of pictures seconds for each child. Only one that
// waits first needs memory of its own: we would wait with it.
[[gnu::noinline]] pid_t Spawn(const SLaunch& launch) {
  const pid_t pid = launch.suspended ? ::fork() : ::vfork();
  // RunChild never returns: after vfork that would wreck the stack frame on which the parent goes
  // on.
  if (pid == 0) RunChild(launch);
  return pid;
}

}  // namespace

CChildProcess::~CChildProcess() {
  Kill();
  Wait();
  CDescriptor in(in_), out(out_), err(err_);
}

void CChildProcess::Start(const std::string& program, const std::vector<std::string>& arguments) {
  Start(program, arguments, Options());
}

void CChildProcess::Start(const std::string& program, const std::vector<std::string>& arguments,
                          const Options& options) {
  std::lock_guard lock(mutex_);
  if (pid_ != 0 || exitCode_ >= 0) Throw(e_ProcessState, "A child process starts only once");
  if (!program.starts_with('/')) Throw(e_BadParameter, "Not an absolute path: " + program);

  const CDescriptor null(::open("/dev/null", O_RDWR | O_CLOEXEC));
  if (null.Get() < 0) ThrowStartFailure(program, errno);
  const int wanted[3] = {options.in, options.out, options.err};
  // theirs closes when Start returns. If we kept those ends, reading out or err would never reach
  // an end after the child has gone.
  CDescriptor ours[3], theirs[3];
  SLaunch launch{};
  for (int i = 0; i < 3; ++i) {
    launch.streams[i] = wanted[i] == Null ? null.Get() : wanted[i];
    if (wanted[i] != Pipe) continue;
    SPipe pipe(program);
    ours[i] = std::move(i == 0 ? pipe.write : pipe.read);
    theirs[i] = std::move(i == 0 ? pipe.read : pipe.write);
    launch.streams[i] = theirs[i].Get();
  }
  SPipe report(program);

  std::vector<std::string> words{program}, environment = Environment();
  words.insert(words.end(), arguments.begin(), arguments.end());
  std::vector<char*> argv = Pointers(words), envp = Pointers(environment);
  launch.program = program.c_str();
  launch.arguments = argv.data();
  launch.environment = envp.data();
  launch.folder = options.folder.empty() ? nullptr : options.folder.c_str();
  launch.report = report.write.Get();
  launch.parent = ::getpid();
  launch.suspended = options.suspended;
  launch.background = options.background;
  launch.processors = Processors(options.cores);

  // Our signal handlers must not run in the child.
  sigset_t all, before;
  sigfillset(&all);
  ::pthread_sigmask(SIG_SETMASK, &all, &before);
  const pid_t pid = Spawn(launch);
  // Saved at once, because a pending handler may run as soon as the mask is back and change errno.
  const int forkError = errno;
  ::pthread_sigmask(SIG_SETMASK, &before, nullptr);
  if (pid < 0) ThrowStartFailure(program, forkError);

  // The program's start closes the pipe without a word.
  report.write.Close();
  int error = 0;
  ssize_t told;
  // Gives 0 bytes when execve closed the last write end, or a whole int when the child failed.
  // That is why our own write end had to close first.
  do told = ::read(report.read.Get(), &error, sizeof error);
  while (told < 0 && errno == EINTR);
  if (told == sizeof error) {
    ::waitpid(pid, nullptr, 0);
    ThrowStartFailure(program, error);
  }
  siginfo_t stop{};
  // A SIGCONT sent before the child stops itself would be lost, so this waits for the stop.
  // WNOWAIT leaves an early death for Reap to collect.
  if (options.suspended) ::waitid(P_PID, static_cast<id_t>(pid), &stop, WSTOPPED | WEXITED | WNOWAIT);
  pid_ = pid;
  in_ = ours[0].Release();
  out_ = ours[1].Release();
  err_ = ours[2].Release();
}

// Takes no lock, so another thread can still Kill a child that leaves the pipe full.
void CChildProcess::Write(const void* data, size_t count) {
  // A child that has gone must cost us an error, not our life.
  sigset_t pipeSignal, before;
  sigemptyset(&pipeSignal);
  sigaddset(&pipeSignal, SIGPIPE);
  ::pthread_sigmask(SIG_BLOCK, &pipeSignal, &before);
  int error = 0;
  for (const char* next = static_cast<const char*>(data); count > 0 && error == 0;) {
    const ssize_t written = ::write(in_, next, count);
    if (written < 0 && errno != EINTR) error = errno;
    if (written <= 0) continue;
    next += written;
    count -= static_cast<size_t>(written);
  }
  const timespec now{};
  // The SIGPIPE of the failed write is pending in this thread; it is taken out before the old mask
  // would let it through.
  if (error == EPIPE) ::sigtimedwait(&pipeSignal, nullptr, &now);
  ::pthread_sigmask(SIG_SETMASK, &before, nullptr);
  if (error != 0)
    Throw(e_FileOperation, std::string("Can't write to the child process: ") + std::strerror(error));
}

void CChildProcess::CloseIn() { CDescriptor(std::exchange(in_, -1)).Close(); }

// Polls, and frees the lock between two looks for Signal or Kill. Reap comes before the time
// check, so Wait(0) still notices an end.
bool CChildProcess::Wait(unsigned ms) {
  const uint64_t begin = KavroBased_GetTicks();
  for (;;) {
    {
      std::lock_guard lock(mutex_);
      if (Reap()) return true;
    }
    if (ms != 0xFFFFFFFF && KavroBased_GetTicks() - begin >= ms) return false;
    KavroBased_Sleep(10);
  }
}

// Callers hold mutex_. True means that nothing is left to wait for, be it ended, detached or never
// started.
bool CChildProcess::Reap() {
  if (pid_ == 0) return true;
  siginfo_t info{};
  if (::waitid(P_PID, static_cast<id_t>(pid_), &info, WEXITED | WNOHANG | WNOWAIT) == 0 && info.si_pid == 0)
    return false;
  // Until it is reaped its number, and so its group's, belongs to nobody else.
  ::kill(-pid_, SIGKILL);
  ::waitpid(pid_, nullptr, 0);
  // For a child that didn't exit by itself si_status is the signal: SIGKILL, 9, gives 137, while
  // exit(3) gives 3.
  killed_ = info.si_code != CLD_EXITED;
  exitCode_ = killed_ ? 128 + info.si_status : info.si_status;
  pid_ = 0;
  return true;
}

void CChildProcess::SetCores(int cores) {
  std::lock_guard lock(mutex_);
  if (pid_ == 0) return;
  const cpu_set_t processors = Processors(cores);
  // With an error code the loop just ends when the process vanishes, instead of throwing. Linux
  // keeps the processors per thread, so each entry under task is set on its own.
  std::error_code gone;
  for (fs::directory_iterator thread("/proc/" + IntToStr(pid_) + "/task", gone), none; thread != none;
       thread.increment(gone))
    ::sched_setaffinity(StrToInt(thread->path().filename()), sizeof processors, &processors);
}

int CChildProcess::GetExitCode() const {
  std::lock_guard lock(mutex_);
  return exitCode_;
}

bool CChildProcess::WasKilled() const {
  std::lock_guard lock(mutex_);
  return killed_;
}

bool CChildProcess::Signal(int number) {
  std::lock_guard lock(mutex_);
  return !Reap() && ::kill(pid_, number) == 0;
}

// With pid_ at 0 the destructor neither kills nor waits, but it still closes our pipe ends.
void CChildProcess::Detach() {
  std::lock_guard lock(mutex_);
  if (!Reap()) pid_ = 0;
}

void CChildProcess::Kill() {
  std::lock_guard lock(mutex_);
  if (pid_ != 0) ::kill(-pid_, SIGKILL);
}

std::string FindProgram(const std::string& name) {
  const char* path = std::getenv("PATH");
  for (const std::string& folder : StrSplit(path ? path : "/usr/local/bin:/usr/bin:/bin", ":")) {
    const std::string program = folder + "/" + name;
    if (folder.starts_with('/') && ::access(program.c_str(), X_OK) == 0) return program;
  }
  Throw(e_NotOffered, name + " is not installed");
}

}  // namespace KavroBased
