/*
 * Checks how one picture is blended into another: small frames are filled with one value, drawn
 * on, and read back byte by byte through At. The drawer is tried alone on planar and packed
 * frames, with overlays that hang over the edges. Then come the converter that scales BGRA into
 * four planes and the stamp that centres an overlay on a copy. The expected values are worked out
 * by hand and include the loss of a division by 256.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "KavroBased/service/Exception.h"
#include "avsrcutils/CDrawFrame.h"

using namespace AVBased;

namespace {

Owned<CRawVideoFrame> MakeFrame(unsigned format, unsigned width, unsigned height, int value) {
  Owned<CRawVideoFrame> frame(CRawVideoFrame::Allocate(format, width, height));
  for (unsigned i = 0; i < frame->GetBufferCount(); ++i) {
    const CRawVideoFrame::FrameBuffer& plane = frame->GetBuffer(i);
    // Fills the padding at the end of the rows too, since stride may exceed the bytes of a row.
    std::fill_n(plane.data, size_t{plane.stride} * plane.rows, static_cast<uint8_t>(value));
  }
  return frame;
}

// x counts bytes of the plane, not pixels, and y counts rows from the top of the picture. A
// bottom-up frame holds them reversed: of 6 rows, y = 0 is row 5 in memory.
uint8_t& At(IRawVideoFrame* frame, unsigned plane, int x, int y) {
  unsigned stride = 0, rows = 0;
  uint8_t* data = frame->GetBuffer(plane, nullptr, &stride, &rows);
  return data[ptrdiff_t(stride) * (frame->IsTopDown() ? y : int(rows) - 1 - y) + x];
}

}  // namespace

TEST(CFrameDrawer, DrawsWhereTheOverlayFallsIntoThePicture) {
  struct Case {
    int16_t x, y;
    int left, top, right, bottom;  // what changes
  };
  const Case cases[] = {
      {2, 1, 2, 1, 6, 4}, {-2, -1, 0, 0, 2, 2}, {7, 5, 7, 5, 8, 6}, {8, 0, 0, 0, 0, 0}, {-4, 0, 0, 0, 0, 0}};
  CFrameDrawer drawer(0xFFFF, 0xFFFF);
  for (const bool topDown : {true, false}) {
    const Owned<CRawVideoFrame> overlay = MakeFrame(pfYUVA444P, 4, 3, 255);
    for (const Case& c : cases) {
      const Owned<CRawVideoFrame> frame = MakeFrame(pfYUV444P, 8, 6, 200);
      frame->SetTopDown(topDown);
      drawer.DrawFrame(c.x, c.y, overlay.get(), frame.get());
      for (int y = 0; y < 6; ++y)
        for (int x = 0; x < 8; ++x) {
          const bool drawn = x >= c.left && x < c.right && y >= c.top && y < c.bottom;
          // The overlay's alpha is 255 as well, and 255 * 255 / 256 is 254.
          EXPECT_EQ(At(frame.get(), 1, x, y), drawn ? 254 : 200)
              << c.x << " " << c.y << ": " << x << " " << y;
        }
    }
  }
}

TEST(CFrameDrawer, TakesEverySecondSampleForSmallChroma) {
  const Owned<CRawVideoFrame> overlay = MakeFrame(pfYUVA444P, 8, 4, 255),
                              frame = MakeFrame(pfYUV420P, 8, 6, 0);
  // Only row 2 differs from 255, so a sample from another row would show as 254.
  for (int x = 0; x < 8; ++x) At(overlay.get(), 1, x, 2) = static_cast<uint8_t>(10 * x + 1);
  CFrameDrawer(0xFFFF, 0xFFFF).DrawFrame(-3, 3, overlay.get(), frame.get());
  EXPECT_EQ(At(frame.get(), 1, 0, 2), 40);  // columns 4 and 6, one less by the division by 256
  EXPECT_EQ(At(frame.get(), 1, 1, 2), 60);
  // The next even column would be 8, past the overlay's last.
  EXPECT_EQ(At(frame.get(), 1, 2, 2), 0);
}

TEST(CFrameDrawer, BlendsThirtyTwoBitPictures) {
  const Owned<CRawVideoFrame> overlay = MakeFrame(pfBGRA, 1, 1, 128);
  // (250 * 128 + 128 * 127) / 256 is 188; where both sides are 128 the same sum gives 127.
  At(overlay.get(), 0, 0, 0) = 250;
  struct Case {
    unsigned format;
    std::vector<int> bytes;
  };
  for (const Case& c :
       {Case{pfBGRA, {188, 127, 127, 192}}, Case{pfRGB24, {127, 127, 188}}, Case{pfBGR24, {188, 127, 127}}}) {
    const Owned<CRawVideoFrame> frame = MakeFrame(c.format, 2, 1, 128);
    CFrameDrawer(0xFFFF, 0xFFFF).DrawFrame(0, 0, overlay.get(), frame.get());
    for (size_t i = 0; i < c.bytes.size(); ++i)
      EXPECT_EQ(At(frame.get(), 0, int(i), 0), c.bytes[i]) << c.format << " byte " << i;
    EXPECT_EQ(At(frame.get(), 0, int(c.bytes.size()), 0), 128);
  }
}

TEST(CMKImgCvt, TakesTheNearestPixels) {
  const Owned<CRawVideoFrame> source = MakeFrame(pfBGRA, 2, 1, 0);
  At(source.get(), 0, 6, 0) = 255;  // the right pixel's red
  CMKImgCvt converter(4, 2);
  CRawVideoFrame* frame = converter.Convert(source.get());
  for (int y = 0; y < 2; ++y)
    for (int x = 0; x < 4; ++x) {
      EXPECT_EQ(At(frame, 0, x, y), x < 2 ? 16 : 82);
      EXPECT_EQ(At(frame, 1, x, y), x < 2 ? 128 : 90);
      EXPECT_EQ(At(frame, 2, x, y), x < 2 ? 128 : 240);
      // The source's own alpha is 0.
      EXPECT_EQ(At(frame, 3, x, y), 255);
    }
}

TEST(CDrawFrame, StampsTheMiddleOfACopy) {
  const Owned<CRawVideoFrame> overlay = MakeFrame(pfBGRA, 4, 2, 255);
  CDrawFrame stamp(overlay.get());
  for (const unsigned format : {unsigned{pfYUV420P}, unsigned{pfBGRA}}) {
    const Owned<CRawVideoFrame> frame = MakeFrame(format, 12, 6, 0);
    IRawVideoFrame* stamped = stamp.DrawFrame(frame.get());
    ASSERT_TRUE(stamped);
    const int pixel = format == pfBGRA ? 4 : 1;
    // (12 - 4) / 2 = 4 and (6 - 2) / 2 = 2, so the stamp covers columns 4 to 7 and rows 2 and 3.
    EXPECT_GT(At(stamped, 0, 4 * pixel, 2), 230);
    EXPECT_GT(At(stamped, 0, 7 * pixel, 3), 230);
    EXPECT_EQ(At(stamped, 0, 8 * pixel, 3), 0);
    EXPECT_EQ(At(stamped, 0, 4 * pixel, 1), 0);
    EXPECT_EQ(At(frame.get(), 0, 4 * pixel, 2), 0);
  }
  EXPECT_FALSE(stamp.DrawFrame(nullptr));
  EXPECT_STREQ(GetKavroException()->GetExceptionMsg(), "Bad pointer");
}
