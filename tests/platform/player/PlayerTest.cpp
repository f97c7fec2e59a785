/*
 * Drives a player over a CCountingSource and checks its clock, pictures, sound, states, trims and
 * single steps. Played connects the player's two callbacks to lists of what was shown and heard,
 * which one mutex guards against the test reading them meanwhile. A test seeks, plays or steps,
 * waits with Within until something has happened, and then compares the lists with what the film's
 * numbered pictures and computable samples should give. Pictures last 40 ms in these films, so a
 * time divided by 40 is a picture's number.
 */
#include <cstdlib>
#include <mutex>
#include <random>

#include "platform/IPlayer.h"
#include "platform/Owned.h"
#include "platform/player/CountingSource.h"

using namespace AVBased;
using namespace std::chrono_literals;
using testing::AllOf;
using testing::Each;
using testing::Ge;
using testing::Le;

namespace {

// Asks every 2 ms and holds no lock between the questions, so the callbacks can go on. The
// condition is not asked again once the time is up.
bool Within(std::chrono::seconds time, auto condition) {
  for (const auto end = std::chrono::steady_clock::now() + time; std::chrono::steady_clock::now() < end;) {
    if (condition()) return true;
    std::this_thread::sleep_for(2ms);
  }
  return false;
}

// A player that remembers what it showed and played.
struct Played {
  // The callbacks get this object's address, so it must stay where it is until Close. They are set
  // before the source and the sound output, so nothing can be played past them.
  explicit Played(IAVSource* source, bool pictures = true) {
    player->SetAudioOutputCallback(
        [](void* self, void* data, unsigned bytes, KavroSampleFormat format, int ms, int) {
          static_cast<Played*>(self)->Hear(static_cast<int16_t*>(data), bytes, format, ms);
        },
        this);
    if (pictures)
      player->SetVideoOutputCallback(
          [](void* self, IRawVideoFrame* frame) { static_cast<Played*>(self)->See(frame); }, this);
    EXPECT_TRUE(player->SetSource(source));
    EXPECT_TRUE(Open());
  }
  // The player is the first member and so would be destroyed last, after the lists. Closing it
  // here ends the callbacks while the lists still exist.
  ~Played() { player->Close(); }

  bool Open() { return player->OpenAudioOutput(2, 44100, sfS16, 0, 3); }
  bool PlayToEnd() {
    player->Play();
    return Within(20s, [&] { return player->IsEof(); });
  }

  void See(IRawVideoFrame* frame) {
    const std::lock_guard lock(mutex);
    unsigned stride = 0;
    shown.push_back(*frame->GetBuffer(0, nullptr, &stride, nullptr));
    stamps.push_back(frame->GetTimeStamp());
    // Positive when the picture comes after its time by the player's own clock, negative when it
    // comes early.
    if (timed) late.push_back(int(player->GetPosition()) - frame->GetTimeStamp());
    ++calls;
  }
  void Hear(int16_t* data, unsigned bytes, KavroSampleFormat format, int ms) {
    const std::lock_guard lock(mutex);
    EXPECT_EQ(format, sfS16);
    // Two channels of 16 bits make 4 bytes per moment, so a callback must bring between 1024 and
    // 2048 moments, about 23 to 46 ms.
    EXPECT_GE(bytes / 4, 1024u);
    EXPECT_LE(bytes / 4, 2048u);
    // Takes the sound heard so far off the callback's time, which gives the same start for each
    // callback if nothing is lost. With 4410 samples heard, a callback at 1100 ms gives 1100 - 100
    // = 1000. It must come before the new samples are added.
    times.push_back(ms - int(heard.size()) * 10 / 441);
    // Keeps the first channel only.
    for (unsigned i = 0; i < bytes / 4; ++i) heard.push_back(data[i * 2]);
    ++calls;
  }
  // Returns a copy, so the caller can look through it without the lock.
  std::vector<int> Shown() {
    const std::lock_guard lock(mutex);
    return shown;
  }
  // Looks at the latest picture only. While the player runs, the wanted one must be caught during
  // its time on show; once the player rests, it stays the last.
  bool Shows(int picture) {
    return Within(10s, [&] { return !Shown().empty() && Shown().back() == picture; });
  }

