/*
 * Plays saved timelines through a real player whose sound device records into a file, and checks
 * that the record holds the same samples as a direct read of the timeline. Timeline turns a Case
 * into a file, with Music beneath it if asked. ReadSound then gives the expected samples from a
 * start time, the player runs from there to its end, and Follow looks for those samples in the
 * record. The recording must be set up before a player sounds, which the fixture's device member
 * sees to.
 */
#include "platform/IPlayer.h"
#include "platform/ISimpleEditTimeLine.h"
#include "platform/player/SoundDevice.h"

using namespace AVBased;
using namespace std::chrono_literals;

namespace {

using Clip = std::string (*)();  // made when it is needed

struct Row {
  Clip clip;
  unsigned from, to;    // ms
  Clip song = nullptr;  // instead of its own sound, again and again
};

struct Case {
  const char* name;
  std::vector<Row> rows;
  bool music = false;  // under all of them

  friend std::ostream& operator<<(std::ostream& out, const Case& c) { return out << c.name; }
};

std::string Noise(const std::string& format) {
  return " -f lavfi -i anoisesrc=c=pink:a=0.5:seed=1:" + format + " ";
}
std::string Pictures(const std::string& format) { return " -f lavfi -i color=s=64x48:" + format + " "; }

std::string Film() {
  return MakeClip("film.mkv", Pictures("r=25:d=2") + Noise("r=48000:d=2") + "-c:v mpeg4 -c:a pcm_s16le");
}
std::string Silent() { return MakeClip("silent.mkv", Pictures("r=60:d=1") + "-c:v mpeg4"); }
// The half second of noise is moved to 400 ms, so it lies at 400 to 900 ms under two seconds of
// pictures. A row from 0 to 1400 therefore needs silence both before and after it.
std::string LateAndShort() {
  return MakeClip("late.mkv", Pictures("r=60:d=2") + "-itsoffset 0.4" + Noise("r=44100:d=0.5") +
                                  "-c:v mpeg4 -c:a pcm_s16le");
}
// The maps put the pictures at stream 0, the 8000 Hz noise at 1 and the 96000 Hz noise, made six
// channels wide, at 2. The suffix on the path asks for that last one.
std::string SecondTrack() {
  return MakeClip("two.mkv", Pictures("r=30:d=1") + Noise("r=8000:d=1") + Noise("r=96000:d=1") +
                                 "-map 0 -map 1 -map 2 -c:v mpeg4 -c:a pcm_s16le -ac:a:1 6") +
         "?astreamid=2";
}
std::string Photo() { return MakeClip("photo.png", Pictures("d=1") + "-frames:v 1"); }
std::string Song() { return MakeClip("song.wav", Noise("r=44100:d=0.7") + "-ac 2"); }

class Device : public testing::TestWithParam<Case> {
 protected:
  // Removing a file that was never made is no error, so cases without music need no check.
  ~Device() override {
    for (const std::string& file : {film, music}) std::filesystem::remove(file);
  }

  std::string Save(const std::string& name, auto fill) const {
    const Owned<IAVImporter> importer(Manager()->CreateImporterByName("Tesselin"));
    auto* line = static_cast<ISimpleEditTimeLine*>(importer->GetInterface(ISimpleEditTimeLineName));
    fill(*line);
    EXPECT_TRUE(line->SaveToFile(name.c_str()));
    return name;
  }

  // A song as menus and slideshows have it.
  std::string Music() const {
    return Save(music, [](ISimpleEditTimeLine& line) {
      line.SetTimeLineMode(tmAudioOnly);
      line.InsertItem(0, Song().c_str(), "FFImporter", 1, 650, 0, 0);
      line.SetItemSoundFade(0, 200, 200);
      line.SetItemSoundScale(0, 0.7);
    });
  }

  std::string Timeline(const Case& c) const {
    return Save(film, [&](ISimpleEditTimeLine& line) {
      for (const Row& row : c.rows) {
        // The clip functions are compared by address, so only rows that use Photo itself get the
        // image importer.
        const char* importer = row.clip == Photo ? "ImageImporter" : nullptr;
        const int item = line.InsertItem(-1, row.clip().c_str(), importer, row.from, row.to, 0, 0);
        if (row.song) line.SetItemAudioReplaceSource(item, row.song().c_str(), nullptr, true);
      }
      if (!c.music) return;
      line.SetTimeLineReplaceAudio(Music().c_str(), "Tesselin", true);
      line.SetFrameRate(25);
    });
  }

  // Must stay above the two names, which are built from its record path when the members are
  // initialised in order.
  const SoundDevice device;
  const std::string film = device.record + ".qvl", music = device.record + "-music.qvl";
};

}  // namespace

TEST_P(Device, GetsWhatTheDiscGets) {
  const std::string path = Timeline(GetParam());
  // 333 ms is 14685.3 samples at 44.1 kHz, so the second start falls between two samples.
  for (const unsigned from : {0u, 333u}) {
    const Sound expected = ReadSound(path, from);
    // 20000 samples are about 450 ms, so a case that reads next to nothing can't pass by comparing
    // empty with empty.
    ASSERT_GT(expected.size(), 20000u);
    const Owned<IAVSource> source = OpenSource(path);
    const Owned<IPlayer> player(CreatePlayer());
    player->SetVideoOutputCallback([](void*, IRawVideoFrame*) {}, nullptr);
    player->SetSource(source.get());
    ASSERT_TRUE(player->OpenAudioOutput(2, 44100, sfS16, 0, 3));
    player->Seek(from);
    player->Play();
    std::this_thread::sleep_for(300ms);
    // A pause in the midst of playing may add silence to the record, but may neither lose nor
    // repeat a sample.
    player->Pause();
    player->Play();
    for (int i = 0; i < 3000 && !player->IsEof(); ++i) std::this_thread::sleep_for(10ms);
    EXPECT_TRUE(player->IsEof());
    player->Close();

    EXPECT_EQ(device.Follow(expected), expected.size()) << "from " << from;
  }
}

INSTANTIATE_TEST_SUITE_P(
    Of, Device,
    testing::Values(Case{"cut films", {{Film, 200, 913}, {Film, 1200, 1700}}},
                    Case{"a silent film", {{Silent, 0, 700}, {Film, 0, 500}}},
                    Case{"late and short sound", {{LateAndShort, 0, 1400}}},
                    Case{"a second track", {{SecondTrack, 0, 900}}},
                    Case{"replaced sound", {{Film, 100, 1400, Song}, {Silent, 0, 800, Song}}},
                    Case{"a menu", {{Photo, 0, 1800}}, true},
                    Case{"a slideshow", {{Photo, 0, 413}, {Photo, 0, 700}, {Photo, 0, 413}}, true}));
