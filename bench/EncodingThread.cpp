/*
 * Compares a 4K to 720p conversion with and without the encoding thread in time, processor use and
 * memory. Started without arguments, the program makes a film and a profile and then runs itself
 * once for each side in every round. Started with four arguments, it does one conversion and tells
 * by its exit code whether that worked. Separate processes keep the memory and processor time of
 * one side out of the other's figures.
 */
#include "Bench.h"
#include "converter/CAVConverterSubProcess.h"
#include "platform/IProfile.h"

using namespace AVBased;

static int Convert(const char* film, const char* target, const char* profilePath, bool thread) {
  const Owned<IAVManager> manager(CreateAVManager(PROGRAM_DIR, nullptr));
  const Owned<IProfile> profile(CreateProfile());
  profile->Load(profilePath);
  // The task only points to the record and the profile, so both have to outlive Execute.
  ConvertTaskInfo record;
  SConvertTask task;
  task.info = &record;
  task.source = film;
  task.dest = target;
  task.profile = profile.get();
  CAVConverterSubProcess(manager.get(), true, thread, true, task).Execute();
  // Becomes the exit code: 0 for a finished task, 1 for any other state.
  return record.state != tsFinished;
}

// With arguments it is one of the two sides.
int main(int count, char** words) {
  // The count includes the program's name, so four arguments make 5. A last argument that begins
  // with 1 turns the thread on.
  if (count > 4) return Convert(words[1], words[2], words[3], *words[4] == '1');
  const CBenchFolder folder;
  const std::string film = folder / "film.mp4", profile = folder / "profile";
  Run("ffmpeg -v error -f lavfi -i testsrc2=s=3840x2160:r=25:d=12,noise=alls=8:allf=t -c:v libx264 -preset "
      "ultrafast -b:v 40M " +
      film);
  KavroBased::replace_file(profile,
                           "<Profile><Format/><Video Codec='h264' Width='1280' Height='720'/></Profile>");
  const auto cost = [&](const char* thread) {
    return CostOf(std::string(words[0]) + " " + film + " " + (folder / "small.mp4") + " " + profile + " " +
                  thread + " 2>/dev/null");
  };
  for (int round = 0; round < 3; ++round) {
    const Cost with = cost("1"), without = cost("0");
    std::printf(
        "4K to 720p with the encoding thread, as a ratio to without it: %.2f, processors %.2f, memory "
        "%.2f\n",
        with.seconds / without.seconds, with.processors / without.processors,
        with.megabytes / without.megabytes);
  }
}
