#include "media/export/dvd/GroupWriter.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "media/export/dvd/Headers.h"

namespace AVBased {

namespace {

// ms. A DVD's navigation takes up groups of about half a second, the last one of a film included.
constexpr unsigned longestGroup = 600, shortestGroup = 400;
constexpr int firstGuess = 12;
constexpr int tolerance = 2;  // rungs beside the wanted one: they cost the film hundredths of a dB

double PicturesIn(unsigned ms, const AVCodecContext* film) { return ms * av_q2d(film->framerate) / 1000; }

double PerPicture(const AVCodecContext* film, int64_t rate) {
  return static_cast<double>(rate) / av_q2d(film->framerate);
}

bool LookTheSame(const AVFrame* a, const AVFrame* b) {
  if (a->data[0] == b->data[0]) return true;
  const auto format = static_cast<AVPixelFormat>(a->format);
  for (int plane = 0; plane < 3; ++plane) {
    const auto bytes = static_cast<size_t>(av_image_get_linesize(format, a->width, plane));
    const int rows = a->height >> (plane > 0 ? av_pix_fmt_desc_get(format)->log2_chroma_h : 0);
    for (ptrdiff_t row = 0; row < rows; ++row)
      if (std::memcmp(a->data[plane] + row * a->linesize[plane], b->data[plane] + row * b->linesize[plane],
                      bytes))
        return false;
  }
  return true;
}

bool ShareTheirPixels(const Pictures& a, const Pictures& b) {
  return std::ranges::equal(a, b, [](const auto& x, const auto& y) { return x->data[0] == y->data[0]; });
}

}  // namespace

CGroupWriter::CGroupWriter(CEncoder& encoder, unsigned lookAhead, unsigned threads)
    : encoder_(encoder),
      longest_(static_cast<size_t>(std::lround(PicturesIn(longestGroup, encoder.Get())))),
      shortest_(static_cast<size_t>(std::ceil(PicturesIn(shortestGroup, encoder.Get())))),
      mostWaiting_(std::max(2u, lookAhead / longestGroup)),
      threads_(std::clamp<size_t>(threads, 1, (mostWaiting_ + 1) / 3)),
      player_{static_cast<double>(encoder->rc_buffer_size), PerPicture(encoder.Get(), encoder->rc_max_rate)},
      size_(PerPicture(encoder.Get(), encoder->bit_rate)),
      guess_(firstGuess) {}

void CGroupWriter::Add(const AVFrame* picture, bool isKey) {
  // A still picture is held once, however long it is shown.
  const bool isStill = !collected_.empty() && LookTheSame(collected_.back().get(), picture);
  AVOwned<AVFrame> kept = Take(av_frame_clone(isStill ? collected_.back().get() : picture));
  if (isKey) CloseAll(false);
  collected_.push_back(std::move(kept));
  // Wherever the film ends, what is left can then be divided into groups that are long enough.
  if (collected_.size() == longest_ + 2 * shortest_) Close(longest_, false);
}

void CGroupWriter::End() {
  CloseAll(true);
  for (Group& group : waiting_) Finish(group);
  while (!waiting_.empty()) WriteOldest();
}

void CGroupWriter::CloseAll(bool endsFilm) {
  for (size_t groups = (collected_.size() + longest_ - 1) / longest_; groups > 0; --groups)
    Close(collected_.size() / groups, endsFilm && groups == 1);
}

void CGroupWriter::Close(size_t pictures, bool endsFilm) {
  if (waiting_.size() >= threads_) {
    Group& latest = waiting_[waiting_.size() - threads_];
    Finish(latest);
    guess_ = std::max(size_.GetRung(latest.curve, GetLevel()), latest.curve.GetFinest());
  }
  const auto group = std::make_shared<Pictures>(pictures);
  const auto rest = collected_.begin() + static_cast<ptrdiff_t>(pictures);
  std::move(collected_.begin(), rest, group->begin());
  collected_.erase(collected_.begin(), rest);
  waiting_.push_back({group, endsFilm});
  Start(waiting_.size() - 1, guess_);
  if (!endsFilm && waiting_.size() >= mostWaiting_) WriteOldest();
}

void CGroupWriter::Start(size_t index, int rung) {
  Group& group = waiting_[index];
  group.running = rung;
  // One still group is like the other.
  for (const Group& other : waiting_)
    if (other.tries.contains(rung) && ShareTheirPixels(*other.pictures, *group.pictures)) {
      group.tries[rung] = other.tries.at(rung);
      return;
    }
  group.tries[rung] =
      std::async(std::launch::async, [film = encoder_.Get(), pictures = group.pictures, rung] {
        return EncodeGroup(film, *pictures, Ladder()[static_cast<size_t>(rung)]);
      });
}

void CGroupWriter::Finish(Group& group) {
  const int rung = std::exchange(group.running, -1);
  if (rung < 0) return;
  const Packets& packets = group.tries.at(rung).get();
  CSizeCurve::Size size{0, player_.Load(packets, group.endsFilm)};
  for (const AVOwned<AVPacket>& packet : packets) size.bits += 8.0 * packet->size;
  group.curve.Learn(rung, size);
  if (size.load <= 1) return;
  if (rung == LastRung()) Throw(e_BadParameter, "The pictures are too large for a DVD");
  group.tries.erase(rung);
}

int CGroupWriter::GetLevel() const {
  CSizeControl::Sight sight;
  for (size_t i = 0; i < waiting_.size() && waiting_[i].running < 0; ++i) sight.push_back(&waiting_[i].curve);
  return size_.GetLevel(sight, sight.size() == waiting_.size() && waiting_.back().endsFilm);
}

// The rung of a try that is good enough, or else the one to try.
int CGroupWriter::Choose(const Group& group, int level) const {
  const int planned = size_.GetRung(group.curve, level), wanted = std::max(planned, group.curve.GetFinest());
  // At the film's end nothing follows that could make up for a difference.
  if (waiting_.back().endsFilm) return wanted;
  for (int off = 0; off <= tolerance; ++off)
    for (const int rung : {wanted + off, wanted - off})
      if (rung <= std::max(wanted, planned + tolerance) && group.tries.contains(rung)) return rung;
  return wanted;
}

void CGroupWriter::WriteOldest() {
  Group& oldest = waiting_.front();
  int level = GetLevel();
  while (!oldest.tries.contains(Choose(oldest, level))) {
    // Its neighbours are likely to be off as well, and the other threads have time for them.
    for (size_t i = 0; i < std::min(threads_, waiting_.size()); ++i)
      if (const int rung = Choose(waiting_[i], level); !waiting_[i].tries.contains(rung)) Start(i, rung);
    for (size_t i = 0; i < std::min(threads_, waiting_.size()); ++i) Finish(waiting_[i]);
    level = GetLevel();
  }

  const int rung = Choose(oldest, level);
  const long long first = written_;
  const Packets& packets = oldest.tries.at(rung).get();
  for (const AVOwned<AVPacket>& encoded : packets) {
    const AVOwned<AVPacket> packet = Take(av_packet_clone(encoded.get()));
    MendHeaders(packet.get(), encoder_.Get(), first);
    if (oldest.endsFilm && encoded == packets.back()) EndSequence(packet.get());
    packet->pts += first;
    packet->dts = written_++ - 1;  // a picture early, for the sake of the B pictures
    packet->duration = 1;
    encoder_.Write(packet.get());
  }
  size_.Settle(oldest.curve, rung);
  waiting_.pop_front();
}

}  // namespace AVBased
