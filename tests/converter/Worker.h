/*
 * Lets tests run the real converter and measure its output. Worker lays out a task file in shared
 * memory, starts the program on it and reads state, progress and failure text from the same
 * record; Finishes() and FailureOf() wrap this for the two usual outcomes. The other helpers make
 * films whose pictures and clicks tell their own time, join them into timelines, and decode
 * results back into picture numbers and seconds. Start() must come before Finish(), and the record
 * is valid as long as its Worker lives.
 */
#pragma once

#include <chrono>
#include <cstring>
#include <fstream>
#include <sstream>
#include <thread>

#include "KavroBased/CChildProcess.h"
#include "KavroBased/CMemFileMapping.h"
#include "KavroBased/CTmpFile.h"
#include "KavroBased/Files.h"
#include "platform/IAVConverter.h"
#include "platform/ISimpleEditTimeLine.h"
#include "platform/media/import/Clips.h"

// The real convertworker with a task file, and FFmpeg's programs as judges of what it wrote.

struct Task {
  std::string source, dest;
  std::string profile;  // what stands behind <Format/>
  // A length of -1 runs to the end of the source.
  int startMs = 0, lengthMs = -1, passes = 1;
  long long largestFile = 0;  // bytes; then the disk is full
};

// Owns a directory from construction to destruction and deletes it with whatever was written into
// it.
class Folder {
 public:
  Folder() { KavroBased::make_dir(path_.c_str()); }
  ~Folder() { KavroBased::delete_dir(path_.c_str()); }
  // Joins the path and creates nothing. As / binds tighter than +, it can stand inside a command
  // line without brackets.
  std::string operator/(const std::string& name) const { return path_ + "/" + name; }
  bool IsEmpty() const { return std::filesystem::is_empty(path_); }

 private:
  const std::string path_ = KavroBased::CTmpFile("", "").GetFilePathName();
};

class Worker {
 public:
  explicit Worker(const Task& task) : task_(task) {
    std::ofstream(files_ / "profile") << "<Profile><Format/>" << task.profile << "</Profile>";
    // The first byte holds the table's length, 9, and the others are 0. An odd length puts the
    // record behind it at an unaligned place.
    const uint8_t table[9] = {sizeof table};  // a record may lie at any byte
    AVBased::ConvertTaskInfo info;
    info.state = 0;
    info.startMs = task.startMs;
    info.lengthMs = task.lengthMs;
    info.passes = task.passes;
    // Places are counted in bytes from the start of the file: the source stands behind table and
    // record, the destination behind the source and its closing zero. The insertions below must
    // keep this order, or the places no longer fit.
    info.source = sizeof table + sizeof info;
    info.dest = info.source + static_cast<uint32_t>(task.source.size()) + 1;
    void* place = nullptr;
    file_.InsertData(table, sizeof table, nullptr);
    file_.InsertData(&info, sizeof info, &place);
    for (const std::string& text : {task.source, task.dest})
      file_.InsertData(text.c_str(), static_cast<unsigned>(text.size()) + 1, nullptr);
    // This points into the mapping, not at the local info, so what the worker writes shows up
    // here.
    record = static_cast<AVBased::ConvertTaskInfo*>(place);
  }

  void Start() {
    // prlimit sets the largest file size and then becomes the converter itself, so process tells
    // the converter's own exit code.
    std::vector<std::string> words{
        "--fsize=" + (task_.largestFile ? std::to_string(task_.largestFile) : "unlimited"),
        PROGRAM_DIR "/convertworker",
        "0",
        "1",
        "1",
        "1"};
    // The length goes in front, so that the reader can put a text together again that contains
    // spaces.
    const auto add = [&](const std::string& text) {
      words.insert(words.end(), {std::to_string(text.size()), text});
    };
    add(files_ / "task");
    add(files_ / "profile");
    add("a=1");
    // The 0 is the length of an empty text, which is why no word follows it before the size of the
    // task file.
    words.insert(words.end(), {"0", std::to_string(size)});
    add(files_ / "log");
    process.Start(KavroBased::FindProgram("prlimit"), words);
  }

  int Finish() {  // the state that it ends in
    // Five minutes at most. The state is read after the process has ended, when it no longer
    // changes.
    EXPECT_TRUE(process.Wait(300000));
    return record->state;
  }

