/*
 * Plays timelines of made-up clips and checks what comes out, picture by picture and sample by
 * sample. Each test tells the manager its clips, builds line, and has Open save it to a file and
 * open that file, so line must be complete before Open, and later edits don't reach the source.
 * Play then reads the source; TellPlayer, called before it, switches the source from stopping at
 * an error to playing on. Exact values can be expected because fake pictures and samples carry
 * their place in their file.
 */
#include <gmock/gmock.h>
#include <unistd.h>

#include <cmath>
#include <filesystem>
#include <numeric>

#include "KavroBased/service/Exception.h"
#include "platform/Owned.h"
#include "plugin/CTesselin.h"
#include "plugin/FakeMedia.h"
#include "plugin/Played.h"

using namespace AVBased;
using namespace played;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class PlayTimeLine : public testing::Test {
 protected:
  PlayTimeLine() {
    std::filesystem::create_directories(folder);
    // Clips a and b are alike: ten seconds at 25 pictures a second with stereo sound at 48000 Hz,
    // which is where the 40 ms and the 48 samples per ms in the tests come from.
    manager.clips["a"] = {};
    manager.clips["b"] = {};
  }
  ~PlayTimeLine() override { std::filesystem::remove_all(folder); }

  void Add(const char* clip, unsigned start = 0, unsigned end = toTheEnd, const char* importer = nullptr) {
    line.InsertItem(-1, clip, importer, start, end, 0, 0);
  }

  // Through its file, as every timeline comes.
  std::string Save(const std::string& name = "line.qvl") {
    // The same name is written over by the next Save, so a timeline to be nested needs a name of
    // its own beside the default that Open uses.
    const std::string path = folder + name;
    EXPECT_TRUE(line.SaveToFile(path.c_str())) << GetKavroException()->GetExceptionMsg();
    return path;
  }
  Owned<IAVSource> Open() {
    return Owned<IAVSource>(
        manager.CreateSource(Save().c_str(), "Tesselin", nullptr, nullptr, nullptr, nullptr));
  }

  static void TellPlayer(IAVSource* source, int isPlayer) {
    static_cast<IAVSourcePropertySet*>(source->GetInterface("IAVSourceSetProperty"))
        ->SetProperty(spDesireFromPlayer, isPlayer);
  }

  // The process number keeps test runs at the same time out of each other's folder, which the
  // destructor deletes whole.
  const std::string folder = testing::TempDir() + "play-" + std::to_string(::getpid()) + "/";
  CFakeManager manager;
  CSimpleEditTimeLine line{&manager};
};

}  // namespace

TEST_F(PlayTimeLine, ClipsJoinWithoutAnythingFromBeyondTheirCuts) {
  Add("a", 1000, 3000);
  Add("b", 520, 1520);
  line.SetFrameRate(25);
  for (const int player : {0, 1}) {  // for which the second clip is opened ahead
    const Owned<IAVSource> source = Open();
    TellPlayer(source.get(), player);
    const Played played = Play(source.get(), SourceTime);
    EXPECT_TRUE(played.finished);
    ExpectConstantRate(played, 25);
    ASSERT_EQ(played.pictures.size(), 75u);
    // Two seconds of a give 50 pictures and one second of b gives 25. Picture 49 comes from 2960
    // in a, picture 50 from 520 in b.
    for (int i = 0; i < 75; ++i)
      ASSERT_EQ(played.pictures[i].source, i < 50 ? 1000 + i * 40 : 520 + (i - 50) * 40);

    ExpectUnbroken(played);
    const std::vector<int16_t> samples = played.GetSamples();
    ASSERT_EQ(samples.size(), 3u * 48000);
    for (int i = 0; i < 3 * 48000; ++i) {
      // Sample 96000 is the first of the second clip and number 520 * 48 = 24960 in its file, so
      // 24961 is expected there.
      const int sample = i < 96000 ? 48000 + i : 24960 + i - 96000;
      ASSERT_EQ(samples[i], sample % fakeSampleCycle + 1) << i;
    }
  }
}

class TwoHours : public PlayTimeLine, public testing::WithParamInterface<double> {};

