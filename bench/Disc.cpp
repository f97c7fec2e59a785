#include <fstream>

#include "Bench.h"

// The whole way of a disc, by the program's own classes, against a script as one would write it at first.
int main() {
  const CBenchFolder folder;
  const std::string minute = folder / "minute.mp4", film = folder / "film.mp4";
  MakeFilm(minute, 60);
  Run("ffmpeg -v error -stream_loop 9 -i " + minute + " -c copy " + film);
  for (const int titles : {1, 4}) {
    std::ofstream ours(folder / "ours"), theirs(folder / "theirs");
    ours << "menu 2\noutput " << folder / "disc"
         << "\nlabel Bench\ntarget both\n";
    theirs << "set -e\nexport VIDEO_FORMAT=PAL\ncd " << folder / ""
           << "\n";
    for (int i = 1; i <= titles; ++i) {
      ours << "title " << i << "\nimport " << film << "\n";
      theirs << "ffmpeg -v error -y -i film.mp4 -target pal-dvd film.mpg\ndvdauthor -o disc -t film.mpg\n";
    }
    ours << "run\n" << std::flush;
    theirs << "dvdauthor -o disc -T\ngenisoimage -dvd-video -o disc.iso disc\n" << std::flush;
    const std::string what =
        std::to_string(titles) +
        " x 10 minutes of 1080p H.264 to a PAL disc with menus and an ISO image, as a ratio to "
        "ffmpeg, dvdauthor and genisoimage";
    Compare(
        what.c_str(),
        [&] { Run(ROAD " < " + folder / "ours" + " >/dev/null 2>&1 && rm -r " + folder / "disc"); },
        [&] { Run("bash " + folder / "theirs" + " >/dev/null 2>&1 && rm -r " + folder / "disc"); }, 1);
  }
}
