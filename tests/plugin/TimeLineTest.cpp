/*
 * Checks that a timeline of clips takes edits, comes back unchanged from its XML file and presents
 * itself as one movie. The fixture gives its tests a folder, a fake media manager and a timeline
 * bound to that manager; they edit or load, then compare fields, bytes or error texts. Failing
 * calls leave their text in one exception object that outlives a test, so it is cleared before
 * each fixture test. The last test stands apart and looks at the built plugin's symbols.
 */
#include <gmock/gmock.h>
#include <unistd.h>

#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "KavroBased/service/Exception.h"
#include "platform/Owned.h"
#include "plugin/CTesselin.h"
#include "plugin/FakeMedia.h"

using namespace AVBased;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

std::string LastError() { return GetKavroException()->GetExceptionMsg(); }

// Binary mode keeps the bytes as they are. A file that can't be opened yields an empty string, not
// an error.
std::string Content(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

class TimeLine : public testing::Test {
 protected:
  TimeLine() {
    std::filesystem::create_directories(folder);
    GetKavroException()->Clear();
  }
  ~TimeLine() override { std::filesystem::remove_all(folder); }

  std::string Path(const std::string& name) const { return folder + name; }
  std::string Write(const std::string& name, const std::string& content) const {
    // The unnamed stream closes at the end of this statement, so the content is on disk before the
    // caller gets the path.
    std::ofstream(Path(name), std::ios::binary) << content;
    return Path(name);
  }

  const std::string folder = testing::TempDir() + "timeline-" + std::to_string(::getpid()) + "/";
  CFakeManager manager;
  // Holds a pointer to manager, which is declared first and so outlives it.
  CSimpleEditTimeLine line{&manager};
};

// One timeline with something in every place of the file.
void FillEverything(ISimpleEditTimeLine& line) {
  line.SetVideoOutputParam(720, 576, pfBGRA);
  line.SetFrameRate(29.97);
  line.SetAudioOutputParam(48000, 2, true, sfS16);
  line.SetTimeLineReplaceAudio("/music/\"a\" & 'b'.mp3", "FFImporter", true);
  SEItemInfo info;
  // Umlauts, markup signs, a literal character reference that must not turn into the letter A, and
  // a line break, which an XML reader would turn into a space if it stood unescaped in an
  // attribute.
  info.source = "/films/Größe &#x41; <1>\n.mp4";
  info.source_importer = "FFImporter";
  info.trim_start = 40;
  info.trim_end = 9000;
  info.crop_left = 8;
  info.pad_top = 12;
  line.InsertItem2(-1, &info);
  line.SetItemSoundScale(0, 0.25);
  line.SetItemSoundFade(0, 3000, 0);
  line.SetItemDeinterlace(0, 1);
  const SEItemAVInfo facts = {10000, 1920, 1080, 588071, 17630000, 44100, 6, 1 << 16 | 1};
  line.TellMeItemAVInfo(0, &facts);
  // Two parallel lists that end in nullptr. The key "mirror" comes twice, with 1 and then 0; the
  // round trip test expects the first to win.
  const char *keys[] = {"mirror", "contrast", "mirror", nullptr}, *values[] = {"1", "-20", "0", nullptr};
  line.InsertItemVideoEffect(0, 0, "reverse", keys, values);
  line.InsertItemVideoEffect2(0, 9, 500, 1000, "gray", nullptr, nullptr);
  tagClipInfo clip;
  clip.x = -20;
  std::snprintf(clip.any_shape_watermark_mask_path, sizeof clip.any_shape_watermark_mask_path, "/mask.png");
  line.InsertItemWaterMark(0, 7, "SimpleHTMLTextImporter://", "<font>A & B</font>", &clip);
  line.InsertItemWaterMarkVideoEffect(0, 0, 0, 5, 10, "invert", keys, values);
  // Runs to its end without any facts told, so its length has to come from the manager's clip of
  // this name.
  line.InsertItem(-5, "/films/b.mp4", nullptr, 0, toTheEnd, 0, 0);
}

}  // namespace

