/*
 * Takes generated films, pictures and tones through the program by script and looks at the
 * finished disc from outside: with lsdvd, with frames and volumes from ffmpeg, and with CExplorer
 * for the menus. The sources are plain colours and tones, so the results can be stated as colour
 * names and decibels. Shade turns a point of the screen into such a name. The last test disturbs a
 * run instead, and wants a prompt end, the right message and an empty output folder.
 */
#include "Explorer.h"
#include "Road.h"

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;

namespace {

TEST_F(Road, LeadsFromAFilmToADisc) {
  const std::string film = Film("red");
  EXPECT_THAT(
      Walk("standard ntsc\naspect 16:9\nmenu 0\nlabel Summer\ntarget both\nimport " + film + "\nrun\n"),
      EndsWith("\nfinished\n"));
  // The target "both" leaves an image and a folder: lsdvd reads the image, Screen below the
  // folder.
  EXPECT_THAT(
      Read("lsdvd -x '" + Output() + "/Summer.iso' 2>&1"),
      AllOf(HasSubstr("Disc Title: Summer"), HasSubstr("Title: 01, Length: 00:00:03.0"),
            HasSubstr("Format: NTSC, Aspect ratio: 16/9"), HasSubstr("Format: ac3, Frequency: 48000")));
  const QColor seen = Screen(Output() + "/Summer", 1, 1.5, true).pixelColor(512, 288);
  EXPECT_GT(seen.red(), 240);
  EXPECT_LT(seen.green(), 15);
}

TEST_F(Road, EveryButtonLeadsToWhatItShows) {
  const std::string script = "menu 3\nremark on\nlabel Menus\ntarget folder\nimport " + Film("green") +
                             "\nimport " + Film("blue") + "\ntitle Second\nimport " + Film("yellow") +
                             "\nrun\n";
  ASSERT_THAT(Walk(script), EndsWith("\nfinished\n"));
  const CExplorer disc(Output() + "/Menus", {"green", "blue", "yellow"});
  // A std::set is sorted, so the names stand in alphabetical order, not in that of the titles.
  EXPECT_THAT(disc.films, testing::ElementsAre("blue", "green", "yellow"));
  EXPECT_EQ(disc.pages.size(), 4u);  // main, titles, chapters of the first, remarks
}

// What a point of the screen shows: "red", "grey", "black" and so on.
QString Shade(const QImage& screen, double x, double y) {
  // x and y are shares of the width and height, from 0 to below 1.
  const QColor seen = screen.pixelColor(int(x * screen.width()), int(y * screen.height()));
  const int parts[] = {seen.red(), seen.green(), seen.blue()};
  const auto [least, most] = std::minmax_element(std::begin(parts), std::end(parts));
  // Each channel may be off by less than 50, which leaves room for lossy video but lets no two
  // names overlap. Green is called lime here, since Qt's "green" is only half as bright.
  for (const char* name : {"black", "red", "lime", "blue", "yellow", "cyan", "magenta", "white"}) {
    const QColor pure(name);
    if (std::abs(pure.red() - parts[0]) < 50 && std::abs(pure.green() - parts[1]) < 50 &&
        std::abs(pure.blue() - parts[2]) < 50)
      return name;
  }
  // Reached only if no pure colour fits: (128,126,130) spreads by 4 and is grey, (200,60,60)
  // misses red by 55 and is mixed. A very dark grey such as (40,40,40) has already been called
  // black.
  return *most - *least < 12 ? "grey" : "mixed";
}

TEST_F(Road, EveryEditIsSeenInItsPlace) {
  // Four colours, which are inverted after a second.
  const std::string film = MakeClip(
      "quarters.mkv",
      "-f lavfi -i 'color=red:s=160x120:d=2[a];color=lime:s=160x120:d=2[b];color=blue:s=160x120:d=2[c];"
      "color=yellow:s=160x120:d=2[d];[a][b]hstack[t];[c][d]hstack[u];[t][u]vstack,negate=enable=gte(t\\,1)' "
      "-f lavfi -i sine=d=2 -pix_fmt yuv444p -c:v libx264 -crf 10");
  const std::string white = MakeClip("white.png", "-f lavfi -i color=white:s=8x8 -frames:v 1");
  struct Case {
    std::string edit;
    const char* seen;  // in the middle of each quarter, and there:
    // Where the fifth point lies, for edits that the middles of the quarters wouldn't show.
    double x = 0.25, y = 0.1;
  };
  // The frames are taken half a second in, before the film inverts, so only the trimmed title
  // shows the inverted colours without an effect. A 16:9 picture in 4:3 leaves bars of 12.5% above
  // and below, so the point at 0.1 is black. Without colour, red keeps about 30% brightness and is
  // grey, blue about 11% and counts as black, yellow about 89% and counts as white.
  const Case cases[] = {
      {"deinterlace 1", "red lime blue yellow red"},
      {"trim 1 1 2", "cyan magenta yellow blue cyan"},
      {"crop 1 0 0 160 120", "red red red red red"},
      {"zoom 1 16:9", "red lime blue yellow black"},
      {"mirror 1", "lime red yellow blue lime"},
      {"flip 1", "blue yellow red lime blue"},
      {"effect 1 1", "red lime blue yellow mixed", 0.5, 0.25},
      {"effect 1 3", "grey grey black white grey"},
      {"effect 1 5", "cyan magenta yellow blue cyan"},
      {"saturation 1 -100", "grey grey black white grey"},
      {"brightness 1 80", "mixed mixed mixed yellow mixed"},
      {"contrast 1 -80", "red lime mixed mixed red"},
      {"mark-picture 1 " + white + " 160 120 80 60", "red lime blue yellow white", 0.6, 0.6},
      {"mark-text 1 0 0 60 #FFFFFFFF ██", "white lime blue yellow red", 0.25, 0.45},
  };
  std::string script = "menu 0\nstandard ntsc\naspect 4:3\nlabel Edits\ntarget folder\n";
  for (const Case& c : cases) script += "title \"" + c.edit + "\"\nimport " + film + "\n" + c.edit + "\n";
  ASSERT_THAT(Walk(script + "run\n"), EndsWith("\nfinished\n"));
  int title = 0;
  for (const Case& c : cases) {
    const QImage screen = Screen(Output() + "/Edits", ++title, 0.5, false);
    QStringList seen;
    // Upper left, upper right, lower left, lower right, then the case's own point; the words in
    // seen follow this order.
    for (const auto& [x, y] : {std::pair(0.25, 0.25), {0.75, 0.25}, {0.25, 0.75}, {0.75, 0.75}, {c.x, c.y}})
      seen << Shade(screen, x, y);
    EXPECT_EQ(seen.join(" ").toStdString(), c.seen) << c.edit;
  }
}

TEST_F(Road, SoundsAndSlideshowsPlayAsEdited) {
  const std::string film = Film("red"), loud = MakeClip("loud.wav", "-f lavfi -i sine=d=1,volume=7");
  const std::string red = MakeClip("1.png", "-f lavfi -i color=red:s=72x54 -frames:v 1"),
                    blue = MakeClip("2.png", "-f lavfi -i color=blue:s=72x54 -frames:v 1");
  ASSERT_THAT(
      Walk("menu 0\naspect 4:3\nlabel Sounds\ntarget folder\nimport " + film +
           "\nvolume 1 0.25\ntitle 2\nimport " + film + "\nreplace-audio 1 " + loud +
           " once\ntitle 3\nimport " + film + "\nreplace-audio 1 " + loud + " loop\ntitle 4\nimport " + red +
           "\nimport " + blue + "\nslide 1 3 clock\nslide 2 3 none\ncaption 1 0 0 100 ██\nmusic " + loud +
           " 0 1 0.5\nrun\n"),
      EndsWith("\nfinished\n"));
  // dB; on the disc a film's own tone has -24, the loud one -7.
  const auto volume = [&](int title, const std::string& seconds) {
    // volumedetect reports through ffmpeg's log, at level info and on stderr, hence -v info and
    // 2>&1.
    const std::string told = Read("ffmpeg -v info -i " + Vob(Output() + "/Sounds", title) +
                                  " -vn -af atrim=" + seconds + ",volumedetect -f null - 2>&1");
    const size_t at = told.find("mean_volume: ");
    // 13 is the length of "mean_volume: ". Without a report the result is 0, which none of the
    // checks below accepts.
    return at == std::string::npos ? 0 : std::atof(told.c_str() + at + 13);
  };
  // A quarter of the amplitude is 12 dB less, from -24 to -36; half of it, for the music of title
  // 4, is 6 less, from -7 to -13.
  EXPECT_NEAR(volume(1, "1:2"), -36, 1);
  EXPECT_NEAR(volume(2, "0.2:0.8"), -7, 1);
  // Played once, the sound of one second leaves the rest of the film silent; the loop in title 3
  // is still loud in the third second.
  EXPECT_LT(volume(2, "1.2:2.8"), -80);
  EXPECT_NEAR(volume(3, "2.2:2.8"), -7, 1);
  EXPECT_NEAR(volume(4, "0.2:0.8"), -13, 1);

  const auto shades = [&](double second) {
    const QImage screen = Screen(Output() + "/Sounds", 4, second, false);
    return (Shade(screen, 0.1, 0.1) + " " + Shade(screen, 0.9, 0.9) + " " + Shade(screen, 0.1, 0.9))
        .toStdString();
  };
  EXPECT_EQ(shades(0.5), "lime red red");
  // By then the second picture has fully replaced the first, and the caption has gone with it.
  EXPECT_EQ(shades(4), "blue blue blue");
}

TEST_F(Road, EndsSoonAndTrulyWhateverHappens) {
  const std::string film = Path("film.mkv");
  // Two minutes of film, so that the work is still going on when the deed is done.
  Read("ffmpeg -v error -f lavfi -i testsrc2=s=640x360:r=25:d=120 -c:v libx264 -preset ultrafast " + film);
  const std::string script = "menu 2\nlabel Film\ntarget both\nimport " + film + "\n";
  const auto whenBegun = [&](const std::string& deed) {
    // Waits for the first whole percent of the titles, or for the program to be gone, since
    // otherwise the wait could go on forever. After the deed the program has 60 seconds to end; if
    // it takes longer, "late" gets into what Walk returns.
    return "until grep -q 'titles [1-9]' " + Path("told") + " || ! kill -0 $!; do sleep 0.05; done; " + deed +
           "; timeout 60 tail --pid=$! -f /dev/null || echo late";
  };
  struct Case {
    std::string script, meanwhile;
    const char* end;
  };
  const Case cases[] = {
      {script + "run\n", whenBegun("kill -INT $!"), "cancelled"},
      {script + "run\n", whenBegun("pkill -KILL -P $!"), "error 3"},  // the worker
      {script + "remove " + film + "\nrun\n", "true", "film.mkv is missing"},
  };
  for (const Case& c : cases) {
    const std::string told = Walk(c.script, c.meanwhile);
    EXPECT_THAT(told, AllOf(HasSubstr(c.end), testing::Not(HasSubstr("late"))));
    // Neither a cancelled nor a failed run may leave part of a disc behind.
    EXPECT_EQ(Read("ls -A " + Output()), "") << c.end;
  }
}

}  // namespace
