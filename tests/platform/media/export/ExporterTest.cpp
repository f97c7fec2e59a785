/*
 * Writes made-up pictures and sound through "FFExporter" into an MPEG file and examines it with
 * ffprobe and ffmpeg: formats, groups of pictures, timing, size and failures. A test opens an
 * exporter on a profile, sets key frames or a size limit if it needs them, calls BeginWriting,
 * writes, and ends with Finish. The fixture shares one manager between all tests, while each test
 * has an output file of its own.
 */
#include "platform/IExporter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <numeric>
#include <random>
#include <sstream>
#include <vector>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/Files.h"
#include "avsrcutils/CRawAudioFrame.h"
#include "avsrcutils/CRawVideoFrame.h"
#include "platform/IAVImporter.h"
#include "platform/IAVManager.h"
#include "platform/IProfile.h"
#include "platform/Owned.h"

using namespace AVBased;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Appends by size and not as a C string, because some commands print raw pictures or samples that
// contain zero bytes. The exit status is checked only after everything was read.
std::string Output(const std::string& command) {
  std::string text;
  std::FILE* pipe = ::popen(command.c_str(), "r");
  char part[65536];
  for (size_t size; (size = std::fread(part, 1, sizeof part, pipe)) > 0;) text.append(part, size);
  EXPECT_EQ(::pclose(pipe), 0) << command;
  return text;
}

class Exporter : public testing::Test {
 protected:
  static void SetUpTestSuite() { manager_ = CreateAVManager(PROGRAM_DIR, nullptr); }
  static void TearDownTestSuite() { manager_->Release(); }
  void SetUp() override { file_.SetOwned(true); }

  // Returns null if the file can't be opened, which one test relies on. The profile has to be set
  // before Open.
  Owned<IExporter> Open(const std::string& profile, const std::string& path) {
    Owned<IProfile> values(CreateProfile());
    EXPECT_TRUE(values->Load((PROGRAM_DIR "/Profile/" + profile + ".xml").c_str()));
    values->GetVideoParam()->SetAspect("16:9");
    Owned<IExporter> exporter(manager_->CreateExporter("FFExporter"));
    EXPECT_TRUE(exporter->SetProfile(values.get()));
    return exporter->Open(path.c_str()) ? std::move(exporter) : nullptr;
  }

  // A picture at `ms`, dark but for a flash.
  static bool WriteVideo(IExporter* exporter, int ms, unsigned duration, bool flash = false) {
    // Both frames are kept for the whole run and stamped anew for each call. Neither has a DVD's
    // size, and they differ in format, so a flash also makes the exporter change its conversion in
    // the middle of a film.
    static CRawVideoFrame* dark = CRawVideoFrame::Allocate(pfYUV420P, 641, 361);
    static CRawVideoFrame* light = CRawVideoFrame::Allocate(pfBGRA, 320, 240);
    std::memset(light->GetBuffer(0).data, 255, size_t{light->GetBuffer(0).stride} * 240);
    CRawVideoFrame* frame = flash ? light : dark;
    frame->SetTimeStamp(ms);
    frame->SetDuration(duration);
    return exporter->GetEncodingMuxer()->WriteVideo(0, frame);
  }

  // `samples` of mono sound at 44,100 Hz from `ms` on; silent but for a click at its start.
  static bool WriteAudio(IExporter* exporter, int ms, int samples, bool click = false) {
    // The samples live only until this returns, so WriteAudio must be done with them by then. The
    // click is 441 samples, or 10 ms, that change sign every 20; `samples` may not be fewer than
    // that when it is asked for.
    std::vector<int16_t> data(static_cast<size_t>(samples));
    for (size_t i = 0; click && i < 441; ++i) data[i] = i / 20 % 2 ? 20000 : -20000;
    CRawAudioFrame frame(sfS16, true, true, 44100, 1, 0, false);
    *frame.GetBuffer(0) = {reinterpret_cast<uint8_t*>(data.data()), static_cast<unsigned>(data.size() * 2)};
    frame.SetTimeStamp(ms * audioTicksPerMs);
    return exporter->GetEncodingMuxer()->WriteAudio(1, &frame);
  }

  // EndWriting comes before Close, and a failure there skips Close.
  static bool Finish(IExporter* exporter) {
    return exporter->GetEncodingMuxer()->EndWriting() && exporter->Close();
  }

