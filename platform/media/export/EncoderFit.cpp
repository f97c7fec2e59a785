#include "media/export/EncoderFit.h"

#include <algorithm>
#include <bit>
#include <span>
#include <tuple>

#include "avsrcutils/CRawAudioFrame.h"
#include "media/export/Encoder.h"

namespace AVBased {

namespace {

// The source's speakers. Where it doesn't tell them they are the usual ones for their number, if there are
// some.
uint64_t SpeakersOf(const STrackPlan& track) {
  if (track.layout != 0) return static_cast<uint64_t>(track.layout);
  if (const long long usual = GetDefaultLayout(static_cast<unsigned>(track.channels)))
    return static_cast<uint64_t>(usual);
  AVChannelLayout layout;
  av_channel_layout_default(&layout, track.channels);
  return layout.order == AV_CHANNEL_ORDER_NATIVE ? layout.u.mask : 0;
}

// Nearest first.
std::vector<int> Near(int wanted, std::span<const int> offered) {
  std::vector<int> near(offered.begin(), offered.end());
  std::ranges::stable_sort(near, {}, [&](int value) { return std::abs(value - wanted); });
  return near;
}

std::vector<int> SampleRates(const AVCodec* codec, const STrackPlan& track) {
  if (!(track.fromSource & svSampleRate)) return {track.sampleRate};
  constexpr int usual[] = {8000,  11025, 12000, 16000, 22050, 24000,  32000,
                           44100, 48000, 64000, 88200, 96000, 176400, 192000};
  std::span<const int> offered = usual;
  const int* const taken = TakenBy(codec).sampleRates;
  if (taken) {
    const int* end = taken;
    while (*end) ++end;
    offered = {taken, end};
  }
  std::vector<int> rates = Near(track.sampleRate, offered);
  if (!taken) rates.insert(rates.begin(), track.sampleRate);
  return rates;
}

// Encoders that list none take any, but the packets of these know only a few. AAC can describe others, in a
// way that hardly any player reads. Opus could also have 5.0 and 6.1, which FFmpeg's encoder mixes up.
std::vector<uint64_t> LayoutsOf(const AVCodec* codec) {
  switch (codec->id) {
    case AV_CODEC_ID_AAC:
      return {AV_CH_LAYOUT_MONO,    AV_CH_LAYOUT_STEREO,       AV_CH_LAYOUT_SURROUND,
              AV_CH_LAYOUT_4POINT0, AV_CH_LAYOUT_5POINT0_BACK, AV_CH_LAYOUT_5POINT1_BACK,
              AV_CH_LAYOUT_7POINT1};
    case AV_CODEC_ID_OPUS:
      return {AV_CH_LAYOUT_MONO, AV_CH_LAYOUT_STEREO,       AV_CH_LAYOUT_SURROUND,
              AV_CH_LAYOUT_QUAD, AV_CH_LAYOUT_5POINT1_BACK, AV_CH_LAYOUT_7POINT1};
    case AV_CODEC_ID_VORBIS:
      return {AV_CH_LAYOUT_MONO,    AV_CH_LAYOUT_STEREO,       AV_CH_LAYOUT_SURROUND,
              AV_CH_LAYOUT_QUAD,    AV_CH_LAYOUT_5POINT0_BACK, AV_CH_LAYOUT_5POINT1_BACK,
              AV_CH_LAYOUT_6POINT1, AV_CH_LAYOUT_7POINT1};
    case AV_CODEC_ID_TTA:
      return {AV_CH_LAYOUT_MONO, AV_CH_LAYOUT_STEREO, AV_CH_LAYOUT_2POINT1, AV_CH_LAYOUT_QUAD,
              AV_CH_LAYOUT_5POINT1_BACK};
    default:
      break;
  }
  std::vector<uint64_t> layouts;
  const auto add = [&](const AVChannelLayout& layout) {
    if (layout.order == AV_CHANNEL_ORDER_NATIVE) layouts.push_back(layout.u.mask);
  };
  if (const AVChannelLayout* layout = TakenBy(codec).layouts) {
    for (; layout->nb_channels > 0; ++layout) add(*layout);
  } else {
    void* at = nullptr;
    while (const AVChannelLayout* layout = av_channel_layout_standard(&at)) add(*layout);
  }
  return layouts;
}

// How many speakers' sound would be mixed with others'. One that the layout lacks is heard from about the
// same place where the resampler puts it into the speaker next to it, or into both beside it, and these have
// nothing else to say.
int CountLost(uint64_t source, uint64_t layout) {
  constexpr struct {
    uint64_t speaker, standIn, before;  // it is put there instead if there is one
  } standIns[] = {{AV_CH_SIDE_LEFT, AV_CH_BACK_LEFT, 0},
                  {AV_CH_SIDE_RIGHT, AV_CH_BACK_RIGHT, 0},
                  {AV_CH_BACK_LEFT, AV_CH_SIDE_LEFT, AV_CH_BACK_CENTER},
                  {AV_CH_BACK_RIGHT, AV_CH_SIDE_RIGHT, AV_CH_BACK_CENTER},
                  {AV_CH_BACK_CENTER, AV_CH_BACK_LEFT | AV_CH_BACK_RIGHT, 0},
                  {AV_CH_BACK_CENTER, AV_CH_SIDE_LEFT | AV_CH_SIDE_RIGHT, AV_CH_BACK_LEFT},
                  {AV_CH_FRONT_CENTER, AV_CH_FRONT_LEFT | AV_CH_FRONT_RIGHT, 0}};
  uint64_t lost = source & ~layout, busy = source & layout;
  for (const auto& [speaker, standIn, before] : standIns) {
    if (!(lost & speaker) || layout & before || (layout & ~busy & standIn) != standIn) continue;
    lost &= ~speaker;
    busy |= standIn;
  }
  return std::popcount(lost);
}

// Those that keep most speakers apart first, and of these the ones with the fewest that stay silent.
std::vector<uint64_t> Layouts(const AVCodec* codec, const STrackPlan& track) {
  const uint64_t source = SpeakersOf(track);
  std::vector<uint64_t> layouts = LayoutsOf(codec);
  if (!(track.fromSource & svChannels))
    std::erase_if(layouts, [&](uint64_t layout) { return std::popcount(layout) != track.channels; });
  std::ranges::stable_sort(layouts, {}, [&](uint64_t layout) {
    return std::tuple(CountLost(source, layout), std::abs(std::popcount(layout) - track.channels),
                      layout != source);
  });
  return layouts;
}

// Whether the encoder opens with the track as it is, or with the nearest bit rate if that may change.
bool OpensAtSomeRate(const AVCodec* codec, STrackPlan& track, std::span<const int> usual) {
  const int wanted = track.bitRate;
  const auto opens = [&](int rate) {
    track.bitRate = rate;
    const AVOwned<AVCodecContext> encoder = Take(avcodec_alloc_context3(codec));
    SetUp(encoder.get(), track);
    AVDictionary* options = nullptr;
    av_dict_parse_string(&options, track.options.c_str(), "=", ":", 0);
    const int result = avcodec_open2(encoder.get(), codec, &options);
    av_dict_free(&options);
    return result >= 0;
  };
  if (opens(wanted)) return true;
  if (track.fromSource & svBitRate && std::ranges::any_of(Near(wanted, usual), opens)) return true;
  track.bitRate = wanted;
  return false;
}

void FitSound(const AVCodec* codec, STrackPlan& track) {
  constexpr int usual[] = {8000,   16000,  24000,  32000,  40000,  48000,  56000,  64000,
                           80000,  96000,  112000, 128000, 144000, 160000, 192000, 224000,
                           256000, 320000, 384000, 448000, 512000, 640000, 768000, 1024000};
  // Bare samples take more than any codec has a use for. Some would spend it all the same.
  constexpr int most = 160000;  // bit/s of a speaker
  if (track.fromSource & svBitRate && track.channels > 0)
    track.bitRate = static_cast<int>(std::min<int64_t>(track.bitRate, int64_t{most} * track.channels));
  const STrackPlan wanted = track;
  for (const uint64_t layout : Layouts(codec, wanted))
    for (const int rate : SampleRates(codec, wanted)) {
      track.layout = static_cast<long long>(layout);
      track.channels = std::popcount(layout);
      track.sampleRate = rate;
      if (OpensAtSomeRate(codec, track, usual)) return;
    }
  track = wanted;  // the encoder will tell why
  if (std::popcount(SpeakersOf(track)) != track.channels) track.layout = 0;
  track.layout = static_cast<long long>(SpeakersOf(track));
}

void FitPictures(const AVCodec* codec, STrackPlan& track) {
  constexpr int usual[] = {36000, 60000, 90000, 120000, 145000, 185000, 220000, 290000};
  const bool isOpen = track.fromSource & svSize;
  const int width = track.width, height = track.height;
  const auto opens = [&](int x, int y) {
    track.width = x;
    track.height = y;
    return OpensAtSomeRate(codec, track, usual);
  };
  if (!isOpen && width % 2 == 0 && height % 2 == 0) return;
  if (opens(width, height) || opens(width & ~1, height & ~1)) return;
  struct SSize {
    int width, height;
  };
  // Of the encoders that know theirs by heart.
  std::vector<SSize> sizes = {{128, 96},  {176, 144},  {352, 288},   {704, 576},  {720, 480},
                              {720, 576}, {1280, 720}, {1408, 1152}, {1920, 1080}};
  std::ranges::sort(
      sizes, {}, [&](SSize size) { return std::abs(size.width - width) + std::abs(size.height - height); });
  if (isOpen && std::ranges::any_of(sizes, [&](SSize size) { return opens(size.width, size.height); })) {
    if (track.aspect.empty()) track.aspect = std::to_string(width) + ":" + std::to_string(height);
    return;
  }
  track.width = width;
  track.height = height;
}

}  // namespace

void FitToEncoder(STrackPlan& track) {
  const bool isSound = track.type == stAudio;
  if (!isSound && track.type != stVideo) return;
  try {
    const AVCodec* codec = FindEncoder(track.codec, isSound ? AVMEDIA_TYPE_AUDIO : AVMEDIA_TYPE_VIDEO);
    if (isSound)
      FitSound(codec, track);
    else
      FitPictures(codec, track);
  } catch (const CBaseException&) {
    // Whoever writes the track learns it. One that is copied needs no encoder.
  }
}

}  // namespace AVBased