// An error of a thousandth that added up over two hours would reach about seven seconds, while 40
// ms are allowed here.
TEST_P(TwoHours, PictureAndSoundStayTogether) {
  // A recorder whose sound clock is off by a thousandth, cut into odd pieces.
  manager.clips["film"] = {
      .lengthMs = 60000, .fps = 29.97, .rate = 8000, .channels = 1, .soundClock = GetParam()};
  int length = 0;
  for (int i = 0; length < 7200000; ++i) {
    // Item i runs from 17i to 59000 - 13i, a little shorter each time. The loop ends after 127
    // items with 7252970 ms in all.
    const unsigned start = 17 * i % 9000, end = 59000 - 13 * i % 7000;
    Add("film", start, end);
    length += end - start;
  }
  line.SetFrameRate(25);
  const Played played = Play(Open().get(), SourceTime);
  ASSERT_TRUE(played.finished);
  ExpectConstantRate(played, 25);
  ExpectUnbroken(played);

  // Whoever only counts pictures and samples is as right as who reads the time stamps.
  EXPECT_NEAR(played.pictures.back().end, length, 40);
  EXPECT_NEAR(played.GetSamples().size() / 8.0, length, 40);

  // Each picture against the sound that was recorded with it. Where clips meet, the sound at the picture's
  // very start may still be the other clip's.
  double worst = 0;
  size_t block = 0;
  for (const Picture& picture : played.pictures) {
    double nearest = 1e9;
    // The best of three places in the picture counts, so a picture at a cut isn't judged by the
    // other clip's sound alone. All three lie within its 40 ms, so the times only rise and block
    // never has to go back.
    for (const int ms : {0, 20, 39}) {
      while (block + 1 < played.sounds.size() && played.sounds[block + 1].at <= picture.at + ms) ++block;
      const Sound& sound = played.sounds[block];
      const auto index = static_cast<size_t>((picture.at + ms - sound.at) * 8);
      if (index >= sound.samples.size() || sound.samples[index] == 0) continue;
      // The sample's number becomes ms by the time stamps, taken back to the picture's start:
      // value 801 is number 800, 100 ms by count and 99.9 ms with a clock of 0.999.
      const double recorded = (sound.samples[index] - 1) / 8.0 * GetParam() - ms;
      // Numbers repeat after 32000 samples, 4000 ms by a true clock, so only the distance to the
      // nearest repeat counts: 100 against 4090 is a skew of 10, not 3990.
      const double skew = std::remainder(recorded - picture.source, fakeSampleCycle / 8.0 * GetParam());
      nearest = std::min(nearest, std::abs(skew));
    }
    if (nearest < 1e9) worst = std::max(worst, nearest);
  }
  EXPECT_LE(worst, 40);
}

INSTANTIATE_TEST_SUITE_P(Clocks, TwoHours, testing::Values(0.999, 1.001));