  std::string Probe(const std::string& what) {
    return Output("ffprobe -v error -of csv=p=0 " + what + " " + Path());
  }
  // Where each group of pictures begins, and the last one ends.
  std::vector<int> GroupBorders() {
    std::vector<int> borders;
    int count = 0;
    for (const char type : Probe("-select_streams v -show_entries frame=pict_type")) {
      if (type == 'I') borders.push_back(count);
      count += type >= 'A' && type <= 'Z';
    }
    borders.push_back(count);
    return borders;
  }
  std::string Path() const { return file_.GetFilePathName(); }

  static inline IAVManager* manager_ = nullptr;
  KavroBased::CTmpFile file_{"", ".mpg"};
};

}  // namespace

TEST_F(Exporter, MakesADVDStreamOfAnyFrames) {
  Owned<IExporter> exporter = Open("PAL", Path());
  ASSERT_TRUE(exporter);
  // Times count from the film's first picture, not from its stamp of 5000. At 40 ms a picture,
  // 1000 is picture 25, and 2041 falls just after picture 51 begins, so the group starts with 52.
  const double keys[] = {0, 1000, 2041};
  exporter->SetKeyFrames(keys, 3);
  ASSERT_EQ(exporter->GetMovieInfo()->streamCount, 2u);
  ASSERT_TRUE(exporter->GetEncodingMuxer()->BeginWriting());
  for (int i = 0; i < 100; ++i) ASSERT_TRUE(WriteVideo(exporter.get(), 5000 + i * 20, 20));  // twice the rate
  ASSERT_TRUE(WriteVideo(exporter.get(), 7000, 2000));                                       // a still
  ASSERT_TRUE(Finish(exporter.get())) << GetKavroException()->GetExceptionMsg();

  EXPECT_THAT(
      Probe(
          "-select_streams v -show_entries stream=codec_name,width,height,display_aspect_ratio,r_frame_rate"),
      HasSubstr("mpeg2video,720,576,16:9,25/1,\n"));
  EXPECT_EQ(Probe("-select_streams a -show_entries stream=codec_name,sample_rate,channels"), "ac3,48000,2\n");
  // 2 s of quick pictures and a still of 2 s make 100 pictures. The stretches between the keys, of
  // 25, 27 and 48, are cut into groups of at most 15.
  EXPECT_THAT(GroupBorders(), ElementsAre(0, 12, 25, 38, 52, 67, 78, 89, 100));
  const double sound = std::stod(Probe("-select_streams a -show_entries stream=duration"));
  EXPECT_NEAR(sound, 4, 0.07);  // silent, but there to the end
}

TEST_F(Exporter, ShowsEachPhotoAsItIsThoughAllOfItsPicturesAreMadeAtOnce) {
  Owned<IAVSource> photos[2];
  for (const auto& [photo, colour] : {std::pair(0, "white"), std::pair(1, "gray")}) {
    KavroBased::CTmpFile file("", ".png");
    file.SetOwned(true);
    Output(std::string("ffmpeg -v error -f lavfi -i color=s=64x48:c=") + colour + " -frames:v 1 " +
           file.GetFilePathName());
    photos[photo].reset(
        manager_->CreateSource(file.GetFilePathName().c_str(), nullptr, nullptr, nullptr, nullptr, nullptr));
    ASSERT_TRUE(photos[photo]);
    IRawVideoFrame* first = nullptr;
    // The source has to have read its picture by the end of this round, when `file` goes out of
    // scope.
    ASSERT_TRUE(photos[photo]->ReadFrame(nullptr, &first, nullptr, dtVideo));  // the file may go
  }
  Owned<IExporter> exporter = Open("PAL", Path());
  ASSERT_TRUE(exporter && exporter->GetEncodingMuxer()->BeginWriting());
  constexpr int drawnOn = 2;
  int time = 0;
  // Even numbers take the white photo and odd ones the grey. drawnOn takes the white one too but
  // blacks out a copy, so it mustn't be mistaken for the photo that stands before and after it.
  for (const int what : {0, 0, 0, 1, 1, 0, drawnOn, 0, 0}) {
    IRawVideoFrame* picture = nullptr;
    ASSERT_TRUE(photos[what % 2]->ReadFrame(nullptr, &picture, nullptr, dtVideo));
    // Works on a copy, since the source gives the same photo again later.
    const Owned<IRawVideoFrame> copy(picture->Clone());
    if (what == drawnOn) std::memset(copy->GetBuffer(0, nullptr, nullptr, nullptr), 0, copy->GetTotalSize());
    copy->SetTimeStamp(time);
    copy->SetDuration(40);
    ASSERT_TRUE(exporter->GetEncodingMuxer()->WriteVideo(0, copy.get()));
    time += 40;
  }
  ASSERT_TRUE(Finish(exporter.get()));
  // Scales each picture to one pixel and rounds it to three steps: up to 63 becomes 0, up to 191
  // becomes 1, the rest 2. White is 2 and grey 1.
  std::vector<int> shown;
  for (const char pixel : Output("ffmpeg -v error -i " + Path() + " -vf scale=1:1,format=gray -f rawvideo -"))
    shown.push_back((static_cast<uint8_t>(pixel) + 64) / 128);
  EXPECT_THAT(shown, ElementsAre(2, 2, 2, 1, 1, 2, 0, 2, 2));
}