// Items accept 0 up to the count, and a negative index appends: -5 into the empty list gives 0, 1
// appends "c", 1 again puts "b" before it, and 4 is refused with three items present.
TEST_F(TimeLine, PositionsBeyondAListAppendAndBadOnesChangeNothing) {
  EXPECT_EQ(line.InsertItem(-5, "a", nullptr, 0, 1000, 0, 0), 0);
  EXPECT_EQ(line.InsertItem(1, "c", nullptr, 0, 2000, 0, 0), 1);
  EXPECT_EQ(line.InsertItem(1, "b", nullptr, 0, 1000, 0, 0), 1);
  EXPECT_EQ(line.InsertItem(4, "d", nullptr, 0, 1000, 0, 0), -1);
  EXPECT_EQ(LastError(), "Bad item index");
  EXPECT_EQ(line.InsertItem(-1, nullptr, nullptr, 0, 1000, 0, 0), -1);
  EXPECT_EQ(LastError(), "Bad pointer");
  EXPECT_EQ(line.GetItemCount(), 3);

  const tagClipInfo clip;
  // Watermarks are laxer: 7 lies past the end yet appends, giving 0 and then 1. That makes 2 the
  // first bad index below.
  EXPECT_EQ(line.InsertItemWaterMark(2, 7, "m", nullptr, &clip), 0);
  EXPECT_EQ(line.InsertItemWaterMark(2, 7, "n", nullptr, &clip), 1);
  EXPECT_FALSE(line.RemoveItemWaterMarkVideoEffect(2, 2, 0));
  EXPECT_EQ(LastError(), "Bad item watermark index");
  EXPECT_FALSE(line.SetFrameRate(160.5));
  EXPECT_FALSE(line.SetTimeLineMode(static_cast<SimpleEditTimeLineMode>(-1)));
  EXPECT_EQ(line.GetItemDeinterlace(3), -1);
  EXPECT_EQ(line.GetItemSoundScale(-1), 0.0);

  SEItemInfo info;
  EXPECT_TRUE(line.GetItemInfo(2, &info));
  EXPECT_STREQ(info.source, "c");
  EXPECT_EQ(info.source_importer, nullptr);
}

TEST_F(TimeLine, AFileWrittenReadAndWrittenAgainIsTheSameInAnyLanguage) {
  manager.clips["/films/b.mp4"] = {};
  FillEverything(line);
  ASSERT_TRUE(line.SaveToFile(Path("a.qvl").c_str())) << LastError();
  const std::string first = Content(Path("a.qvl"));
  EXPECT_THAT(first, StartsWith("<qvl>\n    <timeline replace_audio_loop=\"1\" mode=\"0\" width=\"720\" "
                                "height=\"576\" fps=\"29.970000\" pix_fmt=\"30\""));
  EXPECT_THAT(first, HasSubstr("sound_scale=\"0.250000\" audio_fadein=\"3000\" org_aspect"));

  // German writes 29,97.
  ASSERT_EQ(std::system(("localedef -i de_DE -f UTF-8 " + Path("de")).c_str()), 0);
  ::setenv("LOCPATH", folder.c_str(), 1);
  // Finds the locale just built because LOCPATH names its folder. From here on printf and strtod
  // use a decimal comma, which must not reach the numbers in the file.
  ASSERT_NE(std::setlocale(LC_ALL, "de"), nullptr);
  CSimpleEditTimeLine again(&manager);
  ASSERT_TRUE(again.LoadFromFile(Path("a.qvl").c_str())) << LastError();
  ASSERT_TRUE(again.SaveToFile(Path("b.qvl").c_str()));
  std::setlocale(LC_ALL, "C");
  // Equal bytes mean something only because the checks on first rule out two empty strings.
  EXPECT_EQ(Content(Path("b.qvl")), first);

  SEItemInfo info;
  ASSERT_TRUE(again.GetItemInfo(0, &info));
  EXPECT_STREQ(info.source, "/films/Größe &#x41; <1>\n.mp4");
  const tagWaterMarkNode& watermark = again.items.front().watermarks.front();
  EXPECT_EQ(watermark.clip.x, -20);
  EXPECT_EQ(watermark.text, "<font>A & B</font>");
  EXPECT_EQ(again.items.front().video_effects.front().params.at("mirror"), "1");
  EXPECT_EQ(again.items.back().duration, 10000u);
}

