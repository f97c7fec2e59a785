#include "avsrcutils/CopyStart.h"

#include <algorithm>
#include <optional>

#include "KavroBased/service/Exception.h"
#include "avsrcutils/MultiUtils.h"
#include "platform/IAVSource2.h"
#include "platform/Owned.h"

namespace AVBased {

namespace {

constexpr int unnoticed = 50;  // ms without a picture

// The last key picture from `from` up to `ms`, in ms. One that comes right behind will do, unless another is
// on screen by then.
std::optional<int> FindKeyPicture(IAVSource2* source, int from, int ms) {
  std::optional<int> key;
  source->Seek(static_cast<unsigned>(from));
  for (FrameInfo frame; source->ReadFrame(&frame, dtEither, -1);) {
    if (frame.type != stVideo) continue;
    if (!frame.compressed) break;  // a timeline that copies none
    const auto time = static_cast<int>(std::max(TimeOf(frame), 0LL) / audioTicksPerMs);
    if (time > ms + unnoticed || (time > ms && key && ms - *key < unnoticed)) break;
    if (static_cast<ICompressedFrame*>(frame.frame)->IsKeyFrame()) key = time;
  }
  return key;
}

}  // namespace

int FindCopyStart(IAVImporter* importer, unsigned movie, int video, int ms) {
  if (ms <= 0) return ms;
  SMItemInfo pictures{video, stVideo, true};
  const Owned<IAVSource2> source(importer->CreateRawSource2(movie, &pictures, 1));
  if (!source || ms >= source->GetDuration()) return ms;
  const int near = std::max(ms - 10000, 0);
  std::optional<int> key = FindKeyPicture(source.get(), near, ms);
  if (!key && near > 0) key = FindKeyPicture(source.get(), 0, ms);
  GetKavroException()->Clear();  // who reads on learns why
  return std::min(key.value_or(ms), ms);
}

}  // namespace AVBased
