/*
 * Turns the name of a studio codec in a track plan into an encoder with its options.
 * ResolveStudioCodec tries one resolver after another until one knows the name. Each compares
 * first and changes the plan only on a match, so an unknown name leaves it untouched. ProRes and
 * DNxHD keep the plan's size and rate and only estimate the bit rate, while the tape and camera
 * formats overwrite all of these through Fix.
 */
#include "media/export/StudioCodecs.h"

#include <cstdio>
#include <map>

namespace AVBased {

namespace {

constexpr double ntsc = 1 / 1.001;

// Chooses the aspect from the plan's old size, so this has to happen before width and height are
// overwritten. 1024x576 counts as wide, since 2048 > 1728, but 720x576 doesn't, since 1440 < 1728.
// Up to 576 lines an aspect that the plan already has is kept; above that it is 16:9 in any case.
void Fix(STrackPlan& track, int width, int height, double rate, int bitRate) {
  const bool wide = track.width * 2 > track.height * 3 || height > 576;
  if (track.aspect.empty() || height > 576) track.aspect = wide ? "16:9" : "4:3";
  track.width = width;
  track.height = height;
  track.frameRate = rate;
  track.bitRate = bitRate;
}

// These codecs take what a picture needs; the rate only tells what to expect.
void Expect(STrackPlan& track, double bitsPerPixel) {
  // In kbit/s: 2.4 bits at 1920x1080 and 25 pictures a second make 124416. Size and rate must be
  // in the plan by now.
  track.bitRate = static_cast<int>(bitsPerPixel * track.width * track.height * track.frameRate / 1000);
}

bool ResolveProRes(STrackPlan& track) {
  // The place in this list is the encoder's profile number, so the order matters. Only the last
  // one has full colour resolution.
  const struct {
    const char* name;
    double bitsPerPixel;
  } profiles[] = {{"Apple ProRes 422(Proxy)", 0.75},
                  {"Apple ProRes 422(LT)", 1.7},
                  {"Apple ProRes 422", 2.4},
                  {"Apple ProRes 422(HQ)", 3.6},
                  {"Apple ProRes 4444", 5.4}};
  for (int i = 0; i < std::ssize(profiles); ++i) {
    if (track.codec != profiles[i].name) continue;
    track.codec = "prores";
    track.options = "profile=" + std::to_string(i) + ":pixel_format=" + (i == 4 ? "yuv444p10" : "yuv422p10");
    Expect(track, profiles[i].bitsPerPixel);
    return true;
  }
  return false;
}

// The codec proper knows two sizes; its successor takes any.
bool ResolveDNxHD(STrackPlan& track) {
  if (track.codec != "Avid DNxHD Codec") return false;
  track.codec = "dnxhd";
  track.options = track.width == 1920 && track.height == 1080  ? "b=120M"
                  : track.width == 1280 && track.height == 720 ? "b=60M"
                                                               : "profile=dnxhr_sq";
  Expect(track, 2.8);
  return true;
}

bool ResolveDV(STrackPlan& track) {
  const struct {
    const char *name, *pixels;
    bool pal;
    int bitRate;
  } formats[] = {{"DV - PAL", "yuv420p", true, 28800},
                 {"DVCPRO - PAL", "yuv411p", true, 28800},
                 {"DV/DVCPRO - NTSC", "yuv411p", false, 28800},
                 {"DVCPRO50 PAL", "yuv422p", true, 57600},
                 {"DVCPRO50 NTSC", "yuv422p", false, 57600}};
  for (const auto& format : formats) {
    if (track.codec != format.name) continue;
    track.codec = "dvvideo";
    // One encoder serves all five; the pixel format and the size tell it which variant to write.
    track.options = std::string("field_order=bb:pixel_format=") + format.pixels;
    Fix(track, 720, format.pal ? 576 : 480, format.pal ? 25 : 30 * ntsc, format.bitRate);
    return true;
  }
  return false;
}

// QuickTime names each format by three letters for the family and one for the raster.
uint32_t CodeOf(const char* family, const std::string& raster, int width) {
  const std::map<std::string, const char*> letters = {
      // the second for 1920 pixels
      {"720p24", "4"},   {"720p25", "5"},   {"720p30", "1"},   {"720p50", "a"},   {"720p60", "9"},
      {"1080p24", "6d"}, {"1080p25", "7e"}, {"1080p30", "8f"}, {"1080i50", "3c"}, {"1080i60", "2b"}};
  const auto found = letters.find(raster);
  // Fix must have set the width before. "XDCAM EX 1080p25" is 1920 wide and takes the second
  // letter of "7e", which makes "xdve"; "HDV 1080i50" is 1440 wide and becomes "hdv3". Rasters of
  // 720 lines have one letter only, which is enough as they are 1280 wide.
  return found == letters.end() ? 0 : MKTAG(family[0], family[1], family[2], found->second[width == 1920]);
}

// A family's name, then lines, scan and rate: "HDV 1080i50".
bool ResolveCamera(STrackPlan& track) {
  // The last space, because families such as "XDCAM HD" contain one themselves.
  const size_t space = track.codec.rfind(' ');
  if (space == std::string::npos) return false;
  const std::string family = track.codec.substr(0, space), raster = track.codec.substr(space + 1);
  int lines = 0, count = 0;
  char scan = 0;
  if (std::sscanf(raster.c_str(), "%4d%c%2d", &lines, &scan, &count) != 3) return false;
  const bool full = lines == 1080, pal = count % 25 == 0;
  // Interlaced names count fields, two to a picture: 1080i50 gives 25 and 1080i60 gives 29.97.
  // Counts that 25 doesn't divide are slowed by 1.001, so 720p60 runs at 59.94.
  const double rate = count * (pal ? 1 : ntsc) / (scan == 'i' ? 2 : 1);
  const std::string fields = scan == 'i' ? "flags=+ildct:field_order=tt" : "field_order=progressive";

  if (family == "DVCPRO HD") {
    track.codec = "dvvideo";
    track.options = fields + ":pixel_format=yuv422p";
    // The codec stores fewer pixels a line than are shown, and for 1080 lines their number depends
    // on the rate.
    Fix(track, !full ? 960 : pal ? 1440 : 1280, lines, rate, 115200);
    return true;
  }
  const struct {
    const char *name, *code, *pixels;
    int fullWidth, bitRate, buffer;
  } families[] = {{"HDV", "hdv", "yuv420p", 1440, full ? 25000 : 18300, 7340032},
                  {"XDCAM HD", "xdv", "yuv420p", 1440, 35000, 7340032},
                  {"XDCAM EX", "xdv", "yuv420p", 1920, 35000, 9781248},
                  {"XDCAM HD422", "xd5", "yuv422p", 1920, 50000, 17825792}};
  for (const auto& known : families) {
    if (family != known.name) continue;
    track.codec = "mpeg2video";
    track.options = fields + ":pixel_format=" + known.pixels + ":bf=2:g=" + (pal ? "12" : "15") +
                    ":maxrate=" + std::to_string(known.bitRate) + "k:bufsize=" + std::to_string(known.buffer);
    Fix(track, full ? known.fullWidth : 1280, lines, rate, known.bitRate);
    // A code that the plan brings along wins. An unknown raster leaves it at 0.
    if (track.fourCC == 0) track.fourCC = CodeOf(known.code, raster, track.width);
    return true;
  }
  return false;
}

}  // namespace

void ResolveStudioCodec(STrackPlan& track) {
  // Each resolver that returns true has set the options, so more can be appended behind a colon.
  if (!ResolveProRes(track) && !ResolveDNxHD(track) && !ResolveDV(track) && !ResolveCamera(track)) return;
  // Editing programs take the colours of high definition for granted.
  if (track.height >= 720) track.options += ":colorspace=bt709:color_primaries=bt709:color_trc=bt709";
}

}  // namespace AVBased
