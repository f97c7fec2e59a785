/*
 * Encodes made-up NTSC scenes to DVD video at several bit rates and measures how like the original
 * the result is. Scenes joins lavfi sources into an uncompressed film, Export writes it through
 * "FFExporter" and checks the size, and Compare has ffmpeg work out the PSNR. The tests compare
 * such values with each other rather than with fixed limits, and need ffmpeg on the path.
 */
#include <cstdio>

#include "KavroBased/CTmpFile.h"
#include "platform/IExporter.h"
#include "platform/IProfile.h"
#include "platform/media/import/Clips.h"

using namespace AVBased;

namespace {

// Two seconds each, on NTSC's raster.
const std::string raster = "s=720x480:r=30000/1001:d=2";
// Bars that never change cost few bits. setsar gives them the same pixel shape as the other
// scenes, which concat asks for.
const std::string calm = "smptebars=" + raster + ",setsar=1";
// Fixed noise that scrolls by about 0.0021 * 720 = 1.5 pixels a picture, so motion can be
// predicted, with a little fresh noise on top.
const std::string detailed =
    "color=gray:" + raster + ",noise=c0s=60,gblur=0.7,scroll=h=0.0021:v=0.0013,noise=c0s=4:c0f=t";
const std::string grainy = "smptebars=" + raster + ",setsar=1,noise=c0s=14:c0f=t";
// Strong noise, new in each picture, so nothing can be predicted from the one before.
const std::string snow = "color=gray:" + raster + ",noise=alls=100:allf=t";

std::string Scenes(const std::string& name, const std::vector<std::string>& scenes) {
  std::string inputs;
  for (const std::string& scene : scenes) inputs += "-f lavfi -i " + scene + " ";
  return MakeClip(name + ".y4m",
                  inputs + "-lavfi concat=n=" + std::to_string(scenes.size()) + " -pix_fmt yuv420p");
}

class DVDPicture : public testing::Test {
 protected:
  void SetUp() override { file_.SetOwned(true); }

  // `kbits` is for the whole film, with 192 set aside for sound. Kilobits per second times
  // milliseconds are bits, so 2000 over 6000 ms allow 1,500,000 bytes. Returns void because
  // ASSERT_TRUE needs that.
  void Export(const std::string& film, int kbits) {
    const Owned<IAVSource> source = OpenSource(film);
    const Owned<IProfile> profile(CreateProfile());
    ASSERT_TRUE(source && profile->Load(PROGRAM_DIR "/Profile/NTSC.xml"));
    profile->GetVideoParam()->SetBitRate(kbits - 192);
    const Owned<IExporter> exporter(Manager()->CreateExporter("FFExporter"));
    ASSERT_TRUE(exporter->SetProfile(profile.get()) && exporter->Open(Path().c_str()));
    IEncodingMuxer* muxer = exporter->GetEncodingMuxer();
    ASSERT_TRUE(muxer->BeginWriting());
    IRawAudioFrame* sound = nullptr;
    IRawVideoFrame* picture = nullptr;
    while (source->ReadFrame(&sound, &picture, nullptr, dtVideo)) ASSERT_TRUE(muxer->WriteVideo(0, picture));
    ASSERT_TRUE(muxer->EndWriting() && exporter->Close());
    EXPECT_LE(std::filesystem::file_size(Path()), kbits * source->GetDuration() / 8);
  }

  struct Likeness {
    double mean = 0, worst = 0;  // dB
  };

  Likeness Compare(const std::string& film, int pictures) const {
    // Numbers the pictures of both films from 0, so that psnr pairs them by count and not by time
    // stamps, which may differ.
    const std::string counted = "trim=end_frame=" + std::to_string(pictures) + ",settb=1,setpts=N";
    const std::string command = "ffmpeg -nostdin -i " + Path() + " -i " + film + " -an -lavfi '[0]" +
                                counted + "[a];[1]" + counted +
                                "[b];[a][b]psnr' -f null - 2>&1 | grep -o 'average:.*'";
    Likeness likeness;
    std::FILE* pipe = ::popen(command.c_str(), "r");
    // ffmpeg prints the summary to its error output, hence the redirection above. If it fails
    // there is nothing to scan, and the count of 2 is missed.
    EXPECT_EQ(std::fscanf(pipe, "average:%lf min:%lf", &likeness.mean, &likeness.worst), 2);
    ::pclose(pipe);
    return likeness;
  }

  std::string Path() const { return file_.GetFilePathName(); }

  KavroBased::CTmpFile file_{"", ".mpg"};
};

}  // namespace

TEST_F(DVDPicture, NeverGetsWorseAsTheQualityRises) {
  const std::string film = Scenes("calm-first", {calm, calm, detailed});
  Likeness before;
  for (const int kbits : {2000, 4000, 7000, 9000}) {
    Export(film, kbits);
    const Likeness now = Compare(film, 180);
    EXPECT_GE(now.mean, before.mean) << kbits;
    EXPECT_GE(now.worst, before.worst) << kbits;
    before = now;
  }
}

// A little coarser, and all of it is gone: there have to be quantisers in between.
TEST_F(DVDPicture, GrainGetsTheBitsThatAreThere) {
  const std::string film = Scenes("grainy", {grainy});
  for (const int kbits : {3000, 4000, 8000}) {
    Export(film, kbits);
    // At 3000 this asks for 0.9 * 2808 * 2000 / 8 = 631,800 bytes, while Export checks the upper
    // limit.
    EXPECT_GT(std::filesystem::file_size(Path()), 0.9 * (kbits - 192) * 2000 / 8) << kbits;
  }
}

TEST_F(DVDPicture, ABusySceneGetsWhatACalmOneAfterItLeaves) {
  const std::string alone = Scenes("detailed", {detailed}),
                    followed = Scenes("calm-last", {detailed, calm, calm});
  // Alone, the scene has 2 s at 4000, or 8000 kbits. Followed by calm it shares 6 s at 2000, or
  // 12,000, and has to come out better still, so it must get far more than its even third. 54 of
  // its 60 pictures are compared.
  Export(alone, 4000);
  const double withTwiceTheRate = Compare(alone, 54).mean;
  Export(followed, 2000);
  EXPECT_GT(Compare(followed, 54).mean, withTwiceTheRate);
}

TEST_F(DVDPicture, SnowLeavesTheFilmBesideItHalfOfItsRate) {
  const std::string alone = Scenes("detailed", {detailed}),
                    followed = Scenes("snow-last", {detailed, snow, snow});
  Export(alone, 2000);
  const double withHalfTheRate = Compare(alone, 54).mean;
  // An even share of 4000 would be twice what the scene had alone. Snow may take some of it, but
  // not so much that the scene falls to what 2000 gave.
  Export(followed, 4000);
  EXPECT_GT(Compare(followed, 54).mean, withHalfTheRate);
}
