#include <gmock/gmock.h>

#include "DiscMaker.h"
#include "StrictPlayer.h"

using namespace AVBased;

// What a set-top player needs of a disc, and a computer forgives.
class SetTop : public CDiscMaker {
 protected:
  // quality: kbit/s of picture and sound. Returns the folder of the disc's files.
  std::string Make(const std::string& standard, int quality, const std::string& film, const char* aspect,
                   bool alsoAsMenu = false) {
    SetProfile(standard, aspect, 6);
    const Owned<IProfile> profile(CreateProfile());
    EXPECT_TRUE(profile->Load(Path("profile.xml").c_str()));
    profile->GetAudioParam()->SetBitRate(256000);
    profile->GetVideoParam()->SetBitRate(quality - 256);
    EXPECT_TRUE(profile->Save(Path("profile.xml").c_str()));
    setter_->Reset();
    AddTitle(Timeline(film, toTheEnd, Rate()));
    if (alsoAsMenu)
      AddPage(setter_->GetVMG()->GetMenuDomain(), 30, {{2, 1, 1}})
          ->SetMenuVideos("", Timeline(film, toTheEnd, Rate()).c_str());
    const std::string label = "disc" + std::to_string(++files_);
    EXPECT_EQ(Build(label).state, tsFinished) << GetKavroException()->GetExceptionMsg();
    return Output() + "/" + label + "/VIDEO_TS/";
  }

  double Rate() const { return height_ == 576 ? 25 : 30000 / 1001.0; }
};

TEST_F(SetTop, GetsEveryPictureAndSoundInTime) {
  struct Case {
    const char* standard;
    int quality, seconds;
    std::string pictures;
    bool alsoAsMenu = false;
  };
  const auto burst = [](const std::string& when) {
    return "color=gray:s=720x480:r=30,noise=alls=100:allf=t:enable='between(t," + when + ")'";
  };
  // Blocks of full contrast that leap about: no quantiser is coarse enough for them.
  const std::string blocks =
      "color=gray:s=180x144:r=25,noise=alls=100:allf=t,lutyuv=y=255*gt(val\\,128):u=255*gt(val\\,128):"
      "v=255*gt(val\\,128),scale=720:576:flags=neighbor";
  const Case cases[] = {
      {"NTSC", 9000, 7, burst("2.5,4.5")},
      {"NTSC", 9000, 3, burst("0,1.1"), true},
      {"NTSC", 9000, 3, burst("1.15,1.25")},  // across two groups
      {"PAL", 9000, 3, burst("1.7,3")},
      {"NTSC", 2000, 3, burst("0,3")},
      {"PAL", 9000, 2, blocks},
      {"PAL", 2000, 2, blocks},
      {"PAL", 9000, 2, "color=gray:s=720x576:r=25,noise=alls=100"}};  // all in its I pictures
  for (const Case& c : cases) {
    SCOPED_TRACE(c.pictures + " at " + std::to_string(c.quality));
    Run("ffmpeg -v error -y -f lavfi -i \"" + c.pictures + "\" -t " + std::to_string(c.seconds) +
        " -c:v rawvideo " + Path("film.nut"));
    const std::string disc = Make(c.standard, c.quality, Path("film.nut"), "16:9", c.alsoAsMenu);
    std::vector<std::string> files{disc + "VTS_01_1.VOB"};
    if (c.alsoAsMenu) files.push_back(disc + "VIDEO_TS.VOB");
    for (const std::string& vob : files) {
      SCOPED_TRACE(vob);
      const CStrictPlayer player(vob, Rate());
      EXPECT_NEAR(static_cast<double>(player.pictures.units), c.seconds * Rate(), 1);
      EXPECT_LE(player.pictures.late, 0);
      EXPECT_LE(player.sound.late, 0);
      EXPECT_LE(player.pictures.fullest, player.pictureRoom);
      EXPECT_LE(player.sound.fullest, player.soundRoom);
      EXPECT_LE(player.fastest, player.highestRate * 1.003);  // its clock counts whole ticks
      EXPECT_LE(std::filesystem::file_size(vob), c.quality * 125u * c.seconds);
    }
  }
}

TEST_F(SetTop, FindsTheFlagsThatItKnows) {
  struct Case {
    const char *standard, *aspect;
    int format, colours, attribute;
  };
  const auto bits = CStrictPlayer::Bits;
  const std::string film = Film(100, 2);
  for (const Case& c : {Case{"PAL", "4:3", 1, 0x050505, 0x13}, Case{"NTSC", "16:9", 2, 0x060606, 0x0E}}) {
    SCOPED_TRACE(c.standard);
    const std::string disc = Make(c.standard, 4000, film, c.aspect);
    const CStrictPlayer player(disc + "VTS_01_1.VOB", Rate());
    size_t sequences = 0, displays = 0, frames = 0;
    for (const std::string_view extension : player.Headers(0xB5)) {
      const int64_t kind = bits(extension, 0, 4);
      sequences += kind == 1 && bits(extension, 12, 1) == 0;  // interlaced
      displays +=
          kind == 2 && bits(extension, 4, 3) == c.format && bits(extension, 7, 25) == (1 << 24 | c.colours);
      // A whole frame, its top field first, none repeated, progressive.
      frames += kind == 8 && bits(extension, 22, 4) == 0b1111 && bits(extension, 30, 3) == 0b011;
    }
    const std::vector<std::string_view> groups = player.Headers(0xB8);
    ASSERT_EQ(groups.size(), 4u);
    EXPECT_EQ(sequences, groups.size());
    EXPECT_EQ(displays, groups.size());
    EXPECT_EQ(frames, player.pictures.units);
    // The last group begins at 1 s and some pictures, and is closed.
    EXPECT_EQ(bits(groups.back(), 0, 26), 1 << 13 | 1 << 7 | (height_ == 576 ? 15 : 18) << 1 | 1);
    EXPECT_THAT(player.Headers(0xB7), testing::ElementsAre(""));  // one end, and nothing after it

    // Standard, shape and size of menus that the disc doesn't have.
    for (const char* name : {"VIDEO_TS.IFO", "VIDEO_TS.BUP", "VTS_01_0.IFO"}) {
      std::string attribute(2, 0);
      std::ifstream(disc + name).seekg(0x100).read(attribute.data(), 2);
      EXPECT_EQ(bits(attribute, 0, 2), 1) << name;  // MPEG-2
      EXPECT_EQ(bits(attribute, 2, 14), c.attribute << 8) << name;
    }
  }
}
