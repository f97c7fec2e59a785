/*
 * Tries the frame and byte helpers on inputs small enough to work out by hand, then looks at the
 * built convertworker from outside. The calls run in the test's own process and compare return
 * values, written bytes and the message left in GetKavroException(). The export test instead
 * starts nm on the program and searches its list of dynamic symbols, so it needs the program built
 * at PROGRAM_DIR.
 */
#include "converter/FrameUtilities.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <cstring>

#include "avsrcutils/CRawVideoFrame.h"

using namespace AVBased;
using testing::HasSubstr;

TEST(FrameUtilities, CopiesFramesThatMatch) {
  const Owned<CRawVideoFrame> from(CRawVideoFrame::Allocate(pfYUV420P, 16, 8)),
      to(CRawVideoFrame::Allocate(pfYUV420P, 16, 8)), lower(CRawVideoFrame::Allocate(pfYUV420P, 16, 6)),
      other(CRawVideoFrame::Allocate(pfYUV444P, 16, 8));
  // Index 2 is the last of the three planes, so finding the 77 in the copy shows that copying went
  // on past the luma.
  from->GetBuffer(2).data[1] = 77;
  from->SetTimeStamp(40);
  from->SetViewID(3);
  EXPECT_EQ(CopyVideoFrame(to.get(), from.get()), 1);
  EXPECT_EQ(to->GetBuffer(2).data[1], 77);
  EXPECT_EQ(to->GetTimeStamp(), 40);
  EXPECT_EQ(to->GetViewID(), 3);
  // Each refused target differs in one respect: this one has 6 rows for 8, the next has equal size
  // but another pixel format. The message is read right after its call, since the next refusal
  // replaces it.
  EXPECT_EQ(CopyVideoFrame(lower.get(), from.get()), 0);
  EXPECT_STREQ(GetKavroException()->GetExceptionMsg(), "dimension not match");
  EXPECT_EQ(CopyVideoFrame(other.get(), from.get()), 0);
  EXPECT_STREQ(GetKavroException()->GetExceptionMsg(), "pixel format not match");
  EXPECT_EQ(CopyVideoFrame(nullptr, from.get()), 0);
}

TEST(FrameUtilities, AreExportedByNameWithAllElseThatOthersCall) {
  // A line of nm is address, type letter and name. Cutting from the third field on keeps the
  // spaces inside demangled parameter lists.
  std::FILE* names = ::popen("nm -DC --defined-only \"" PROGRAM_DIR "/convertworker\" | cut -d' ' -f3-", "r");
  // With a line break in front of the first name too, a search for a break plus a name matches
  // only where a line begins. A break at the end of an expected name fixes its end as well, while
  // those ending in a bracket leave their parameters open.
  std::string all = "\n";
  for (char text[4096]; const size_t length = std::fread(text, 1, sizeof text, names);)
    all.append(text, length);
  EXPECT_EQ(::pclose(names), 0);
  for (const char* name : {"GetAVManager(char const*, KavroBased::IMessageHandler*)\n",
                           "CreateMultiProfile\n",
                           "CopyVideoFrame\n",
                           "MergeYUVRedBlue\n",
                           "CheckSUM(void const*, long)\n",
                           "XorData(void*, long, unsigned char)\n",
                           "SwapImageRowOrder(unsigned char*, unsigned char*, int, int, int)\n",
                           "AVBased::draw_component(unsigned char*, int, int, int, bool, unsigned char*, "
                           "int, int, int, bool, int, "
                           "int, unsigned char*, int, int)\n",
                           "KavroBased::CMemFileMapping::GetInstance(",
                           "KavroBased::CMemFileMapping::OpenFileMap(",
                           "KavroBased::CMemFileMapping::FreeInstance(",
                           "KavroBased::CMemFileMapping::ReadData(",
                           "KavroBased::CMemFileMapping::InsertData(",
                           "KavroBased::CMemFileMapping::MallcMemory(",
                           "KavroBased::CMemFileMapping::ReleaseData(",
                           "KavroBased::CMemFileMapTypePtr::GetPtr() const\n",
                           "KavroBased::CSharedString::CSharedString(char const*)\n",
                           "KavroBased::CSharedString::operator=(char const*)\n",
                           "AVBased::CAVConverterSubProcess::Pause(bool)\n",
                           "AVBased::CAVConverterSubProcess::Cancel()\n"})
    EXPECT_THAT(all, HasSubstr(std::string("\n").append(name)));
}

TEST(FrameUtilities, CalculateWithBytes) {
  const uint8_t grey[] = {100, 0, 0}, bright[] = {255, 255, 255};
  uint8_t y, u, v;
  // 16 + 100 * 219 / 255 is 101.9, hence 102, and 128 in both others means no colour: the first
  // byte decides, though the next two are 0. In the same way 255 gives 16 + 219 = 235.
  EXPECT_EQ(MergeYUVRedBlue(grey, grey + 1, grey + 2, nullptr, nullptr, nullptr, &y, &u, &v), 1);
  EXPECT_EQ(std::tuple(y, u, v), std::tuple(102, 128, 128));
  MergeYUVRedBlue(bright, bright + 1, bright + 2, nullptr, nullptr, nullptr, &y, &u, &v);
  EXPECT_EQ(std::tuple(y, u, v), std::tuple(235, 128, 128));

  // Words of four bytes are added, lowest byte first: 1 + 2 = 3, and the ninth byte, which fills
  // no word, is left out. The sum wraps at 32 bits, so 0xFFFFFFFF + 2 gives 1.
  EXPECT_EQ(CheckSUM("\x01\0\0\0\x02\0\0\0\x05", 9), 3u);
  EXPECT_EQ(CheckSUM("\xFF\xFF\xFF\xFF\x02\0\0\0", 8), 1u);
  char text[] = "abc";
  // 0x61 becomes 0x60 and 0x62 becomes 0x63; the third letter lies beyond the length of 2 and
  // stays.
  XorData(text, 2, 1);
  EXPECT_STREQ(text, "`cc");
  unsigned char rows[] = "AaBbCc", turned[7] = {};
  // Three rows of two bytes come out last row first, each with its own bytes in order. The seventh
  // byte of turned stays zero and ends the string.
  SwapImageRowOrder(turned, rows, 0, 3, 2);
  EXPECT_STREQ(reinterpret_cast<char*>(turned), "CcBbAa");
}