  // Every sample from one place to the other was heard once and in order; behind them there is silence.
  void ExpectHeard(int fromMs, int toMs) {
    const std::lock_guard lock(mutex);
    // 44.1 samples per ms, in whole numbers: 600 to 1100 ms begins at sample 26460 and has 22050
    // of them.
    const int64_t from = int64_t{fromMs} * 441 / 10, count = int64_t{toMs} * 441 / 10 - from;
    EXPECT_THAT(times, Each(AllOf(Ge(fromMs - 1), Le(fromMs + 1))));
    ASSERT_GE(int64_t(heard.size()), count);
    // Stops at the first wrong sample, so one lost sample doesn't report all those behind it.
    // ASSERT leaves only this function; the calling test goes on.
    for (int64_t i = 0; i < int64_t(heard.size()); ++i)
      ASSERT_EQ(heard[size_t(i)], i < count ? CCountingSource::SampleAt(from + i) : 0) << "sample " << i;
  }

  const Owned<IPlayer> player{CreatePlayer()};
  IPlayerAdvanced* const advanced =
      static_cast<IPlayerAdvanced*>(player->GetInterface("IPlayerAdvancedName"));
  std::mutex mutex;
  std::vector<int> shown, stamps, late;  // late: by the sound, ms; only while nobody but callbacks asks
  bool timed = false;
  std::vector<int> times;  // when the first sample would have been by each callback's time
  std::vector<int16_t> heard;
  std::atomic<int> calls = 0;
};

}  // namespace

TEST(Player, PlaysEverySampleAndItsPicturesInTime) {
  CCountingSource film;
  Played played(&film);
  EXPECT_EQ(played.player->GetDuration(), 2000u);
  EXPECT_FALSE(played.player->IsEof());
  played.timed = true;
  const auto start = std::chrono::steady_clock::now();
  ASSERT_TRUE(played.PlayToEnd());
  // Two seconds of film must take about two seconds of real time, so the player can't just rush
  // through the samples.
  EXPECT_GE(std::chrono::steady_clock::now() - start, 1950ms);
  EXPECT_EQ(played.player->GetPosition(), 2000u);
  played.ExpectHeard(0, 2000);
  EXPECT_TRUE(std::is_sorted(played.stamps.begin(), played.stamps.end()));
  // Once sorted, the front is the earliest picture, a tenth of the way in is the limit that nine
  // tenths keep to, and the middle is the median. Single outliers are thus judged more mildly than
  // the bulk.
  std::sort(played.late.begin(), played.late.end());
  // The sound device may pull the clock back a little, between a picture falling due and our look at it.
  EXPECT_GE(played.late.front(), -20);
  EXPECT_GE(played.late[played.late.size() / 10], -2);
  EXPECT_LE(played.late[played.late.size() / 2], 20);
  EXPECT_EQ(played.shown.front(), 0);
  EXPECT_EQ(played.shown.back(), 49);
}

TEST(Player, SeekPlayRefreshPauseShowsTheTargetSilently) {
  CCountingSource film;
  Played played(&film);
  IRawVideoFrame* frame = nullptr;
  played.player->GetCurrentFrame(&frame);
  EXPECT_EQ(frame, nullptr);
  // 1010 lies inside picture 25, 400 is the very start of picture 10, and 1999 is the last ms of
  // picture 49.
  for (const unsigned target : {1010u, 400u, 1999u}) {
    ASSERT_TRUE(played.player->Seek(target));
    EXPECT_EQ(played.player->GetPosition(), target);
    played.player->Play();
    played.player->RefreshVideo();
    played.player->Pause();
    played.player->GetCurrentFrame(&frame);
    // GetCurrentFrame hands its frame over to the caller, so each one must be owned to be
    // released.
    const Owned<IRawVideoFrame> own(frame);
    ASSERT_TRUE(own);
    // The stamp is the place sought, not the picture's start: 1010 and not 1000.
    EXPECT_EQ(own->GetTimeStamp(), int(target));
    EXPECT_TRUE(played.Shows(int(target) / 40));
    EXPECT_EQ(played.player->GetPosition(), target);
    EXPECT_FALSE(played.player->IsEof());
  }
  EXPECT_TRUE(played.heard.empty());
}

