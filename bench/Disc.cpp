/*
 * Writes two scripts for the same disc, one for the program's own command line and one for bash
 * with ffmpeg, dvdauthor and genisoimage, and compares how long they take. Three sizes are tried,
 * from one title of 4 minutes to four of 10. Both sides delete their disc folder after a
 * successful run, so the next one starts without it.
 */
#include <fstream>

#include "Bench.h"

// The whole way of a disc, by the program's own classes, against a script as one would write it at first.
int main() {
  const CBenchFolder folder;
  const std::string minute = folder / "minute.mp4", film = folder / "film.mp4";
  MakeFilm(minute, 60);
  for (const auto& [titles, minutes] : {std::pair{1, 4}, {1, 10}, {4, 10}}) {
    // The option counts the extra passes: 4 minutes from the one-minute file need 3.
    Run("ffmpeg -v error -y -stream_loop " + std::to_string(minutes - 1) + " -i " + minute + " -c copy " +
        film);
    std::ofstream ours(folder / "ours"), theirs(folder / "theirs");
    ours << "menu 2\noutput " << folder / "disc"
         << "\nlabel Bench\ntarget both\n";
    theirs << "set -e\nexport VIDEO_FORMAT=PAL\ncd " << folder / ""
           << "\n";
    for (int i = 1; i <= titles; ++i) {
      ours << "title " << i << "\nimport " << film << "\n";
      // Each call adds a title to the same folder; the one with -T after the loop writes the table
      // of contents and has to come last.
      theirs << "ffmpeg -v error -y -i film.mp4 -target pal-dvd film.mpg\ndvdauthor -o disc -t film.mpg\n";
    }
    // Both streams stay open while the scripts are run, so without a flush a script could be read
    // cut off.
    ours << "run\n" << std::flush;
    theirs << "dvdauthor -o disc -T\ngenisoimage -dvd-video -o disc.iso disc\n" << std::flush;
    const std::string what =
        std::to_string(titles) + " x " + std::to_string(minutes) +
        " minutes of 1080p H.264 to a PAL disc with menus and an ISO image, as a ratio to "
        "ffmpeg, dvdauthor and genisoimage";
    Cost cost{};
    Compare(
        what.c_str(),
        [&] { cost = CostOf(ROAD " < " + folder / "ours" + " >/dev/null 2>&1 && rm -r " + folder / "disc"); },
        [&] { Run("bash " + folder / "theirs" + " >/dev/null 2>&1 && rm -r " + folder / "disc"); }, 1);
    std::printf("  its largest process, as a ratio to 1 GB: %.2f\n", cost.megabytes / 1000);
  }
}
