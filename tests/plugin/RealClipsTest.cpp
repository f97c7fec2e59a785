/*
 * Plays timelines of clips that are encoded for the tests and read by the real importers. The
 * fixture builds each timeline through its importer's line; Save writes it out and empties it, so
 * a test can save an inner timeline and then use its path in an outer one. OpenSource opens a
 * saved file as one picture and sound, OpenStreams as numbered streams. What comes out is compared
 * with times, brightnesses and messages worked out from the cuts.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstring>
#include <functional>
#include <numeric>

#include "avsrcutils/MultiUtils.h"
#include "platform/IAVManager.h"
#include "platform/ISimpleEditTimeLine.h"
#include "platform/Owned.h"
#include "platform/media/import/Clips.h"
#include "plugin/FlashesAndClicks.h"
#include "plugin/play/CAccruateTrimedAVSource.h"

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

  // Eight seconds in which picture n has the brightness 20 + n, with two sounds and a subtitle at 2.5 s.
  static std::string Counting() {
    const std::string subtitles =
        MakeClip("words.srt", "-f srt -i 'data:,1\n00:00:02,500 --> 00:00:04,500\nHello\n'");
    // The 200 pictures reach a brightness of 219 and so stay below 255. ffv1 and PCM lose nothing,
    // so the numbers can be read back exactly, and -g 1 makes each picture a key picture, where a
    // cut can begin. The -map order gives the stream numbers 0 to 3.
    return MakeClip(
        "counting.mkv",
        "-f lavfi -i color=s=64x48:d=8,format=yuv420p,geq=20+N:128:128 -f lavfi -i sine=d=8:r=48000 "
        "-f lavfi -i sine=d=8:r=8000 -i " +
            subtitles + " -map 0 -map 1 -map 2 -map 3 -c:v ffv1 -g 1 -c:a pcm_s16le");
  }

  Owned<IAVSource2> OpenStreams(const std::string& name) {
    const std::string path = Save(name);
    const Owned<IAVImporter> opened(Manager()->CreateImporterByFile(path.c_str()));
    // The file can go before the source is made, as the importer has read it by then. The source
    // in turn outlives the importer, and is null if it can't be opened.
    std::filesystem::remove(path);
    return Owned<IAVSource2>(opened->CreateRawSource2(0, nullptr, 0));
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
    // Starts run from 307 to 780 and ends are 2500 or 3500, so each cut holds the marks at 1000
    // and 2000, and every second one that at 3000 too: 30 in all.
    const int start = 307 + i * 43, end = 2500 + i % 2 * 1000;
    Add(clips[i % 3], start, end);
    // Item 0 is cut at 307, so its first mark is due at 693. Item 1 begins at 2193 and is cut at
    // 350, which puts its first at 2843.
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
  // ExpectTogether returns only from itself when the counts differ, so the shorter list limits the
  // loop.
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
  // Save empties the items; the mode is set back here so that the timelines to come have pictures.
  line->SetTimeLineMode(tmAudioAndVideo);

  Add(phone, 500, 2500);
  line->SetItemPan(0, 60, 0, 60, 0);
  const std::string nested = Save("nested.qvl");

  // Keys and values are two lists side by side, each ended by a null pointer. The effect is given
  // the photo and the nested timeline as paths.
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
  // The music lasts 1300 ms and the item 3200, so it has to start over twice.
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
  // With these facts told, the item's film isn't looked up, so its absence shows only when the
  // timeline is read.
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
  // Each name is what the error must contain. For the broken timeline that is the film inside it,
  // not the timeline. The functions run later, since they change item 0, which has to be added
  // first.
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

TEST_F(RealClips, PicturesAreFoundByWhatTheyShow) {
  // A feature is 48 times the brightness, 48 being the height of the clip: 48 * 123 = 5904 for
  // picture 103. Neighbouring pictures differ by 48.
  const auto feature = [](int picture) { return 48 * (20 + picture); };
  struct Case {
    unsigned start, end;
    int startFeature, endFeature, first, last;
  };
  // By time alone, 4000 to 5000 gives pictures 100 to 124. A start feature names the first picture
  // and an end feature the last, which is still shown; an end feature of 0 leaves the time in
  // force. Off by 9 is accepted in the second case, off by 10 no longer in the last.
  const Case cases[] = {
      {4000, 5000, feature(103), feature(130), 103, 130},
      {1000, 2000, feature(20) + 9, 0, 20, 49},                    // nearly the same, near its time
      {4000, 5000, feature(50), feature(190), 50, 190},            // the same, far from it
      {4000, 5000, feature(50) + 1, feature(125) + 10, 100, 124},  // not found: the times hold
  };
  for (const Case& c : cases) {
    // Each is cut alike wherever it stands.
    for (int i = 0; i < 2; ++i)
      line->InsertItem(-1, Counting().c_str(), nullptr, c.start, c.end, c.startFeature, c.endFeature);
    line->SetFrameRate(25);
    const std::string path = Save("features.qvl");
    const Played all =
        Play(OpenSource(path).get(), [](IRawVideoFrame* frame) { return Brightness(frame) - 20; });
    std::filesystem::remove(path);
    EXPECT_TRUE(all.finished) << all.error;
    const size_t count = static_cast<size_t>(c.last - c.first + 1);
    ASSERT_EQ(all.pictures.size(), 2 * count) << c.first;
    for (size_t i = 0; i < 2 * count; ++i)
      ASSERT_EQ(all.pictures[i].source, c.first + static_cast<int>(i % count));
    ExpectConstantRate(all, 25);
    ExpectUnbroken(all);
    EXPECT_NEAR(all.GetSoundEnd(), 80.0 * count, 1);
  }
}

TEST(AccurateTrim, CopiesAPartOfASound) {
  std::vector<int16_t> samples(80);
  std::iota(samples.begin(), samples.end(), 0);
  // Ten ms at 8000 Hz, with each sample's value its index. The frame points into samples, so they
  // must outlive it.
  CRawAudioFrame sound(sfS16, true, true, 8000, 1, 0, false);
  *sound.GetBuffer(0) = {reinterpret_cast<uint8_t*>(samples.data()), 160};
  // With 8 samples per ms, 2 to 5 gives 24. An end of -1 or past the sound means its end, 80 - 16
  // = 64, while -7 gives an empty frame that still has its time stamp.
  for (const auto& [from, to, count] : {std::tuple(2, -1, 64u), {2, 5, 24u}, {2, 50, 64u}, {2, -7, 0u}}) {
    const Owned<IRawAudioFrame> part(CAccruateTrimedAVSource::TrimAudioFrame(&sound, from, to));
    ASSERT_EQ(part->GetSamplesCount(), count);
    EXPECT_EQ(part->GetTimeStamp(), 2 * audioTicksPerMs);
    unsigned bytes = 0;
    if (count > 0) {
      EXPECT_EQ(*part->GetBuffer(0, &bytes), 16);
    }
  }
}

TEST_F(RealClips, SeveralStreamsAreCutAndJoinedTogether) {
  const std::string url = Counting() +
                          "?movieid=0&vstreamid=0&compress=0&astreamid=1&compress=0&astreamid=2&compress=1&"
                          "subtitleid=3&compress=1";
  Add(url, 0, toTheEnd);
  const std::string nested = Save("inner.qvl");
  for (const DesireType want : {dtEither, dtVideo, dtAudio}) {
    Add(url, 2000, 3000);
    line->InsertItemVideoEffect(0, 0, "invert", nullptr, nullptr);
    Add(nested, 4000, 6000);
    line->SetFrameRate(25);
    const Owned<IAVSource2> source = OpenStreams("streams.qvl");
    ASSERT_TRUE(source) << GetKavroException()->GetExceptionMsg();
    EXPECT_EQ(source->GetDuration(), 3000);
    AudioFrameInfo copied;
    EXPECT_TRUE(source->GetAudioFrameInfoByIndex(2, &copied) && copied.rate == 8000);

    int pictures = 0;
    long long samples = 0, packets = 0;
    std::vector<std::pair<long long, long long>> subtitles;
    for (FrameInfo frame; source->ReadFrame(&frame, want, -1);) {
      const long long ms = TimeOf(frame) / audioTicksPerMs;
      if (frame.stream == 0) {
        EXPECT_EQ(ms, 40 * pictures);
        // The first item starts at picture 50, brightness 70, and inverting video-range luma gives
        // 251 - 70 = 181, within 1. The second starts at picture 100: at count 25, 95 + 25 = 120,
        // exactly.
        EXPECT_NEAR(Brightness(static_cast<IRawVideoFrame*>(frame.frame)),
                    pictures < 25 ? 251 - 70 - pictures : 95 + pictures, pictures < 25);
        ++pictures;
      } else if (frame.stream == 1) {
        EXPECT_NEAR(ms, samples / 48, 2);
        samples += static_cast<IRawAudioFrame*>(frame.frame)->GetSamplesCount();
      } else if (frame.stream == 2) {
        EXPECT_NEAR(ms, packets, 128);  // a packet's length
        packets += 128;
      } else {
        subtitles.emplace_back(ms,
                               static_cast<ICompressedFrame*>(frame.frame)->GetDuration() / audioTicksPerMs);
      }
    }
    EXPECT_TRUE(source->Eof()) << GetKavroException()->GetExceptionMsg();
    EXPECT_EQ(pictures, 75);
    EXPECT_NEAR(samples, 3 * 48000, 96);
    EXPECT_NEAR(packets, 3000, 128);
    // The subtitle stands from 2500 to 4500. The first cut keeps 2500 to 3000, at 500 on the
    // timeline; the second keeps 4000 to 4500, at 1000, though the subtitle began before that cut.
    EXPECT_THAT(subtitles, testing::ElementsAre(testing::Pair(500, 500), testing::Pair(1000, 500)));
  }
  std::filesystem::remove(nested);
}

TEST_F(RealClips, NoItemOfSeveralStreamsIsPassedOver) {
  const std::string streams = "?movieid=0&vstreamid=0&compress=1";
  // The first film is missing; the others leave out a part of the address that several streams
  // need, vstreamid and then movieid.
  const std::pair<std::string, const char*> cases[] = {{"/gone/film.mkv" + streams, "/gone/film.mkv"},
                                                       {Counting() + "?movieid=0", "Bad Params"},
                                                       {Counting() + "?vstreamid=0", "movieID is null"}};
  for (const auto& [url, reason] : cases) {
    Add(Counting() + streams, 0, 200);
    Add(url, 0, 200);
    const Owned<IAVSource2> source = OpenStreams("broken.qvl");
    int pictures = 0;
    for (FrameInfo frame; source->ReadFrame(&frame, dtEither, -1);) ++pictures;
    // The good item in front gives its five pictures; then reading stops with an error, not an
    // end.
    EXPECT_EQ(pictures, 5);
    EXPECT_FALSE(source->Eof());
    EXPECT_THAT(GetKavroException()->GetExceptionMsg(), testing::HasSubstr(reason));
  }
  EXPECT_FALSE(OpenStreams("empty.qvl"));
  EXPECT_EQ(GetKavroException()->GetExceptionCode(), e_EndOfTimeline);

  // What is told of an item is not looked up, so this one is only found out when it is played.
  const std::string self = Save("self.qvl");
  const SEItemAVInfo facts{200, 64, 48, 1, 25, 48000, 2, 0};
  Add(self, 0, 200);
  line->TellMeItemAVInfo(0, &facts);
  // The first Save, with no items, only yields the path. Saving again under the same name puts a
  // timeline there that holds itself.
  Save("self.qvl");
  Add(self, 0, 200);
  EXPECT_FALSE(OpenStreams("outer.qvl"));
  EXPECT_THAT(GetKavroException()->GetExceptionMsg(), testing::HasSubstr("contains itself"));
  std::filesystem::remove(self);
}

TEST_F(RealClips, LeaveOutWhatALatePlayerNoLongerNeeds) {
  Add(Counting(), 1000, 7000);  // pictures 25 to 174
  const std::string film = Save("film.qvl");
  // film is 6000 ms of 150 pictures; title plays it whole and then its last 4000 ms, 10000 in all.
  Add(film, 0, toTheEnd);
  Add(film, 2000, toTheEnd);  // from picture 75 on
  const std::string title = Save("title.qvl");
  const Owned<IAVSource> source = OpenSource(title);
  auto* properties = static_cast<IAVSourcePropertySet*>(source->GetInterface("IAVSourceSetProperty"));
  // Gives the picture's time and number, or -1 twice when nothing comes. One pixel is enough, as a
  // picture has one brightness throughout.
  const auto read = [&] {
    IRawAudioFrame* audio;
    IRawVideoFrame* video = nullptr;
    return source->ReadFrame(&audio, &video, nullptr, dtVideo) && video
               ? std::pair(video->GetTimeStamp(), *video->GetBuffer(0, nullptr, nullptr, nullptr) - 20)
               : std::pair(-1, -1);
  };
  EXPECT_EQ(read(), std::pair(0, 25));
  properties->SetProperty(spPassed, 1010);
  // The picture from 1000 to 1040 still stands at 1010, so it is the next to come: 25 + 25 = 50.
  // The 24 in between are left out.
  EXPECT_EQ(read(), std::pair(1000, 50));
  EXPECT_EQ(read(), std::pair(1040, 51));
  source->Seek(6400);
  EXPECT_EQ(read(), std::pair(6400, 85));
  properties->SetProperty(spPassed, 7000);
  EXPECT_EQ(read(), std::pair(7000, 100));
  properties->SetProperty(spPassed, 20000);
  EXPECT_EQ(read(), std::pair(9960, 174)) << "the last picture always comes";
  // A seek ends what spPassed said; otherwise the time of 20000 would leave out these pictures
  // too.
  source->Seek(0);
  EXPECT_EQ(read(), std::pair(0, 25));
  EXPECT_EQ(read(), std::pair(40, 26));
  for (const std::string& path : {film, title}) std::filesystem::remove(path);
}