TEST(Player, StatesFollowTheCalls) {
  CCountingSource film;
  const Owned<IPlayer> none(CreatePlayer());
  EXPECT_EQ(none->GetState(), psClosed);
  // Without a source there is nothing to open or to seek in, and both calls say so.
  EXPECT_FALSE(none->OpenAudioOutput(2, 44100, sfS16, 0, 3));
  EXPECT_FALSE(none->Seek(0));

  Played played(&film);
  IPlayer& player = *played.player;
  EXPECT_EQ(player.GetState(), psOpen);
  // Gives work in the background time to show itself, as a read right after opening would.
  std::this_thread::sleep_for(50ms);
  EXPECT_EQ(film.reads, 0);  // nothing is done before it must
  player.Play();
  EXPECT_EQ(player.GetState(), psPlaying);
  // A seek ends playing, so Play must be called again to go on from the new place.
  player.Seek(1000);
  EXPECT_EQ(player.GetState(), psOpen);
  player.Play();
  ASSERT_TRUE(played.Shows(25));
  player.Stop();
  EXPECT_EQ(player.GetState(), psStopped);
  EXPECT_EQ(player.GetPosition(), 0u);
  EXPECT_EQ(player.GetDuration(), 2000u);
  IRawVideoFrame* frame = nullptr;
  player.GetCurrentFrame(&frame);
  EXPECT_TRUE(Owned<IRawVideoFrame>(frame));  // stays known
  player.Seek(500);
  EXPECT_EQ(player.GetState(), psOpen);
  EXPECT_EQ(player.GetPosition(), 500u);
  player.Close();
  EXPECT_EQ(player.GetState(), psClosed);
  player.GetCurrentFrame(&frame);
  EXPECT_EQ(frame, nullptr);
  EXPECT_TRUE(played.Open());  // the source is still set
}

TEST(Player, KeepsWithinItsTrims) {
  CCountingSource film;
  Played played(&film);
  EXPECT_TRUE(played.advanced->SetTrimStartPoint(600));
  EXPECT_TRUE(played.advanced->SetTrimEndPoint(1100));
  // Setting the start moves the position along with it, without a seek.
  EXPECT_EQ(played.player->GetPosition(), 600u);
  // Seeks are held within the trims: 1900 becomes 1100, and 0 further down becomes 600.
  played.player->Seek(1900);
  EXPECT_EQ(played.player->GetPosition(), 1100u);
  played.player->Stop();
  ASSERT_TRUE(played.Open());
  played.player->Seek(0);
  EXPECT_EQ(played.player->GetPosition(), 600u);
  ASSERT_TRUE(played.PlayToEnd());
  EXPECT_EQ(played.player->GetPosition(), 1100u);
  EXPECT_EQ(played.player->GetDuration(), 2000u);
  played.ExpectHeard(600, 1100);
  // The end is exclusive, so no picture may be stamped 1100 itself.
  EXPECT_THAT(played.stamps, Each(Le(1099)));
  // Setting a source clears the trims, even when it is the same one again.
  played.player->SetSource(&film);
  EXPECT_EQ(played.advanced->GetTrimStartPoint(), 0u);
}

TEST(Player, PlaysAFileThatIsBack) {
  CCountingSource film;
  Played played(&film);
  film.gone = true;
  played.player->Seek(1000);
  // Makes the player read while the film is gone. The wait on reads makes sure it really tried
  // before the film returns, and the failed try must count neither as the end nor as sound played.
  played.player->RefreshVideo();
  ASSERT_TRUE(Within(10s, [&] { return film.reads > 0; }));
  std::this_thread::sleep_for(50ms);
  film.gone = false;
  ASSERT_TRUE(played.PlayToEnd());
  played.ExpectHeard(1000, 2000);
}

