/*
 * Reads packets ahead and gives those of one stream the time at which their picture is shown. Each
 * such packet goes through the parser for its picture number and then waits, sorted by round and
 * number, until enough others are there to tell which comes first. Read hands packets out in file
 * order, and only once the front one waits no more, so the raw pointers in the map stay valid.
 */
#include "media/import/ShowingOrder.h"

#include <algorithm>

extern "C" {
#include <libavutil/avstring.h>
}

namespace AVBased {

bool CShowingOrder::IsNeeded(const FilmInfo& film, const AVStream* stream) {
  const AVCodecParameters& codec = *stream->codecpar;
  return av_match_name(film.format, "avi,asf,h264,hevc") && codec.video_delay > 0 &&
         (codec.codec_id == AV_CODEC_ID_H264 || codec.codec_id == AV_CODEC_ID_HEVC);
}

CShowingOrder::CShowingOrder(CInput& input, const AVStream* stream)
    : input_(input),
      stream_(stream),
      codec_(Take(avcodec_alloc_context3(nullptr))),
      parser_(av_parser_init(stream->codecpar->codec_id), av_parser_close) {
  if (!parser_ || avcodec_parameters_to_context(codec_.get(), stream->codecpar) < 0) throw std::bad_alloc();
  parser_->flags |= PARSER_FLAG_COMPLETE_FRAMES;
  if (stream->avg_frame_rate.num > 0)
    step_ = std::max<int64_t>(av_rescale_q(1, av_inv_q(stream->avg_frame_rate), stream->time_base), 1);
  // With a delay of 2, a step of 1 and no times in the file, this gives -3: the packets are
  // decoded at -2, -1 and 0, and the third lets the first picture show at 0.
  now_ = -(stream->codecpar->video_delay + 1) * step_;
}

bool CShowingOrder::Read(AVPacket* packet) {
  constexpr size_t mostHeld = 1000;  // only a damaged number makes a picture wait so long
  const auto isWaiting = [&](const auto& entry) { return entry.second == held_.front().get(); };
  while (held_.empty() || std::ranges::any_of(waiting_, isWaiting)) {
    AVOwned<AVPacket> next = Take(av_packet_alloc());
    if (held_.size() < mostHeld && input_.Read(next.get())) {
      held_.push_back(std::move(next));
      if (held_.back()->stream_index == stream_->index) Decode(held_.back().get());
    } else if (held_.empty()) {
      return false;
    } else {
      // At the end of the input, or with too many held, no new packet moves the clock, so it goes
      // on by one step for each picture.
      now_ += step_;
      ShowNext();
    }
  }
  av_packet_unref(packet);
  av_packet_move_ref(packet, held_.front().get());
  held_.pop_front();
  return true;
}

void CShowingOrder::Decode(AVPacket* packet) {
  uint8_t* parsed = nullptr;
  int size = 0;
  av_parser_parse2(parser_.get(), codec_.get(), &parsed, &size, packet->data, packet->size, AV_NOPTS_VALUE,
                   AV_NOPTS_VALUE, -1);
  const int number = parser_->output_picture_number;
  // A key picture whose number doesn't rise opens a new round, which sorts behind whatever still
  // waits from the last one.
  const bool anew = packet->flags & AV_PKT_FLAG_KEY && number <= highest_;
  round_ += anew;
  highest_ = anew ? number : std::max(highest_, number);
  waiting_.emplace(std::pair(round_, number), packet);
  now_ = packet->dts = packet->dts == AV_NOPTS_VALUE ? now_ + step_ : packet->dts;
  if (std::ssize(waiting_) > stream_->codecpar->video_delay) ShowNext();
}

void CShowingOrder::ShowNext() {
  waiting_.begin()->second->pts = now_;
  waiting_.erase(waiting_.begin());
}

}  // namespace AVBased
