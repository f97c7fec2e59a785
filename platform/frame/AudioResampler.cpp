extern "C" {
#include <libavutil/channel_layout.h>
#include <libavutil/opt.h>
#include <libswresample/swresample.h>
}

#include <algorithm>
#include <limits>
#include <memory>
#include <vector>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/CRawAudioFrame.h"
#include "frame/FFmpegFrame.h"
#include "platform/FrameHelpers.h"

using AVBased::CRawAudioFrame;
using AVBased::IRawAudioFrame;
using AVBased::KavroSampleFormat;

namespace {

// Gives the packed kind of each format; Open turns it into the planar one where the input needs
// that. Formats beyond these five end in an exception, so the switch in ApplyVolume needs no case
// for them.
AVSampleFormat ToAVSampleFormat(KavroSampleFormat format) {
  switch (format) {
    case AVBased::sfU8:
      return AV_SAMPLE_FMT_U8;
    case AVBased::sfS16:
      return AV_SAMPLE_FMT_S16;
    case AVBased::sfS32:
      return AV_SAMPLE_FMT_S32;
    case AVBased::sfFloat:
      return AV_SAMPLE_FMT_FLT;
    case AVBased::sfDouble:
      return AV_SAMPLE_FMT_DBL;
    default:
      Throw(e_NotOffered, "Sound in this sample format can't be converted");
  }
}

// Multiplies the distance from silence, in double, and clamps before the cast, so that loud
// samples stop at the limit instead of wrapping round. With uint8_t and a factor of 0.5, 228
// becomes (228 - 128) * 0.5 + 128 = 178.
template <class T>
void Scale(uint8_t* data, size_t bytes, float factor) {
  constexpr bool isFloat = std::is_floating_point_v<T>;
  constexpr double silence = std::is_same_v<T, uint8_t> ? 128 : 0;
  // For floating types numeric_limits::min() is the smallest positive number, not the lowest, so
  // their range is written out.
  constexpr double low = isFloat ? -1 : std::numeric_limits<T>::min();
  constexpr double high = isFloat ? 1 : std::numeric_limits<T>::max();
  T* samples = reinterpret_cast<T*>(data);
  for (size_t i = 0; i < bytes / sizeof(T); ++i)
    samples[i] = static_cast<T>(std::clamp((samples[i] - silence) * factor + silence, low, high));
}

struct EndResampler {
  // swr_free wants the address of a pointer and sets it to null; here that is only the parameter.
  void operator()(SwrContext* context) const { swr_free(&context); }
};

// Keeps one context over all frames of the same kind, because libswresample holds back samples
// between calls when the rate changes. Process reopens it when the input's parameters differ from
// those it was opened for.
class CAudioResampler final : public IAudioResampler {
 public:
  // format_ is made first, so an unsupported format throws before the result frame is built.
  CAudioResampler(KavroSampleFormat format, unsigned rate, unsigned channels, long long layout)
      : format_(ToAVSampleFormat(format)), result_(format, true, true, rate, channels, layout, false) {
    if (rate == 0 || channels == 0 || channels > 64) Throw(e_BadParameter, "Bad sound parameters");
  }

  // Negative factors become 0, which is silence. The factor counts from the next Process on.
  void SetVolume(float factor) override { volume_ = std::max(factor, 0.f); }

  IRawAudioFrame* Process(IRawAudioFrame* frame) override {
    return Guard<IRawAudioFrame*>(nullptr, [&]() -> IRawAudioFrame* {
      const Input input(NotNull(frame));
      if (!resampler_ || !(input == input_)) Open(input);
      std::vector<const uint8_t*> planes;
      unsigned bytes = 0;
      // Packed sound has a single plane, planar sound one for each channel; the first null ends
      // the list.
      while (const uint8_t* plane = frame->GetBuffer(static_cast<unsigned>(planes.size()), &bytes))
        planes.push_back(plane);

      const int count = static_cast<int>(frame->GetSamplesCount());
      // An upper bound that includes samples still held in the context; swr_convert tells below
      // how many there really are.
      const int room = swr_get_out_samples(resampler_.get(), count);
      const size_t sampleBytes =
          size_t{AVBased::SampleFormatBytes[result_.GetSampleFormat()]} * result_.GetChannels();
      // The extra byte keeps the vector from being empty, so data() is a real pointer even with no
      // room. Resizing may move the memory, which is why the result's pointer is set anew for each
      // frame.
      memory_.resize(sampleBytes * static_cast<size_t>(std::max(room, 0)) + 1);
      uint8_t* out = memory_.data();
      const int made = swr_convert(resampler_.get(), &out, room, planes.data(), count);
      if (made < 0) Throw(e_General, "Can't convert the sound");

      bytes = static_cast<unsigned>(sampleBytes * static_cast<size_t>(made));
      // At a volume of 1 the samples stay untouched, so floating ones beyond -1 to 1 are clamped
      // only at other volumes.
      if (volume_ != 1) ApplyVolume(bytes);
      *result_.GetBuffer(0) = {out, bytes};
      result_.SetTimeStamp(frame->GetTimeStamp());
      return &result_;
    });
  }

