/*
 * Checks how output settings come about before a conversion: how CompleteProfile() fills what a
 * profile leaves open from the source's streams, how IMultiProfile edits the stream and chapter
 * lists of a loaded profile, and how SArguments reads the worker's command line. Profile() writes
 * XML to a temporary file and loads it, so the first two go through the real parser. The third
 * needs no file, just an array of words.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "KavroBased/CTmpFile.h"
#include "converter/Arguments.h"
#include "converter/OutputParameters.h"
#include "platform/Owned.h"
#include "profile/IMultiProfile.h"

using namespace AVBased;

namespace {

Owned<IProfile> Profile(const std::string& xml) {
  KavroBased::CTmpFile file("", ".xml");
  file.SetOwned(true);
  // The stream is a temporary, so the file is flushed and closed before Load() reads it.
  std::ofstream(file.GetFilePathName()) << "<Profile><Format/>" << xml << "</Profile>";
  Owned<IProfile> profile(CreateProfile());
  EXPECT_TRUE(profile->Load(file.GetFilePathName().c_str()));
  return profile;
}

}  // namespace

TEST(OutputProfile, TakesFromTheSourceWhatItLeavesOpen) {
  StreamInfo film;
  film.width = 1920, film.height = 1080, film.rateNum = 30000, film.rateDen = 1001, film.bitRate = 8000000;
  StreamInfo anamorphic = film;
  // The upper half is the width of a pixel and the lower its height. 720 * 32 / 27 = 853.3, and
  // 853.3 : 480 is 16:9, which is why this source yields 160:90 too.
  anamorphic.width = 720, anamorphic.height = 480, anamorphic.pixelAspect = 32 << 16 | 27;
  StreamInfo fast = film;
  fast.rateNum = 240, fast.rateDen = 1;
  // Size, rate and bit rate come from the source where the profile is silent, but 240 pictures a
  // second become 30. MPEG-4 gets no aspect and is made lower instead: 720 * 9 / 16 = 405, written
  // as the even 404. Video bit rates count in thousands, so 8000000 becomes 8000.
  const struct {
    const char* video;
    const StreamInfo& source;
    double rate;
    int width, height;
    const char* aspect;
    int bitRate;
  } cases[] = {
      {"Codec='h264'", film, 30000 / 1001.0, 1920, 1080, "160:90", 8000},
      {"Codec='h264' Width='720' Height='480' FrameRate='29.97' BitRate='900'", film, 29.97, 720, 480,
       "160:90", 900},
      {"Codec='mpeg4' Width='720' Height='480'", film, 30000 / 1001.0, 720, 404, "", 8000},
      {"Codec='mpeg2video'", anamorphic, 30000 / 1001.0, 720, 480, "160:90", 8000},
      {"Codec='h264' Aspect='4:3'", fast, 30, 1920, 1080, "4:3", 8000},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.video);
    const auto profile = Profile("<Video " + std::string(c.video) + "/><Custom use_org_video_aspect='1'/>");
    CompleteProfile(profile.get(), {&c.source, nullptr});
    IVideoParam* video = profile->GetVideoParam();
    EXPECT_DOUBLE_EQ(video->GetFrameRate(), c.rate);
    EXPECT_EQ(video->GetWidth(), c.width);
    EXPECT_EQ(video->GetHeight(), c.height);
    EXPECT_STREQ(video->GetAspect(), c.aspect);
    EXPECT_EQ(video->GetBitRate(), c.bitRate);
  }

  // Channels and bit rate are unknown in both the source and the profile, so they fall back to
  // stereo and 128000, which for sound is in single bits.
  StreamInfo sound;
  sound.sampleRate = 48000;
  const auto profile = Profile("<Audio Codec='aac'/>");
  CompleteProfile(profile.get(), {nullptr, &sound});
  EXPECT_EQ(profile->GetAudioParam()->GetSampleRate(), 48000);
  EXPECT_EQ(profile->GetAudioParam()->GetChannels(), 2);
  EXPECT_EQ(profile->GetAudioParam()->GetBitRate(), 128000);
}

TEST(MultiProfile, EditsStreamsAndChaptersByTheirPlaces) {
  const auto profile =
      Profile("<Custom><StreamParams><VideoParam FourCC='avc1' Language='eng'/></StreamParams></Custom>");
  const Owned<IMultiProfile> lists(CreateMultiProfile());
  ProfileInfo sound;
  sound.type = stAudio, sound.channels = 6, sound.remux = true;
  // The lists belong to a profile, so editing before SetProfile() throws instead of returning
  // false.
  EXPECT_THROW(lists->AddStream(0, &sound), CBaseException);
  // Inserting at 0 pushes the video that the XML listed to place 1.
  ASSERT_TRUE(lists->SetProfile(profile.get()) && lists->AddStream(0, &sound));
  EXPECT_EQ(lists->GetStreamInfo(0)->channels, 6);

  // A copy is edited and handed back whole. Its null language means no change, so "eng" is still
  // there at the end, while the new frame rate is taken over.
  ProfileInfo video = *lists->GetStreamInfo(1);
  EXPECT_EQ(video.fourCC & 0xFF, 'a');
  video.language = nullptr, video.frameRate = 29.97;
  EXPECT_TRUE(lists->SetStreamInfo(1, &video));
  // Place 2 is just behind the last stream and is refused; a chapter read at such a place gives
  // null.
  EXPECT_FALSE(lists->SetStreamInfo(2, &video));
  lists->DelStream(0);
  ASSERT_EQ(lists->GetStreamCount(), 1);
  const ProfileInfo* read = lists->GetStreamInfo(0);
  EXPECT_TRUE(read->frameRate == 29.97 && read->fourCC == video.fourCC);
  EXPECT_STREQ(read->language, "eng");

  char name[] = "One";
  const ChapterInfo chapter{0, 1000, name, nullptr};
  ASSERT_TRUE(lists->AddChapter(&chapter));
  EXPECT_STREQ(lists->GetChapterInfo(0)->name, "One");
  EXPECT_FALSE(lists->GetChapterInfo(lists->GetChapterCount()));
}

TEST(Arguments, RebuildTextsOfSeveralWords) {
  // Texts are preceded by their length and may arrive split at their spaces. The words after the 7
  // are "/a", an empty one and "log": joined by spaces they make 2 + 1 + 0 + 1 + 3 = 7 letters,
  // with both spaces kept. A length of 0 is followed by no word.
  const char* all[] = {
      "convertworker", "0", "1",   "0", "-1", "24", "/tmp/with", "two", "single/spaces", "6", "/p.xml", "3",
      "a=1",           "0", "400", "7", "/a", "",   "log"};
  SArguments arguments;
  ASSERT_TRUE(arguments.Parse(std::size(all), all));
  EXPECT_TRUE(arguments.useAllCores && !arguments.encodingThread && arguments.statistics);
  EXPECT_EQ(arguments.taskFile, "/tmp/with two single/spaces");
  EXPECT_EQ(arguments.importer, "");
  EXPECT_EQ(arguments.taskFileSize, 400u);
  EXPECT_EQ(arguments.log, "/a  log");
  // Fourteen words end before the size of the task file, which is no complete command line either.
  EXPECT_FALSE(arguments.Parse(14, all));
  EXPECT_FALSE(arguments.Parse(15, all)) << "the last text is missing";
}