TEST_F(PlayTimeLine, MixedClipsPlayAtOneRateWithUnbrokenSound) {
  manager.clips["slow mono"] = {.lengthMs = 3000, .fps = 12.5, .rate = 22050, .channels = 1};
  manager.clips["fast 5.1"] = {.lengthMs = 3010, .fps = 59.94, .channels = 6};
  manager.clips["silent"] = {.lengthMs = 2000, .fps = 23.976, .rate = 0};
  manager.clips["late, short sound"] = {.lengthMs = 4000, .soundFromMs = 130, .soundToMs = 2500};
  manager.clips["photo"] = {.lengthMs = 30000, .rate = 0};
  manager.clips["song"] = {.lengthMs = 700, .fps = 0, .rate = 44100};
  // The nested line holds 2000 + 2990 ms, the two terms that stand for it in the sums below.
  Add("silent");
  Add("fast 5.1", 10, 3000);
  const std::string nested = Save("nested.qvl");
  line.ClearItems();

  Add("slow mono");
  Add("fast 5.1", 100, 2900);
  Add("silent");
  Add("late, short sound");
  Add("photo", 0, 4000, "ImageImporter");
  Add(nested.c_str(), 0, toTheEnd, "Tesselin");
  Add("a", 0, 2000);
  line.SetItemAudioReplaceSource(6, "song", nullptr, true);
  for (const double fps : {25.0, 29.97}) {
    line.SetFrameRate(fps);
    const Owned<IAVSource> source = Open();
    const Played played = Play(source.get(), SourceTime);
    EXPECT_TRUE(played.finished) << played.error;
    ExpectConstantRate(played, fps);
    ExpectUnbroken(played);
    EXPECT_NEAR(played.GetSoundEnd(), 3000 + 2800 + 2000 + 4000 + 4000 + 2000 + 2990 + 2000, 1);
    EXPECT_EQ(source->GetDuration(), 3000 + 2800 + 2000 + 4000 + 4000 + 2000 + 2990 + 2000);
    // The song starts over at 700 ms, in the middle of the last clip.
    const std::vector<int16_t> samples = played.GetSamples();
    // The song keeps its 44100 Hz, so the last two seconds are 88200 samples and 700 ms are 30870.
    // A 1 is the first sample of the file.
    EXPECT_EQ(samples[samples.size() - 88200], 1);
    EXPECT_EQ(samples[samples.size() - 88200 + 30870], 1);
  }
}

TEST_F(PlayTimeLine, AMissingClipIsAnErrorThatOnlyAPlayerPasses) {
  Add("a", 0, 400);
  Add("missing.mp4", 0, 400);
  Add("b", 0, 400);
  const Owned<IAVSource> source = Open();
  Played played = Play(source.get(), SourceTime);
  EXPECT_EQ(played.pictures.size(), 10u);
  // The second round shows that reading on after the failure gives no more pictures and the same
  // error.
  for (int again = 0; again < 2; ++again) {
    EXPECT_FALSE(played.finished);
    EXPECT_THAT(played.error, HasSubstr("missing.mp4"));
    played = Play(source.get(), SourceTime);
    EXPECT_TRUE(played.pictures.empty());
  }

  TellPlayer(source.get(), 1);
  source->Seek(0);
  played = Play(source.get(), SourceTime);
  EXPECT_TRUE(played.finished);
  // The missing clip takes no time: b follows a directly, at 400.
  EXPECT_EQ(played.pictures.size(), 20u);
  EXPECT_EQ(played.pictures[10].at, 400);
}

TEST_F(PlayTimeLine, ALostSoundIsAnErrorThatOnlyAPlayerTakesForSilence) {
  manager.clips["mute.mp4"] = {.rate = 0};
  manager.clips["cut off.mp3"] = {.fps = 0, .breaksAtMs = 400};
  for (const char* song : {"gone.mp3", "mute.mp4", "cut off.mp3"})
    for (const bool nested : {false, true})
      for (const bool ofAll : {false, true}) {
        std::string sound = song;
        line.Reset();
        if (nested) {
          line.SetTimeLineMode(tmAudioOnly);
          Add(song, 0, 5000);
          sound = Save("song.qvl");
          // Reset also has to undo the mode for sound only, or the 25 pictures expected below
          // would not come.
          line.Reset();
        }
        Add("a", 0, 1000);
        if (ofAll)
          line.SetTimeLineReplaceAudio(sound.c_str(), nullptr, false);
        else
          line.SetItemAudioReplaceSource(0, sound.c_str(), nullptr, false);
        const Owned<IAVSource> source = Open();
        for (int again = 0; again < 2; ++again) {
          const Played played = Play(source.get(), SourceTime);
          EXPECT_FALSE(played.finished) << song;
          EXPECT_THAT(played.error, HasSubstr(song == std::string("cut off.mp3") ? "disk went away" : song));
        }
        const Owned<IAVSource> preview = Open();
        TellPlayer(preview.get(), 1);
        const Played played = Play(preview.get(), SourceTime);
        EXPECT_TRUE(played.finished) << song;
        EXPECT_EQ(played.pictures.size(), 25u);
        EXPECT_NEAR(played.GetSoundEnd(), 1000, 1);
        EXPECT_EQ(played.GetSamples().back(), 0);
      }
}

