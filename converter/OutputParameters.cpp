/*
 * Fills in what a profile leaves open about its streams with what the source tells: size, frame
 * rate, aspect, bit rate, channels and sample rate. CompleteProfile reads the video and audio
 * parameters, completes them and writes them back, while CompleteListedStream changes parameters
 * that its caller has read and will write. The raster is settled before the bit rate, whose
 * fallback depends on the size. Except for a copy, fromSource notes which sizes, bit rates and
 * sound values were taken over.
 */
#include "converter/OutputParameters.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <string_view>

#include "platform/FrameHelpers.h"

namespace AVBased {
namespace {

// IsProResCodec compares whole names, case included, so an entry must be spelt exactly as profiles
// spell it.
constexpr std::string_view professionalCodecs[] = {
    "Apple InterMediate Codec(AIC)",
    "Apple ProRes 422",
    "Apple ProRes 422(HQ)",
    "Apple ProRes 422(LT)",
    "Apple ProRes 422(Proxy)",
    "Apple ProRes 4444",
    "DVCPRO HD 1080i50",
    "DVCPRO HD 1080i60",
    "DVCPRO HD 1080p25",
    "DVCPRO HD 1080p30",
    "DVCPRO HD 720p50",
    "DVCPRO HD 720p60",
    "HDV 1080i50",
    "HDV 1080i60",
    "HDV 1080p24",
    "HDV 1080p25",
    "HDV 1080p30",
    "HDV 720p24",
    "HDV 720p25",
    "HDV 720p30",
    "HDV 720p50",
    "HDV 720p60",
    "DV - PAL",
    "DV/DVCPRO - NTSC",
    "DVCPRO - PAL",
    "DVCPRO50 NTSC",
    "DVCPRO50 PAL",
    "Avid DNxHD Codec",
    "XDCAM EX 1080i50",
    "XDCAM EX 1080i60",
    "XDCAM EX 1080p24",
    "XDCAM EX 1080p25",
    "XDCAM EX 1080p30",
    "XDCAM EX 720p24",
    "XDCAM EX 720p25",
    "XDCAM EX 720p30",
    "XDCAM EX 720p50",
    "XDCAM EX 720p60",
    "XDCAM HD 1080i50",
    "XDCAM HD 1080i60",
    "XDCAM HD 1080p24",
    "XDCAM HD 1080p25",
    "XDCAM HD 1080p30",
    "XDCAM HD422 1080i50",
    "XDCAM HD422 1080i60",
    "XDCAM HD422 1080p24",
    "XDCAM HD422 1080p25",
    "XDCAM HD422 1080p30",
    "XDCAM HD422 720p24",
    "XDCAM HD422 720p25",
    "XDCAM HD422 720p30",
    "XDCAM HD422 720p50",
    "XDCAM HD422 720p60",
};

// Rates with a stray fourth decimal are rounded to three.
double RoundedRate(double rate) {
  // Put as a negation so that a NaN becomes 30 too, like a rate below 1 or above 120.
  if (!(rate >= 1 && rate <= 120)) return 30;
  // 12.0625 is scaled to 120625; its last digit, 5, takes it up to 120630, which is 12.063. A last
  // digit up to 4 is taken off instead. Where that digit is 0 the rate stays as it is, further
  // decimals included.
  const double scaled = rate * 10000;
  const int last = static_cast<int>(scaled) % 10;
  return (last <= 4 ? scaled - last : scaled + 10 - last) / 10000;
}

// These encoders take the display's aspect as a text; the others get a picture of that shape.
constexpr std::string_view takeAspect = "xvid,h264,mpeg1video,mpeg2video,dvvideo,h263,dnxhd";
// For listed streams, in place of takeAspect: it has wvc1 and wmv3 but not dnxhd. Both are
// searched as one text, not name by name.
constexpr std::string_view listedTakeAspect = "xvid,h264,mpeg1video,mpeg2video,dvvideo,h263,wvc1,wmv3";

bool KeepsAspect(IProfile* profile) {
  ICustomParam* custom = profile->GetCustomParam();
  return custom && custom->GetInteger("use_org_video_aspect") != 0;
}

// The pixel counts times the pixel's own aspect, whose width is in the upper 16 bits and height in
// the lower. Only the ratio of the two means anything, and it isn't reduced: 720x576 with pixels
// of 16:15 gives 11520 to 8640, which is 4:3. If either half is 0, pixels count as square.
struct SShape {  // of the display
  explicit SShape(const StreamInfo& source)
      : width(static_cast<uint64_t>(source.width)), height(static_cast<uint64_t>(source.height)) {
    const uint64_t pixelWidth = source.pixelAspect >> 16, pixelHeight = source.pixelAspect & 0xFFFF;
    if (pixelWidth == 0 || pixelHeight == 0) return;
    width *= pixelWidth;
    height *= pixelHeight;
  }

