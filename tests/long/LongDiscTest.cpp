// Before Qt, which takes names from it.
#include "plugin/FlashesAndClicks.h"

#include "platform/disc/author/DiscMaker.h"
#include "platform/disc/author/DiscPlayer.h"

using namespace AVBased;

// Adds to the disc maker a way to find when flashes and clicks begin, so that both can be compared
// in seconds.
class LongDisc : public CDiscMaker {
 protected:
  // Where a signal rises, in its own samples.
  template <class T>
  static std::vector<double> Rises(const std::string& signal, double rate, double start, int high) {
    // T is the type of one sample, a byte of brightness or 16 bits of sound. The start is added to
    // each time, which puts both streams on one clock.
    std::vector<double> rises;
    const auto* samples = reinterpret_cast<const T*>(signal.data());
    for (size_t i = 0; i < signal.size() / sizeof(T); ++i) {
      const double time = start + static_cast<double>(i) / rate;
      // Sound swings below zero too, hence the absolute value. Samples within 0.2 seconds of the
      // last rise are passed over: after a click at 1.0, loud ones up to 1.2 belong to it.
      if (std::abs(int{samples[i]}) >= high && (rises.empty() || time > rises.back() + 0.2))
        rises.push_back(time);
    }
    return rises;
  }
};

TEST_F(LongDisc, SoundAndPictureStayTogetherForTwoHours) {
  SetProfile("PAL", "4:3");
  const std::string clip =
      played::FlashesAndClicks("phone.mp4", "r=30", "s=44100:c=mono", "-c:v libx264 -c:a aac", 600);
  // Twelve runs of a 600 second clip give two hours, with the second chapter at half time.
  AddTitle(Timeline(clip, toTheEnd, 25, 12), {0, 3600000});
  ASSERT_EQ(Build("Long").state, tsFinished) << GetKavroException()->GetExceptionMsg();

  std::string film = "concat:";
  // A DVD splits a long title into files numbered from 1 to 9; number 0 would be the menu. The
  // concat protocol reads them as one stream.
  for (int part = 1; part < 10; ++part) {
    const std::string path = Output() + "/Long/VIDEO_TS/VTS_01_" + std::to_string(part) + ".VOB";
    if (std::filesystem::exists(path)) film += (part > 1 ? "|" : "") + path;
  }
  const auto start = [&](const char* stream) {
    return std::stod(
        Read(std::string("ffprobe -v error -of csv=p=0 -show_entries stream=start_time -select_streams ") +
             stream + " '" + film + "'"));
  };
  // Scaling to one grey pixel leaves a byte for each frame, so 25 samples are a second.
  // Passthrough keeps ffmpeg from adding or dropping frames, which would shift the times.
  const std::vector<double> flashes =
      Rises<uint8_t>(Read("ffmpeg -v error -i '" + film +
                          "' -an -vf scale=1:1 -pix_fmt gray -vsync passthrough -f rawvideo -"),
                     25, start("v"), 128);
  const std::vector<double> clicks = Rises<int16_t>(
      Read("ffmpeg -v error -i '" + film + "' -vn -ac 1 -ar 8000 -f s16le -"), 8000, start("a"), 6000);
  // Both counts are asserted first, because the loop uses one index for both lists. The tolerance
  // of 0.04 seconds is one frame.
  ASSERT_EQ(flashes.size(), 7200u);
  ASSERT_EQ(clicks.size(), 7200u);
  for (size_t i = 0; i < clicks.size(); ++i) ASSERT_NEAR(flashes[i], clicks[i], 0.04) << "second " << i;
}

TEST_F(LongDisc, NinetyNineTitlesPlayInTurn) {
  SetProfile("PAL", "4:3");
  const std::string film = Timeline(Film(100, 1));
  // 99 is the most titles a DVD can have. They all share one timeline.
  for (int i = 0; i < 99; ++i) AddTitle(film);
  setter_->GetVMG()->SetFirstPlayNavMode(1);
  AddPage(setter_->GetVMG()->GetMenuDomain(), 30, {{2, 99}});
  ASSERT_EQ(Build("Many", 0, 1).state, tsFinished) << GetKavroException()->GetExceptionMsg();
  CDiscPlayer player(Output() + "/Many");
  for (int title = 1; title <= 99; ++title) {
    EXPECT_GE(player.Look(), 0);
    ASSERT_EQ(player.Title(), title);
    player.WatchToEnd();
  }
  // After the last title the menu page is expected, known by the 30 that was given to AddPage. Its
  // button leads back to title 99.
  EXPECT_NEAR(player.Look(), 30, 2);
  player.Press(1);
  EXPECT_GE(player.Look(), 0);
  EXPECT_EQ(player.Title(), 99);
}
