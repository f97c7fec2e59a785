/*
 * Tests single building blocks inside the test process, without a converter: the string in the
 * shared mapping, the clocks that fill silent subtitle streams, the queue of subtitles read ahead,
 * and the child process class. The last one starts real shells. The string test sets up the
 * process-wide mapping instance and has to free it again, since CSharedString finds it without
 * being handed it.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "KavroBased/CMemFileMapping.h"
#include "KavroBased/CSharedString.h"
#include "KavroBased/Paths.h"
#include "KavroBased/service/Exception.h"
#include "converter/CAVStatist.h"
#include "converter/CPreReadSubtitle.h"
#include "converter/CSubProcess.h"

using namespace AVBased;
using namespace KavroBased;

TEST(SharedString, TakesRoomOnceFromTheEnd) {
  CMemFileMapping* file = CMemFileMapping::GetInstance(104, nullptr);
  CSharedString text("failure");
  // Eight bytes with the closing zero, placed near the end of the 104.
  EXPECT_EQ(text.m_offset, 92u);
  // A text that gets no room is dropped and the old one stays. Six letters are already too many to
  // replace these seven, while five are taken.
  for (const char* dropped : {"a longer one", "failed"})
    EXPECT_STREQ(file->ReadText((text = dropped).m_offset), "failure");
  EXPECT_STREQ(file->ReadText((text = "fails").m_offset), "fails");
  // 92 letters and their zero need 93 bytes, more than the 92 in front of the first text. Offset 0
  // then means that there is no text.
  EXPECT_EQ(CSharedString(std::string(92, 'x').c_str()).m_offset, 0u);
  CMemFileMapping::FreeInstance();
}

TEST(StreamClocks, KeepASilentSubtitleStreamUp) {
  const SMItemInfo items[] = {{0, stSubtitle}, {1, stVideo}};
  CAVStatist clocks(items, 2), sparse(items, 2);
  std::vector<long long> blanks, sparseBlanks;
  int position = -1;
  StreamType type = stNone;
  // Just the video advances, by a second a round, so the subtitle clock moves only through the
  // blank frames made for it.
  for (long long second = 0; second < 110; ++second) {
    for (CAVStatist* one : {&clocks, &sparse}) one->UpDateStreamStatist(0, second * 1000, 1, stVideo);
    // Time stamps count 100 ns, so 10000000 of them are a second. The bound of 40 keeps the list
    // to the first two blanks.
    if (ICompressedFrame* blank = clocks.CheckConstructFrame2(&position, &type); blank && second < 40)
      blanks.insert(blanks.end(), {second, blank->GetPresentTimeStamp() / 10000000});
    if (ICompressedFrame* blank = sparse.CheckConstructFrame(&position, &type))
      sparseBlanks.insert(sparseBlanks.end(), {second, blank->GetPresentTimeStamp() / 10000000});
  }
  // A blank comes once the stream is 24 s behind and brings it to 16 s behind: at 24 it gets 8,
  // and at 32, again 24 later, 16. The other method waits for 60 s and leaves 15: 60 gives 45, 105
  // gives 90.
  EXPECT_EQ(blanks, (std::vector<long long>{24, 8, 32, 16}));
  EXPECT_EQ(sparseBlanks, (std::vector<long long>{60, 45, 105, 90}));
  EXPECT_EQ(position, 0);
  long long reference = -1;
  // Without a reference, -1, nothing is made; with the one that this call leaves behind, the next
  // call succeeds.
  EXPECT_FALSE(clocks.CheckConstructFrame3(&position, &type, -1, &reference));
  EXPECT_TRUE(clocks.CheckConstructFrame3(&position, &type, reference, &reference));
}

TEST(PreReadSubtitles, ComeBackAsCopiesInTheirOrder) {
  CPreReadSubtitle queue;
  queue.SetBaseIndex(2);
  for (int stream = 0; std::string text : {"one", "two"}) {
    // Packet and text end with each round, so what comes back later must be copies held by the
    // queue. Streams 0 and 1 return as 2 and 3, with the base index added.
    CCompressedFrame packet(false);
    packet.SetBuffer(text.data());
    packet.SetDataSize(3);
    packet.SetTimeStamp(7, 7);
    const FrameInfo frame{static_cast<ICompressedFrame*>(&packet), stream++};
    queue.Push(&frame);
  }
  EXPECT_EQ(queue.GetFontDecompressTimeStamp(), 7);
  std::string read;
  for (FrameInfo frame; queue.ReadFrame(&frame);)
    read += std::to_string(frame.stream) +
            static_cast<char*>(static_cast<ICompressedFrame*>(frame.frame)->GetFrameData());
  EXPECT_EQ(read, "2one3two");
  EXPECT_EQ(queue.GetFontDecompressTimeStamp(), -1);
}

TEST(SubProcess, TellsHowItEnded) {
  // The shell is named relative to the folder of the running test program, not to the current
  // directory.
  const std::string shell = std::filesystem::relative("/bin/sh", extract_file_path(get_executable_path()));
  const auto script = [&](const std::string& text) { return shell + " -c " + CSubProcess::Quote(text); };
  // The quotes in the first script must survive Quote(). The shell outlives a hang-up and goes on
  // to exit 3, whereas the plain kill ends it. A program that cannot be started still passes Run
  // and Wait and tells so by its exit code.
  const std::pair<std::string, unsigned> cases[] = {{script("exit \"200\""), 200},
                                                    {script("kill -HUP $$; exit 3"), 3},
                                                    {script("kill $$"), CSubProcess::killed},
                                                    {"missing", CSubProcess::notStarted},
                                                    {"", CSubProcess::notStarted}};
  unsigned code = 0;
  for (const auto& [line, expected] : cases) {
    CSubProcess process(line);
    EXPECT_THROW(process.GetExitCode(code), CBaseException);
    ASSERT_TRUE(process.RunBackgroundly(false) && process.Wait(60000) && process.GetExitCode(code));
    EXPECT_EQ(code, expected) << line;
  }
  // Run(true) starts the process halted, so waiting times out until it is resumed. It can also be
  // ended while halted, and then reports the code given to Terminate().
  for (const bool resumed : {true, false}) {
    CSubProcess process(script("exit 5"));
    ASSERT_TRUE(process.Run(true));
    EXPECT_FALSE(process.Wait(50));
    EXPECT_THROW(process.Run(false), CBaseException);
    ASSERT_TRUE(resumed ? process.Resume() == 0 : process.Terminate(1));
    ASSERT_TRUE(process.Wait(60000) && process.GetExitCode(code));
    EXPECT_EQ(code, resumed ? 5u : 1u);
  }
}
