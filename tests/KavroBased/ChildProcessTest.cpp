/*
 * Runs real programs through CChildProcess and checks what reaches them, how their end is reported
 * and what remains afterwards. Say starts a shell script with its output on a pipe, and ReadAll
 * drains that pipe until it closes, which is how most outputs are compared.
 */
#include "KavroBased/CChildProcess.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <thread>

#include "KavroBased/System.h"
#include "KavroBased/Texts.h"
#include "KavroBased/service/Exception.h"

using namespace KavroBased;

namespace {

std::string ReadAll(int fd) {
  std::string text;
  char part[256];
  // Both the end of the pipe (0) and an error (-1) end the loop.
  for (ssize_t got; (got = ::read(fd, part, sizeof part)) > 0;) text.append(part, got);
  return text;
}

// What a shell script, as our child, says on its output.
std::string Say(const std::string& script, const std::vector<std::string>& arguments = {}) {
  // After -c and the script, the shell takes the next word as $0. Without "sh" there, the first
  // argument would be missing from "$@".
  std::vector<std::string> all{"-c", script, "sh"};
  all.insert(all.end(), arguments.begin(), arguments.end());
  CChildProcess child;
  CChildProcess::Options options;
  options.out = CChildProcess::Pipe;
  child.Start("/bin/sh", all, options);
  return ReadAll(child.Out());
}

}  // namespace

TEST(ChildProcess, GetsItsArgumentsUntouchedAndNothingElseOfOurs) {
  EXPECT_EQ(Say("printf '%s|' \"$@\"", {"two words", "$(id)", "", "'\"\\"}), "two words|$(id)||'\"\\|");
  EXPECT_EQ(Say("echo $LC_ALL"), "C\n");
  // Opened before the child starts, so it would show up as one more number in the listing if it
  // were passed on.
  const int ours = ::open("/dev/null", O_RDONLY);  // without O_CLOEXEC
  // ls itself opens one more to read the folder.
  EXPECT_EQ(Say("exec /bin/ls /proc/self/fd"), "0\n1\n2\n3\n");
  ::close(ours);
}

TEST(ChildProcess, TellsHowItEnded) {
  const struct {
    const char* script;
    // A signal is reported as 128 plus its number: SIGSEGV is 11, so the code is 139.
    int code;
  } cases[] = {{"exit 0", 0}, {"exit 7", 7}, {"kill -SEGV $$", 128 + SIGSEGV}};
  for (const auto& c : cases) {
    CChildProcess child;
    child.Start("/bin/sh", {"-c", c.script});
    EXPECT_TRUE(child.Wait());
    EXPECT_EQ(child.GetExitCode(), c.code) << c.script;
  }
  // With no children at all waitpid gives -1. It would give 0 for one still running and a process
  // id for one not yet collected.
  EXPECT_EQ(::waitpid(-1, nullptr, WNOHANG), -1) << "no zombie is left";
}

TEST(ChildProcess, SaysWhyItCannotStart) {
  CChildProcess child;
  try {
    child.Start("/nowhere/dvdauthor", {});
    FAIL();
  } catch (const CBaseException& e) {
    EXPECT_STREQ(e.GetExceptionMsg(), "Can't start /nowhere/dvdauthor: No such file or directory");
  }
  EXPECT_THROW(child.Start("dvdauthor", {}), CBaseException);
  EXPECT_THROW(FindProgram("no-such-program"), CBaseException);
}

TEST(ChildProcess, IsKilledWithAllItStarted) {
  CChildProcess child;
  CChildProcess::Options options;
  options.out = CChildProcess::Pipe;
  child.Start("/bin/sh", {"-c", "sleep 60 & echo $!; wait"}, options);
  char text[16] = {};
  // The shell prints only after it has started sleep, so once this read returns there is a
  // grandchild to kill. That one holds the pipe's writing end too.
  ASSERT_GT(::read(child.Out(), text, sizeof text - 1), 0);
  EXPECT_FALSE(child.Wait(0));
  child.Kill();
  EXPECT_TRUE(child.Wait(5000));
  EXPECT_EQ(child.GetExitCode(), 128 + SIGKILL);
  // The pipe ends when nobody holds its other end any more.
  EXPECT_EQ(ReadAll(child.Out()), "");
}

TEST(ChildProcess, DiesWithTheThreadThatStartedIt) {
  CChildProcess child;
  // The thread ends right after the start. As sleep would run for 60 seconds, an end within 5
  // means that it was killed.
  std::thread([&] { child.Start("/bin/sleep", {"60"}); }).join();
  EXPECT_TRUE(child.Wait(5000));
  EXPECT_EQ(child.GetExitCode(), 128 + SIGKILL);
}

TEST(ChildProcess, WritingToADeadChildIsAnError) {
  CChildProcess child;
  CChildProcess::Options options;
  options.in = options.out = CChildProcess::Pipe;
  child.Start("/usr/bin/head", {"-c", "4"}, options);
  child.Write("film", 4);
  EXPECT_EQ(ReadAll(child.Out()), "film");
  // Until head has ended, its end of the pipe may still be open and a write could succeed.
  child.Wait();
  EXPECT_THROW(child.Write("more", 4), CBaseException);
}