  void Release() override { delete this; }

 private:
  // The properties of a frame that the context depends on.
  struct Input {
    KavroSampleFormat format = AVBased::sfNone;
    unsigned rate = 0, channels = 0;
    long long layout = 0;
    bool packed = true;

    Input() = default;
    explicit Input(IRawAudioFrame* frame)
        : format(frame->GetSampleFormat()),
          rate(frame->GetSampleRate()),
          channels(frame->GetChannels()),
          layout(frame->GetChannelsLayout()),
          packed(frame->IsPacked()) {}
    // Compares all fields, so one that is added here also makes Process reopen the context.
    bool operator==(const Input&) const = default;
  };

  // Trusts the mask only if it names as many speakers as there are channels. A mask of two
  // speakers on sound with 6 channels is dropped for the usual speakers of 6.
  static AVChannelLayout Layout(unsigned channels, long long mask) {
    if (AVBased::GetLayoutChannels(mask) != static_cast<int>(channels))
      return UsualSpeakers(static_cast<int>(channels));
    AVChannelLayout layout = {};
    av_channel_layout_from_mask(&layout, static_cast<uint64_t>(mask));
    return layout;
  }

  // Sets up a context from the input's kind to that of result_. Options and channel mapping must
  // come before swr_init, which fixes them.
  void Open(const Input& input) {
    AVChannelLayout from = Layout(input.channels, input.layout);
    AVChannelLayout to = Layout(result_.GetChannels(), result_.GetChannelsLayout());
    AVSampleFormat format = ToAVSampleFormat(input.format);
    if (!input.packed) format = av_get_planar_sample_fmt(format);
    SwrContext* made = nullptr;
    const int done = swr_alloc_set_opts2(&made, &to, format_, static_cast<int>(result_.GetSampleRate()),
                                         &from, format, static_cast<int>(input.rate), 0, nullptr);
    // Owned from here on, so that the context is freed whichever step below fails.
    resampler_.reset(made);
    // No speakers are known for some numbers of tracks, as recorders write them: the first two are played.
    static constexpr int firstTwo[] = {0, 1};
    // This is the case for the 9 to 15 channels that UsualSpeakers leaves without an order. The
    // mapping must be static, since the context keeps the pointer and not a copy.
    if (done == 0 && from.order == AV_CHANNEL_ORDER_UNSPEC) {
      av_opt_set_int(made, "used_channel_count", std::size(firstTwo), 0);
      av_opt_set(made, "used_chlayout", "stereo", 0);  // its name since FFmpeg 7
      swr_set_channel_mapping(made, firstTwo);
    }
    // Channels that are mixed into one must not add up to more than it holds.
    if (done < 0 || av_opt_set_double(made, "rematrix_maxval", 1, 0) < 0 || swr_init(made) < 0) {
      // If allocation failed, the condition stopped before it used the null context.
      resampler_.reset();
      Throw(e_BadParameter, "Can't convert the sound");
    }
    // Comes last: after a failure resampler_ is empty, so the next frame tries again whatever
    // input_ says.
    input_ = input;
  }

  // Works on the converted samples, so format_ decides and not the input's format. They are
  // packed, and all channels get the same factor.
  void ApplyVolume(size_t bytes) {
    switch (format_) {
      case AV_SAMPLE_FMT_U8:
        return Scale<uint8_t>(memory_.data(), bytes, volume_);
      case AV_SAMPLE_FMT_S16:
        return Scale<int16_t>(memory_.data(), bytes, volume_);
      case AV_SAMPLE_FMT_S32:
        return Scale<int32_t>(memory_.data(), bytes, volume_);
      case AV_SAMPLE_FMT_FLT:
        return Scale<float>(memory_.data(), bytes, volume_);
      // Only the double format is left here.
      default:
        return Scale<double>(memory_.data(), bytes, volume_);
    }
  }

  const AVSampleFormat format_;
  float volume_ = 1;
  Input input_;
  std::unique_ptr<SwrContext, EndResampler> resampler_;
  std::vector<uint8_t> memory_;
  CRawAudioFrame result_;  // lent out until the next frame
};

}  // namespace

// The two nameless numbers have no effect.
IAudioResampler* CreateAudioResampler(KavroSampleFormat format, unsigned rate, unsigned channels,
                                      long long layout, int, bool littleEndian, int) {
  return Guard<IAudioResampler*>(nullptr, [&]() -> IAudioResampler* {
    if (!littleEndian) Throw(e_NotOffered, "Sound in this byte order can't be converted");
    return new CAudioResampler(format, rate, channels, layout);
  });
}
