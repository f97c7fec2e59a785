/*
 * Turns sound that comes in timed pieces into one stream without gaps. Write converts a piece to
 * packed floats, puts in silence or cuts where its time is off, and appends it to pending_, from
 * whose front EncodeBlocks takes whole blocks. samples_ counts what was appended and so is the
 * track's clock, while encoded_ counts what went to the encoder. End has to come last, since it
 * sends the rest as the final block.
 */
#include "media/export/AudioTrack.h"

#include <algorithm>
#include <cmath>

#include "KavroBased/service/Exception.h"
#include "avsrcutils/CRawAudioFrame.h"

namespace AVBased {

namespace {

constexpr double tolerance = 0.02;  // s that sound may be early or late before it is moved

}  // namespace

CAudioTrack::CAudioTrack(COutput& output, const SStreamParams& wanted)
    : encoder_(FindEncoder(wanted.codec, AVMEDIA_TYPE_AUDIO)) {
  SetUp(encoder_.Get(), wanted);
  encoder_.Open(output, nullptr);

  resampler_.reset(CreateAudioResampler(sfFloat, static_cast<unsigned>(encoder_->sample_rate),
                                        static_cast<unsigned>(wanted.channels), wanted.layout, 1, true, 3));
  if (!resampler_) ThrowPending("Can't convert the sound");
  SwrContext* packer = nullptr;
  // Rate and layout are the same on both sides, so only the sample format changes and each call
  // gives as many samples as it takes.
  swr_alloc_set_opts2(&packer, &encoder_->ch_layout, encoder_->sample_fmt, encoder_->sample_rate,
                      &encoder_->ch_layout, AV_SAMPLE_FMT_FLT, encoder_->sample_rate, 0, nullptr);
  packer_ = Take(packer);
  Check(swr_init(packer), "Can't convert the sound");
}

double CAudioTrack::GetEnd() const { return 1000.0 * static_cast<double>(samples_) / encoder_->sample_rate; }

void CAudioTrack::Write(IRawAudioFrame* frame, double ms) {
  IRawAudioFrame* sound = resampler_->Process(frame);
  if (!sound) ThrowPending("Can't convert the sound");
  const size_t channels = sound->GetChannels();
  size_t skipped = 0;
  // At 48000 Hz up to 960 samples off are let be. For sound at 1000 ms with 47000 samples written,
  // 1000 of silence are put in; with 50000 written, its first 2000 are dropped.
  const double late = ms / 1000 * encoder_->sample_rate - static_cast<double>(samples_);
  // What is allowed at the start would stay for the whole film.
  const double allowed = samples_ == 0 ? 0 : tolerance * encoder_->sample_rate;
  if (late > allowed) FillUntil(ms);
  if (late < -allowed)
    skipped = std::min<size_t>(sound->GetSamplesCount(), static_cast<size_t>(std::lround(-late)));

  unsigned bytes = 0;
  const auto* samples = reinterpret_cast<const float*>(sound->GetBuffer(0, &bytes));
  pending_.insert(pending_.end(), samples + skipped * channels, samples + bytes / sizeof(float));
  samples_ += static_cast<long long>(sound->GetSamplesCount() - skipped);
  EncodeFull();
}

void CAudioTrack::FillUntil(double ms) {
  const auto channels = static_cast<size_t>(encoder_->ch_layout.nb_channels);
  for (long long left = std::llround(ms / 1000 * encoder_->sample_rate) - samples_; left > 0;) {
    // At most a second at a time, so that a long gap doesn't pile up in pending_; resize adds
    // zeros, which are silence.
    const long long step = std::min<long long>(left, encoder_->sample_rate);
    pending_.resize(pending_.size() + static_cast<size_t>(step) * channels);
    samples_ += step;
    left -= step;
    EncodeFull();
  }
}

void CAudioTrack::EncodeBlocks(int count) {
  const size_t values = static_cast<size_t>(count) * static_cast<size_t>(encoder_->ch_layout.nb_channels);
  size_t done = 0;
  // In stereo a block of 1024 is 2048 values: of 5000 pending two blocks go, and 904 values wait
  // for more sound.
  for (; pending_.size() - done >= values; done += values, encoded_ += count) {
    const AVOwned<AVFrame> frame = Take(av_frame_alloc());
    frame->format = encoder_->sample_fmt;
    frame->sample_rate = encoder_->sample_rate;
    frame->nb_samples = count;
    frame->pts = encoded_;
    Check(av_channel_layout_copy(&frame->ch_layout, &encoder_->ch_layout), "Can't encode the sound");
    Check(av_frame_get_buffer(frame.get(), 0), "Can't encode the sound");
    const auto* from = reinterpret_cast<const uint8_t*>(pending_.data() + done);
    Check(swr_convert(packer_.get(), frame->extended_data, count, &from, count), "Can't encode the sound");
    encoder_.Encode(frame.get());
  }
  pending_.erase(pending_.begin(), pending_.begin() + static_cast<ptrdiff_t>(done));
}

void CAudioTrack::End() {
  const auto channels = static_cast<size_t>(encoder_->ch_layout.nb_channels);
  if (!pending_.empty()) {
    // Less than a full block is left here. Silence that fills it up isn't counted in samples_, so
    // GetEnd still tells where the sound ended.
    const bool takesLess =
        encoder_->frame_size <= 0 || encoder_->codec->capabilities & AV_CODEC_CAP_SMALL_LAST_FRAME;
    if (!takesLess) pending_.resize(static_cast<size_t>(encoder_->frame_size) * channels);  // with silence
    EncodeBlocks(static_cast<int>(pending_.size() / channels));
  }
  encoder_.Encode(nullptr);
}

}  // namespace AVBased
