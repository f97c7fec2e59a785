#include <gtest/gtest.h>
#include <unistd.h>

#include <cstring>
#include <functional>

#include "platform/IAVManager.h"
#include "platform/ISimpleEditTimeLine.h"
#include "platform/Owned.h"
#include "platform/media/import/Clips.h"
#include "plugin/FlashesAndClicks.h"

using namespace AVBased;
using namespace played;

namespace {

class RealClips : public testing::Test {
 protected:
  RealClips() {
    importer.reset(Manager()->CreateImporterByName("Tesselin"));
    line = static_cast<ISimpleEditTimeLine*>(importer->GetInterface(ISimpleEditTimeLineName));
  }

  void Add(const std::string& clip, unsigned start, unsigned end, const char* by = nullptr) {
    line->InsertItem(-1, clip.c_str(), by, start, end, 0, 0);
  }
  std::string Save(const std::string& name) {
    const std::string path = testing::TempDir() + std::to_string(::getpid()) + name;
    EXPECT_TRUE(line->SaveToFile(path.c_str()));
    line->ClearItems();
    return path;
  }

  Owned<IAVImporter> importer;
  ISimpleEditTimeLine* line;
};

}  // namespace

TEST_F(RealClips, FlashAndClickFallTogetherAfterEveryCut) {
  const std::string clips[] = {
      FlashesAndClicks("pal.mp4", "r=25", "s=48000:c=stereo", "-c:v libx264 -g 100 -c:a aac"),
      FlashesAndClicks("ntsc.mkv", "r=30000/1001", "s=44100:c=mono", "-c:v mpeg4 -c:a libmp3lame"),
      FlashesAndClicks("fast.mpg", "r=50", "s=48000:c=5.1", "-c:v mpeg2video -c:a ac3")};
  std::vector<int> expected;
  int length = 0;
  for (int i = 0; i < 12; ++i) {
    const int start = 307 + i * 43, end = 2500 + i % 2 * 1000;
    Add(clips[i % 3], start, end);
    for (int second = 1000; second < end; second += 1000) expected.push_back(length + second - start);
    length += end - start;
  }
  line->SetFrameRate(25);
  const std::string path = Save("cuts.qvl");
  const Played all = Play(OpenSource(path).get(), Brightness);
  std::filesystem::remove(path);
  EXPECT_TRUE(all.finished) << all.error;
  ExpectConstantRate(all, 25);
  ExpectUnbroken(all);
  EXPECT_NEAR(all.GetSoundEnd(), length, 1);

  ExpectTogether(all, expected.size());
  // Some encoders begin a file with a moment of their own.
  const std::vector<int> clicks = Clicks(all);
  for (size_t i = 0; i < std::min(clicks.size(), expected.size()); ++i)
    EXPECT_NEAR(clicks[i], expected[i], 30);
}