  void AskOnceRunning(AVBased::TaskState request) {
    // The constructor stored 0, so another value shows that the worker has begun. A request
    // written earlier could be overwritten by it. Looking at the process as well ends the loop if
    // the worker stops without changing the state.
    while (SharedState(*record) == 0 && !process.Wait(0))
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    SharedState(*record) = request;
  }

  std::string Reason() {  // from the record, else the log
    if (const char* text = file_.ReadText(record->errorText)) return text;
    return (std::ostringstream() << std::ifstream(files_ / "log").rdbuf()).str();
  }

  long MemoryInUse() const {  // KB of its own, without libraries; 0 once it has ended
    // The list names children of the calling thread, and the first is taken, so the worker must
    // have been started from this thread with no other child before it. Without a child the path
    // leads nowhere and 0 remains.
    std::string pid, word;
    std::ifstream("/proc/thread-self/children") >> pid;
    long used = 0;
    for (std::ifstream status("/proc/" + pid + "/status"); status >> word;)
      if (word == "RssAnon:") status >> used;
    return used;
  }

  AVBased::ConvertTaskInfo* record = nullptr;
  KavroBased::CChildProcess process;

 private:
  // Table, record, both paths and a failure text must all fit into this.
  static constexpr unsigned size = 4096;
  const Task task_;
  Folder files_;
  // Declared after files_, as its path needs that folder. In destruction the mapping therefore
  // goes first and the folder after it.
  KavroBased::CMemFileMapping file_{files_ / "task", size, KavroBased::CMemFileMapping::Create};
};

inline testing::AssertionResult Finishes(const Task& task) {
  Worker worker(task);
  worker.Start();
  const bool finished = worker.Finish() == AVBased::tsFinished;
  // The state alone is not enough: a finished conversion must also have reported its full
  // progress.
  if (finished && worker.record->percent == 100) return testing::AssertionSuccess();
  return testing::AssertionFailure() << worker.record->percent << " %, exit code "
                                     << worker.process.GetExitCode() << ": " << worker.Reason();
}

inline std::string FailureOf(const Task& task) {
  Worker worker(task);
  worker.Start();
  // EXPECT rather than ASSERT, because ASSERT returns without a value and would not compile in a
  // function that gives one.
  EXPECT_EQ(worker.Finish(), AVBased::tsFailed);
  return worker.Reason();
}

inline std::string OutputOf(const std::string& command) {
  std::string text;
  FILE* pipe = popen(command.c_str(), "r");
  char block[65536];
  while (const size_t bytes = fread(block, 1, sizeof block, pipe)) text.append(block, bytes);
  EXPECT_EQ(pclose(pipe), 0) << command;
  return text;
}

inline std::string BytesOf(const std::string& path) { return OutputOf("cat '" + path + "'"); }

// One value a line.
inline std::vector<std::string> Probe(const std::string& path, const std::string& streams,
                                      const std::string& entries) {
  // The format drops section headings and keys. Values come stream by stream, and a tag that is
  // not set yields no line, so lists may have fewer entries than streams times fields.
  std::istringstream text(OutputOf("ffprobe -v error -show_data_hash md5 -of default=nw=1:nk=1 " +
                                   (streams.empty() ? "" : "-select_streams " + streams) + " -show_entries " +
                                   entries + " '" + path + "'"));
  std::vector<std::string> lines;
  for (std::string line; std::getline(text, line);) lines.push_back(line);
  return lines;
}

// A film whose pictures tell their numbers in two greys, with a click at every full second.
inline std::string CountingInputs(const std::string& rate, int seconds, int soundSeconds) {
  // The left half shows N / 20 and the right half N % 20, each as the grey 20 + 10 * digit:
  // picture 125 has 80 and 70. Greys stay at or below 210 up to picture 399. The click is a tone
  // over the first 20 ms of each second.
  return "-f lavfi -i \"color=s=64x48:r=" + rate + ":d=" + std::to_string(seconds) +
         ",geq=lum='20+10*if(lt(X,32),trunc(N/20),mod(N,20))':cb=128:cr=128\" -f lavfi -i \"aevalsrc="
         "'0.8*sin(6000*t)*lt(mod(t,1),0.02)':s=48000:d=" +
         std::to_string(soundSeconds) + "\" ";
}

// 8 s at 25 pictures a second, a key picture every second and B pictures between them.
inline std::string CountingFilm(const std::string& name, int soundSeconds = 8, const std::string& more = "") {
  // The extra options stand last, so they override those before them, as "-g 75" or "-c:a ac3" do.
  return MakeClip(name, CountingInputs("25", 8, soundSeconds) +
                            "-c:v libx264 -qp 10 -g 25 -sc_threshold 0 -c:a aac " + more);
}

