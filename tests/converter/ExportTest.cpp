/*
 * Runs CAVConverterSubProcess inside the test process and checks the state, the reason and the
 * amount written. Studio plays manager, source, exporter and muxer at once, so pictures go from
 * its ReadFrame through the converter to its WriteVideo, and its fields say where the run goes
 * wrong. Export wraps a single run: it loads a profile, executes the task and returns the reason.
 * The last test uses the real manager and a real clip instead.
 */
#include <gtest/gtest.h>

#include <atomic>

#include "EmptyManager.h"
#include "KavroBased/CMemFileMapping.h"
#include "KavroBased/CTmpFile.h"
#include "KavroBased/Files.h"
#include "KavroBased/service/Guard.h"
#include "avsrcutils/CRawVideoFrame.h"
#include "avsrcutils/SourceHelpers.h"
#include "converter/CAVConverterSubProcess.h"
#include "platform/IProfile.h"
#include "platform/media/import/Clips.h"

using namespace AVBased;

namespace {

// A film of 400 pictures, one every 40 ms, and an exporter that counts them.
struct Studio final : EmptyManager, IAVSource, IExporter, IEncodingMuxer {
  int breaksAt = -1;        // reading fails at this picture
  int cancelledAt = -1;     // the program cancels there
  bool diskIsFull = false;  // completing the file fails
  // Used only with cancelledAt, and must then point to the record of the running task before that
  // picture is read.
  ConvertTaskInfo* task = nullptr;

  int next = 0;
  // Atomic because pictures may be written on the encoding thread while the count is read
  // elsewhere.
  std::atomic<int> written = 0;
  Owned<CRawVideoFrame> picture{CRawVideoFrame::Allocate(pfYUV420P, 16, 16)};
  StreamInfo stream;
  MovieInfo movie;

  Studio() {
    stream.type = stVideo;
    stream.id = 0;
    movie.streamCount = 1;
    movie.streams = &stream;
  }
  // Does nothing, like Free: the converter gets this one object in several roles, while the test
  // owns it on the stack.
  void Release() override {}
  void Free() override {}

  IAVSource* CreateSource(const char*, const char*, int*, int* video, int*, const MovieInfo** info) override {
    if (video) *video = 0;
    if (info) *info = &movie;
    return this;
  }
  IExporter* CreateExporter(const char*) override { return this; }

  void* GetInterface(const char*) override { return nullptr; }
  // The comma sets the position and then returns 1. For example, 4000 ms give picture 100.
  int Seek(unsigned ms) override { return next = static_cast<int>(ms / 40), 1; }
  int NextFrame() override { return 0; }
  int PreFrame() override { return 0; }
  int GetDuration() override { return 16000; }
  int GetCurTime() override { return next * 40; }
  int ReadFrame(IRawAudioFrame**, IRawVideoFrame** video, int*, DesireType) override {
    if (next == cancelledAt) SharedState(*task) = tsCancelled;
    // Damage returns 0 just like the end of the film, but Eof is still 0 here, so the two can be
    // told apart.
    if (next == breaksAt) return Guard(0, []() -> int { Throw(e_FileOperation, "The film is damaged"); });
    if (next >= 400) return 0;
    // One buffer serves every picture and only its time stamp changes: picture 5 gets 200 ms,
    // picture 6 gets 240.
    picture->SetTimeStamp(next++ * 40);
    *video = picture.get();
    return 1;
  }
  int Eof() override { return next >= 400; }
  void HasAV(bool* video, bool* audio) override { *video = true, *audio = false; }

  bool SetProfile(IProfile*) override { return true; }
  bool Open(const char*) override { return true; }
  bool OpenStream(KavroBased::IKavroStream*) override { return false; }
  const MovieInfo* GetMovieInfo() override { return &movie; }
  void SetKeyFrames(const double*, unsigned) override {}
  IEncodingMuxer* GetEncodingMuxer() override { return this; }
  INoEncodingMuxer* GetPacketMuxer() override { return nullptr; }
  IMultiMuxer2* GetMultiMuxer() override { return nullptr; }
  bool Close() override { return true; }

