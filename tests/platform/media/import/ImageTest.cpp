#include "Clips.h"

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
      uint8_t* pixel = video->GetBuffer(0, nullptr, nullptr, nullptr);
      EXPECT_GT(pixel[2], 250) << "drawn on by the last reader";
      EXPECT_EQ(pixel[3], 255);
      pixel[2] = 0;
    }
    EXPECT_TRUE(source->Eof());
    EXPECT_EQ(frames, count) << length;
  }
}
