/*
 * Collects pictures into pieces, encodes them on threads of their own and joins the results in
 * order on the caller's thread. Add cuts only where a group starts, Dispatch plans a piece's size
 * and starts its job, and Join checks the oldest result against the player's real buffer and hands
 * what was learned to pieces started later. End has to follow the last picture, as it writes the
 * unfinished piece and the waiting jobs.
 */
#include "media/export/CPieceWriter.h"

#include <algorithm>

namespace AVBased {

namespace {

constexpr size_t pieceLength = 48;  // pictures at least: opening an encoder takes as long as some of them

double PictureBits(const AVCodecContext* encoder, int64_t rate) {
  // 6000000 bits a second at 25 pictures a second make 240000 a picture.
  return static_cast<double>(rate) / av_q2d(encoder->framerate);
}

}  // namespace

CPieceWriter::CPieceWriter(CEncoder& encoder, int64_t bitRate, unsigned threads)
    : output_(encoder),
      encoder_(encoder.Get()),
      threads_(threads),
      size_(PictureBits(encoder.Get(), bitRate), PictureBits(encoder.Get(), encoder->rc_max_rate)),
      player_{double(encoder->rc_buffer_size), PictureBits(encoder.Get(), encoder->rc_max_rate),
              0.75 * encoder->rc_buffer_size} {}

void CPieceWriter::Add(const AVFrame* picture, bool startsGroup) {
  std::vector<Piece::Picture>& pictures = next_->pictures;
  if (startsGroup && !pictures.empty()) {
    if (!learned_) expected_ = encoder_.Learn(*next_, size_.Plan(static_cast<int>(pictures.size())));
    learned_ = true;
    if (pictures.size() >= pieceLength) Dispatch();
  }
  next_->pictures.push_back({Take(av_frame_clone(picture)), startsGroup});
}

void CPieceWriter::Dispatch() {
  const std::shared_ptr<const Piece> piece = next_;
  const double bits = size_.Plan(static_cast<int>(piece->pictures.size()));
  next_ = std::make_shared<Piece>();
  next_->first = piece->first + static_cast<long long>(piece->pictures.size());
  // The real buffer is known only once the pieces before are joined, so the job assumes a half
  // full one.
  const PlayerBuffer buffer{player_.size, player_.fill, player_.size / 2};
  // As the last member jobs_ is destroyed first, and its futures wait for their threads while
  // encoder_ still exists.
  jobs_.push_back(
      {piece, bits, std::async(std::launch::async, [this, piece, bits, buffer, expected = expected_] {
         return encoder_.ToSize(*piece, bits, expected, buffer);
       })});
  while (jobs_.size() > threads_) Join();
}

void CPieceWriter::Join() {
  Job& job = jobs_.front();
  EncodedPiece encoded = job.encoded.get();
  PlayerBuffer after = player_;
  if (!after.Play(encoded)) {
    // The pieces before have left the player with less than was expected.
    encoded = encoder_.ToSize(*job.piece, job.bits, encoded.learned, player_);
    // The second try starts from the real buffer again, not from the copy that the first was
    // played on.
    after = player_;
    after.Play(encoded);
  }
  player_ = after;
  expected_ = encoded.learned;
  size_.Settle(job.bits, encoded.bits);
  for (AVOwned<AVPacket>& packet : encoded.packets) output_.Write(packet.get());
  jobs_.pop_front();
}

void CPieceWriter::End() {
  if (!next_->pictures.empty()) Dispatch();
  while (!jobs_.empty()) Join();
}

}  // namespace AVBased
