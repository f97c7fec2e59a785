#include <cmath>
#include <fstream>

#include "Bench.h"

// bench-picture [FILM...]: how like its film a disc's picture is, against ffmpeg's best in two passes at the
// same size. Films are played one after the other, without loss, on NTSC's raster. Real ones tell the most;
// without any it makes a calm scene and a grainy one.

namespace {

std::string Told(const std::string& command) {
  char line[256] = {};
  std::FILE* pipe = ::popen(command.c_str(), "r");
  const bool told = std::fgets(line, sizeof line, pipe);
  if (::pclose(pipe) != 0 || !told) std::fprintf(stderr, "failed: %s\n", command.c_str()), std::exit(1);
  return line;
}

struct Picture {
  double mean = 0, worst = 0;  // dB
  double kbits = 0;            // a second
};

Picture Measure(const std::string& encoded, const std::string& film) {
  Picture picture;
  const std::string likeness = Told("ffmpeg -nostdin -i " + encoded + " -i " + film +
                                    " -an -lavfi '[0]settb=1,setpts=N[a];[1]settb=1,setpts=N[b];[a][b]psnr'"
                                    " -f null - 2>&1 | grep -o 'average:.*'");
  std::sscanf(likeness.c_str(), "average:%lf min:%lf", &picture.mean, &picture.worst);
  picture.kbits =
      std::stod(Told("ffprobe -v error -select_streams v -show_entries packet=size -of csv=p=0 " + encoded +
                     " | awk '$1 > 0 { bytes += $1; ++count } END { print bytes / count }'")) *
      8 * 30 / 1001;
  return picture;
}

}  // namespace

int main(int argc, char** argv) {
  const CBenchFolder folder;
  std::vector<std::string> inputs;
  for (int i = 1; i < argc; ++i) inputs.push_back(std::string("-i '") + argv[i] + "'");
  if (inputs.empty())
    inputs = {"-f lavfi -i testsrc2=s=720x480:r=30:d=10",
              "-t 3 -f lavfi -i mandelbrot=s=720x480:r=30,noise=c0s=6:c0f=t"};
  std::string join = "ffmpeg -v error", each, all;
  for (size_t i = 0; i < inputs.size(); ++i) {
    const std::string number = std::to_string(i);
    join += " " + inputs[i];
    each += "[" + number + ":v]scale=720:480,setsar=8/9,format=yuv420p[v" + number + "];";
    all += "[v" + number + "]";
  }
  const std::string film = folder / "film.y4m", peer = folder / "peer.mpg";
  Run(join + " -an -lavfi '" + each + all + "concat=n=" + std::to_string(inputs.size()) +
      ",settb=1001/30000,setpts=N' -r 30000/1001 " + film);

  std::printf(
      "quality: mean and worst picture in dB, kbit/s of the pictures; the same of the peer; the "
      "difference\n");
  for (const int quality : {2000, 4000, 6000, 8000, 9000}) {
    std::ofstream(folder / "script")
        << "standard ntsc\naspect 4:3\nmenu 0\ntarget folder\nlabel Bench\nquality " << quality << "\noutput "
        << folder / "disc"
        << "\nimport " << film << "\nrun\n";
    Run(ROAD " < " + folder / "script" + " >/dev/null 2>&1");
    const Picture ours = Measure(folder / "disc/Bench/VIDEO_TS/VTS_01_1.VOB", film);
    Run("rm -r " + folder / "disc");
    // The peer misses its size by some percent, which are worth as much as all that is looked for here.
    Picture theirs;
    double asked = ours.kbits;
    for (int tries = 0; tries < 4 && std::abs(theirs.kbits / ours.kbits - 1) > 0.005; ++tries) {
      for (const char* pass : {"1", "2"})
        Run("ffmpeg -v fatal -y -i " + film + " -target ntsc-dvd -b:v " + std::to_string(asked) +
            "k -bf 2 -mbd rd -trellis 2 -cmp 2 -subcmp 2 -qmin 1 -lmin 1 -threads 1 -passlogfile " +
            folder / "log" + " -pass " + pass + " " + peer);
      theirs = Measure(peer, film);
      asked = std::min(asked * ours.kbits / theirs.kbits, 9000.0);
    }
    std::printf("%d: %.2f %.2f %.0f; %.2f %.2f %.0f; %+.2f dB\n", quality, ours.mean, ours.worst, ours.kbits,
                theirs.mean, theirs.worst, theirs.kbits, ours.mean - theirs.mean);
    std::fflush(stdout);
  }
}
