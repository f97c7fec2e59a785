/*
 * Merges chosen streams of a movie into one sequence of frames, ordered by time. Each decoded
 * stream has a lane with a source of its own, while all packets share one source and one lane.
 * ReadFrame fills the empty lanes, then hands out the frame that is due first or that the caller
 * prefers. Seek empties the lanes and starts the sequence anew. The end is reached when no lane
 * has a frame left.
 */
#include "avsrcutils/MultiSource.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/MultiUtils.h"
#include "avsrcutils/SourceHelpers.h"

namespace AVBased {

namespace {

// Subtitles travel as packets in any case: only their writer knows what to make of them.
bool IsReadAsPackets(const SMItemInfo& item) { return item.compress || item.type == stSubtitle; }

// Gives a packet the face of a subtitle frame. It only points to the packet, and the source has a
// single one that it uses again for each packet read.
struct SSubtitleFrame final : ISubtitleFrame {
  int GetTimeStamp() override { return static_cast<int>(packet->GetPresentTimeStamp() / audioTicksPerMs); }
  void SetTimeStamp(int ms) override { packet->SetTimeStamp(ms * audioTicksPerMs, ms * audioTicksPerMs); }
  ICompressedFrame* GetPacket() override { return packet; }

  ICompressedFrame* packet = nullptr;
};

class CMultiSource final : public IAVSource2 {
 public:
  // The streams are checked before a source is opened. If a later step throws, the sources opened
  // so far are released with their lanes.
  CMultiSource(IAVImporter* importer, unsigned movie, std::vector<SMItemInfo> items,
               std::function<void(int)> atEnd)
      : items_(std::move(items)), atEnd_(std::move(atEnd)) {
    const MovieInfo* info =
        GetMovieInfo(importer, static_cast<int>(movie) < 0 ? -1 : static_cast<int>(movie));
    if (!info) Throw(e_General, "No movie found in the source");
    // A negative number asks for a movie by -1; from here on the id of the one that was found is
    // used.
    movie = static_cast<unsigned>(info->id);
    for (const SMItemInfo& item : items_)
      if (const StreamInfo* stream = GetStreamInfo(info, item.id); !stream || stream->type != item.type)
        Throw(e_BadParameter, "Bad stream id");

    std::vector<int> ids;
    for (const SMItemInfo& item : items_) {
      if (IsReadAsPackets(item)) {
        ids.push_back(item.id);
        continue;
      }
      SLane& lane = lanes_.emplace_back();
      // The place in the caller's list, which frames report as their index. items_ is constant, so
      // its elements stay where they are.
      lane.index = static_cast<int>(&item - items_.data());
      // The other kind is switched off, so each source decodes a single stream and can run ahead
      // without the others.
      lane.decoded.reset(importer->CreateRawSource(movie, item.type == stVideo ? item.id : noStream,
                                                   item.type == stAudio ? item.id : noStream));
      if (!lane.decoded) ThrowPending("Can't create source for the movie");
    }
    if (ids.empty()) return;
    packets_.reset(importer->CreateCompressedSource(movie, static_cast<unsigned>(ids.size()), ids.data()));
    if (!packets_) ThrowPending("Can't create source for the movie");
    // A lane without a decoder stands for the packets. There is just one, as their source returns
    // the packets of all these streams in one sequence.
    lanes_.emplace_back();
  }

  void* GetInterface(const char*) override { return nullptr; }

  int Seek(unsigned ms) override {
    time_ = reached_ = static_cast<int>(ms);
    // All bits set marks a fresh start; ReadFrame clears them in halves as each kind of stream
    // delivers.
    flags_ = -1;
    ended_ = false;
    for (SLane& lane : lanes_) {
      // Frames read ahead belong to the old position and would otherwise come out first.
      lane.next = {};
      lane.ended = false;
      if (!(lane.decoded ? lane.decoded->Seek(ms) : packets_->Seek(ms))) return 0;
    }
    return 1;
  }

  int NextFrame() override { return 1; }
  int PreFrame() override { return 0; }
  // Without packets there is at least one decoded lane, because MakeMultiSource refuses an empty
  // list.
  int GetDuration() override { return packets_ ? packets_->GetDuration() : lanes_[0].decoded->GetDuration(); }
  int GetCurTime() override { return time_; }

  int ReadFrame(FrameInfo* frame, DesireType want, int) override {
    return Guard(0, [&] {
      NotNull(frame);
      SLane* due = nullptr;
      // Pairs compare their first part first, and false is less than true: a decoded lane of the
      // wanted kind beats all others, and time decides among equals. With sound due at 100 ms and
      // a picture at 120, a wish for video gets the picture. Packets are not preferred, and
      // dtEither leaves only the time.
      const auto rank = [&](const SLane& lane) {
        const bool wanted = lane.decoded && lane.next.type == (want == dtVideo ? stVideo : stAudio);
        return std::pair(want == dtEither || !wanted, lane.due);
      };
      for (SLane& lane : lanes_) {
        // A lane is filled again only in the call after its frame went out, so the subtitle
        // wrapper still holds its packet while the caller works with it. An ended lane isn't read
        // again.
        if (!lane.next.frame && !lane.ended) lane.ended = !(lane.decoded ? Decode(lane) : ReadPacket(lane));
        // With equal ranks the earlier lane wins.
        if (!lane.ended && (!due || rank(lane) < rank(*due))) due = &lane;
      }
      if (!due) {
        // Gets the latest time that the frames have reached since the last Seek, in ms.
        if (atEnd_) atEnd_(reached_);
        ended_ = true;
        return 0;
      }
      *frame = std::exchange(due->next, {});
      frame->flags = flags_;
      // For a packet this is its decoding time, which can lie before the time it is shown.
      time_ = static_cast<int>(due->due / audioTicksPerMs);
      // The low half stays set up to the first picture after a Seek, the high half up to the first
      // sound. If a picture comes first it carries -1, the first sound then 0xFFFF0000, and later
      // frames 0.
      if (frame->type == stVideo) flags_ &= ~0xFFFF;
      if (frame->type == stAudio) flags_ &= 0xFFFF;
      return 1;
    });
  }

