#include "Road.h"

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;

namespace {

TEST_F(Road, LeadsFromAFilmToADisc) {
  const std::string film =
      MakeClip("red.mp4", "-f lavfi -i color=red:s=640x360:r=30:d=3 -f lavfi -i sine=d=3 -shortest");
  EXPECT_THAT(
      Walk("standard ntsc\naspect 16:9\nmenu 0\nlabel Summer\ntarget both\nimport " + film + "\nrun\n"),
      EndsWith("\nfinished\n"));
  EXPECT_THAT(
      Read("lsdvd -x '" + Output() + "/Summer.iso' 2>&1"),
      AllOf(HasSubstr("Disc Title: Summer"), HasSubstr("Title: 01, Length: 00:00:03.0"),
            HasSubstr("Format: NTSC, Aspect ratio: 16/9"), HasSubstr("Format: ac3, Frequency: 48000")));
  const QColor seen = Screen(Output() + "/Summer", 1, 1.5, true).pixelColor(512, 288);
  EXPECT_GT(seen.red(), 240);
  EXPECT_LT(seen.green(), 15);
}

}  // namespace