TEST_F(PlayTimeLine, AFailingDiskIsNoEnd) {
  manager.clips["a"].breaksAtMs = 1000;
  Add("a");
  const std::string nested = Save("nested.qvl");
  line.ClearItems();
  Add(nested.c_str());
  const Played played = Play(Open().get(), SourceTime);
  // The error must come up through the nested timeline as an error, or a film cut short would look
  // finished.
  EXPECT_FALSE(played.finished);
  EXPECT_EQ(played.error, "The disk went away");
}

TEST_F(PlayTimeLine, SeekingShowsAndSoundsWhatPlaysThere) {
  manager.clips["song"] = {.lengthMs = 3000, .fps = 0, .rate = 8000};
  Add("a", 1000, 3000);
  Add("b", 0, 4000);
  line.SetItemAudioReplaceSource(1, "song", nullptr, true);
  line.SetItemReplaceAudioTrimStartEnd(1, 500, 2500);

  struct Case {
    unsigned ms;
    int picture;  // in its clip
    int sample;   // in its file, -1: not looked at
  };
  // In a, 700 on the timeline is 1700 in the file, and 1700 * 48 = 81600. The song has 8 samples
  // per ms, so its 500 is 4000. The last case goes back after the very end was reached.
  const Case cases[] = {{0, 1000, 48000},    {700, 1700, 81600},
                        {1999, 2999, -1},    {2000, 0, 4000},  // 500 ms into the song
                        {5000, 3000, 12000},                   // 500 + (3000 mod 2000)
                        {6000, 3999, -1},                      // the very end: the last picture
                        {100, 1100, 52800}};
  for (const double fps : {0, 25}) {  // 0: as the clips have them
    line.SetFrameRate(fps);
    const Owned<IAVSource> source = Open();
    for (const Case& c : cases) {
      source->Seek(c.ms);
      const Played played = Play(source.get(), SourceTime, c.ms + 45);
      ASSERT_FALSE(played.pictures.empty()) << c.ms;
      EXPECT_EQ(played.pictures[0].at, static_cast<int>(c.ms));
      EXPECT_EQ(played.pictures[0].source, c.picture) << c.ms;
      if (c.sample < 0) continue;
      EXPECT_EQ(played.sounds.at(0).samples[0], c.sample % fakeSampleCycle + 1) << c.ms;
    }
    source->Seek(6001);
    EXPECT_TRUE(Play(source.get(), SourceTime).finished);
  }
}

TEST_F(PlayTimeLine, OneSongRunsOnUnderAllItems) {
  manager.clips["song"] = {.lengthMs = 60000, .fps = 0, .rate = 44100};
  // 1013 ms are 44673.3 samples at 44100 Hz. Rounding each item for itself could drop or repeat a
  // sample at a join, which the last loop would show.
  for (int i = 0; i < 5; ++i) Add("a", 0, 1013);
  line.SetTimeLineReplaceAudio("song", nullptr, false);
  const Owned<IAVSource> source = Open();
  const std::vector<int16_t> samples = Play(source.get(), SourceTime).GetSamples();
  EXPECT_NEAR(samples.size(), 5 * 1013 * 44.1, 5);
  for (size_t i = 0; i < samples.size(); ++i) ASSERT_EQ(samples[i], i % fakeSampleCycle + 1);
}

TEST_F(PlayTimeLine, NoSoundIsLostOnWhoAsksForPictures) {
  manager.clips["gap"] = {.lengthMs = 1000, .picturesToMs = 100, .soundFromMs = 500};
  Add("gap");
  Add("a", 0, 200);
  const Owned<IAVSource> source = Open();
  IRawAudioFrame* audio = nullptr;
  IRawVideoFrame* video = nullptr;
  int pictures = 0;
  int64_t sound = 0;
  // Only pictures are asked for, yet the sound has to come along. Neither pointer is cleared here,
  // so the counts rely on ReadFrame setting the one it has nothing for to null.
  while (source->ReadFrame(&audio, &video, nullptr, dtVideo)) {
    if (video) ++pictures;
    if (!audio) continue;
    EXPECT_NEAR(audio->GetTimeStamp(), sound * 10000 / 48, 1);
    unsigned bytes = 0;
    const int sample = *reinterpret_cast<const int16_t*>(audio->GetBuffer(0, &bytes));
    // From 500 to 1000 ms the first clip has sound. Its item starts at 0, so the count so far is
    // also the number in the file.
    if (sound >= 24000 && sound < 48000) {
      EXPECT_EQ(sample, sound % fakeSampleCycle + 1);
    }
    sound += audio->GetSamplesCount();
  }
  EXPECT_EQ(pictures, 3 + 5);
  EXPECT_EQ(sound, 48 * 1200);
}