TEST_F(RealClips, WhateverPeopleBringPlaysInOneTimeline) {
  const std::string photo = MakeClip("photo.png", "-f lavfi -i testsrc=s=800x600 -frames:v 1");
  const std::string phone = MakeClip(
      "phone.mp4", "-f lavfi -i testsrc=s=360x640:r=30:d=3 -f lavfi -i sine=d=3.2 -c:v libx264 -c:a aac");
  const std::string silent = MakeClip("silent.avi", "-f lavfi -i testsrc=s=640x360:r=24:d=2 -c:v mpeg4");
  const std::string song = MakeClip("song.mp3", "-f lavfi -i sine=f=300:r=44100:d=1.5");

  line->SetTimeLineMode(tmAudioOnly);
  Add(song, 100, 1400);
  const std::string music = Save("music.qvl");
  line->SetTimeLineMode(tmAudioAndVideo);

  Add(phone, 500, 2500);
  line->SetItemPan(0, 60, 0, 60, 0);
  const std::string nested = Save("nested.qvl");

  const char *paths[] = {"EffectPropSourceDur", "EffectPropStartTime", "EffectPropVFPath1",
                         "EffectPropVFPath2", nullptr},
             *values[] = {"2000", "1000", photo.c_str(), nested.c_str(), nullptr};
  tagClipInfo corner;
  corner.x = corner.y = 10;
  corner.width = corner.height = 50;
  Add(photo, 0, 2000, "ImageImporter");
  line->InsertItemVideoEffect(0, 0, "EffectNameMkFade", paths, values);
  Add(nested, 0, toTheEnd, "Tesselin");
  line->InsertItemWaterMark(1, 0, photo.c_str(), "", &corner);
  line->InsertItemWaterMark(1, 1, "SimpleHTMLTextImporter://",
                            "<font size=\"20\" color=\"#FFFFFFFF\" face=\"Arial\">Hello</font>", &corner);
  Add(silent, 0, 2000);
  line->SetItemDeinterlace(2, 1);
  Add(phone, 0, 3200);
  line->SetItemAudioReplaceSource(3, music.c_str(), "Tesselin", true);
  line->SetItemSoundScale(3, 2.0);
  line->SetFrameRate(29.97);
  line->SetVideoOutputParam(360, 240, pfBGRA);
  line->SetAudioOutputParam(48000, 2, true, sfS16);
  const std::string all = Save("all.qvl");

  const Owned<IAVSource> source = OpenSource(all);
  EXPECT_EQ(source->GetDuration(), 2000 + 2000 + 2000 + 3200);
  const Played played = Play(source.get(), [](IRawVideoFrame* frame) {
    unsigned width = 0, height = 0;
    frame->GetDimension(&width, &height);
    return frame->GetPixelFormat() == pfBGRA && width == 360 && height == 240 ? 1 : 0;
  });
  EXPECT_TRUE(played.finished) << played.error;
  ExpectConstantRate(played, 29.97);
  ExpectUnbroken(played, 0.5);  // the converter drops some samples where the format changes
  EXPECT_NEAR(played.GetSoundEnd(), 9200, 2);
  for (const Picture& picture : played.pictures) ASSERT_EQ(picture.source, 1) << picture.at;
  for (const Sound& sound : played.sounds) ASSERT_EQ(sound.rate * sound.channels, 96000u);
  for (const std::string& file : {music, nested, all}) std::filesystem::remove(file);
}

TEST_F(RealClips, WhatIsGoneIsAnErrorForADiscAndNoneForAPreview) {
  const std::string photo = MakeClip("photo.png", "-f lavfi -i testsrc=s=800x600 -frames:v 1");
  // Timelines that open, and fail when they are read.
  Add("/gone/film.mp4", 0, 200);
  const SEItemAVInfo facts{200, 64, 48, 1, 25, 48000, 2, 0};
  line->TellMeItemAVInfo(0, &facts);
  const std::string broken = Save("broken.qvl");

  tagClipInfo clip, masked;
  std::strcpy(masked.any_shape_watermark_mask_path, "/gone/mask.png");
  const auto slide = [&](const std::string& path) {
    const char *keys[] = {"EffectPropVFPath1", nullptr}, *values[] = {path.c_str(), nullptr};
    line->InsertItemVideoEffect(0, 0, "EffectNameMkFade", keys, values);
  };
  const auto sound = [&](const std::string& path) {
    line->SetItemAudioReplaceSource(0, (path + "?required=1").c_str(), nullptr, false);
  };
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"/gone/logo.png", [&] { line->InsertItemWaterMark(0, 0, "/gone/logo.png", "", &clip); }},
      {"/gone/film.mp4", [&] { line->InsertItemWaterMark(0, 0, broken.c_str(), "", &clip); }},
      {"/gone/mask.png", [&] { line->InsertItemWaterMark(0, 0, photo.c_str(), "", &masked); }},
      {"/gone/slide.png", [&] { slide("/gone/slide.png"); }},
      {"/gone/film.mp4", [&] { slide(broken); }},
      {"/gone/song.mp3", [&] { sound("/gone/song.mp3"); }},
      {"/gone/film.mp4", [&] { sound(broken); }},
  };
  for (const auto& [name, add] : cases) {
    SCOPED_TRACE(name);
    Add(photo, 0, 200, "ImageImporter");
    add();
    const std::string path = Save("gone.qvl");
    const Played disc = Play(OpenSource(path).get(), Brightness);
    EXPECT_FALSE(disc.finished);
    EXPECT_THAT(disc.error, testing::HasSubstr(name));

    const Owned<IAVSource> source = OpenSource(path);
    static_cast<IAVSourcePropertySet*>(source->GetInterface("IAVSourceSetProperty"))
        ->SetProperty(spDesireFromPlayer, 1);
    const Played preview = Play(source.get(), Brightness);
    EXPECT_TRUE(preview.finished);
    EXPECT_EQ(preview.pictures.size(), 5u);
    std::filesystem::remove(path);
  }
  std::filesystem::remove(broken);
}