  uint64_t width, height;
};

// As a text, 1920x1080 gives "160:90". Otherwise the output's size is a box that the picture is
// fitted into: for a 640x480 source, 1280x720 is too wide, so the width becomes 720 * 640 / 480 =
// 960. The size never grows, and both sides are made even.
void KeepSourceAspect(SStreamParams& output, const StreamInfo& source, bool asText) {
  const auto [width, height] = SShape(source);
  // Without a known shape the output keeps its own, and the divisions below have no zero to meet.
  if (width == 0 || height == 0) return;
  output.aspect = asText ? std::to_string(width * 90 / height) + ":90" : "";
  if (asText) return;
  const auto w = static_cast<uint64_t>(output.width), h = static_cast<uint64_t>(output.height);
  const bool tooWide = w * height > h * width;
  output.width = static_cast<int>(tooWide ? h * width / height : w) & ~1;
  output.height = static_cast<int>(tooWide ? h : w * height / width) & ~1;
}

// The size alone would squeeze the pictures of tapes and discs, whose pixels aren't square.
void KeepPixelShape(SStreamParams& output, const StreamInfo& source) {
  // Products are compared instead of quotients, so nothing is rounded. For 720x576 with pixels of
  // 16:15, 11520 * 576 differs from 8640 * 720, and the aspect becomes "11520:8640". With square
  // pixels they are equal and it stays empty. A size that the profile named itself is left alone.
  const auto [width, height] = SShape(source);
  const uint64_t columns = static_cast<uint64_t>(source.width), rows = static_cast<uint64_t>(source.height);
  if (output.fromSource & svSize && width * rows != height * columns)
    output.aspect = std::to_string(width) + ":" + std::to_string(height);
}

double RateOf(const StreamInfo& source) {
  // Without a denominator the numerator is the rate itself.
  return source.rateDen != 0 ? static_cast<double>(source.rateNum) / source.rateDen : source.rateNum;
}

void CompleteRaster(SStreamParams& output, const StreamInfo& source) {
  output.frameRate = RoundedRate(std::abs(output.frameRate) < 0.00001 ? RateOf(source) : output.frameRate);
  // Width and height are taken together: a profile with 1280 by 0 gets both from the source, so
  // the two can't come from different shapes.
  if (output.width > 0 && output.height > 0) return;
  output.width = source.width;
  output.height = source.height;
  output.fromSource |= svSize;
}

void CompleteRates(SStreamParams& output, const StreamInfo& source) {
  // The profile's value wins, then the source's, then the fallback. Sound of which nothing is
  // known gets 128000, 2 channels and 44100.
  const auto complete = [&](SourceValues which, int& wanted, int own, int otherwise) {
    if (wanted != 0) return;
    wanted = own != 0 ? own : otherwise;
    output.fromSource |= which;
  };
  if (output.type == stVideo) {
    // The division makes 8000000 into 8000. A source rate below 1000 becomes 0 and so counts as
    // unknown.
    complete(svBitRate, output.bitRate, static_cast<int>(source.bitRate / 1000),
             AVBasedMapBitrateCode(output.codec.c_str(), output.width, output.height, 2));
  } else if (output.type == stAudio) {
    complete(svBitRate, output.bitRate, static_cast<int>(source.bitRate), 128000);
    complete(svChannels, output.channels, source.channels, 2);
    complete(svSampleRate, output.sampleRate, source.sampleRate, 44100);
    output.layout = source.layout;
  }
}

void TakeCodec(SStreamParams& output, const StreamInfo& source) {
  if (!source.codec || !*source.codec)
    Throw(e_MissingStream,
          output.type == stVideo ? "Not supported video codec" : "Not supported audio codec");
  output.codec = source.codec;
}

void CompleteVideo(SStreamParams& output, const StreamInfo& source, Making making, bool keepAspect) {
  // Clearing the rate and one side is enough to make CompleteRaster take the rate and the whole
  // size from the source.
  if (making == Making::Copy) output.frameRate = output.width = 0;
  // Limited here to what RoundedRate accepts, which would otherwise turn 240 into 30 instead of
  // 120.
  if (making == Making::Trim) output.frameRate = std::clamp(RateOf(source), 1.0, 120.0);
  CompleteRaster(output, source);
  // A trimmed film gets its shape as a text even when its pixels are square, such as "1920:1080".
  if (making == Making::Trim && output.aspect.empty()) {
    const auto [width, height] = SShape(source);
    output.aspect = std::to_string(width) + ":" + std::to_string(height);
  }
  if (!output.aspect.empty()) return;
  if (keepAspect)
    KeepSourceAspect(
        output, source,
        takeAspect.find(output.codec) != std::string_view::npos || IsProResCodec(output.codec.c_str()));
  else
    KeepPixelShape(output, source);
}

template <class Param>
void Complete(Param* param, const StreamInfo* source, Making making, bool keepAspect) {
  // A stream that the profile or the source lacks is passed over; LeaveOutMissing has dealt with
  // the output's kind before.
  if (!param || !source) return;
  SStreamParams output = ReadStream(param);
  if (making == Making::Copy || (making == Making::Trim && output.codec.empty())) TakeCodec(output, *source);
  if (output.type == stVideo)
    CompleteVideo(output, *source, making, keepAspect);
  else if (making == Making::Copy)
    output.bitRate = output.channels = output.sampleRate = 0;
  CompleteRates(output, *source);
  if (making == Making::Copy) output.fromSource = 0;  // it is to stay
  WriteStream(param, output);
}

// A film without sound may get a silent one, where the profile says how. Nothing stands for pictures.
void LeaveOutMissing(IProfile* profile, const SSourceStreams& source, Making making) {
  IAudioParam* audio = profile->GetAudioParam();
  const bool describesSound =
      making == Making::Film && audio && audio->GetSampleRate() > 0 && audio->GetChannels() > 0;
  if (source.video && !source.audio && !describesSound) profile->GetFormatParam()->SetKind(okVideoOnly);
  if (source.audio && !source.video) profile->GetFormatParam()->SetKind(okAudioOnly);
}

}  // namespace

void CompleteProfile(IProfile* profile, const SSourceStreams& source, Making making) {
  LeaveOutMissing(profile, source, making);
  Complete(profile->GetVideoParam(), source.video, making, KeepsAspect(profile));
  Complete(profile->GetAudioParam(), source.audio, making, false);
}

void CompleteListedStream(IProfile* profile, SStreamParams& output, const StreamInfo& source,
                          bool forEditing) {
  if (output.language.empty()) output.language = source.language;
  if (output.type == stVideo) {
    CompleteRaster(output, source);
    // An empty name would be found in any text, so it is ruled out first.
    const bool listed =
        !output.codec.empty() && listedTakeAspect.find(output.codec) != std::string_view::npos;
    // An aspect that begins with 0, such as "0:0", counts as open too.
    const bool open = output.aspect.empty() || output.aspect.starts_with('0');
    if (open && KeepsAspect(profile))
      KeepSourceAspect(output, source, listed || forEditing);
    else if (open)
      KeepPixelShape(output, source);
  }
  CompleteRates(output, source);
}

bool IsProResCodec(const char* codec) {
  for (const std::string_view name : professionalCodecs)
    if (codec && name == codec) return true;
  return false;
}

}  // namespace AVBased