TEST_F(PlayTimeLine, FadesFollowTheItem) {
  Add("a", 0, 5000);
  line.SetItemSoundFade(0, 1000, 1000);
  line.SetItemSoundScale(0, 0.5);
  line.SetTimeLineMode(tmAudioOnly);
  const Owned<IAVSource> source = Open();
  const auto gainAt = [&](unsigned ms) {
    source->Seek(ms);
    const Played played = Play(source.get(), SourceTime, ms + 20);
    // Dividing by the value the sample has in the file leaves the gain. At 4600, 400 ms before the
    // end, the fade is at 0.4 and the scale of 0.5 makes it 0.2.
    return played.sounds.at(0).samples[100] / static_cast<double>((ms * 48 + 100) % fakeSampleCycle + 1);
  };
  EXPECT_NEAR(gainAt(0), 0, 0.01);
  EXPECT_NEAR(gainAt(250), 0.125, 0.01);
  EXPECT_NEAR(gainAt(2500), 0.5, 0.01);
  EXPECT_NEAR(gainAt(4600), 0.2, 0.01);
}

TEST_F(PlayTimeLine, TellsWhichItemPlays) {
  struct Listener final : IOnItemChangedCallBack {
    std::vector<int> items;  // negative: left
    bool OnItemChanged(ISimpleEditTimeLine*, int item, IAVSource* source) override {
      items.push_back(source ? item + 1 : -item - 1);
      return item != 1;
    }
  } listener;
  for (int i = 0; i < 3; ++i) Add("a", 0, 400);
  Owned<IAVImporter> importer(manager.CreateImporterByFile(Save().c_str()));
  static_cast<ISimpleEditTimeLine*>(importer->GetInterface(ISimpleEditTimeLineName))
      ->SetOnItemChangedCallBack(&listener);
  const Owned<IAVSource> source(importer->CreateRawSource(0, 0, 0));
  // The source has to outlive its importer and go on telling the listener.
  importer.reset();
  IRawAudioFrame* sound = nullptr;
  IRawVideoFrame* picture = nullptr;
  ASSERT_TRUE(source->ReadFrame(&sound, &picture, nullptr, dtVideo));
  source->Seek(200);
  source->Seek(100);  // within the item: the listener may have heard of another source's meanwhile
  // From 100 on the first item has 8 pictures, and the last has 10. The listener's false for item
  // 1 leaves that item's 10 out, though it is still told of entering and leaving it.
  EXPECT_EQ(Play(source.get(), SourceTime).pictures.size(), 18u);
  EXPECT_THAT(listener.items, ElementsAre(1, -1, 1, -1, 2, -2, 3, -3));
}

TEST_F(PlayTimeLine, AStillStandsToItsEndAtAnyRate) {
  // At 0.001 pictures a second one picture would stand for 1000 s, longer than the clip, so the
  // timeline has to repeat it for 600 s.
  manager.clips["still"] = {.lengthMs = 600000, .fps = 0.001, .rate = 8000, .channels = 1};
  Add("still");
  for (const double fps : {23.976, 25.0, 29.97}) {
    line.SetFrameRate(fps);
    const Played played = Play(Open().get(), SourceTime);
    ExpectConstantRate(played, fps);
    EXPECT_NEAR(played.pictures.back().end, 600000, 1000 / fps);
  }
}

