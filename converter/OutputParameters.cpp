#include "converter/OutputParameters.h"

#include <cmath>
#include <string>
#include <string_view>

#include "platform/FrameHelpers.h"

namespace AVBased {
namespace {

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
  if (!(rate >= 1 && rate <= 120)) return 30;
  const double scaled = rate * 10000;
  const int last = static_cast<int>(scaled) % 10;
  return (last <= 4 ? scaled - last : scaled + 10 - last) / 10000;
}

// These encoders take the display's aspect as a text; the others get a picture of that shape.
bool TakesAspectText(const std::string& codec) {
  constexpr std::string_view listed = "xvid,h264,mpeg1video,mpeg2video,dvvideo,h263,dnxhd";
  return listed.find(codec) != std::string_view::npos || IsProResCodec(codec.c_str());
}

void KeepSourceAspect(IVideoParam* output, const StreamInfo& source) {
  const uint64_t pixelWidth = source.pixelAspect >> 16, pixelHeight = source.pixelAspect & 0xFFFF;
  const bool square = pixelWidth == 0 || pixelHeight == 0;
  const uint64_t width = static_cast<uint64_t>(source.width) * (square ? 1 : pixelWidth);
  const uint64_t height = static_cast<uint64_t>(source.height) * (square ? 1 : pixelHeight);
  if (width == 0 || height == 0) return;

  const char* codec = output->GetCodec();
  if (TakesAspectText(codec ? codec : "")) {
    output->SetAspect((std::to_string(width * 90 / height) + ":90").c_str());
    return;
  }
  const auto w = static_cast<uint64_t>(output->GetWidth()), h = static_cast<uint64_t>(output->GetHeight());
  const bool tooWide = w * height > h * width;
  output->SetWidth(static_cast<int>(tooWide ? h * width / height : w) & ~1);
  output->SetHeight(static_cast<int>(tooWide ? h : w * height / width) & ~1);
  output->SetAspect("");
}

void CompleteVideo(IVideoParam* output, const StreamInfo& source, bool keepAspect) {
  double rate = output->GetFrameRate();
  if (std::abs(rate) < 0.00001)
    rate = source.rateDen != 0 ? static_cast<double>(source.rateNum) / source.rateDen : source.rateNum;
  output->SetFrameRate(RoundedRate(rate));

  if (output->GetWidth() <= 0 || output->GetHeight() <= 0) {
    output->SetWidth(source.width);
    output->SetHeight(source.height);
  }
  const char* aspect = output->GetAspect();
  if (keepAspect && (!aspect || !*aspect)) KeepSourceAspect(output, source);

  if (output->GetBitRate() == 0)
    output->SetBitRate(source.bitRate != 0 ? static_cast<int>(source.bitRate / 1000)
                                           : AVBasedMapBitrateCode(output->GetCodec(), output->GetWidth(),
                                                                   output->GetHeight(), 2));
}

void CompleteAudio(IAudioParam* output, const StreamInfo& source) {
  const auto choose = [](int own, int otherwise) { return own != 0 ? own : otherwise; };
  if (output->GetBitRate() == 0) output->SetBitRate(choose(static_cast<int>(source.bitRate), 128000));
  if (output->GetChannels() == 0) output->SetChannels(choose(source.channels, 2));
  if (output->GetSampleRate() == 0) output->SetSampleRate(choose(source.sampleRate, 44100));
}

}  // namespace

void CompleteProfile(IProfile* profile, const StreamInfo* video, const StreamInfo* audio) {
  ICustomParam* custom = profile->GetCustomParam();
  const bool keepAspect = custom && custom->GetInteger("use_org_video_aspect") != 0;
  if (IVideoParam* output = profile->GetVideoParam(); output && video)
    CompleteVideo(output, *video, keepAspect);
  if (IAudioParam* output = profile->GetAudioParam(); output && audio) CompleteAudio(output, *audio);
}

bool IsProResCodec(const char* codec) {
  for (const std::string_view name : professionalCodecs)
    if (codec && name == codec) return true;
  return false;
}

}  // namespace AVBased
