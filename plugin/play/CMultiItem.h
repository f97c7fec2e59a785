#pragma once

#include <map>
#include <optional>
#include <vector>

#include "avsrcutils/CSoundSlice.h"
#include "avsrcutils/CStreamCut.h"
#include "plugin/play/CItemPainter.h"

namespace AVBased {

// An item of a timeline while the streams that its URL lists are read: each cut to the item's span.
class CMultiItem {
 public:
  // Throws an error that names the file. follows: it is not the timeline's first.
  CMultiItem(IAVManager& manager, const SETimeLineItem& item, SimpleEditTimeLineMode mode, bool follows);

  int GetLength() const { return end_ - begin_; }  // ms
  IAVSource2& GetSource() { return *source_; }

  // A frame with the item's edits, stamped from its beginning, valid until the next call. False: the item is
  // over. Throws when reading fails.
  bool Read(FrameInfo& frame, DesireType want, int option);

 private:
  struct Stream {
    StreamType type;
    CStreamCut cut;  // of packets and subtitles
    bool ended = false;
  };

  void Open(IAVManager& manager, const SETimeLineItem& item);
  Stream& StreamAt(int index, StreamType type);
  bool Keeps(FrameInfo& frame);
  bool CutPicture(IRawVideoFrame* picture) const;
  bool HasEnded() const;
  void CheckCopied() const;

  const std::string url_;
  const bool follows_;
  const int begin_;  // ms in the clip
  int end_ = 0;
  Owned<IAVImporter> importer_;
  std::vector<SMItemInfo> list_;  // empty for a timeline, whose own items have lists
  Owned<IAVSource2> source_;
  std::map<int, Stream> streams_;  // by their place in the list
  std::optional<CItemPainter> painter_;
  CSoundSlice slice_;
  bool ending_ = false;  // some stream has reached the end
};

}  // namespace AVBased