TEST_F(Exporter, NavigationTakesUpEveryGroupWhereverTheFilmEnds) {
  const struct {
    const char* standard;
    double rate;
    int shortest, longest;
  } cases[] = {{"PAL", 25, 10, 15}, {"NTSC", 30000 / 1001.0, 12, 18}};
  // 31, 37 and 91 are each one more than a multiple of 15 or 18, so full groups would leave a last
  // group of one picture. 31 has to be cut as 10, 10 and 11 or the like. 7 is less than a whole
  // group.
  for (const auto& c : cases)
    for (const int pictures : {7, 31, 37, 91}) {
      SCOPED_TRACE(c.standard + (", " + std::to_string(pictures)) + " pictures after the last chapter");
      Owned<IExporter> exporter = Open(c.standard, Path());
      ASSERT_TRUE(exporter);
      // The chapter starts after two full groups, or with the film where that is shorter than a
      // group, so that both keys are then 0.
      const int chapter = pictures > c.longest ? 2 * c.longest : 0;
      const double keys[] = {0, chapter / c.rate * 1000};
      exporter->SetKeyFrames(keys, 2);
      ASSERT_TRUE(exporter->GetEncodingMuxer()->BeginWriting());
      // One picture lasts for the whole film. For PAL and 31 that is (30 + 31) / 25 s, or 2440 ms.
      ASSERT_TRUE(WriteVideo(exporter.get(), 0, static_cast<unsigned>((chapter + pictures) / c.rate * 1000)));
      ASSERT_TRUE(Finish(exporter.get())) << GetKavroException()->GetExceptionMsg();

      std::vector<int> borders = GroupBorders();
      EXPECT_THAT(borders, testing::Contains(chapter));
      EXPECT_EQ(borders.back(), chapter + pictures);
      // Turns borders into lengths: 0, 12, 25 becomes 0, 12, 13. The first value is the border 0
      // itself and is dropped.
      std::adjacent_difference(borders.begin(), borders.end(), borders.begin());
      borders.erase(borders.begin());
      // A film shorter than the shortest group can have only one group, of its own length.
      const int shortest = std::min(c.shortest, chapter + pictures);
      EXPECT_THAT(borders, testing::Each(testing::AllOf(testing::Ge(shortest), testing::Le(c.longest))));
    }
}

TEST_F(Exporter, KeepsSoundAndPictureTogetherOverGapsAndOverlaps) {
  Owned<IExporter> exporter = Open("NTSC", Path());
  ASSERT_TRUE(exporter);
  ASSERT_TRUE(exporter->GetEncodingMuxer()->BeginWriting());
  // Sound begins late, overlaps itself by 0.3 s, and is missing for a second before the click at 4 s.
  WriteAudio(exporter.get(), 100 + 200, 44100);
  WriteAudio(exporter.get(), 100 + 900, 2 * 44100);
  WriteAudio(exporter.get(), 100 + 4000, 44100, true);
  // 3795 is 33 * 115, so the loop does come to it. The flash is at 300 + 3795 = 4095 and the click
  // at 4100.
  for (int ms = 0; ms < 6000; ms += 33) ASSERT_TRUE(WriteVideo(exporter.get(), 300 + ms, 33, ms == 3795));
  ASSERT_TRUE(Finish(exporter.get())) << GetKavroException()->GetExceptionMsg();

  // The raw output below has no time stamps, so the start of each stream is read separately and
  // added to what is counted.
  double start[2] = {};
  for (int i = 0; i < 2; ++i)
    start[i] =
        std::stod(Probe(std::string("-select_streams ") + "va"[i] + " -show_entries stream=start_time"));
  const std::string decode = "ffmpeg -v error -i " + Path();
  // One byte for each picture, so the index of the first light byte is the number of the flash's
  // picture.
  const std::string light = Output(decode + " -an -vf scale=1:1,format=gray -f rawvideo -");
  // Mono at the stream's 48,000 Hz, so an index into the samples divided by 48,000 is a time in
  // seconds.
  const std::string sound = Output(decode + " -vn -ac 1 -f s16le -");
  const auto* samples = reinterpret_cast<const int16_t*>(sound.data());
  size_t flash = 0, click = 0;
  while (flash < light.size() && static_cast<uint8_t>(light[flash]) < 128) ++flash;
  while (click < sound.size() / 2 && std::abs(samples[click]) < 4000) ++click;
  const double flashTime = start[0] + static_cast<double>(flash) * 1001 / 30000;
  const double clickTime = start[1] + static_cast<double>(click) / 48000;
  EXPECT_NEAR(flashTime - start[0], 3.795, 0.02);
  EXPECT_NEAR(clickTime, flashTime, 0.025);
}

