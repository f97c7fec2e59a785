/*
 * Encodes a piece of film as MPEG-2 so that it comes close to a wanted size and reaches the player
 * in time. Encode makes one attempt with a given coarseness. Learn runs four of them at once to
 * find a starting point, Approach repeats them to narrow the coarseness down, and ToSize blurs the
 * pictures when even that doesn't fit. Every attempt opens its own encoder from the shared pattern
 * and leaves the piece unchanged, so several can run side by side.
 */
#include "media/export/PieceEncoder.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <future>
#include <optional>

#include "media/export/Output.h"

namespace AVBased {

namespace {

// Quantisers up to 31 use the linear scale and coarser ones the second scale, whose last value, 88
// doubled, is the 44 here.
constexpr double finest = 2, coarsest = 44;
constexpr int coarsestLinear = 31;
constexpr double aim = 0.97;                    // of the size asked for
constexpr double flattest = 0.3, steepest = 6;  // that an expectation may be

// MPEG-2 has two scales of quantisers. The second one is coarser at its end, which only snow and the like
// need. These are its values, doubled.
constexpr int secondScale[] = {0,  1,  2,  3,  4,  5,  6,  7,  8,  10, 12, 14, 16, 18, 20,
                               22, 24, 28, 32, 36, 40, 44, 48, 52, 56, 64, 72, 80, 88};

// Finds the first step that is at least as coarse: 35 is looked up as 70 and gives index 26, whose
// 72 stands for 36.
int OnSecondScale(double coarseness) {
  int index = 1;
  while (index < 28 && secondScale[index] < 2 * coarseness) ++index;
  return index;
}

// hh:mm:ss:ff, where ff counts to the next whole rate.
std::string TimeCode(long long picture, AVRational rate) {
  // Rounds up: 30000/1001 gives 30, and 25/1 gives 25, where picture 1000 becomes 00:00:40:00.
  const int perSecond = (rate.num + rate.den - 1) / rate.den;
  const int seconds = static_cast<int>(picture / perSecond);
  char text[32];
  std::snprintf(text, sizeof text, "%02d:%02d:%02d:%02d", seconds / 3600 % 24, seconds / 60 % 60,
                seconds % 60, static_cast<int>(picture % perSecond));
  return text;
}

constexpr double keyWeight = 0.85;  // a whole group is only as fine as its first picture

// out = a quarter, a half and a quarter of three neighbours
void Blur(const uint8_t* before, const uint8_t* at, const uint8_t* after, uint8_t* out, int count) {
  for (int i = 0; i < count; ++i) out[i] = static_cast<uint8_t>((before[i] + 2 * at[i] + after[i] + 2) / 4);
}

// Blurs across and then down, into new frames, since the originals may be needed again. Chroma
// planes are taken as half the width and height.
Piece Soften(const Piece& piece) {
  Piece soft;
  soft.first = piece.first;
  for (const Piece::Picture& picture : piece.pictures) {
    const AVFrame* from = picture.pixels.get();
    AVOwned<AVFrame> to = Take(av_frame_alloc());
    to->format = from->format;
    to->width = from->width;
    to->height = from->height;
    Check(av_frame_get_buffer(to.get(), 0), "Can't encode the film");
    for (int plane = 0; plane < 3; ++plane) {
      const int width = plane ? from->width / 2 : from->width,
                height = plane ? from->height / 2 : from->height;
      std::vector<uint8_t> across(static_cast<size_t>(width * height));
      // Rows beyond the top or bottom repeat the edge row.
      const auto row = [&](int y) { return across.data() + std::clamp(y, 0, height - 1) * width; };
      for (int y = 0; y < height; ++y) {
        const uint8_t* line = from->data[plane] + ptrdiff_t{y} * from->linesize[plane];
        // The copy supplies the first and last columns, which the blur leaves out for want of a
        // neighbour.
        std::copy_n(line, width, row(y));
        Blur(line, line + 1, line + 2, row(y) + 1, width - 2);
      }
      for (int y = 0; y < height; ++y)
        Blur(row(y - 1), row(y), row(y + 1), to->data[plane] + ptrdiff_t{y} * to->linesize[plane], width);
    }
    soft.pictures.push_back({std::move(to), picture.startsGroup});
  }
  return soft;
}

}  // namespace

// Each packet is taken out before the next picture's share comes in. With size 120, fill 40 and
// held 100, a packet of 10 bytes leaves 20, then 60; a second one is 20 bits short and so late.
// Counting goes on from 0, so that held is right for the next piece.
bool PlayerBuffer::Play(const EncodedPiece& piece) {
  bool inTime = true;
  for (const AVOwned<AVPacket>& packet : piece.packets) {
    held -= 8.0 * packet->size;
    inTime = inTime && held >= 0;
    held = std::min(std::max(held, 0.0) + fill, size);
  }
  return inTime;
}

namespace {

// The player is a copy, so a trial doesn't change the caller's buffer.
bool Fits(const EncodedPiece& piece, double bits, PlayerBuffer player) {
  constexpr double largest = 1.02;  // of the size asked for
  return piece.bits <= bits * largest && player.Play(piece);
}

}  // namespace

Expectation CPieceEncoder::Learn(const Piece& piece, double bits) const {
  struct Try {
    double coarseness;
    std::future<double> bits;
  };
  std::vector<Try> tries;
  // The tasks refer to the piece, but copy the coarseness, which changes with the loop. Futures
  // from std::async wait when destroyed, so no task outlives this call even if one throws.
  for (const double coarseness : {2.0, 5.0, 12.0, 30.0})
    tries.push_back({coarseness, std::async(std::launch::async,
                                            [&, coarseness] { return Encode(piece, coarseness).bits; })});
  // In logarithms the size is nearly a straight line from one try to the next.
  const double wanted = std::log(bits * aim);
  // Stays like this if the finest try is already small enough.
  Expectation expected{tries[0].coarseness, 1};
  double finerBits = std::log(tries[0].bits.get());
  for (size_t i = 1; i < tries.size(); ++i) {
    const double coarserBits = std::log(tries[i].bits.get());
    const double apart = std::log(tries[i].coarseness / tries[i - 1].coarseness);
    // The last step that starts too large decides. If 5 gives 8 Mbit, 12 gives 4 and 5.6 are
    // wanted, the steepness is about 0.79 and the coarseness about 7.8. If even 30 is too large,
    // the last line is extended.
    if (finerBits > wanted) {
      expected.steepness = std::clamp((finerBits - coarserBits) / apart, flattest, steepest);
      expected.coarseness = tries[i - 1].coarseness * std::exp((finerBits - wanted) / expected.steepness);
    }
    finerBits = coarserBits;
  }
  return expected;
}

EncodedPiece CPieceEncoder::ToSize(const Piece& piece, double bits, Expectation expected,
                                   const PlayerBuffer& buffer) const {
  EncodedPiece made = Approach(piece, bits, expected, buffer);
  // Snow between two recordings can be too much for the coarsest quantiser.
  Piece soft;
  // Each round blurs the result of the one before. After three the piece is returned even if it
  // still doesn't fit.
  for (int i = 0; i < 3 && !Fits(made, bits, buffer); ++i) {
    soft = Soften(i == 0 ? piece : soft);
    made = Approach(soft, bits, expected, buffer);
  }
  return made;
}

// Narrows the coarseness between the coarsest try that was too large and the finest that fitted,
// guessing each next one from the size it got.
EncodedPiece CPieceEncoder::Approach(const Piece& piece, double bits, Expectation expected,
                                     const PlayerBuffer& buffer) const {
  constexpr double smallest = 0.85;  // of the size asked for
  constexpr int mostTries = 8;
  struct Try {
    double coarseness, bits;  // as logarithms, in which the one is nearly a straight line over the other
  };
  std::optional<Try> tooLarge, fitting;
  EncodedPiece best;
  for (int i = 0; i < mostTries; ++i) {
    const double coarseness = std::clamp(expected.coarseness, finest, coarsest);
    EncodedPiece made = Encode(piece, coarseness);
    const bool fits = Fits(made, bits, buffer);
    // A small result is accepted if it can't be finer, and one that doesn't fit if it can't be
    // coarser.
    const bool isGood = fits ? made.bits >= bits * smallest || coarseness <= finest : coarseness >= coarsest;
    (fits ? fitting : tooLarge) = Try{std::log(coarseness), std::log(made.bits)};
    // A result that doesn't fit is kept only until one fits. Later ones that fit are finer, so
    // they replace the earlier.
    if (fits || !fitting) best = std::move(made);

    if (tooLarge && fitting) {
      const double apart = fitting->coarseness - tooLarge->coarseness;
      expected.steepness = std::clamp((tooLarge->bits - fitting->bits) / apart, flattest, steepest);
    }
    best.learned = {std::exp(fitting ? fitting->coarseness : tooLarge->coarseness), expected.steepness};
    // Both are logarithms: 0.03 means that the two are within about 3% of each other.
    if (isGood || (tooLarge && fitting && fitting->coarseness - tooLarge->coarseness < 0.03)) break;
    const Try& from = fits ? *fitting : *tooLarge;
    // What a player can't take in time must get smaller, whatever its size.
    const double change = std::max((from.bits - std::log(bits * aim)) / expected.steepness, fits ? -9 : 0.05);
    double next = from.coarseness + change;
    // Keeps the next try strictly between the two known ones, so none is repeated.
    if (tooLarge) next = std::max(next, tooLarge->coarseness + 0.01);
    if (fitting) next = std::min(next, fitting->coarseness - 0.01);
    expected.coarseness = std::exp(next);
  }
  return best;
}

EncodedPiece CPieceEncoder::Encode(const Piece& piece, double coarseness) const {
  const AVOwned<AVCodecContext> encoder = Take(avcodec_alloc_context3(pattern_->codec));
  encoder->width = pattern_->width;
  encoder->height = pattern_->height;
  encoder->pix_fmt = pattern_->pix_fmt;
  encoder->framerate = pattern_->framerate;
  encoder->time_base = pattern_->time_base;
  encoder->sample_aspect_ratio = pattern_->sample_aspect_ratio;
  encoder->colorspace = pattern_->colorspace;
  encoder->bit_rate = pattern_->bit_rate;
  encoder->rc_max_rate = pattern_->rc_max_rate;
  encoder->rc_buffer_size = pattern_->rc_buffer_size;
  // The whole piece is weighed afterwards; the encoder would squeeze single pictures, again and again.
  encoder->rc_max_available_vbv_use = 1000;
  encoder->log_level_offset = 100;
  encoder->max_b_frames = pattern_->max_b_frames;
  encoder->gop_size = pattern_->gop_size;
  // Makes the encoder follow the quality set on each frame instead of choosing quantisers for a
  // bit rate.
  encoder->flags = pattern_->flags | AV_CODEC_FLAG_QSCALE;
  encoder->thread_count = 1;
  AVDictionary* options = nullptr;
  // Keeps scene changes from starting groups where the piece has none.
  av_dict_set_int(&options, "sc_threshold", 1000000000, 0);
  av_dict_set(&options, "gop_timecode", TimeCode(piece.first, encoder->framerate).c_str(), 0);
  const bool isLinear = coarseness <= coarsestLinear;
  if (!isLinear) {
    av_dict_set_int(&options, "non_linear_quant", 1, 0);
    // On the second scale quantisers are indices, and 28 is the last.
    encoder->qmax = 28;
  }
  const int opened = avcodec_open2(encoder.get(), nullptr, &options);
  // Freed before the check, which may throw.
  av_dict_free(&options);
  Check(opened, "Can't encode the film");

  EncodedPiece made;
  const auto collect = [&] {
    for (;;) {
      AVOwned<AVPacket> packet = Take(av_packet_alloc());
      const int result = avcodec_receive_packet(encoder.get(), packet.get());
      if (result == AVERROR(EAGAIN) || result == AVERROR_EOF) return;
      Check(result, "Can't encode the film");
      made.bits += 8.0 * packet->size;
      // The encoder counts from 0 within the piece; with first = 300 its third picture gets 302.
      packet->pts += piece.first;
      packet->dts += piece.first;
      packet->duration = 1;
      made.packets.push_back(std::move(packet));
    }
  };
  double rest = 0;  // of the quantisers that had to be rounded
  for (size_t i = 0; i < piece.pictures.size(); ++i) {
    const Piece::Picture& picture = piece.pictures[i];
    // The clone shares the pixels but has its own quality, type and time, as other attempts may be
    // using the same picture.
    const AVOwned<AVFrame> frame = Take(av_frame_clone(picture.pixels.get()));
    const double wanted = coarseness * (picture.startsGroup ? keyWeight : 1) + rest;
    const int quantiser =
        isLinear ? std::max(1, static_cast<int>(std::lround(wanted))) : OnSecondScale(wanted);
    // What rounding took is passed on: 2.4 becomes 2, 3, 2, 3, 2 over five pictures that start no
    // group, which is 2.4 on average.
    rest = wanted - (isLinear ? quantiser : secondScale[quantiser] / 2.0);
    frame->quality = quantiser * FF_QP2LAMBDA;
    frame->pict_type = picture.startsGroup ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_NONE;
    frame->pts = static_cast<int64_t>(i);
    Check(avcodec_send_frame(encoder.get(), frame.get()), "Can't encode the film");
    collect();
  }
  // A null frame makes the encoder give out the pictures it has held back.
  Check(avcodec_send_frame(encoder.get(), nullptr), "Can't encode the film");
  collect();
  return made;
}

}  // namespace AVBased
