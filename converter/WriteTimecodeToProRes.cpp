/*
 * Gives a finished output file its timecode by running the helper AppendMovTimecode. The source's
 * first timecode and its frame rate come from the manager's properties; the pictures before the
 * start are added to the former. Failures throw inside a Guard, which makes them a result of
 * false.
 */
#include "KavroBased/Texts.h"
#include "KavroBased/service/Guard.h"
#include "converter/CAVConverterSubProcess.h"
#include "converter/CSubProcess.h"

namespace AVBased {
namespace {

using KavroBased::StrToInt;

constexpr unsigned patience = 29000;  // ms

// Expects two whole numbers with a comma: "30000,1001" gives about 29.97.
double ReadRate(const std::string& text) {
  if (text.empty()) Throw(e_General, "have no frame rate info");
  const std::vector<std::string> parts = KavroBased::StrSplit(text, ",");
  if (parts.size() != 2) Throw(e_General, "wrong frame rate :" + text);
  if (StrToInt(parts[1]) == 0) Throw(e_General, "divide zero error framerate:" + text);
  return static_cast<double>(StrToInt(parts[0])) / StrToInt(parts[1]);
}

}  // namespace

bool CAVConverterSubProcess::WriteTimecodeToProRes(const std::string& path, int sourceMs) {
  return Guard(false, [&] {
    if (task_.output) Throw(e_NotOffered, "Only a file can be given a timecode");
    const int first = StrToInt(GetProperty(manager_, "MXFTimecode"));
    if (first == 0) Throw(e_General, "source has no time code");
    const double rate = ReadRate(GetProperty(manager_, "MXFOrigFramerate"));
    // The picture on screen at that time, which is rounded to whole ms. The sign is no part of the count.
    const auto passed = static_cast<long long>((sourceMs + 1) * rate / 1000);
    // With 30000/1001 a start of 33 ms gives 34 * 29.97 / 1000 = 1.02, so one picture has passed;
    // without the extra ms it would be none. A first timecode of -100 then becomes -101.
    const long long timecode = first < 0 ? first - passed : first + passed;

    CSubProcess helper("AppendMovTimecode " + CSubProcess::Quote(path) + " " +
                       std::to_string(static_cast<long long>(rate * 10000)) + " " + std::to_string(timecode));
    if (!helper.RunBackgroundly(false)) Throw(e_General, "cannot run AppendMovTimecode Process");
    if (!helper.Wait(patience)) {
      // Ended before the throw, so that a helper that hangs doesn't outlive the failure.
      helper.Terminate(1);
      Throw(e_General, "AppendMovTimecode Process deadlock");
    }
    unsigned code = 0;
    helper.GetExitCode(code);
    if (code != 0)
      Throw(e_General, "Append mov timecode failed. err code:" + std::to_string(static_cast<int>(code)));
    return true;
  });
}

}  // namespace AVBased