TEST_F(Exporter, AFileOfLimitedSizeTakesPicturesThatComeLongAfterTheOthers) {
  Owned<IExporter> exporter = Open("PAL", Path());
  ASSERT_TRUE(exporter);
  IEncodingMuxer* muxer = exporter->GetEncodingMuxer();
  // A limit of 1 GiB, far more than this film needs, so GetFullFrom must answer -1 at the end.
  muxer->SetLargestSize(1 << 30);
  ASSERT_TRUE(muxer->BeginWriting());
  for (int ms = 0; ms < 1000; ms += 40) ASSERT_TRUE(WriteVideo(exporter.get(), ms, 40));
  for (int ms = 0; ms < 9000; ms += 1000) ASSERT_TRUE(WriteAudio(exporter.get(), ms, 44100));
  // Pictures stop at 1000 ms while sound runs on to 9000. This one ends at 9520, which makes 9520
  // / 40 = 238 pictures, the gap included.
  ASSERT_TRUE(WriteVideo(exporter.get(), 9480, 40));
  ASSERT_TRUE(Finish(exporter.get())) << GetKavroException()->GetExceptionMsg();
  EXPECT_EQ(muxer->GetFullFrom(), -1);
  EXPECT_EQ(GroupBorders().back(), 238);
  EXPECT_NEAR(std::stod(Probe("-select_streams a -show_entries stream=duration")), 9.5, 0.07);
}

TEST_F(Exporter, ShowsTheLowerFieldFirstWhereTheFilmDoes) {
  for (const bool lowerFirst : {false, true}) {
    Owned<IExporter> exporter = Open("PAL", Path());
    ASSERT_TRUE(exporter && exporter->GetEncodingMuxer()->BeginWriting());
    const Owned<CRawVideoFrame> frame(CRawVideoFrame::Allocate(pfYUV420P, 720, 576));
    for (unsigned plane = 0; plane < 3; ++plane) {
      const CRawVideoFrame::FrameBuffer& buffer = frame->GetBuffer(plane);
      // Comparing row % 2 with the flag lights the even rows when the upper field is first and the
      // odd rows when the lower one is.
      for (size_t row = 0; row < buffer.rows; ++row)  // the field that is shown first is light
        std::memset(buffer.data + row * buffer.stride,
                    plane > 0               ? 128
                    : row % 2 == lowerFirst ? 200
                                            : 50,
                    buffer.stride);
    }
    // Both the flags and the light rows change with lowerFirst. In either case the light field has
    // to end up in the upper rows of the stream, so a lower field that comes first must change
    // places.
    frame->SetInterlaced(true);
    frame->SetTopFieldFirst(!lowerFirst);
    frame->SetTimeStamp(0);
    frame->SetDuration(400);
    ASSERT_TRUE(exporter->GetEncodingMuxer()->WriteVideo(0, frame.get()) && Finish(exporter.get()));
    const std::string upper = Output("ffmpeg -v error -i " + Path() +
                                     " -frames:v 1 -vf field=top,scale=1:1,format=gray -f rawvideo -");
    ASSERT_EQ(upper.size(), 1u);
    // The light field is 200, and light and dark mixed would be about 125, so 150 also tells a
    // clean field from a blend.
    EXPECT_GT(static_cast<uint8_t>(upper[0]), 150) << lowerFirst;
  }
}

