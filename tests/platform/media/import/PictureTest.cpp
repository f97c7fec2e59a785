/*
 * Compares decoded pictures with known answers, plane by plane. The answers come from ffmpeg's own
 * conversion, from a pattern that has to repeat, from counting white samples, or from an ordinary
 * film of the same colour. Each test makes its clips, opens them with OpenSource and looks
 * straight into the buffers of the frames, so rows have to be stepped through by stride and not by
 * their visible width.
 */
#include <array>
#include <cstring>
#include <fstream>

#include "Clips.h"

using namespace AVBased;

// The ffmpeg program tells what each picture should look like: upright, in BT.601 and limited range.
TEST(FFImporter, ShowsPicturesUprightAndInTheirColours) {
  const std::string bars = "-f lavfi -i smptehdbars=s=160x96:d=0.2:r=25 ";
  const std::string plain = MakeClip("plain.mp4", bars + "-pix_fmt yuv420p -c:v libx264");
  // The scale filter changes the numbers and setparams with the output options writes down which
  // matrix and range they follow. Both are needed: with the mark alone the film would be described
  // wrongly, and with the scaling alone the reader could not know what to undo.
  const std::string matrix = "scale=out_color_matrix=", marked = ",setparams=colorspace=";
  // The last clip has an alpha of zero everywhere in a format whose fourth byte is not used, so
  // its colours must come out as if that byte were not there.
  const std::string clips[] = {
      TurnedClip("turned-90.mp4", plain, 90),
      TurnedClip("turned-180.mp4", plain, 180),
      TurnedClip("turned-270.mp4", plain, 270),
      MakeClip("hd.mkv", bars + "-vf " + matrix + "bt709" + marked +
                             "bt709 -colorspace bt709 -pix_fmt yuv420p -c:v ffv1"),
      MakeClip("full.mkv",
               bars + "-vf " + matrix + "bt601:out_range=pc" + marked +
                   "smpte170m:range=pc -colorspace smpte170m -color_range pc -pix_fmt yuv420p -c:v ffv1"),
      MakeClip("full-hd.mkv",
               bars + "-vf " + matrix + "bt709:out_range=pc" + marked +
                   "bt709:range=pc -colorspace bt709 -color_range pc -pix_fmt yuv444p -c:v ffv1"),
      MakeClip("ten.mkv", bars + "-vf " + matrix + "bt2020" + marked +
                              "bt2020nc -colorspace bt2020nc -pix_fmt yuv420p10 -c:v ffv1"),
      MakeClip("rgb.mkv", bars + "-pix_fmt bgr0 -c:v ffv1"),
      MakeClip("unused-byte.avi", bars + "-vf format=bgra,colorchannelmixer=aa=0 -c:v rawvideo"),
  };
  for (const std::string& path : clips) {
    SCOPED_TRACE(path);
    // The raw file holds the three planes one after another without padding. The loops below read
    // it in that same order, one byte for each visible sample.
    const std::string truth = MakeClip(
        std::filesystem::path(path).stem().string() + ".yuv",
        "-i " + path +
            " -frames:v 1 -vf scale=out_color_matrix=bt601:out_range=tv:flags=accurate_rnd -pix_fmt yuv420p");
    const Owned<IAVSource> source = OpenSource(path);
    ASSERT_TRUE(source);
    IRawAudioFrame* audio;
    IRawVideoFrame* video;
    ASSERT_TRUE(source->ReadFrame(&audio, &video, nullptr, dtVideo));
    std::ifstream wanted(truth, std::ios::binary);
    for (unsigned plane = 0; plane < 3; ++plane) {
      unsigned rowBytes, stride, rows;
      const uint8_t* data = video->GetBuffer(plane, &rowBytes, &stride, &rows);
      // Counts samples that are off by more than 3, and fewer than one in eight may be. For a luma
      // plane of 160 by 96 that is fewer than 1920 of 15360.
      int different = 0;
      for (unsigned y = 0; y < rows; ++y)
        for (unsigned x = 0; x < rowBytes; ++x)
          different += std::abs(data[size_t(y) * stride + x] - wanted.get()) > 3;
      // Chroma at the edges of bars depends on how it is averaged.
      EXPECT_LT(different, int(rowBytes * rows / 8)) << "plane " << plane;
    }
    // Nothing may be left over, or the frame was smaller than the picture ffmpeg made.
    EXPECT_EQ(wanted.peek(), EOF);
  }
}

