/*
 * Turns a time into the picture to be shown then: Show reads on when the time is near the current
 * picture and seeks otherwise, and past the end it holds the last picture. ReadNext sets frame_
 * and its span from from_ to until_, by which the next Show decides whether anything has to be
 * read. Near the end frame_ points to the clone in kept_, elsewhere to the source's own frame.
 */
#include "media/composite/ClipReader.h"

#include <algorithm>
#include <limits>

#include "KavroBased/service/Exception.h"
#include "avsrcutils/CSourceURL.h"
#include "frame/Errand.h"
#include "media/import/Kinds.h"
#include "platform/FrameHelpers.h"
#include "platform/IAVManager.h"

namespace AVBased {

namespace {

constexpr int readOn = 1000;  // ms; further ahead a seek is quicker than reading all that lies between

}  // namespace

ClipReader::ClipReader(IAVManager* manager, const std::string& url) {
  CSourceURL silent(url);
  const std::string importer =
      silent.GetProtocol().empty() ? ImporterFor(silent.GetFilePath().c_str()) : silent.GetProtocol();
  still_ = importer == "ImageImporter" || importer == "SimpleHTMLTextImporter";
  timeline_ = importer == "Tesselin";
  if (!still_) silent.SetAudioStreamID(noStream);
  source_.reset(manager->CreateSource((still_ ? url : silent.GetURL()).c_str(), importer.c_str(), nullptr,
                                      nullptr, nullptr, nullptr));
  if (!source_) ThrowPending("Can't open " + url);
  bool hasPictures = false;
  source_->HasAV(&hasPictures, nullptr);
  if (!hasPictures) Throw(e_MissingStream, "There are no pictures in " + silent.GetFilePath());
  duration_ = source_->GetDuration();
}

int ClipReader::InFilm(int ms, bool loop) const {
  ms = std::max(ms, 0);
  return loop && duration_ > 0 ? ms % duration_ : ms;
}

bool ClipReader::IsNear(int ms, bool loop) const {
  ms = InFilm(ms, loop);
  return frame_ && ms >= from_ && ms - until_ < readOn;
}

bool ClipReader::Show(int ms, bool loop) {
  if (still_) {
    if (frame_) return false;
    source_->Seek(0);
    return ReadNext(false);
  }
  ms = InFilm(ms, loop);
  if (frame_ && ms >= from_ && ms < until_) return false;

  if (!IsNear(ms, loop)) {
    frame_ = nullptr;
    source_->Seek(static_cast<unsigned>(ms));
    // No picture is read yet, so the time itself tells the loop below whether the end is near
    // enough to keep clones.
    until_ = ms;
  }
  while (ReadNext(until_ > duration_ - readOn)) {
    if (CErrand::IsGivenUp()) frame_ = nullptr;  // it may be one on the way there
    if (!frame_) return false;
    if (ms >= until_) continue;
    // The picture found may begin after the time asked for: with 500 asked and 520 found it counts
    // from 500, so that asking for 510 next doesn't seek.
    from_ = std::min(from_, ms);
    return true;
  }
  if (!frame_ && !ReadLast(ms)) return false;
  // Any later time finds this picture still on screen.
  until_ = std::numeric_limits<int>::max();
  return true;
}

// False at the end, where only a picture that was kept is still there.
bool ClipReader::ReadNext(bool keep) {
  IRawAudioFrame* audio = nullptr;
  IRawVideoFrame* video = nullptr;
  while (source_->ReadFrame(&audio, &video, nullptr, dtVideo)) {
    if (!video) continue;
    const unsigned count = std::max(video->GetDuplicatedCount(nullptr), 1u);
    from_ = video->GetTimeStamp();
    // A picture of 40 ms at 1000 that counts three times lasts until 1120.
    until_ = from_ + static_cast<int>(std::max(video->GetDuration(), 1u) * count);
    if (timeline_) PutOnBlack(video);  // a window onto a title shows it as it plays
    if (keep) kept_.reset(video->Clone());
    frame_ = keep ? kept_.get() : video;
    return true;
  }
  if (frame_ != kept_.get()) frame_ = nullptr;
  if (!source_->Eof()) ThrowPending("A clip can't be read");
  return false;
}

// Looks for the last picture from ever earlier times on.
bool ClipReader::ReadLast(int before) {
  before = std::min(before, duration_);
  // For a film of 10000 ms the starts are 9750, 9000, 6000 and 0, so a long last picture is found
  // without reading the whole film at once.
  for (int back = 250;; back *= 4) {
    const int start = std::max(before - back, 0);
    source_->Seek(static_cast<unsigned>(start));
    while (ReadNext(true)) {
    }
    if (frame_ || start == 0) return frame_ != nullptr;
  }
}

}  // namespace AVBased
