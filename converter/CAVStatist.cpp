#include "converter/CAVStatist.h"

#include <algorithm>

namespace AVBased {

CAVStatist::CAVStatist(const SMItemInfo* items, int count) {
  for (int i = 0; i < count; ++i) items_.emplace_back().type = items[i].type;
}

StreamStatist* CAVStatist::GetItems(int position) {
  return position >= 0 && position < GetCount() ? &items_[static_cast<size_t>(position)] : nullptr;
}

long long CAVStatist::UpDateStreamStatist(long long, long long ms, int position, StreamType) {
  if (StreamStatist* stream = GetItems(position); stream && ms >= 0) {
    ++stream->frameCount;
    stream->lastTime = stream->lastFrameTime = ms * audioTicksPerMs;
  }
  return 0;
}

const StreamStatist* CAVStatist::Leading() const {
  for (const StreamType type : {stVideo, stAudio})
    if (const auto found = std::ranges::find(items_, type, &StreamStatist::type); found != items_.end())
      return &*found;
  return nullptr;
}

StreamStatist* CAVStatist::Lagging() {
  StreamStatist* last = nullptr;
  for (StreamStatist& stream : items_)
    if (stream.type == stSubtitle && (!last || stream.lastTime < last->lastTime)) last = &stream;
  return last;
}

ICompressedFrame* CAVStatist::Blank(StreamStatist& stream, long long time, int* position, StreamType* type) {
  stream.lastTime = time;
  ++stream.blankCount;
  *position = static_cast<int>(&stream - items_.data());
  *type = stSubtitle;
  blank_.SetTimeStamp(time, time);
  return &blank_;
}

ICompressedFrame* CAVStatist::CheckConstructFrame(int* position, StreamType* type) {
  std::vector<StreamStatist*> subtitles;
  for (StreamStatist& stream : items_)
    if (stream.type == stSubtitle) subtitles.push_back(&stream);
  if (!Leading() || subtitles.empty()) return nullptr;
  const long long now = Leading()->lastTime;
  const auto countOf = [](const StreamStatist* stream) { return static_cast<double>(stream->frameCount); };
  const auto isSparse = [&](const StreamStatist* stream) {  // more than two minutes for each
    return stream->frameCount == 0 || static_cast<double>(now) / (60 * second) / countOf(stream) > 2;
  };
  const auto [fewest, most] = std::ranges::minmax(subtitles, {}, countOf);
  const double few = 0.2 * countOf(most);
  if (subtitles.size() > 1 && !isSparse(most) && countOf(fewest) >= few) return nullptr;

  for (auto stream = subtitles.rbegin(); stream != subtitles.rend(); ++stream)
    if (now - (*stream)->lastTime >= createSubTime_ && (countOf(*stream) < few || isSparse(*stream)))
      return Blank(**stream, now - createSubTime_ / 4, position, type);
  return nullptr;
}

ICompressedFrame* CAVStatist::CheckConstructFrame2(int* position, StreamType* type) {
  const StreamStatist* leading = Leading();
  StreamStatist* lagging = Lagging();
  if (!leading || !lagging || leading->lastTime - lagging->lastTime < 3 * frequency_) return nullptr;
  lagging->lastBlankTime = leading->lastTime - 2 * frequency_;
  return Blank(*lagging, lagging->lastBlankTime, position, type);
}

ICompressedFrame* CAVStatist::CheckConstructFrame3(int* position, StreamType* type, long long limit,
                                                   long long* reference) {
  if (!Leading()) return nullptr;
  *reference = Leading()->lastTime;
  StreamStatist* lagging = Lagging();
  const long long time = *reference - second / 4;
  if (!lagging || *reference - lagging->lastTime < second || time >= limit) return nullptr;
  return Blank(*lagging, time, position, type);
}

}  // namespace AVBased