// Processors share a tall picture, and each begins the pattern of rounding anew.
TEST(FFImporter, FineAndTallPicturesHaveNoSeams) {
  // Brightness depends on the column alone, so every row holds the same values. A step of 3 in 12
  // bits is less than a fifth of a step in 8 bits, and it is the rounding pattern that makes
  // neighbouring rows differ.
  const Owned<IAVSource> source = OpenSource(
      MakeClip("tall.mkv",
               "-f lavfi -i color=s=256x1200:d=0.1,format=yuv420p12,geq=1024+3*X:2000+3*X:2000+3*X -c:v ffv1 "
               "-colorspace smpte170m"));
  IRawAudioFrame* audio;
  IRawVideoFrame* video = nullptr;
  ASSERT_TRUE(source->ReadFrame(&audio, &video, nullptr, dtVideo) && video);
  for (unsigned plane = 0; plane < 3; ++plane) {
    // The pattern repeats after 8 rows, so each row must equal the one 8 above it. If a
    // processor's share began at a row that is no multiple of 8, the comparison would fail at that
    // seam.
    constexpr unsigned pattern = 8;
    unsigned bytes, stride, rows;
    const uint8_t* data = video->GetBuffer(plane, &bytes, &stride, &rows);
    for (unsigned y = pattern; y < rows; ++y)
      ASSERT_EQ(std::memcmp(data + y * stride, data + (y - pattern) * stride, bytes), 0) << plane << " " << y;
  }
}

// A phone that is turned during a call, a broadcast that goes from one programme to the next.
TEST(FFImporter, FitsPicturesOfAnotherShapeBetweenBars) {
  const auto part = [](const std::string& size, const std::string& shape) {
    return MakeClip(size + "-" + shape + ".m2v",
                    "-f lavfi -i color=white:d=0.2:s=" + size + " -aspect " + shape);
  };
  // The shape is that of the picture on the screen, not of its samples, so 80x120 shown as 4:3
  // still fills 160 by 120. A 16:9 picture 160 wide would be 90 high, of which 88 rows are
  // expected, and the upright 3:4 one gets 88 columns in the same way.
  const struct {
    std::string size, shape;
    int columns, rows;  // that are white
  } cases[] = {{"160x120", "4:3", 160, 120},
               {"320x240", "4:3", 160, 120},
               {"80x120", "4:3", 160, 120},
               {"160x120", "16:9", 160, 88},
               {"120x160", "3:4", 88, 120}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.size + " " + c.shape);
    const std::string second = part(c.size, c.shape), film = second + ".joined.m2v";
    std::ofstream joined(film);
    // The first shape fills a long stretch, so that the source is opened for 160x120 and the other
    // shape comes as a change on the way.
    for (int i = 0; i < 40; ++i) joined << std::ifstream(part("160x120", "4:3")).rdbuf();
    // The stream stays open while the film is read, so without the flush its last part could still
    // be missing from the file.
    joined << std::ifstream(second).rdbuf() << std::flush;
    const Owned<IAVSource> source = OpenSource(film);
    IRawAudioFrame* audio;
    IRawVideoFrame* video;
    std::pair<int, int> white;
    while (source->ReadFrame(&audio, &video, nullptr, dtVideo)) {
      unsigned stride;
      const uint8_t* data = video->GetBuffer(0, nullptr, &stride, nullptr);
      // Starts anew for each frame, so that after the loop it describes the last one, which has
      // the second shape. Row 60 and column 80 cross in the middle, and black in limited range is
      // 16, well below the 30 that counts as white.
      white = {};
      for (unsigned x = 0; x < 160; ++x) white.first += data[60 * stride + x] > 30;
      for (unsigned y = 0; y < 120; ++y) white.second += data[y * stride + 80] > 30;
    }
    EXPECT_EQ(white, std::pair(c.columns, c.rows));
  }
}