// The file is well-formed, so it loads; odd values are replaced or dropped one by one, and unknown
// elements and attributes are passed over.
TEST_F(TimeLine, MissingAndAbsurdValuesTakeTheirDefaults) {
  const std::string path = Write("odd.qvl", R"(<?xml version="1.0"?><qvl><other/>
    <timeline mode="7" width="70000" fps="nan" new="1">
      <item org_width="100" org_height="100" crop_left="40" crop_right="40" trim_end="4294967295"
            trim_start="zwei" sound_scale="1e999" org_duration="5000">
        <video_effects><effect start="3"/><effect name="gray"><param name="a"/></effect></video_effects>
        <watermarks><watermark text="x"/><watermark source="logo.png"/></watermarks>
      </item>
      <item org_width="720" org_height="576" trim_start="5000" trim_end="1000"/>
    </timeline></qvl>)");
  ASSERT_TRUE(line.LoadFromFile(path.c_str())) << LastError();
  EXPECT_EQ(line.mode, tmAudioAndVideo);
  // The width wraps to 16 bits: 70000 - 65536 = 4464.
  EXPECT_EQ(line.width, 4464);
  EXPECT_TRUE(line.little_endian);
  EXPECT_EQ(line.GetFrameRate(), 0);
  ASSERT_EQ(line.GetItemCount(), 2);
  const SETimeLineItem& item = line.items.front();
  EXPECT_EQ(item.crop_left, 0);
  EXPECT_EQ(item.trim_end, toTheEnd);
  // The unreadable trim_start counts as 0 and the end is open, so the whole org_duration of 5000
  // remains.
  EXPECT_EQ(item.duration, 5000u);
  ASSERT_EQ(item.video_effects.size(), 1u);
  EXPECT_EQ(item.video_effects.front().duration, toTheEnd);
  ASSERT_EQ(item.watermarks.size(), 1u);
  EXPECT_EQ(item.watermarks.front().clip.duration, -2);
  EXPECT_EQ(item.watermarks.front().clip.width, 65535);
  // Trimmed from 5000 to 1000: the length stops at 0, where unsigned subtraction would give
  // 4294963296.
  EXPECT_EQ(line.items.back().duration, 0u);
}

TEST_F(TimeLine, WhatIsNoTimelineIsRefusedAndChangesNothing) {
  line.InsertItem(-1, "kept", nullptr, 0, 1000, 0, 0);
  std::string levels;
  // Nested 200000 deep: a reader that recurses for each level could run out of stack here instead
  // of reporting an error.
  for (int i = 0; i < 200000; ++i) levels += "<a>";
  const std::string files[] = {Path("missing.qvl"),
                               folder,
                               Write("empty.qvl", ""),
                               Write("other.qvl", "<svg><timeline/></svg>"),
                               Write("cut.qvl", "<qvl><timeline>"),
                               Write("deep.qvl", levels)};
  for (const std::string& file : files) {
    // Without this, the same message left by the file before would satisfy the check.
    GetKavroException()->Clear();
    EXPECT_FALSE(line.LoadFromFile(file.c_str())) << file;
    EXPECT_EQ(LastError(), "Bad qvl file") << file;
  }
  EXPECT_EQ(line.GetItemCount(), 1);
  EXPECT_FALSE(line.SaveToFile(Path("nowhere/a.qvl").c_str()));
  EXPECT_EQ(LastError(), "can not save to file:" + Path("nowhere/a.qvl"));
}