TEST_F(PlayTimeLine, AnEmptySpanShowsOnePicture) {
  Add("a", 2000, 2000);
  line.SetFrameRate(25);
  const Played played = Play(Open().get(), SourceTime);
  ASSERT_EQ(played.pictures.size(), 1u);
  EXPECT_EQ(played.pictures[0].source, 2000);
  EXPECT_TRUE(played.finished);
}

TEST_F(PlayTimeLine, FindsItemsByTimeAndPassesOverFailedOnes) {
  Add("a", 1000, 3000);
  Add("missing");
  Add("b", 500, 1500);
  line.ReloadAVInfo();
  // A boundary belongs to the earlier item: 2000 is still a, at 3000, and 2001 is b, at 501. The
  // failed item takes no time.
  for (const auto& [time, item, place] :
       {std::tuple(0u, 0, 1000), {2000u, 0, 3000}, {2001u, 2, 501}, {3001u, -1, 0}}) {
    int index = -1, position = -1;
    EXPECT_EQ(line.GetItemFromTime(&index, time, &position) != nullptr, item >= 0);
    EXPECT_EQ(std::pair(index, position), std::pair(item, place)) << time;
  }
  int index = -1;
  EXPECT_EQ(line.GetNextItem(&line.items.front(), &index), &line.items.back());
  EXPECT_EQ(line.GetNextItem(&line.items.back(), &index), nullptr);
  EXPECT_EQ(index, 2);
  EXPECT_TRUE(line.SetItemSourceDesireFromPlayer(-1, true));
  EXPECT_FALSE(line.SetItemSourceDesireFromPlayer(3, true));

  line.SetTimeLineReplaceAudio("a", nullptr, false);
  line.LoadGlobalReplaceSource();
  EXPECT_TRUE(line.replace_audio_av_source);
  EXPECT_FALSE(CSimpleEditTimeLine(line).replace_audio_av_source);
}

TEST_F(PlayTimeLine, AReplacementComesInBlocksOfTheLengthAskedFor) {
  const Owned<IAVSource> song(
      manager.CreateSource("a?vstreamid=-1", nullptr, nullptr, nullptr, nullptr, nullptr));
  for (const bool loop : {false, true}) {
    CReplaceAudioSource sound;
    sound.SetSource(song.get(), loop, 100, 200, 0, false);
    sound.ReadFrame(66);
    IRawAudioFrame* block = sound.ReadFrame(66);
    EXPECT_EQ(block->GetTimeStamp(), 166 * audioTicksPerMs);
    ASSERT_EQ(block->GetSamplesCount(), 66u * 48);
    unsigned bytes = 0;
    const auto* samples = reinterpret_cast<const int16_t*>(block->GetBuffer(0, &bytes));
    EXPECT_EQ(samples[0], 166 * 48 + 1);
    // The trim ends at 200, 34 ms after 166. From there a loop goes back to 100, and otherwise
    // silence fills the block. The index counts both channels.
    EXPECT_EQ(samples[2 * 34 * 48], loop ? 100 * 48 + 1 : 0);
  }
}

TEST_F(PlayTimeLine, AnImporterRenewsItsLatestSourceAsLongAsThatLives) {
  Add("a", 0, 400);
  const Owned<IAVImporter> importer(manager.CreateImporterByFile(Save().c_str()));
  auto* renewer = static_cast<IUpdateSEAVSource*>(importer->GetInterface("IUpdateSEAVSource"));
  EXPECT_EQ(renewer->UpdateSEAVSource(), nullptr);
  // The pointer isn't kept; the test owns only what UpdateSEAVSource returns below.
  importer->CreateRawSource(0, 0, 0);
  static_cast<ISimpleEditTimeLine*>(importer->GetInterface(ISimpleEditTimeLineName))
      ->SetItemTrim(0, 0, 200, 0, 0);
  Owned<IAVSource> renewed(renewer->UpdateSEAVSource());
  ASSERT_TRUE(renewed);
  EXPECT_EQ(Play(renewed.get(), SourceTime).pictures.size(), 5u);
  renewed.reset();
  EXPECT_EQ(renewer->UpdateSEAVSource(), nullptr);
}