  int Eof() override { return ended_; }
  void Free() override { delete this; }

  void HasAV(bool* video, bool* audio) override {
    if (video) *video = std::ranges::count(items_, stVideo, &SMItemInfo::type) > 0;
    if (audio) *audio = std::ranges::count(items_, stAudio, &SMItemInfo::type) > 0;
  }

  const void* GetCodecExtraData(int id, unsigned* size) override {
    // Set here because nobody else would set it when there is no source of packets.
    if (size) *size = 0;
    return packets_ ? packets_->GetCodecExtraData(id, size) : nullptr;
  }

  bool GetAudioFrameInfo(int id, AudioFrameInfo* info) override {
    return packets_ && packets_->GetAudioFrameInfo(id, info);
  }

  const void* GetCodecExtraDataByIndex(int index, unsigned* size) override {
    return GetCodecExtraData(IdAt(index), size);
  }

  bool GetAudioFrameInfoByIndex(int index, AudioFrameInfo* info) override {
    return GetAudioFrameInfo(IdAt(index), info);
  }

 private:
  // Each reads the file on its own, and one frame ahead.
  struct SLane {
    Owned<IAVSource> decoded;  // null: the lane of the packets
    int index = 0;             // of a decoded stream
    FrameInfo next;
    long long due = 0;  // 100 ns
    bool ended = false;
  };

  int IdAt(int index) const {
    // A wrong index becomes an id that names no stream, instead of a read outside the list.
    return index >= 0 && index < std::ssize(items_) ? items_[static_cast<size_t>(index)].id : noStream;
  }

  bool Decode(SLane& lane) {
    const SMItemInfo& item = items_[static_cast<size_t>(lane.index)];
    IRawAudioFrame* sound = nullptr;
    IRawVideoFrame* picture = nullptr;
    if (!lane.decoded->ReadFrame(&sound, &picture, nullptr, dtEither)) return End(lane.decoded->Eof());
    // A void pointer has to hold exactly the interface that its reader casts back to, hence the
    // casts here and in ReadPacket.
    lane.next = {picture ? static_cast<void*>(picture) : sound, lane.index, item.id, false, 0, item.type};
    lane.due = TimeOf(lane.next);
    // A picture reaches to its end; of sound only the start counts.
    Reach(lane.due + (picture ? picture->GetDuration() * audioTicksPerMs : 0));
    return true;
  }

  bool ReadPacket(SLane& lane) {
    int id = noStream;
    ICompressedFrame* packet = packets_->ReadFrame(&id, nullptr);
    if (!packet) return End(packets_->Eof());
    // The same stream may be wanted decoded as well, so the id alone could pick the wrong item.
    const auto item = std::ranges::find_if(
        items_, [&](const SMItemInfo& one) { return one.id == id && IsReadAsPackets(one); });
    subtitle_.packet = packet;
    void* frame = item->compress ? static_cast<void*>(packet) : static_cast<ISubtitleFrame*>(&subtitle_);
    lane.next = {frame, static_cast<int>(item - items_.begin()), id, item->compress, 0, item->type};
    // Packets are sorted by decoding time, since that is the order a decoder needs. How far the
    // stream reaches depends on when they are shown.
    lane.due = packet->GetDecompressTimeStamp();
    Reach(packet->GetPresentTimeStamp() + packet->GetDuration());
    return true;
  }

  // In decoding order a later packet can end earlier, so the largest time is kept.
  void Reach(long long time) { reached_ = std::max(reached_, static_cast<int>(time / audioTicksPerMs)); }

  static bool End(bool exhausted) {
    // A source returns no frame both at its end and on an error. Only the first may end the lane;
    // otherwise a broken file would pass for a shorter one.
    if (!exhausted) ThrowPending("The source can't be read to its end");
    return false;
  }

  const std::vector<SMItemInfo> items_;
  const std::function<void(int)> atEnd_;
  std::vector<SLane> lanes_;
  Owned<IAVCompressedSource> packets_;
  SSubtitleFrame subtitle_;
  int time_ = 0, reached_ = 0, flags_ = -1;
  bool ended_ = false;
};

}  // namespace

IAVSource2* MakeMultiSource(IAVImporter* importer, unsigned movie, const SMItemInfo* items, unsigned count,
                            std::function<void(int)> atEnd) {
  // GetDuration relies on at least one item. The list is copied below, so the caller's array may
  // go afterwards; the source itself is ended with Free.
  if (!items || count == 0) Throw(e_BadParameter, "No video or audio streams");
  return new CMultiSource(importer, movie, {items, items + count}, std::move(atEnd));
}

}  // namespace AVBased
