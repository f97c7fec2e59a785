/*
 * Reads one item of a timeline stream by stream, each cut to the item's span and stamped from its
 * beginning. The constructor opens the source, fixes the end of the span, enters the listed
 * streams and seeks to the start. Read then pulls frames, lets Keeps judge and trim them, and has
 * the painter draw decoded pictures. Keeps also notes which streams are over; that state makes
 * Read ask for frames of either kind and tells it when to stop.
 */
#include "plugin/play/CMultiItem.h"

#include <algorithm>
#include <memory>
#include <string_view>

#include "avsrcutils/MultiUtils.h"
#include "avsrcutils/SourceHelpers.h"
#include "plugin/play/Opening.h"

namespace AVBased {

namespace {

// With an end at 5000 ms, a frame at 15001 ms stops the reading even if a stream never showed that
// it had ended.
constexpr int longestLead = 10000;  // ms by which a file holds one stream before the others

// The comparison is exact: a property that can't be read counts as off, and so does "true" or "1".
bool IsOn(IAVManager& manager, const char* property) {
  char value[100] = {};
  unsigned length = sizeof value;
  return manager.GetProperty(property, value, &length) && std::string_view(value) == "TRUE";
}

std::vector<SMItemInfo> ListOf(IAVManager& manager, const std::string& url) {
  SMItemInfo* parsed = nullptr;
  const int count = ParserUrlToSMItemInfo(url, &parsed);
  // Takes over the parser's array at once, so it is freed on the throw below as well.
  const std::unique_ptr<SMItemInfo[]> items(parsed);
  if (count < 1) ThrowAbout(url, "Bad Params");
  std::vector<SMItemInfo> list(parsed, parsed + count);
  // Whoever reads subtitles ahead reads the timeline twice: once for them, once for the rest.
  if (IsOn(manager, "UsePreReadSubtitle")) {
    // Filtering happens before the list goes to the source, so a stream's number is its place in
    // the shortened list for both sides.
    const bool subtitles = IsOn(manager, "ReadSubtitleOnly");
    std::erase_if(list, [&](const SMItemInfo& item) { return (item.type == stSubtitle) != subtitles; });
  }
  return list;
}

}  // namespace

CMultiItem::CMultiItem(IAVManager& manager, const SETimeLineItem& item, SimpleEditTimeLineMode mode,
                       bool follows)
    : url_(item.source), follows_(follows), begin_(static_cast<int>(item.trim_start)) {
  Open(manager, item);
  // The span is never negative: a trim from 5000 to 3000 gives an end of 5000 and a length of 0.
  end_ =
      std::max(item.trim_end == toTheEnd ? source_->GetDuration() : static_cast<int>(item.trim_end), begin_);
  // Listed streams are entered before any frame arrives. HasEnded thus waits for those that
  // haven't shown up yet, and CheckCopied finds an entry for each.
  for (int index = 0; const SMItemInfo& listed : list_) StreamAt(index++, listed.type);
  // One that can't seek is read up to there.
  if (begin_ != 0) source_->Seek(item.trim_start);
  if (mode == tmAudioOnly) return;

  SETimeLineItem edits = item;
  // A crop on any one side drops the padding on all four, in the copy alone.
  if (item.crop_left | item.crop_top | item.crop_right | item.crop_bottom)
    edits.pad_left = edits.pad_top = edits.pad_right = edits.pad_bottom = 0;
  painter_.emplace(manager, edits, false);
  painter_->SeekTo(begin_);
}

void CMultiItem::Open(IAVManager& manager, const SETimeLineItem& item) {
  const std::string& name = item.source_importer;
  importer_ = OpenImporter(&manager, name, CSourceURL(url_).GetFilePath(), [&](bool found) {
    ThrowAbout(url_, found          ? "Open Importer error"
                     : name.empty() ? "Create Importer By File error."
                                    : "Create Importer By ImpName error.");
  });
  const ImporterInfo* info = importer_->GetImporterInfo();
  // For this importer the list stays empty, and Keeps enters the streams as their first frames
  // come.
  if (!info || std::string_view(info->name) != "Tesselin") list_ = ListOf(manager, url_);
  source_.reset(importer_->CreateRawSource2(static_cast<unsigned>(CSourceURL(url_).GetMovieID()),
                                            list_.data(), static_cast<unsigned>(list_.size())));
  if (!source_) ThrowAbout(url_, "Can't create IAVSource from file");
}

CMultiItem::Stream& CMultiItem::StreamAt(int index, StreamType type) {
  // The first call for an index makes the entry; later ones get the same entry with its progress,
  // whatever type they pass.
  Stream& stream = streams_.try_emplace(index, Stream{type, CStreamCut(type, begin_, end_)}).first->second;
  if (follows_ && type == stVideo) stream.cut.BeginAtZero();
  return stream;
}

bool CMultiItem::Read(FrameInfo& frame, DesireType want, int option) {
  while (!HasEnded()) {
    // Near the end frames must come as they are due, or those of the other kind would be left behind; and
    // only so do the streams of a timeline become known in time.
    const bool inOrder = ending_ || list_.empty() || want == dtEither;
    if (!source_->ReadFrame(&frame, inOrder ? dtEither : want, option)) {
      // A failed read is an error unless the source says it is at its end.
      if (!source_->Eof()) ThrowAbout(url_, "Reading failed");
      break;
    }
    // A stream that hasn't reached the end by then has ended before it.
    if (inOrder && TimeOf(frame) / audioTicksPerMs - longestLead > end_) break;
    // A frame outside the span is dropped and the next one tried, so one call may read many
    // frames.
    if (!Keeps(frame)) continue;
    if (painter_ && frame.type == stVideo && !frame.compressed)
      frame.frame = painter_->DrawByStamp(static_cast<IRawVideoFrame*>(frame.frame));
    // Comes after the drawing, because the painter was set to the clip's time and looks up its
    // edits by that stamp. A frame at 7000 ms of an item that begins at 5000 leaves with 2000.
    MoveFrame(frame, -begin_);
    return true;
  }
  CheckCopied();
  return false;
}

// Runs whenever Read finds the item over. A compressed video stream whose cut never began has
// given nothing for a span that isn't empty, which is reported as an error instead of a silent
// loss.
void CMultiItem::CheckCopied() const {
  for (int index = 0; const SMItemInfo& listed : list_)
    if (const Stream& stream = streams_.at(index++);
        listed.type == stVideo && listed.compress && end_ > begin_ && !stream.cut.HasBegun())
      Throw(e_BadParameter, CSourceURL(url_).GetFilePath() + ": " + noKeyPicture);
}

bool CMultiItem::Keeps(FrameInfo& frame) {
  Stream& stream = StreamAt(frame.stream, frame.type);
  bool keeps = false;
  // Packets and subtitles are judged by the stream's own cut, while decoded sound and pictures are
  // trimmed here to the exact span.
  if (frame.compressed || frame.type == stSubtitle) {
    keeps = stream.cut.Keeps(frame);
    stream.ended = stream.cut.HasEnded();
  } else {
    stream.ended = TimeOf(frame) >= end_ * audioTicksPerMs;
    if (frame.type == stAudio)
      frame.frame = slice_.Within(static_cast<IRawAudioFrame*>(frame.frame), begin_, end_);
    keeps = frame.type == stVideo ? CutPicture(static_cast<IRawVideoFrame*>(frame.frame))
                                  : frame.frame != nullptr;
  }
  // Stays set once any stream, subtitles included, has reached the end; from then on Read takes
  // frames of either kind.
  ending_ = ending_ || stream.ended;
  return keeps;
}

bool CMultiItem::CutPicture(IRawVideoFrame* picture) const {
  const int stamp = picture->GetTimeStamp();
  // A picture without a duration counts as 1 ms, or it would never overlap the span.
  const int length =
      static_cast<int>(std::max(picture->GetDuration() * picture->GetDuplicatedCount(nullptr), 1u));
  // With a span of 1000 to 5000, a picture at 980 lasting 40 ms is kept from 1000 to 1020, with a
  // duration of 20.
  const int from = std::max(stamp, begin_), to = std::min(stamp + length, end_);
  if (to <= from) return false;
  if (to - from == length) return true;
  picture->SetTimeStamp(from);
  picture->SetDuration(static_cast<unsigned>(to - from));
  // The new duration covers all repeats that are left, so the count goes back to one.
  picture->SetDuplicatedCount(1, 0);
  return true;
}

// Subtitles may have nothing more to say, so they aren't waited for.
bool CMultiItem::HasEnded() const {
  // Without a known stream other than subtitles the item isn't over, so a timeline with an empty
  // list gets to its first read.
  bool any = false;
  for (const auto& [index, stream] : streams_) {
    if (stream.type == stSubtitle) continue;
    if (!stream.ended) return false;
    any = true;
  }
  return any;
}

}  // namespace AVBased