// Builds a ring: a.qvl plays b.qvl, which is written second and plays a.qvl. The first insertion
// names b.qvl before it exists; only loading follows the ring.
TEST_F(TimeLine, ATimelineThatPlaysItselfIsRefused) {
  line.InsertItem(-1, Path("b.qvl").c_str(), nullptr, 0, toTheEnd, 0, 0);
  line.SaveToFile(Path("a.qvl").c_str());
  line.ClearItems();
  line.InsertItem(-1, Path("a.qvl").c_str(), nullptr, 0, toTheEnd, 0, 0);
  line.SaveToFile(Path("b.qvl").c_str());
  EXPECT_FALSE(line.LoadFromFile(Path("a.qvl").c_str()));
  EXPECT_EQ(LastError(), "The timeline plays itself: " + Path("a.qvl"));
}

TEST_F(TimeLine, DescribesItselfAsOneMovie) {
  manager.clips["silent"] = {.rate = 0};
  manager.clips["film"] = {.lengthMs = 2500, .fps = 50, .channels = 6};
  manager.clips["song"] = {.lengthMs = 60000, .fps = 0, .rate = 44100};
  const Owned<IAVImporter> importer(manager.CreateImporterByName("Tesselin"));
  auto* edited = static_cast<ISimpleEditTimeLine*>(importer->GetInterface("ISimpleEditTimeLine"));
  // 3000 ms of the first clip plus all 2500 of the second make the 5.5 seconds below. The third
  // clip is unknown to the manager and adds nothing, not even its 9000 ms.
  edited->InsertItem(-1, "silent", nullptr, 1000, 4000, 0, 0);
  edited->InsertItem(-1, "film", nullptr, 0, toTheEnd, 0, 0);
  edited->InsertItem(-1, "missing", nullptr, 0, 9000, 0, 0);
  edited->SetItemCrop(0, 8, 0, 8, 0);
  ASSERT_TRUE(edited->SaveToFile(Path("a.qvl").c_str()));

  ASSERT_TRUE(importer->Open(Path("a.qvl").c_str()));
  const MovieInfo* movie = importer->GetMovieInfo(0);
  ASSERT_EQ(movie->streamCount, 2u);
  EXPECT_EQ(movie->streams[0].width, 48);
  EXPECT_EQ(movie->streams[0].rateNum, 25u);
  EXPECT_EQ(movie->streams[0].duration, 5.5);
  EXPECT_EQ(movie->streams[1].channels, 6);

  edited->SetFrameRate(25);
  edited->SetVideoOutputParam(720, 576, pfNone);
  edited->SetTimeLineReplaceAudio("song", nullptr, true);
  ASSERT_TRUE(edited->SaveToFile(Path("b.qvl").c_str()));
  ASSERT_TRUE(importer->Open(Path("b.qvl").c_str()));
  movie = importer->GetMovieInfo(0);
  EXPECT_EQ(movie->streams[0].width, 720);
  // 25 * 1001 = 25025: the numerator of 25 written over 1001.
  EXPECT_EQ(movie->streams[0].rateNum, 25025u);
  EXPECT_EQ(movie->streams[1].sampleRate, 44100);

  EXPECT_FALSE(importer->Open(Path("missing.qvl").c_str()));
  EXPECT_EQ(importer->GetMovieInfo(1), nullptr);
  EXPECT_EQ(importer->GetInterface("isimpleedittimeline"), nullptr);
  EXPECT_EQ(LastError(), "isimpleedittimeline");
}

TEST(Plugin, ExportsItsEntryAndNothingElse) {
  // nm prints address, type and name; cut keeps the name. pclose reports the status of cut, not of
  // nm, so a missing library shows up as empty text.
  std::FILE* names = ::popen("nm -D --defined-only \"" PROGRAM_DIR "/Tesselin.zrk\" | cut -d' ' -f3", "r");
  char text[200] = {};
  const size_t length = std::fread(text, 1, sizeof text - 1, names);
  EXPECT_EQ(::pclose(names), 0);
  EXPECT_EQ(std::string(text, length), "CreateImporter\n");
}