TEST(Player, StepsPictureByPicture) {
  CCountingSource film;
  Played played(&film);
  played.player->Seek(1010);  // in the midst of picture 25
  // Steps lead to the start of a picture: from 1010 on to 1040, back to 1000, and back again to
  // 960, which is picture 24.
  EXPECT_TRUE(played.advanced->NextFrame());
  EXPECT_EQ(played.player->GetPosition(), 1040u);
  EXPECT_TRUE(played.advanced->PreFrame());
  EXPECT_EQ(played.player->GetPosition(), 1000u);
  EXPECT_TRUE(played.advanced->PreFrame());
  EXPECT_TRUE(played.Shows(24));
  long long stamp = 0;
  int duration = 0, scratch = 0;
  // The first argument decides what is written: 0 gives the stamp as a long long, 1 the duration
  // as an int. The variable passed must have the matching width.
  EXPECT_TRUE(played.advanced->GetBorderTime(0, &stamp, &scratch));
  EXPECT_TRUE(played.advanced->GetBorderTime(1, &duration, &scratch));
  EXPECT_EQ(stamp, 960);
  EXPECT_EQ(duration, 40);
  EXPECT_TRUE(played.heard.empty());

  played.player->Seek(0);
  EXPECT_FALSE(played.advanced->PreFrame());
  // 1970 lies in the last picture, 1960 to 2000, so there is none to step to, yet that picture
  // must still be shown.
  played.player->Seek(1970);
  EXPECT_FALSE(played.advanced->NextFrame());
  EXPECT_TRUE(played.Shows(49));

  // 1500 lies in picture 37, which begins at 1480. The next begins at 1520, and the sound must
  // start at exactly that place.
  played.player->Seek(1500);
  EXPECT_TRUE(played.advanced->NextFrame());
  ASSERT_TRUE(played.PlayToEnd());  // and the sound goes on from there
  played.ExpectHeard(1520, 2000);
}

TEST(Player, DropsPicturesButNoSoundWhenTheMachineIsSlow) {
  CCountingSource film;
  // Longer than the 40 ms a picture lasts, so decoding each of them in time is impossible.
  film.decoding = 60ms;
  Played played(&film);
  ASSERT_TRUE(played.PlayToEnd());
  played.ExpectHeard(0, 2000);
}

TEST(Player, ShowsThePictureOfItsPositionHoweverSlowTheMachineIs) {
  CCountingSource film;
  film.duration = 10000;
  film.decoding = 60ms;
  Played played(&film);
  played.timed = true;
  played.player->Play();
  std::this_thread::sleep_for(4s);
  played.player->Pause();
  const int position = static_cast<int>(played.player->GetPosition()), picture = position / 40;
  IRawVideoFrame* frame = nullptr;
  played.player->GetCurrentFrame(&frame);
  const Owned<IRawVideoFrame> own(frame);
  ASSERT_TRUE(own);
  // Compares picture numbers and not times, as the stamp may lie anywhere within the picture. At
  // position 4010 both would give 100, and the step below would lead to 4040.
  EXPECT_EQ(own->GetTimeStamp() / 40, picture);
  EXPECT_TRUE(played.Shows(picture));
  EXPECT_EQ(played.player->GetPosition(), unsigned(position));
  EXPECT_THAT(played.late, Each(Le(500)));  // 300, and what other tests hold up

  EXPECT_TRUE(played.advanced->NextFrame());
  EXPECT_EQ(played.player->GetPosition(), unsigned(picture + 1) * 40);
  EXPECT_TRUE(played.Shows(picture + 1));
}

