/*
 * Turns the stream list of a media URL into SMItemInfo records and reads or shifts the time stamps
 * of frames of different kinds. Both URL functions share one parser and differ in how they treat a
 * URL without a list: one fails with -1, the other returns an empty vector. The time functions
 * pick the frame's real interface from its compressed flag and type, because FrameInfo holds only
 * an untyped pointer.
 */
#include "avsrcutils/MultiUtils.h"

#include <algorithm>

#include "KavroBased/Texts.h"
#include "KavroBased/service/Guard.h"
#include "avsrcutils/CSourceURL.h"

namespace AVBased {

namespace {

using namespace KavroBased;

using Query = std::vector<std::pair<std::string, std::string>>;

StreamType TypeOf(const std::string& key) {
  return key == "vstreamid"    ? stVideo
         : key == "astreamid"  ? stAudio
         : key == "subtitleid" ? stSubtitle
                               : stNone;
}

// Entry 0 is movieid, so pairs start at 1: vstreamid=0, compress=0, astreamid=1, compress=1 gives
// {0, stVideo, false} and {1, stAudio, true}. A last key without a partner is dropped, and an
// unknown key still yields an item, of type stNone.
std::vector<SMItemInfo> StreamsOf(const Query& query) {
  std::vector<SMItemInfo> items;
  for (size_t i = 1; i + 1 < query.size(); i += 2)
    items.push_back({StrToInt(query[i].second), TypeOf(query[i].first),
                     query[i + 1].first == "compress" && StrToInt(query[i + 1].second) == 1});
  return items;
}

}  // namespace

int ParserUrlToSMItemInfo(std::string url, SMItemInfo** out) {
  return Guard(-1, [&] {
    const Query query = CSourceURL(url).GetParams();
    if (query.empty()) Throw(e_General, "bad Params");
    if (query.front().first != "movieid") Throw(e_General, "movieID is null");
    const std::vector<SMItemInfo> items = StreamsOf(query);
    // Touched only after the query has passed its checks, so a refused URL leaves the caller's
    // pointer as it was.
    SMItemInfo*& array = *NotNull(out);
    array = new SMItemInfo[items.size()];
    std::ranges::copy(items, array);
    return static_cast<int>(items.size());
  });
}

std::vector<SMItemInfo> StreamsOfURL(const std::string& url) {
  const Query query = CSourceURL(url).GetParams();
  if (query.empty() || query.front().first != "movieid") return {};
  return StreamsOf(query);
}

long long TimeOf(const FrameInfo& frame) {
  if (frame.compressed) return static_cast<ICompressedFrame*>(frame.frame)->GetPresentTimeStamp();
  if (frame.type == stAudio) return static_cast<IRawAudioFrame*>(frame.frame)->GetTimeStamp();
  const int ms = frame.type == stVideo ? static_cast<IRawVideoFrame*>(frame.frame)->GetTimeStamp()
                                       : static_cast<ISubtitleFrame*>(frame.frame)->GetTimeStamp();
  // Pictures and subtitles count in ms and have their own mark for an unknown time. It is
  // translated before scaling, or it would become an ordinary time; 40 ms becomes 400000.
  return ms == noVideoTime ? noAudioTime : ms * audioTicksPerMs;
}

void MoveFrame(const FrameInfo& frame, int ms) {
  // An unknown time stays unknown instead of becoming a number near the mark.
  const auto moved = [&](long long time) { return time == noAudioTime ? time : time + ms * audioTicksPerMs; };
  if (frame.compressed || frame.type == stSubtitle) {
    // A decoded subtitle is shifted through the packet it carries, so it shares the path of
    // compressed frames, where both stamps move together.
    ICompressedFrame* packet = frame.compressed ? static_cast<ICompressedFrame*>(frame.frame)
                                                : static_cast<ISubtitleFrame*>(frame.frame)->GetPacket();
    packet->SetTimeStamp(moved(packet->GetPresentTimeStamp()), moved(packet->GetDecompressTimeStamp()));
  } else if (frame.type == stAudio) {
    auto* sound = static_cast<IRawAudioFrame*>(frame.frame);
    sound->SetTimeStamp(moved(sound->GetTimeStamp()));
  } else if (auto* picture = static_cast<IRawVideoFrame*>(frame.frame);
             picture->GetTimeStamp() != noVideoTime) {
    picture->SetTimeStamp(picture->GetTimeStamp() + ms);
  }
}

}  // namespace AVBased
