/*
 * Checks the memory layout and the copying of raw picture and sound frames. Frames either allocate
 * their memory or get buffers that point at an array of the test, and are then asked for row
 * bytes, strides, rows and sample counts. Clones are read after their source is gone or its memory
 * has changed, which shows that they hold their own data.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/CRawAudioFrame.h"
#include "avsrcutils/CRawVideoFrame.h"

using namespace AVBased;

TEST(CRawVideoFrame, LaysOutThePlanesOfEveryFormat) {
  struct Case {
    unsigned format, width, height;
    std::vector<std::pair<unsigned, unsigned>> planes;  // bytes of a row, rows
  };
  // Halved sizes are rounded down: 7x5 has chroma of 3x2, and 1x1 has chroma planes that exist but
  // are empty.
  const Case cases[] = {
      {0, 7, 5, {{7, 5}, {3, 2}, {3, 2}}},
      {0, 1, 1, {{1, 1}, {0, 0}, {0, 0}}},
      {9, 7, 2, {{0, 2}}},
      {11, 8, 2, {{8, 2}, {0, 0}}},
      {18, 7, 2, {{10, 2}}},
      {30, 5, 3, {{20, 3}}},
      {33, 4, 4, {{4, 4}, {4, 2}, {4, 2}}},
      {35, 4, 4, {{4, 4}, {2, 2}, {2, 2}, {4, 4}}},
      {299, 3, 3, {{3, 3}, {3, 3}, {3, 3}, {3, 3}}},
  };
  for (const Case& c : cases) {
    CRawVideoFrame frame(false, c.format, c.width, c.height, true);
    ASSERT_EQ(frame.GetBufferCount(), c.planes.size()) << c.format;
    for (unsigned i = 0; i < c.planes.size(); ++i) {
      // 99 is in no expected pair, so a value that GetBuffer leaves unset fails.
      unsigned rowBytes = 99, rows = 99;
      frame.GetBuffer(i, &rowBytes, nullptr, &rows);
      EXPECT_EQ(std::pair(rowBytes, rows), c.planes[i]) << c.format << " plane " << i;
    }
  }
  for (unsigned unknown : {15u, 300u, ~0u}) {
    // The comma makes the lambda return true whatever IsPacked says, so false is Guard's fallback
    // for an exception from the constructor.
    EXPECT_FALSE(Guard(false, [&] { return CRawVideoFrame(false, unknown, 8, 8, true).IsPacked(), true; }));
    EXPECT_STREQ(GetKavroException()->GetExceptionMsg(), "Bad pixel format");
  }
}

TEST(CRawVideoFrame, CropHidesTheRightAndTheBottom) {
  uint8_t memory[720 * 576];
  for (bool topDown : {true, false}) {
    CRawVideoFrame frame(false, pfYUV420P, 720, 576, topDown);
    for (unsigned i = 0; i < 3; ++i) {
      frame.GetBuffer(i).data = memory;
      frame.GetBuffer(i).stride = i == 0 ? 720 : 360;
    }
    // This would leave no width. It must take nothing away either, or the width below would not be
    // 712.
    EXPECT_FALSE(frame.CropRightAndBottom(720, 0));
    EXPECT_TRUE(frame.CropRightAndBottom(8, 2));
    unsigned width, height, rowBytes, stride, rows;
    frame.GetDimension(&width, &height);
    EXPECT_EQ(std::pair(width, height), std::pair(712u, 574u));
    // Bottom-up frames hold the bottom first, so hiding 2 chroma rows moves the pointer on by 2 *
    // 360 bytes.
    EXPECT_EQ(frame.GetBuffer(1, &rowBytes, &stride, &rows), memory + (topDown ? 0 : 2 * 360));
    EXPECT_EQ(std::pair(rowBytes, rows), std::pair(356u, 286u));
    // More rows than a chroma plane has.
    EXPECT_TRUE(frame.CropRightAndBottom(0, 400));
    frame.GetBuffer(1, &rowBytes, &stride, &rows);
    // 286 - 400 would wrap round to a huge unsigned number.
    EXPECT_EQ(rows, 0u);
  }
}

TEST(CRawVideoFrame, CloneOutlivesItsSource) {
  Owned<CRawVideoFrame> source(CRawVideoFrame::Allocate(pfYUV420P, 7, 5));
  int border[4] = {1, 2, 3, 4};
  source->SetBorderData(border, sizeof border);
  source->SetTimeStamp(40);
  source->SetCanBeModified(false);
  unsigned stride;
  source->GetBuffer(2, nullptr, &stride, nullptr)[stride] = 77;
  // Copying a frame onto itself must leave the 77 in place.
  source->CopySubsetFrame(source.get());
  Owned<IRawVideoFrame> clone(source->Clone());
  source.reset();

  // The test writes no luma; 16 was put there by the frame class.
  EXPECT_EQ(clone->GetBuffer(0, nullptr, nullptr, nullptr)[0], 16);
  EXPECT_EQ(clone->GetBuffer(2, nullptr, &stride, nullptr)[stride], 77);
  EXPECT_EQ(clone->GetTimeStamp(), 40);
  EXPECT_TRUE(clone->CanBeModified());
  void* kept = nullptr;
  int bytes = 0;
  clone->GetBorderData(&kept, &bytes);
  ASSERT_EQ(bytes, int{sizeof border});
  EXPECT_EQ(std::memcmp(kept, border, sizeof border), 0);
  EXPECT_NE(clone->GetInterface("ISubSetRawFrame"), nullptr);
  EXPECT_EQ(clone->GetInterface("isubsetrawframe"), nullptr);
}

TEST(CRawAudioFrame, CountsSamplesOfPackedAndPlanarSound) {
  uint8_t memory[1200] = {5};
  CRawAudioFrame packed(sfS16, true, true, 48000, 6, 0, false);
  *packed.GetBuffer(0) = {memory, sizeof memory};
  // Six channels of 2 bytes: 1200 / 12.
  EXPECT_EQ(packed.GetSamplesCount(), 100u);
  EXPECT_EQ(packed.GetChannelsLayout(), 0x60F);

  CRawAudioFrame planar(sfFloat, true, false, 48000, 2, 0, false);
  *planar.GetBuffer(0) = *planar.GetBuffer(1) = {memory, 400};
  EXPECT_FALSE(planar.IsPacked());
  // One channel to a plane: 400 / 4.
  EXPECT_EQ(planar.GetSamplesCount(), 100u);
  unsigned bytes = 7;
  // Two channels have planes 0 and 1, and a request beyond them leaves the size untouched.
  EXPECT_EQ(planar.GetBuffer(2, &bytes), nullptr);
  EXPECT_EQ(bytes, 7u);

  Owned<IRawAudioFrame> clone(planar.Clone());
  memory[0] = 6;
  EXPECT_EQ(clone->GetBuffer(1, &bytes)[0], 5);
  // One channel counts as packed even if it is asked for as planar.
  EXPECT_TRUE(CRawAudioFrame(sfS16, true, false, 48000, 1, 0, false).IsPacked());
}