TEST(Player, ShowsItsLastPictureHoweverLateItIs) {
  // 1540 cuts picture 38 in half, while 1600 falls on the border behind picture 39. As the end is
  // exclusive, one ms is taken off before dividing: 1539 / 40 = 38 and 1599 / 40 = 39.
  for (const unsigned end : {1540u, 1600u}) {
    CCountingSource film;
    film.decoding = 50ms;
    Played played(&film);
    played.advanced->SetTrimEndPoint(end);
    ASSERT_TRUE(played.PlayToEnd());
    EXPECT_TRUE(played.Shows(int(end - 1) / 40));
  }
}

TEST(Player, PlaysWithoutSoundWithoutPicturesAndWithoutDevice) {
  // Holds for the whole process, so tests that run after this one in it find the same setting.
  setenv("SDL_AUDIODRIVER", "none", 1);
  CCountingSource silent, sound, unseen;
  silent.withSound = false;
  sound.withPictures = false;
  silent.duration = sound.duration = unseen.duration = 600;
  for (auto [film, pictures] : {std::pair(&silent, true), {&sound, true}, {&unseen, false}}) {
    Played played(film, pictures);
    const auto start = std::chrono::steady_clock::now();
    ASSERT_TRUE(played.PlayToEnd());
    EXPECT_GE(std::chrono::steady_clock::now() - start, 580ms);
    // Only the silent film can show pictures: the second has none, and the third is played without
    // a picture callback.
    EXPECT_EQ(played.shown.empty(), film != &silent);
    if (film == &silent) {
      EXPECT_THAT(played.heard, Each(0));  // for other sound to take its place
    } else {
      played.ExpectHeard(0, 600);
    }
  }
  // With nobody to show them to, pictures must not be read along with the sound.
  EXPECT_LE(unseen.picturesRead, 1);
}

TEST(Player, EndsWithoutWaitingForASeek) {
  CCountingSource film;
  film.far = true;
  Played played(&film);
  played.player->Seek(1000);
  played.player->Play();
  EXPECT_TRUE(Within(10s, [&] { return film.reads > 0; }));
  played.player->Stop();
  // Stop has to break off the read that is still under way, and the player must be usable
  // afterwards: the same seek then begins with picture 25, which is 1000 / 40.
  EXPECT_FALSE(film.far);
  played.player->Seek(1000);
  played.player->Play();
  ASSERT_TRUE(Within(10s, [&] { return !played.Shown().empty(); }));
  EXPECT_EQ(played.Shown().front(), 25);
}

// Whatever is called in whatever state: afterwards nobody uses the source, and no callback comes.
TEST(Player, EndsAtOnceAtAnyMoment) {
  // A fixed seed makes the same calls in the same order on each run; only the timing between
  // threads differs.
  std::mt19937 random(7);
  for (int round = 0; round < 40; ++round) {
    auto film = std::make_unique<CCountingSource>();
    film->decoding = std::chrono::milliseconds(random() % 4);
    Played played(film.get());
    for (int step = 0; step < 12; ++step) {
      switch (random() % 9) {
        case 0:
        case 1:
          played.player->Play();
          break;
        case 2:
          played.player->Pause();
          break;
        case 3:
        case 4:
          // Reaches up to 2099, so some seeks go past the end of the 2000 ms film. The trim end
          // below does the same.
          played.player->Seek(random() % 2100);
          break;
        case 5:
          played.player->RefreshVideo();
          break;
        case 6:
          if (random() % 2)
            played.advanced->NextFrame();
          else
            played.advanced->PreFrame();
          break;
        case 7:
          played.advanced->SetTrimEndPoint(random() % 2100);
          break;
        default:
          std::this_thread::sleep_for(std::chrono::milliseconds(random() % 20));
      }
    }
    if (random() % 2)
      played.player->Stop();
    else
      played.player->Close();
    const int calls = played.calls;
    // The film is destroyed while the player still exists, so Stop or Close must already have let
    // go of it. The later Close in Played's destructor may not touch it either.
    film.reset();
    std::this_thread::sleep_for(3ms);
    EXPECT_EQ(played.calls, calls);
  }
}
