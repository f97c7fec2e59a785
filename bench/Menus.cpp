#include <fstream>

#include "Bench.h"

// bench-menus [FILM]: what ten menu pages of 30 s add to a disc of seven short titles, against ffmpeg making
// 300 s of DVD. The titles are cut from the film, which should have a DVD's size; without one it makes its
// own.

int main(int argc, char** argv) {
  const CBenchFolder folder;
  const std::string large = folder / "large.mp4", film = argc > 1 ? argv[1] : folder / "film.mp4";
  MakeFilm(large, 12);
  if (argc < 2)
    Run("ffmpeg -v error -i " + large + " -s 720x480 -r 30000/1001 -preset veryfast -b:v 2M " + film);
  Run("ffmpeg -v error -stream_loop -1 -i '" + film + "' -t 300 -c copy " + folder / "long.mp4");

  const auto disc = [&](const std::string& source, const std::string& menu, const std::string& chapters) {
    std::ofstream script(folder / "script");
    script << "standard ntsc\naspect 4:3\ntarget folder\noutput " << folder / "disc"
           << "\n"
           << menu << "\n";
    for (int i = 1; i <= 7; ++i)
      script << "title " << i << "\nimport \"" << source << "\"\ntrim 1 " << i << " " << i + 4
             << "\nchapters " << chapters << "\n";
    script << "run\n" << std::flush;
    return CostOf(ROAD " < " + folder / "script" + " >/dev/null 2>&1 && rm -r " + folder / "disc");
  };
  const auto compare = [&](const std::string& source, const char* name, int chapters) {
    const std::string how = "even " + std::to_string(chapters);
    const Cost with = disc(source, std::string("menu 3\ntemplate ") + name, how),
               without = disc(source, "menu 0", how);
    const Cost peer =
        CostOf("ffmpeg -v error -y -i " + folder / "long.mp4" + " -target ntsc-dvd " + folder / "long.mpg");
    std::printf("%s, %s, %d chapters a title: %.2f, processors %.2f; %.0f MB\n", name,
                source == large ? "1080p films" : "films of DVD size", chapters,
                (with.seconds - without.seconds) / peer.seconds,
                (with.processors - without.processors) / peer.processors, with.megabytes);
    std::fflush(stdout);
  };
  for (const char* name : {"stillwater", "paper-garden", "matinee", "kite-day"}) compare(film, name, 1);
  compare(film, "matinee", 4);
  compare(large, "stillwater", 4);
}
