/*
 * Delivers a film's sound from a chosen time on as 16-bit blocks of one rate and channel count.
 * Read takes decoded blocks, has Convert resample them into samples_, and cuts off what lies
 * before start_. Times come from counting samples since begin_, and the decoder's stamps only
 * reset that count when they differ too much. Seek sets the start and makes the next block begin a
 * new count.
 */
#include <algorithm>
#include <cstdlib>

#include "KavroBased/service/Exception.h"
#include "frame/FFmpegFrame.h"
#include "media/import/Readers.h"

namespace AVBased {

namespace {

// Stamps are rounded to ms, and here and there one is a whole block off. Behind a seek, where the first may
// be, the later ones correct it; in running sound only a longer gap counts.
constexpr int64_t roundingGap = ticksPerSecond / 100, blockGap = ticksPerSecond * 45 / 1000;

bool SameFormat(const AVFrame* a, const AVFrame* b) {
  return a->format == b->format && a->sample_rate == b->sample_rate &&
         av_channel_layout_compare(&a->ch_layout, &b->ch_layout) == 0;
}

struct Layout {
  AVChannelLayout layout;
  explicit Layout(int channels) : layout(UsualSpeakers(channels)) {}
  ~Layout() { av_channel_layout_uninit(&layout); }
};

}  // namespace

CAudioReader::CAudioReader(std::shared_ptr<const FilmInfo> film, size_t stream)
    : film_(std::move(film)),
      stream_(film_->streams[stream]),
      decoder_(film_, stream, false),
      input_(Take(av_frame_alloc())),
      frame_(sfS16, true, true, static_cast<unsigned>(stream_.sampleRate),
             static_cast<unsigned>(stream_.channels), 0, false) {}

void CAudioReader::Seek(int ms) {
  start_ = ms * audioTicksPerMs;
  decoder_.Seek(start_);
  // A negative count makes the next block's stamp the new origin, whatever it is.
  count_ = -1;
  delivered_ = false;
}

int64_t CAudioReader::TimeOf(int64_t sample) const {
  // Computed from the whole count, so that rounding doesn't add up from block to block.
  return begin_ + av_rescale(std::max<int64_t>(sample, 0), ticksPerSecond, stream_.sampleRate);
}

IRawAudioFrame* CAudioReader::Read() {
  while (const AVFrame* sound = decoder_.Next()) {
    const int count = Convert(sound);
    if (count <= 0) continue;
    const int64_t time = decoder_.GetTime();
    // Until something was delivered, 10 ms of difference is enough to start counting anew; after
    // that it takes more than 45 ms.
    if (count_ < 0 || std::abs(time - TimeOf(count_)) > (delivered_ ? blockGap : roundingGap)) {
      begin_ = time;
      count_ = 0;
    }
    const int64_t first = count_;
    // Counted before a block may be dropped, as the time of the later ones depends on it.
    count_ += count;
    // At 48000 Hz, with the start at 1000 ms and the count begun at 980 ms, sample 960 is the
    // first wanted: a first block of 1024 loses 960 and delivers 64.
    const int64_t wanted = av_rescale(start_ - begin_, stream_.sampleRate, ticksPerSecond);
    const int64_t skipped = std::clamp<int64_t>(wanted - first, 0, count);
    if (skipped == count) continue;
    const unsigned sampleBytes = static_cast<unsigned>(stream_.channels) * 2;
    *frame_.GetBuffer(0) = {reinterpret_cast<uint8_t*>(samples_.data()) + skipped * sampleBytes,
                            static_cast<unsigned>(count - skipped) * sampleBytes};
    // Rounding could put the first sample just before the start that was asked for.
    frame_.SetTimeStamp(std::max(TimeOf(first + skipped), start_));
    delivered_ = true;
    // The frame points into samples_, which the next Read overwrites.
    return &frame_;
  }
  return nullptr;
}

// Returns the samples a channel. Films change rate and channels on their way; what is delivered does not.
int CAudioReader::Convert(const AVFrame* sound) {
  // The converter is kept while the format stays the same; input_ holds no sound, only the format
  // that it was made for.
  if (!converter_ || !SameFormat(sound, input_.get())) {
    Layout usual(sound->ch_layout.nb_channels), output(stream_.channels);
    // Without a known speaker order, the usual one for that number of channels is assumed.
    const bool known = sound->ch_layout.order != AV_CHANNEL_ORDER_UNSPEC;
    if (known) av_channel_layout_copy(&usual.layout, &sound->ch_layout);
    AVChannelLayout& from = usual.layout;
    // With equal channel counts the output takes over the input's layout, so nothing is mixed
    // between channels.
    AVChannelLayout& to = from.nb_channels == stream_.channels ? from : output.layout;
    SwrContext* made = nullptr;
    int error =
        swr_alloc_set_opts2(&made, &to, AV_SAMPLE_FMT_S16, stream_.sampleRate, &from,
                            static_cast<AVSampleFormat>(sound->format), sound->sample_rate, 0, nullptr);
    // Owned before the errors are checked, so that a failed one is freed too. The reset below lets
    // the next call try again.
    converter_.reset(made);
    if (error >= 0) error = swr_init(made);
    if (error < 0) {
      converter_.reset();
      ThrowAV(film_->path, error);
    }
    av_frame_unref(input_.get());
    input_->format = sound->format;
    input_->sample_rate = sound->sample_rate;
    av_channel_layout_copy(&input_->ch_layout, &sound->ch_layout);
    frame_.UpdateSampleRateChannels(
        static_cast<unsigned>(stream_.sampleRate), static_cast<unsigned>(stream_.channels),
        to.order == AV_CHANNEL_ORDER_NATIVE ? static_cast<long long>(to.u.mask) : 0);
  }
  // An upper limit that includes what the converter still holds from earlier blocks; the real
  // count is what swr_convert returns.
  const int room = swr_get_out_samples(converter_.get(), sound->nb_samples);
  if (room <= 0) return 0;
  samples_.resize(
      std::max(samples_.size(), static_cast<size_t>(room) * static_cast<size_t>(stream_.channels)));
  auto* to = reinterpret_cast<uint8_t*>(samples_.data());
  return swr_convert(converter_.get(), &to, room, const_cast<const uint8_t**>(sound->extended_data),
                     sound->nb_samples);
}

}  // namespace AVBased