struct Clip {
  std::string url;
  unsigned start = 0, end = AVBased::toTheEnd;
};

inline void SaveTimeline(const std::string& path, const std::vector<Clip>& clips) {
  const Owned<AVBased::IAVImporter> importer(Manager()->CreateImporterByName("Tesselin"));
  auto* timeline =
      static_cast<AVBased::ISimpleEditTimeLine*>(importer->GetInterface(AVBased::ISimpleEditTimeLineName));
  timeline->SetFrameRate(25);
  for (const Clip& clip : clips)
    timeline->InsertItem(-1, clip.url.c_str(), nullptr, clip.start, clip.end, 0, 0);
  EXPECT_TRUE(timeline->SaveToFile(path.c_str()));
}

// What the pictures of a counting film say, scaled to 8 × 2 pixels.
inline std::vector<int> NumbersIn(const std::string& pixels) {
  std::vector<int> numbers;
  // Subtracting 15 instead of 20 rounds to the nearest step, so coding errors of a few greys do no
  // harm: 80 gives 6 and 70 gives 5, and 6 * 20 + 5 = 125.
  const auto digit = [&](size_t at) { return (static_cast<uint8_t>(pixels[at]) - 15) / 10; };
  // A picture takes 16 bytes of luma and twice 4 of chroma, 24 in all. Columns 1 and 6 lie inside
  // the halves, away from the border that scaling blurs.
  for (size_t at = 0; at < pixels.size(); at += 24) numbers.push_back(digit(at + 1) * 20 + digit(at + 6));
  return numbers;
}

inline std::vector<int> NumbersOf(const std::string& path) {
  // Passthrough neither repeats nor drops pictures to even out the rate, so gaps and doubles in
  // the film remain visible in the numbers.
  return NumbersIn(OutputOf("ffmpeg -v error -i '" + path +
                            "' -map 0:v:0 -fps_mode passthrough -enc_time_base 1:1000 -vf "
                            "scale=8:2 -pix_fmt yuv420p -f rawvideo -"));
}

inline std::vector<int> Counting(int first, int end) {
  std::vector<int> numbers;
  while (first < end) numbers.push_back(first++);
  return numbers;
}

inline std::vector<int> Counting(std::initializer_list<std::pair<int, int>> spans) {
  std::vector<int> numbers;
  for (const auto& [first, end] : spans) std::ranges::copy(Counting(first, end), std::back_inserter(numbers));
  return numbers;
}

// In seconds, by how much the click at a counting film's picture of that number misses it.
inline double OutOfSync(const std::string& path, int picture, int sound = 0) {
  // Both at an even pace from the film's beginning on, so that a place tells its time.
  constexpr int perSecond = 48000;
  const Folder folder;
  // Pictures are repeated to 1000 a second and gaps in the sound filled with silence, both from
  // time 0: entry 5000 is 5 s, and so is sample 240000. The command writes the pictures to a file
  // and the sound to its output, so it must run before the file is read.
  const std::string bytes = OutputOf("ffmpeg -v error -nostdin -i '" + path +
                                     "' -map 0:v:0 -vf scale=8:2,fps=1000:start_time=0 -pix_fmt "
                                     "yuv420p -f rawvideo '" +
                                     (folder / "pictures") + "' -map 0:a:" + std::to_string(sound) +
                                     " -af aresample=async=1:first_pts=0 -ac 1 -ar 48000 -f s16le -");
  const std::vector<int> numbers = NumbersIn(BytesOf(folder / "pictures"));
  const auto shown = static_cast<double>(std::ranges::find(numbers, picture) - numbers.begin()) / 1000;
  // Starting half a second early finds sound that comes too soon but not the click of the second
  // before. The upper byte of a sample above 32 means about a quarter of full volume, well below
  // the click's 0.8. A positive result is sound that comes late.
  for (auto i = static_cast<size_t>(std::max(0.0, shown - 0.5) * perSecond); i < bytes.size() / 2; ++i)
    if (std::abs(static_cast<int8_t>(bytes[2 * i + 1])) > 32)
      return static_cast<double>(i) / perSecond - shown;
  // No click was found; the value is far outside any margin used, so the comparison fails.
  return 1000;
}