// A phone's film for bright screens must not look pale on others.
TEST(FFImporter, ShowsHighDynamicRangeAsOrdinaryFilm) {
  const std::string colour = "-f lavfi -i color=0xC0A080:s=64x64:d=0.2,format=gbrp ";
  // Takes one sample of each plane at column 16 and row 16, which lies inside the halved chroma
  // planes as well. If no frame came, the sample stays at zeros and the comparisons fail without
  // touching a null pointer.
  const auto middle = [](const std::string& path) {
    const Owned<IAVSource> source = OpenSource(path);
    IRawAudioFrame* audio;
    IRawVideoFrame* video = nullptr;
    EXPECT_TRUE(source->ReadFrame(&audio, &video, nullptr, dtVideo));
    std::array<int, 3> sample{};
    for (unsigned plane = 0; video && plane < 3; ++plane) {
      unsigned stride;
      const uint8_t* data = video->GetBuffer(plane, nullptr, &stride, nullptr);
      sample[plane] = data[16 * stride + 16];
    }
    return sample;
  };
  const std::array<int, 3> ordinary = middle(MakeClip("ordinary.mkv", colour + "-c:v ffv1"));
  // The pictures are always made with the BT.2020 matrix, and only the mark in the stream is
  // changed afterwards. A missing, reserved or impossible mark must therefore lead to the same
  // colours as the right one.
  const std::string told = "9", untold = "2", reserved = "3", gbr = "0";  // of the matrix
  for (const auto& [curve, code] : {std::pair("arib-std-b67", "18"), {"smpte2084", "16"}})
    for (const std::string& matrix : {told, untold, reserved, gbr}) {
      // With npl=203 the white of the ordinary film is put at 203 candelas in the bright one.
      // Turned back, each plane has to come within 8 of the plain clip.
      const std::array<int, 3> bright = middle(
          MakeClip(curve + matrix + ".mp4",
                   colour +
                       "-vf setparams=colorspace=gbr:color_primaries=bt709:color_trc=iec61966-2-1:range=pc,"
                       "zscale=m=2020_ncl:p=2020:r=tv:npl=203:t=" +
                       curve + ",format=yuv420p10 -c:v libx264 -bsf:v h264_metadata=colour_primaries=9:" +
                       "transfer_characteristics=" + code + ":matrix_coefficients=" + matrix));
      for (size_t i = 0; i < 3; ++i)
        EXPECT_NEAR(bright[i], ordinary[i], 8) << curve << " matrix " << matrix << " plane " << i;
    }

  // A sky of up to 1000 candelas stays blue, and darker than the clouds in it.
  const std::array<int, 3> sky =
      middle(MakeClip("sky.mkv",
                      "-f lavfi -i color=0xA0C8FF:s=64x64:d=0.2,format=gbrp -vf "
                      "setparams=colorspace=gbr:color_primaries=bt709:color_trc=bt709:range=pc,"
                      "zscale=m=2020_ncl:p=2020:r=tv:npl=1000:t=smpte2084,format=yuv420p10 -c:v ffv1 "
                      "-colorspace bt2020nc -color_trc smpte2084"));
  // White in limited range has a luma of 235 and a chroma of 128. If the bright colour were simply
  // cut off at the top it would drift towards these, so the luma must stay under 200 and the blue
  // difference above 150.
  EXPECT_LT(sky[0], 200);
  EXPECT_GT(sky[1], 150);
}