TEST_F(Exporter, SnowFitsTheSizeAndThePlayersBuffer) {
  Owned<IExporter> exporter = Open("PAL", Path());
  ASSERT_TRUE(exporter);
  ASSERT_TRUE(exporter->GetEncodingMuxer()->BeginWriting());
  const Owned<CRawVideoFrame> snow(CRawVideoFrame::Allocate(pfYUV420P, 720, 576));
  // The default seed gives the same snow on every run.
  std::minstd_rand random;
  for (int i = 0; i < 150; ++i) {
    CRawVideoFrame::FrameBuffer& luma = snow->GetBuffer(0);
    for (size_t at = 0; at < size_t{luma.stride} * luma.rows; ++at)
      luma.data[at] = static_cast<uint8_t>(random());
    snow->SetTimeStamp(i * 40);
    snow->SetDuration(40);
    ASSERT_TRUE(exporter->GetEncodingMuxer()->WriteVideo(0, snow.get()));
  }
  ASSERT_TRUE(Finish(exporter.get())) << GetKavroException()->GetExceptionMsg();

  // 5192 kbit/s are 649,000 bytes a second, so 6 s may take 3,894,000. The lower limit makes sure
  // that the room is used too.
  const uintmax_t promised = (5000 + 192) * 125 * 6;
  EXPECT_LE(std::filesystem::file_size(Path()), promised);
  EXPECT_GE(std::filesystem::file_size(Path()), promised * 95 / 100);
  std::istringstream sizes(Probe("-select_streams v -show_entries packet=size"));
  // Follows the player's buffer, 224 KiB and three quarters full at the start. Each picture is
  // taken out at once, then a 25th of 9,000,000 bits flows in, 360,000, without going over the
  // top. The first picture may thus have 172,032 bytes at most.
  double held = 1835008 * 0.75;  // bits
  int pictures = 0;
  for (std::string size; std::getline(sizes, size); ++pictures) {
    held -= 8 * std::stod(size);
    ASSERT_GE(held, 0) << "picture " << pictures;
    held = std::min(held + 9e6 / 25, 1835008.0);
  }
  EXPECT_EQ(pictures, 150);
}

TEST_F(Exporter, TheFirstFailureStaysTheReason) {
  // On Linux this device opens like a file but refuses every write for lack of space.
  Owned<IExporter> exporter = Open("PAL", "/dev/full");
  ASSERT_TRUE(exporter);
  ASSERT_TRUE(exporter->GetEncodingMuxer()->BeginWriting());
  bool written = true;
  // Output may be buffered, so the failure can come many pictures later. Alternating light and
  // dark makes the pictures cost bits.
  for (int i = 0; i < 3000 && written; ++i) written = WriteVideo(exporter.get(), i * 40, 40, i % 2);
  EXPECT_FALSE(exporter->GetEncodingMuxer()->EndWriting());
  EXPECT_THAT(GetKavroException()->GetExceptionMsg(), HasSubstr("No space left"));
  // With the global message cleared, Close can name the reason only if the exporter kept it.
  GetKavroException()->Clear();
  EXPECT_FALSE(exporter->Close());
  EXPECT_THAT(GetKavroException()->GetExceptionMsg(), HasSubstr("No space left"));
}

TEST_F(Exporter, NeverWritesIntoAFilmThatIsBeingRead) {
  std::ofstream(Path()) << "a film";
  // A hard link is another name for the same file, so comparing paths wouldn't be enough to notice
  // that it is in use.
  const std::string other = Path() + ".link";
  std::filesystem::create_hard_link(Path(), other);
  {
    const std::ifstream reading(Path());
    EXPECT_FALSE(Open("PAL", other));
  }
  std::filesystem::remove(other);
  // Opening for writing could have emptied the file before it was refused. "a film" is still there
  // with its 6 bytes.
  EXPECT_EQ(std::filesystem::file_size(Path()), 6u);
}

TEST_F(Exporter, LeavesNoHalfFilm) {
  Owned<IExporter> exporter = Open("PAL", Path());
  ASSERT_TRUE(exporter);
  ASSERT_TRUE(exporter->GetEncodingMuxer()->BeginWriting());
  ASSERT_TRUE(WriteVideo(exporter.get(), 0, 40));
  // Closing without EndWriting counts as a failure. The file must be gone once the exporter is
  // destroyed, so that is done before looking.
  EXPECT_FALSE(exporter->Close());
  exporter.reset();
  EXPECT_FALSE(std::filesystem::exists(Path()));
}
