/*
 * Runs the image converters, the deinterlacer, the crop and pad filter and the audio resampler on
 * tiny synthetic frames whose right result can be worked out by hand. Filled and Sound build the
 * input, Row and Size read the result back, and About allows for rounding in colour conversion.
 * Convert and Process hand out plain pointers that the tests don't release, so the object that
 * produced a frame stays in scope while the frame is read.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <vector>

#include "avsrcutils/CRawAudioFrame.h"
#include "avsrcutils/CRawVideoFrame.h"
#include "platform/FrameHelpers.h"
#include "platform/Owned.h"

using namespace AVBased;
using testing::Each;
using testing::ElementsAre;

namespace {

// A packed format repeats the values along each row, so {0, 0, 255, 128} gives that BGRA pixel
// everywhere. A planar one takes one value per plane and needs at least as many values as planes.
Owned<CRawVideoFrame> Filled(unsigned format, unsigned width, unsigned height, std::vector<uint8_t> values) {
  Owned<CRawVideoFrame> frame(CRawVideoFrame::Allocate(format, width, height));
  for (unsigned i = 0; i < frame->GetBufferCount(); ++i) {
    const CRawVideoFrame::FrameBuffer& plane = frame->GetBuffer(i);
    for (unsigned y = 0; y < plane.rows; ++y)
      for (unsigned x = 0; x < plane.rowBytes; ++x)
        plane.data[size_t{y} * plane.stride + x] = frame->IsPacked() ? values[x % values.size()] : values[i];
  }
  return frame;
}

// Bytes become ints so that they compare with bounds like -3 and print as numbers. Rows count in
// memory order: in a bottom-up frame, row 0 is the lowest line.
std::vector<int> Row(IRawVideoFrame* frame, unsigned plane, unsigned y) {
  unsigned rowBytes = 0, stride = 0, rows = 0;
  const uint8_t* data = frame->GetBuffer(plane, &rowBytes, &stride, &rows);
  data += size_t{stride} * y;
  return std::vector<int>(data, data + rowBytes);
}

std::vector<int> Size(IRawVideoFrame* frame) {
  unsigned width = 0, height = 0;
  frame->GetDimension(&width, &height);
  return {static_cast<int>(width), static_cast<int>(height)};
}

testing::Matcher<int> About(int value) {
  return testing::AllOf(testing::Ge(value - 3), testing::Le(value + 3));
}

// The frame points straight into samples, so the vector must outlive it and must not be resized
// while the frame is in use.
CRawAudioFrame Sound(std::vector<int16_t>& samples, unsigned rate, unsigned channels) {
  CRawAudioFrame frame(sfS16, true, true, rate, channels, 0, false);
  *frame.GetBuffer(0) = {reinterpret_cast<uint8_t*>(samples.data()),
                         static_cast<unsigned>(samples.size() * 2)};
  return frame;
}

}  // namespace

// Solid red at half opacity goes to YUVA 4:4:4 and back to BGRA at another size. Rows 8 and 6 are
// the last ones of 9 and 7, so the far edge is checked as well.
TEST(ImageConverter, KeepsColourAlphaAndRowOrder) {
  const std::vector<uint8_t> halfRed = {0, 0, 255, 128};
  const Owned<CRawVideoFrame> picture = Filled(pfBGRA, 15, 9, halfRed);
  picture->SetTopDown(false);
  picture->SetTimeStamp(4711);
  picture->SetDuration(40);

  const Owned<IImageConverter> there(CreateImageConverter(pfYUVA444P)),
      back(CreateImageConverterEx(pfBGRA, 31, 7, 1));
  IRawVideoFrame* yuv = there->Convert(picture.get());
  ASSERT_TRUE(yuv);
  EXPECT_THAT(Row(yuv, 0, 8), Each(About(81)));  // red in limited BT.601
  EXPECT_THAT(Row(yuv, 1, 8), Each(About(90)));
  EXPECT_THAT(Row(yuv, 2, 8), Each(About(240)));
  IRawVideoFrame* rgb = back->Convert(yuv);
  ASSERT_TRUE(rgb);
  EXPECT_THAT(Size(rgb), ElementsAre(31, 7));
  const std::vector<int> row = Row(rgb, 0, 6);
  EXPECT_THAT(std::vector<int>(row.end() - 4, row.end()),
              ElementsAre(About(0), About(0), About(255), About(128)));
  EXPECT_FALSE(rgb->IsTopDown());
  EXPECT_EQ(rgb->GetTimeStamp(), 4711);
  EXPECT_EQ(rgb->GetDuration(), 40u);
}

TEST(ImageConverter, DrawsOnBlackWhatTheNewFormatCantKeepTransparent) {
  for (const unsigned from : {pfBGRA, pfYUVA420P, pfYUVA444P})
    for (const unsigned to : {pfYUV420P, pfYUV422P, pfYUV444P, pfYUV410P, pfYUV411P, pfRGB24, pfBGR24})
      for (const auto& [width, height, smooth] : {std::tuple(0, 0, 0), {31, 7, 0}, {0, 0, 1}, {300, 200, 1}})
        for (const uint8_t alpha : {0, 128, 255}) {
          SCOPED_TRACE(testing::Message()
                       << from << " to " << to << ", " << width << " wide, alpha " << int{alpha});
          const Owned<CRawVideoFrame> red = Filled(pfBGRA, 15, 9, {0, 0, 255, alpha});
          const Owned<IImageConverter> before(CreateImageConverter(from)),
              converter(CreateImageConverterEx(to, width, height, smooth)),
              after(CreateImageConverter(pfBGRA));
          IRawVideoFrame* picture = before->Convert(red.get());
          const std::vector<int> given = Row(picture, 0, 4);
          IRawVideoFrame* shown = after->Convert(converter->Convert(picture));
          ASSERT_TRUE(shown);
          EXPECT_EQ(Row(picture, 0, 4), given) << "the one given stays";
          // Bytes 8 to 11 are pixel 2 of row 4. Blended over black, red becomes 255 * alpha / 255:
          // alpha 128 leaves about 128, 0 leaves black, and the result is opaque either way.
          const std::vector<int> row = Row(shown, 0, 4);
          EXPECT_THAT(std::vector<int>(row.begin() + 8, row.begin() + 12),
                      ElementsAre(About(0), About(0), About(alpha), 255));
        }
}

TEST(ImageConverter, GivesANewPictureEvenWhenNothingChanges) {
  const Owned<CRawVideoFrame> picture = Filled(pfBGRA, 4, 4, {1, 2, 3, 4});
  picture->SetCanBeModified(false);
  const Owned<IImageConverter> converter(CreateImageConverter(pfBGRA));
  IRawVideoFrame* copy = converter->Convert(picture.get());
  ASSERT_TRUE(copy);
  EXPECT_TRUE(copy->CanBeModified());
  // Writing 99 into the copy must reach neither the source, which still starts with 1, nor the
  // next conversion, which has to be filled from the source again.
  copy->GetBuffer(0, nullptr, nullptr, nullptr)[0] = 99;
  EXPECT_EQ(Row(picture.get(), 0, 0)[0], 1);
  EXPECT_EQ(Row(converter->Convert(picture.get()), 0, 0), Row(picture.get(), 0, 0));
}

// Whole 2 by 2 chroma blocks cover just columns 0 to 5 and rows 0 to 3 of a 7 by 5 picture, yet
// column 6 and row 4 need colour too. The values 81, 90, 240 are the red of the first test.
TEST(ImageConverter, ColoursTheLastColumnAndRowOfOddSizes) {
  const Owned<CRawVideoFrame> picture = Filled(pfYUV420P, 7, 5, {81, 90, 240});
  const Owned<IImageConverter> converter(CreateImageConverter(pfBGRA));
  IRawVideoFrame* rgb = converter->Convert(picture.get());
  ASSERT_TRUE(rgb);
  for (unsigned y = 0; y < 5; ++y) {
    const std::vector<int> row = Row(rgb, 0, y);
    for (size_t x = 0; x < row.size(); x += 4)
      EXPECT_THAT(std::vector<int>(row.begin() + x, row.begin() + x + 4),
                  ElementsAre(About(0), About(0), About(255), About(255)));
  }
}

TEST(Deinterlacer, ReplacesTheOtherField) {
  for (const bool topFirst : {true, false}) {
    const Owned<CRawVideoFrame> picture = Filled(pfYUV420P, 16, 8, {50, 50, 50});
    // As a number, topFirst is 1 or 0: with the top field first the later field starts at row 1,
    // otherwise at row 0. Eight bytes are half a luma row but a whole chroma row.
    for (unsigned i = 0; i < 3; ++i)  // a later moment in the other field
      for (unsigned y = topFirst; y < picture->GetBuffer(i).rows; y += 2)
        std::memset(picture->GetBuffer(i).data + size_t{y} * picture->GetBuffer(i).stride, 200, 8);
    picture->SetInterlaced(true);
    picture->SetTopFieldFirst(topFirst);
    const Owned<IDeinterlacer> deinterlacer(CreateImageDeinterlace());
    IRawVideoFrame* flat = deinterlacer->Process(picture.get());
    ASSERT_TRUE(flat);
    for (unsigned i = 0; i < 3; ++i)
      for (unsigned y = 0; y < picture->GetBuffer(i).rows; ++y) EXPECT_THAT(Row(flat, i, y), Each(50));
    EXPECT_FALSE(flat->IsInterlaced());
    EXPECT_EQ(Row(picture.get(), 0, topFirst)[0], 200);  // the one given stays
  }
}

// Cutting 3 on the left and 4 at the bottom leaves 5 by 2 of the 8 by 6 pixels; padding 1 on the
// left and 2 on top makes 6 by 4. Rows 0 and 1 are therefore opaque black.
TEST(CropPan, CutsThenAddsBlack) {
  const Owned<CRawVideoFrame> picture = Filled(pfBGRA, 8, 6, {10, 20, 30, 40});
  const Owned<ICropPan> filter(CreateRawVideoFrameCropPan());
  filter->SetCropLeft(3);
  filter->SetCropBottom(4);
  filter->SetPadLeft(1);
  filter->SetPadTop(2);
  IRawVideoFrame* result = filter->Process(picture.get());
  ASSERT_TRUE(result);
  // Something drawn on one result must not show up in the next, so the second call has to paint
  // the border black anew.
  std::memset(result->GetBuffer(0, nullptr, nullptr, nullptr), 99, result->GetTotalSize());  // a watermark
  result = filter->Process(picture.get());
  ASSERT_TRUE(result);
  EXPECT_THAT(Size(result), ElementsAre(6, 4));
  EXPECT_THAT(Row(result, 0, 1), ElementsAre(0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0,
                                             255, 0, 0, 0, 255));
  EXPECT_THAT(Row(result, 0, 2), ElementsAre(0, 0, 0, 255, 10, 20, 30, 40, 10, 20, 30, 40, 10, 20, 30, 40, 10,
                                             20, 30, 40, 10, 20, 30, 40));
  void* border = nullptr;
  int bytes = 0;
  result->GetBorderData(&border, &bytes);
  ASSERT_EQ(bytes, 16);
  EXPECT_THAT(std::vector<int>(static_cast<int*>(border), static_cast<int*>(border) + 4),
              ElementsAre(1, 2, 0, 0));
}

// However much is cut, 2 by 2 pixels stay, the area that shares one chroma sample in 4:2:0. With
// one column and one row of padding the result is 3 by 3.
TEST(CropPan, LeavesAPictureWhateverIsCut) {
  for (const bool topDown : {true, false}) {
    const Owned<CRawVideoFrame> picture = Filled(pfYUV420P, 9, 7, {100, 110, 120});
    picture->SetTopDown(topDown);
    for (const unsigned cut : {1u, 5u, 65535u}) {
      const Owned<ICropPan> filter(CreateRawVideoFrameCropPan());
      filter->SetCropLeft(cut);
      filter->SetCropTop(cut);
      filter->SetCropRight(65535);
      filter->SetCropBottom(65535);
      filter->SetPadRight(1);
      filter->SetPadBottom(1);
      IRawVideoFrame* result = filter->Process(picture.get());
      ASSERT_TRUE(result);
      EXPECT_THAT(Size(result), ElementsAre(3, 3));
      // In a bottom-up frame the padding below comes first in memory, so the top line of the
      // picture is row 2. Black luma is 16. Three columns have a single chroma byte, since the
      // halved width rounds down.
      EXPECT_THAT(Row(result, 0, topDown ? 0 : 2), ElementsAre(100, 100, 16));
      EXPECT_THAT(Row(result, 1, 0), ElementsAre(110));
    }
  }
}

TEST(AudioResampler, ClipsWhatIsTooLoudAndKeepsTheStamp) {
  std::vector<int16_t> samples = {1000, -1000, 20000, -20000};
  CRawAudioFrame sound = Sound(samples, 48000, 2);
  sound.SetTimeStamp(12345);
  const Owned<IAudioResampler> resampler(CreateAudioResampler(sfS16, 48000, 2, 0, 1, true, 3));
  // Times four, 1000 becomes 4000, while 20000 would become 80000 and has to stop at 32767 instead
  // of wrapping round. Rate and channels don't change, so values compare one to one.
  resampler->SetVolume(4);
  IRawAudioFrame* loud = resampler->Process(&sound);
  ASSERT_TRUE(loud);
  unsigned bytes = 0;
  const auto* out = reinterpret_cast<const int16_t*>(loud->GetBuffer(0, &bytes));
  EXPECT_THAT(std::vector<int>(out, out + bytes / 2), ElementsAre(4000, -4000, 32767, -32768));
  EXPECT_EQ(loud->GetTimeStamp(), 12345);
}

// 19660 / 32768 is about 0.6. With the same value in each channel, plainly adding two would give
// 1.2, so the mixing weights must sum to 1.
TEST(AudioResampler, MixesChannelsWithoutGettingLouderThanEach) {
  for (const auto& [from, to] : {std::pair(6u, 2u), {6u, 1u}, {2u, 1u}}) {
    std::vector<int16_t> samples(100 * from, 19660);
    CRawAudioFrame sound = Sound(samples, 48000, from);
    const Owned<IAudioResampler> resampler(CreateAudioResampler(sfFloat, 48000, to, 0, 1, true, 3));
    unsigned bytes = 0;
    EXPECT_NEAR(*reinterpret_cast<const float*>(resampler->Process(&sound)->GetBuffer(0, &bytes)), 0.6, 0.01)
        << from << " to " << to;
  }
}

TEST(AudioResampler, PlaysTheFirstTwoTracksWhereNoSpeakersAreKnown) {
  for (const unsigned tracks : {9u, 12u}) {
    std::vector<int16_t> samples(100 * tracks, 5000);
    // The first two tracks get values of their own and the rest stay at 5000, so anything mixed in
    // from the others would shift the expected pair.
    for (size_t i = 0; i < samples.size(); i += tracks) samples[i] = 1000, samples[i + 1] = 2000;
    CRawAudioFrame sound = Sound(samples, 48000, tracks);
    const Owned<IAudioResampler> resampler(CreateAudioResampler(sfS16, 48000, 2, 0, 1, true, 3));
    IRawAudioFrame* out = resampler->Process(&sound);
    ASSERT_TRUE(out) << tracks;
    unsigned bytes = 0;
    const auto* played = reinterpret_cast<const int16_t*>(out->GetBuffer(0, &bytes));
    EXPECT_THAT(std::vector<int>(played, played + 2), ElementsAre(1000, 2000)) << tracks;
  }
}

TEST(AudioResampler, FollowsAChangeOfTheInput) {
  // One resampler serves mono, stereo and six channels in turn. Ten pieces of 4410 samples make
  // one second of input, so about 48000 must come out for each layout; 40 is the slack for what
  // resampling holds back.
  const Owned<IAudioResampler> resampler(CreateAudioResampler(sfS16, 48000, 2, 0, 1, true, 3));
  std::vector<int16_t> samples(44100 / 10 * 6, 1000);
  for (const unsigned channels : {1u, 2u, 6u}) {
    unsigned total = 0;
    for (int i = 0; i < 10; ++i) {
      samples.resize(44100 / 10 * channels);
      CRawAudioFrame sound = Sound(samples, 44100, channels);
      IRawAudioFrame* out = resampler->Process(&sound);
      ASSERT_TRUE(out);
      EXPECT_EQ(out->GetChannels(), 2u);
      total += out->GetSamplesCount();
    }
    EXPECT_NEAR(total, 48000, 40) << channels;
  }
}