  void SetLookAhead(unsigned) override {}
  void SetLargestSize(uint64_t) override {}
  int GetFullFrom() override { return -1; }
  void SetThreadCount(unsigned) override {}
  bool SetEncodingPass(int) override { return true; }
  bool BeginWriting() override { return true; }
  // Counts the picture even when the write is refused, so a full disk still shows at least one.
  bool WriteVideo(int, IRawVideoFrame*) override { return ++written, !diskIsFull; }
  bool WriteAudio(int, IRawAudioFrame*) override { return false; }
  void GetWritten(int, uint64_t* bytes, unsigned* ms) override {
    *bytes = static_cast<uint64_t>(written) * 1000;
    if (ms) *ms = static_cast<unsigned>(written) * 40;
  }
  bool EndWriting() override {
    return !diskIsFull || Guard(false, []() -> bool { Throw(e_FileOperation, "No space left on device"); });
  }
};

// Runs a task and returns the reason that its record tells.
std::string Export(IAVManager* manager, ConvertTaskInfo& info, bool encodingThread,
                   const std::string& profileXml, const char* source = "/film", const char* dest = "/disc") {
  KavroBased::CTmpFile xml("", ".xml");
  xml.SetOwned(true);
  KavroBased::replace_file(xml.GetFilePathName(), "<Profile><Format/>" + profileXml + "</Profile>");
  const Owned<IProfile> profile(CreateProfile());
  profile->Load(xml.GetFilePathName().c_str());
  KavroBased::CMemFileMapping* file = KavroBased::CMemFileMapping::GetInstance(2000, nullptr);
  // Clears an error left by an earlier run, which could otherwise be taken for the reason of this
  // one.
  GetKavroException()->Clear();
  CAVConverterSubProcess(manager, false, encodingThread, true, {&info, source, dest, nullptr, profile.get()})
      .Execute();
  // errorText is a place in the mapping, with 0 for no error, so the text must be read before
  // FreeInstance.
  const std::string reason = info.errorText ? file->ReadText(info.errorText) : "";
  KavroBased::CMemFileMapping::FreeInstance();
  return reason;
}

}  // namespace

TEST(Export, EndsInATrueState) {
  // The bounds are the most pictures, then the least. A range of 1000 ms from 4000 takes pictures
  // 100 to 125, since the one at 5000 ms still counts, which makes 26. Damage at 50 leaves
  // pictures 0 to 49, so at most 50, and fewer if the run stops before all of them are written.
  const struct {
    const char* name;
    void (*prepare)(Studio&, ConvertTaskInfo&);
    int state, most, least;  // pictures written
    const char* reason;
  } cases[] = {
      {"whole", [](Studio&, ConvertTaskInfo&) {}, tsFinished, 400, 400, ""},
      {"range", [](Studio&, ConvertTaskInfo& task) { task.startMs = 4000, task.lengthMs = 1000; }, tsFinished,
       26, 26, ""},
      {"damaged", [](Studio& studio, ConvertTaskInfo&) { studio.breaksAt = 50; }, tsFailed, 50, 1,
       "The film is damaged"},
      {"full disk", [](Studio& studio, ConvertTaskInfo&) { studio.diskIsFull = true; }, tsFailed, 200, 1,
       "Can't write video"},
  };
  for (const auto& c : cases)
    for (const bool encodingThread : {false, true}) {
      SCOPED_TRACE(std::string(c.name) + (encodingThread ? ", with a thread" : ""));
      Studio studio;
      ConvertTaskInfo info;
      c.prepare(studio, info);
      studio.task = &info;
      const std::string reason = Export(&studio, info, encodingThread, "");
      EXPECT_EQ(info.state, c.state);
      EXPECT_LE(studio.written, c.most);
      EXPECT_GE(studio.written, c.least);
      // An empty expected reason is found in any text, so in those cases the state and the count
      // decide.
      EXPECT_NE(reason.find(c.reason), std::string::npos) << reason;
    }
}

TEST(Export, StopsWhenTheProgramCancels) {
  Studio studio;
  // ReadFrame sets the cancel and still delivers picture 50, so pictures 0 to 50, 51 in all, may
  // be written.
  studio.cancelledAt = 50;
  ConvertTaskInfo info;
  studio.task = &info;
  Export(&studio, info, true, "");
  EXPECT_EQ(info.state, tsCancelled);
  EXPECT_LE(studio.written, 51);
}

TEST(Export, WritesTheRangeOfARealClip) {
  const std::string clip = MakeClip("range.mp4", "-f lavfi -i testsrc2=s=320x240:r=25 -f lavfi -i sine -t 4");
  KavroBased::CTmpFile dest("", ".mp4");
  dest.SetOwned(true);
  ConvertTaskInfo info;
  info.startMs = 1000;
  info.lengthMs = 2000;
  EXPECT_EQ(Export(Manager(), info, true, "<Video Codec='mpeg4'/><Audio Codec='aac'/>", clip.c_str(),
                   dest.GetFilePathName().c_str()),
            "");
  EXPECT_EQ(info.state, tsFinished);

  const MovieInfo* movie = nullptr;
  const Owned<IAVSource> written = OpenSource(dest.GetFilePathName(), &movie);
  ASSERT_TRUE(written);
  EXPECT_EQ(movie->streamCount, 2u);
  EXPECT_EQ(GetStreamInfo(movie, 0)->width, 320) << "the source's own size";
  // The tolerance leaves room for whole pictures of 40 ms and whole sound packets at the ends of
  // the range.
  EXPECT_NEAR(written->GetDuration(), 2000, 100);
}
