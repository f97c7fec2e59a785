/*
 * Makes tiny pictures and opens them as sources, to see how a still becomes a film, that what a
 * caller draws on a frame does not show up in a later one, and that half a picture gives no frame.
 * The first two tests write into the buffers they receive on purpose, and the next read or
 * conversion must bring the true colours back. Properties of a source are set before Seek(0),
 * which starts each round over.
 */
#include <fstream>

#include "Clips.h"
#include "platform/FrameHelpers.h"

using namespace AVBased;

TEST(ImageImporter, ShowsThePictureForAsLongAsAsked) {
  const std::string path = MakeClip("red.png", "-f lavfi -i color=red:s=64x48 -frames:v 1");
  const MovieInfo* info = nullptr;
  const Owned<IAVSource> source = OpenSource(path, &info);
  ASSERT_TRUE(source);
  EXPECT_EQ(std::pair(info->streams[0].width, info->streams[0].height), std::pair(64, 48));
  EXPECT_EQ(source->GetDuration(), 30000);
  auto* properties = static_cast<IAVSourcePropertySet*>(source->GetInterface("IAVSourceSetProperty"));
  ASSERT_TRUE(properties);
  // Frames start at 0, interval, twice the interval and so on, as long as that is before the
  // length. 100 by 40 gives 0, 40 and 80; 90 by 30 gives 0, 30 and 60 but none at 90; a length of
  // 0 still gives one frame.
  for (const auto& [length, interval, count] :
       {std::tuple(100, 40, 3), std::tuple(0, 40, 1), std::tuple(90, 30, 3)}) {
    properties->SetProperty(spPictureDuration, length);
    properties->SetProperty(spPictureInterval, interval);
    source->Seek(0);
    IRawAudioFrame* audio;
    IRawVideoFrame* video;
    int frames = 0;
    for (; source->ReadFrame(&audio, &video, nullptr, dtEither); ++frames) {
      EXPECT_EQ(video->GetTimeStamp(), frames * interval);
      // The bytes of a pixel are blue, green, red and alpha, so index 2 is the red that is checked
      // here and then wiped for the next reader to find.
      uint8_t* pixel = video->GetBuffer(0, nullptr, nullptr, nullptr);
      EXPECT_GT(pixel[2], 250) << "drawn on by the last reader";
      EXPECT_EQ(pixel[3], 255);
      pixel[2] = 0;
    }
    EXPECT_TRUE(source->Eof());
    EXPECT_EQ(frames, count) << length;
  }
}

TEST(ImageImporter, APictureThatIsConvertedOnlyOnceStillComesFreshEachTime) {
  const Owned<IAVSource> red = OpenSource(MakeClip("red.png", "-f lavfi -i color=red:s=64x48 -frames:v 1")),
                         blue =
                             OpenSource(MakeClip("blue.png", "-f lavfi -i color=blue:s=64x48 -frames:v 1"));
  // One converter serves both sources, so a result it kept from one picture could turn up in place
  // of another.
  const Owned<IImageConverter> converter(CreateImageConverterEx(pfBGRA, 32, 24, 0));
  const auto redOfNext = [&](IAVSource& source, bool blackened = false) {
    IRawAudioFrame* audio;
    IRawVideoFrame* video;
    source.ReadFrame(&audio, &video, nullptr, dtVideo);
    if (blackened) std::fill_n(video->GetBuffer(0, nullptr, nullptr, nullptr), video->GetTotalSize(), 0);
    IRawVideoFrame* small = converter->Convert(video);
    EXPECT_EQ(small->GetTimeStamp(), video->GetTimeStamp());
    return std::exchange(small->GetBuffer(0, nullptr, nullptr, nullptr)[2], 128);  // drawn on
  };
  for (int i = 0; i < 4; ++i) EXPECT_GT(redOfNext(*red), 240) << i;
  // The source's frame is blackened before it is converted, so the converter has to notice changed
  // pixels and not hand out its earlier red result. The reads after it must be red again.
  EXPECT_LT(redOfNext(*red, true), 10);
  for (int i = 0; i < 3; ++i) EXPECT_GT(redOfNext(*red), 240) << i;
  EXPECT_LT(redOfNext(*blue), 10);
}

TEST(ImageImporter, RefusesAPictureOfWhichAPartIsMissing) {
  const std::string path = MakeClip("whole.jpg", "-f lavfi -i testsrc=s=640x480 -frames:v 1");
  const std::string copy = path + ".part.jpg";
  std::filesystem::copy_file(path, copy, std::filesystem::copy_options::overwrite_existing);
  // Half of the file still has the header, which is why the source opens and only ReadFrame can
  // tell that the picture is broken.
  std::filesystem::resize_file(copy, std::filesystem::file_size(path) / 2);
  for (const std::string& file : {path, copy}) {
    const Owned<IAVSource> source = OpenSource(file);
    ASSERT_TRUE(source);
    IRawAudioFrame* audio;
    IRawVideoFrame* video;
    EXPECT_EQ(source->ReadFrame(&audio, &video, nullptr, dtVideo) != 0, file == path);
  }
}
