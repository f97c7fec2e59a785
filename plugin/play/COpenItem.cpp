/*
 * Opens the clip of one timeline item and sets it up to play from a given offset. The constructor
 * opens the source, the item's replacement sound and the painter; Prepare can then read the first
 * picture ahead. Start may be called repeatedly: it places sound, painter and source, and builds
 * the frame source that GetFrames hands out. Pass relies on what Start has set up. The source's
 * position is shared between Prepare and Start, and used_ records that it may have moved.
 */
#include "plugin/play/COpenItem.h"

#include <algorithm>
#include <string_view>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/SourceHelpers.h"
#include "plugin/edit/MediaFacts.h"
#include "plugin/play/CAccruateTrimedAVSource.h"
#include "plugin/play/Opening.h"

namespace AVBased {

COpenItem::COpenItem(IAVManager& manager, const SETimeLine& timeline, const SETimeLineItem& item,
                     const PlayOptions& options)
    : manager_(manager), item_(item), mode_(timeline.mode), preview_(options.preview) {
  OpenClip(timeline, options);
  // A replacement for the whole timeline takes precedence, so the item's own isn't even opened.
  if (mode_ == tmAudioAndVideo && timeline.replace_audio_source.empty()) OpenReplacement();
  if (mode_ == tmAudioOnly) return;
  painter_.emplace(manager, item, preview_);
  if (timeline.pix_fmt != pfNone) painter_->ScaleTo(timeline.pix_fmt, timeline.width, timeline.height);
  // The option has three states: an unset one equals neither true nor false, and the clip keeps
  // its own choice.
  if (options.threads == false) painter_->DecodeOnOneThread();
}

void COpenItem::OpenClip(const SETimeLine& timeline, const PlayOptions& options) {
  CSourceURL url(item_.source);
  const bool replaced = !timeline.replace_audio_source.empty() || !item_.replace_audio_source.empty();
  if (mode_ == tmAudioOnly) url.SetVideoStreamID(noStream);
  // The clip's own sound is also left out when the item or the timeline brings another.
  if (mode_ == tmVideoOnly || (mode_ == tmAudioAndVideo && replaced)) url.SetAudioStreamID(noStream);
  if (options.threads == true) url.SetParam("usemultithreaddecode", "1");

  GetKavroException()->Clear();
  int movie = 0, video = noStream, audio = noStream;
  const MovieInfo* info = nullptr;
  source_.reset(manager_.CreateSource(url.GetURL().c_str(), item_.source_importer.c_str(), &movie, &video,
                                      &audio, &info));
  if (!source_) ThrowAbout(item_.source, "Can't create IAVSource from file");
  // Missing sound is an error only where sound is all there is; a clip with pictures may be
  // silent.
  if (mode_ == tmAudioOnly && audio == noStream)
    Throw(e_MissingStream, url.GetFilePath() + ": Source file has no audio stream");
  if (mode_ != tmAudioOnly && video == noStream)
    Throw(e_MissingStream, url.GetFilePath() + ": Source file has no video stream");
  if (auto* properties = Ask<IAVSourcePropertySet>(source_.get(), "IAVSourceSetProperty")) {
    if (options.preview) properties->SetProperty(spDesireFromPlayer, 1);
    if (options.threads == false) properties->SetProperty(spMultiThreadedDecoding, 0);
    // A clip whose format isn't known counts as an ordinary one and holds its last picture.
    const bool isTimeline = info && info->format && info->format == std::string_view("qvl");
    if (!isTimeline) properties->SetProperty(spHoldLastPicture, 1);
  }
  if (item_.source_importer == "ImageImporter") Guard([&] { SetImageImporterProperty(); });
  // An open end takes what the clip has left: 10000 ms trimmed at 4000 give 6000, and a start
  // behind the clip's end gives 0.
  if (item_.trim_end == toTheEnd)
    item_.duration =
        static_cast<unsigned>(std::max(source_->GetDuration() - static_cast<int>(item_.trim_start), 0));
}

void COpenItem::OpenReplacement() {
  if (item_.replace_audio_source.empty()) return;
  replacementSource_ = OpenSound(manager_, item_.replace_audio_source, item_.replace_audio_importer);
  if (!replacementSource_ && preview_) return;  // silence: the manager has logged why
  if (!replacementSource_) ThrowAbout(item_.replace_audio_source, "Can't create IAVSource from file");
  // Outside a preview the sound is required, so later read and seek failures throw too.
  replacement_.emplace(!preview_).SetSource(replacementSource_.get(), item_.replace_audio_loop,
                                            item_.replace_audio_trim_start, item_.replace_audio_trim_end, 0,
                                            false);
}

// How long a still picture stays, and how often it comes: as often as the pictures of the title drawn on it.
void COpenItem::SetImageImporterProperty() {
  auto* properties = Ask<IAVSourcePropertySet>(source_.get(), "IAVSourceSetProperty");
  if (!properties) Throw(e_General, "SetImageImporterProperty faild, maybe not image importer");
  // The trimmed part counts as well, since the picture's time runs from its own beginning: a start
  // of 1000 and a duration of 4000 need 5000.
  properties->SetProperty(spPictureDuration, static_cast<int>(item_.trim_start + item_.duration));
  const auto title = std::find_if(item_.video_effects.begin(), item_.video_effects.end(),
                                  [](const tagEffectNode& effect) { return effect.name == "title"; });
  if (title == item_.video_effects.end() || !title->params.contains("titlePath")) return;
  const std::string& path = title->params.at("titlePath");
  if (path.empty()) return;
  const Owned<IAVImporter> importer(manager_.CreateImporterByFile(path.c_str()));
  if (!importer) Throw(e_General, "can not create importer by file:" + path);
  const MovieInfo* movie = importer->GetMovieInfo(0);
  const StreamInfo* video = movie ? GetStreamInfo(movie, GetFirstStreamID(movie, nullptr, stVideo)) : nullptr;
  // A rate of 25/1 gives 40 ms and 30000/1001 gives 33, rounded down. The product is formed in 64
  // bits so that large denominators don't overflow.
  if (video && video->rateNum != 0)
    properties->SetProperty(spPictureInterval, static_cast<int>(1000LL * video->rateDen / video->rateNum));
}

void COpenItem::Prepare() {
  if (mode_ == tmAudioOnly || IsCutByFeatures()) return;
  // Set before the attempt: even if seeking or reading fails, the source may have moved, and Start
  // must seek.
  used_ = true;
  IRawAudioFrame* audio = nullptr;
  IRawVideoFrame* video = nullptr;
  // A failure isn't reported here. It leaves first_ empty, and Start then seeks again and throws
  // if that fails.
  if ((item_.trim_start == 0 || source_->Seek(item_.trim_start)) &&
      source_->ReadFrame(&audio, &video, nullptr, dtVideo) && video)
    first_.reset(video->Clone());
}

void COpenItem::Start(unsigned offset, int at, CReplaceAudioSource* replacement, const SoundFormat& silence) {
  if (replacement_) replacement_->Seek(offset);
  if (painter_) painter_->SeekTo(static_cast<int>(offset));
  // The timeline's sound goes before the item's own.
  if (!replacement && replacement_) replacement = &*replacement_;
  const TrimedClip clip{source_.get(),  item_.source, item_.trim_start + offset,
                        item_.trim_end, at,           static_cast<int>(offset),
                        mode_,          replacement,  silence};
  // Where the clip's time 0 falls on the timeline: at 12000, with a trim of 5000 and an offset of
  // 2000, the clip starts at 7000 and begin_ is 5000.
  begin_ = at - static_cast<int>(clip.start);
  // This way neither seeks here nor takes a picture read ahead, which is why Prepare does nothing
  // for such items.
  if (IsCutByFeatures()) {
    frames_ = Owned<ITrimedAVSource>(
        new CAccruateTrimedAVSource(clip, item_.trim_start_feature, item_.trim_end_feature));
    return;
  }
  // The picture read ahead is the item's first and fits no other offset.
  if (offset != 0) first_.reset();
  // No seek is needed while that picture is held, as the source already stands behind it, nor for
  // an untouched source that starts at 0.
  if (!first_ && (clip.start != 0 || used_) && !source_->Seek(clip.start))
    ThrowAbout(item_.source, "Seeking failed");
  used_ = true;
  Owned<CTrimedAVSource> plain(new CTrimedAVSource(clip));
  if (first_) plain->PushVCachedFrame(first_.release());
  frames_ = std::move(plain);
}

void COpenItem::Pass(int at) {
  auto* properties = Ask<IAVSourcePropertySet>(source_.get(), "IAVSourceSetProperty");
  // An open end is halved before it is narrowed to int. The limit is 1 ms before the item's end.
  const int last = static_cast<int>(std::min(item_.trim_end, toTheEnd / 2)) - 1;
  // Turns timeline time into clip time: with begin_ at 5000 and no lead, 12500 becomes 7500.
  if (properties) properties->SetProperty(spPassed, std::min(at - begin_ - frames_->GetLead(), last));
}

}  // namespace AVBased
