#include "plugin/play/COpenItem.h"

#include <algorithm>
#include <string_view>

#include "KavroBased/Texts.h"
#include "KavroBased/service/Guard.h"
#include "avsrcutils/CSourceURL.h"
#include "avsrcutils/SourceHelpers.h"

namespace AVBased {

namespace {

template <class T>
T* Ask(auto* object, const char* name) {
  return object ? static_cast<T*>(object->GetInterface(name)) : nullptr;
}

// Throws what is pending, with the name of the file that it is about.
[[noreturn]] void ThrowAbout(const std::string& url, const std::string& otherwise) {
  const CBaseException pending(GetKavroException());
  const std::string reason = pending.GetCode() != 0 ? pending.GetExceptionMsg() : otherwise;
  const std::string path = CSourceURL(url).GetFilePath();
  const bool named = reason.find(path) != std::string::npos;
  Throw(pending.GetCode() != 0 ? pending.GetCode() : e_General, named ? reason : path + ": " + reason);
}

// What a helper gave, or its reason for giving nothing.
template <class T>
T* Checked(T* object) {
  if (!object) ThrowPending("A picture can't be changed");
  return object;
}

bool IsKept(unsigned format) {
  constexpr unsigned kept[] = {pfYUV420P, pfYUV444P, pfYUV410P,  pfYUV411P,
                               pfYUV422P, pfBGRA,    pfYUVA420P, pfYUVA444P};
  return std::find(std::begin(kept), std::end(kept), format) != std::end(kept);
}

Owned<ICropPan> MakeCropPan(const SETimeLineItem& item) {
  const int any = item.crop_left | item.crop_top | item.crop_right | item.crop_bottom | item.pad_left |
                  item.pad_top | item.pad_right | item.pad_bottom;
  if (!any) return nullptr;
  Owned<ICropPan> made(Checked(CreateRawVideoFrameCropPan()));
  made->SetCropLeft(item.crop_left);
  made->SetCropTop(item.crop_top);
  made->SetCropRight(item.crop_right);
  made->SetCropBottom(item.crop_bottom);
  made->SetPadLeft(item.pad_left);
  made->SetPadTop(item.pad_top);
  made->SetPadRight(item.pad_right);
  made->SetPadBottom(item.pad_bottom);
  return made;
}

}  // namespace

COpenItem::COpenItem(IAVManager& manager, const SETimeLine& timeline, const SETimeLineItem& item,
                     const PlayOptions& options)
    : manager_(manager), item_(item), mode_(timeline.mode), preview_(options.preview) {
  if (item.trim_start_feature != 0 || item.trim_end_feature != 0)
    Throw(e_NotOffered, item.source + ": clips can't be cut by what their pictures show yet");
  OpenClip(timeline, options);
  if (mode_ == tmAudioAndVideo && timeline.replace_audio_source.empty()) OpenReplacement();
  if (mode_ == tmAudioOnly) return;
  if (item.deinterlace != 0) deinterlacer_.reset(Checked(CreateImageDeinterlace()));
  cropPan_ = MakeCropPan(item);
  if (timeline.pix_fmt != pfNone)
    converter_.reset(Checked(
        CreateImageConverterEx(static_cast<unsigned>(timeline.pix_fmt), timeline.width, timeline.height, 0)));
  AddEffects();
  AddWaterMarks();
  if (options.threads == false) DecodeOnOneThread();
}

void COpenItem::OpenClip(const SETimeLine& timeline, const PlayOptions& options) {
  CSourceURL url(item_.source);
  const bool replaced = !timeline.replace_audio_source.empty() || !item_.replace_audio_source.empty();
  if (mode_ == tmAudioOnly) url.SetVideoStreamID(noStream);
  if (mode_ == tmVideoOnly || (mode_ == tmAudioAndVideo && replaced)) url.SetAudioStreamID(noStream);
  if (options.threads == true) url.SetParam("usemultithreaddecode", "1");

  GetKavroException()->Clear();
  int movie = 0, video = noStream, audio = noStream;
  const MovieInfo* info = nullptr;
  source_.reset(manager_.CreateSource(url.GetURL().c_str(), item_.source_importer.c_str(), &movie, &video,
                                      &audio, &info));
  if (!source_) ThrowAbout(item_.source, "Can't create IAVSource from file");
  if (mode_ == tmAudioOnly && audio == noStream)
    Throw(e_MissingStream, url.GetFilePath() + ": Source file has no audio stream");
  if (mode_ != tmAudioOnly && video == noStream)
    Throw(e_MissingStream, url.GetFilePath() + ": Source file has no video stream");
  if (auto* properties = Ask<IAVSourcePropertySet>(source_.get(), "IAVSourceSetProperty")) {
    if (options.preview) properties->SetProperty(spDesireFromPlayer, 1);
    const bool isTimeline = info && info->format && info->format == std::string_view("qvl");
    if (!isTimeline) properties->SetProperty(spHoldLastPicture, 1);
  }
  if (item_.source_importer == "ImageImporter") TellPictureLength();
  if (item_.trim_end == toTheEnd)
    item_.duration =
        static_cast<unsigned>(std::max(source_->GetDuration() - static_cast<int>(item_.trim_start), 0));
}

void COpenItem::OpenReplacement() {
  if (item_.replace_audio_source.empty()) return;
  CSourceURL url(item_.replace_audio_source);
  url.SetVideoStreamID(noStream);
  const bool required = !preview_ && url.GetParam(requiredSoundParam) == "1";
  replacementSource_.reset(manager_.CreateSource(url.GetURL().c_str(), item_.replace_audio_importer.c_str(),
                                                 nullptr, nullptr, nullptr, nullptr));
  if (!replacementSource_ && required)
    ThrowAbout(item_.replace_audio_source, "Can't create IAVSource from file");
  if (!replacementSource_) return;  // silence: the manager has logged why
  replacement_.emplace(replacementSource_.get(), item_.replace_audio_loop, item_.replace_audio_trim_start,
                       item_.replace_audio_trim_end, required);
}

// How long a still picture stays, and how often it comes: as often as the pictures of the title drawn on it.
void COpenItem::TellPictureLength() {
  auto* properties = Ask<IAVSourcePropertySet>(source_.get(), "IAVSourceSetProperty");
  if (!properties) return;
  properties->SetProperty(spPictureDuration, static_cast<int>(item_.trim_start + item_.duration));
  const auto title = std::find_if(item_.video_effects.begin(), item_.video_effects.end(),
                                  [](const tagEffectNode& effect) { return effect.name == "title"; });
  if (title == item_.video_effects.end() || !title->params.contains("titlePath")) return;
  const Owned<IAVImporter> importer(manager_.CreateImporterByFile(title->params.at("titlePath").c_str()));
  const MovieInfo* movie = importer ? importer->GetMovieInfo(0) : nullptr;
  const StreamInfo* video = movie ? GetStreamInfo(movie, GetFirstStreamID(movie, nullptr, stVideo)) : nullptr;
  if (video && video->rateNum != 0)
    properties->SetProperty(spPictureInterval, static_cast<int>(1000LL * video->rateDen / video->rateNum));
}

void COpenItem::AddEffects() {
  for (const tagEffectNode& effect : item_.video_effects) {
    Owned<IVideoFilter> filter(manager_.CreateVideoFilter(effect.name.c_str()));
    if (!filter || filter->GetKind() != videoEffectKind) continue;
    filter->SetParameter("duration", KavroBased::IntToStr(static_cast<int>(effect.duration)).c_str());
    for (const auto& [name, value] : effect.params) filter->SetParameter(name.c_str(), value.c_str());
    effects_.push_back({effect.start, effect.duration, std::move(filter)});
  }
}

void COpenItem::AddWaterMarks() {
  if (item_.watermarks.empty()) return;
  compositor_.reset(manager_.CreateVideoFilter("VideoComposite"));
  auto* composite = Ask<IAVComposite>(compositor_.get(), "IAVComposite");
  if (!composite) return;
  for (const tagWaterMarkNode& watermark : item_.watermarks) {
    if (preview_)
      Guard([&] { AddWaterMark(*composite, watermark); });
    else
      AddWaterMark(*composite, watermark);
  }
}

void COpenItem::AddWaterMark(IAVComposite& composite, const tagWaterMarkNode& watermark) {
  GetKavroException()->Clear();
  const int clip = composite.AddClip(watermark.source.c_str(), &watermark.clip);
  if (clip == -1) ThrowAbout(watermark.source, "Can't be drawn onto the picture");
  if (!watermark.text.empty()) {
    IAVSource* source = composite.GetClipSource(clip);
    if (auto* html = Ask<ISimpleHTMLRender>(source, "ISimpleHTMLRender"))
      html->SetHTMLText(watermark.text.c_str());
    if (auto* subtitle = Ask<ISimpleSubtitleRender>(source, "ISimpleSubtitleRender")) {
      subtitle->SetText(watermark.text.c_str());
      subtitle->SetOffset(KavroBased::StrToInt(CSourceURL(watermark.source).GetParam("offset")));
    }
  }
  auto* effects = Ask<IAVCompositeClipEffect>(compositor_.get(), "IAVCompositeClipEffect");
  if (!effects) return;
  for (const tagEffectNode& effect : watermark.video_effects) {
    const int id = effects->AddEffect(clip, effect.name.c_str(), static_cast<int>(effect.start),
                                      static_cast<int>(effect.duration));
    IVideoFilter* filter = id == -1 ? nullptr : effects->GetEffect(clip, id);
    if (!filter) continue;
    for (const auto& [name, value] : effect.params) filter->SetParameter(name.c_str(), value.c_str());
  }
}

void COpenItem::DecodeOnOneThread() {
  if (auto* properties = Ask<IAVSourcePropertySet>(source_.get(), "IAVSourceSetProperty"))
    properties->SetProperty(spMultiThreadedDecoding, 0);
  if (compositor_) compositor_->SetParameter("usemultithreaddecode", "0");
}

void COpenItem::Prepare() {
  if (mode_ == tmAudioOnly) return;
  used_ = true;
  IRawAudioFrame* audio = nullptr;
  IRawVideoFrame* video = nullptr;
  if ((item_.trim_start == 0 || source_->Seek(item_.trim_start)) &&
      source_->ReadFrame(&audio, &video, nullptr, dtVideo) && video)
    first_.reset(video->Clone());
}

void COpenItem::Start(unsigned offset, int at, CReplaceAudioSource* replacement, const SoundFormat& silence) {
  const unsigned position = item_.trim_start + offset;
  if (offset != 0) first_.reset();
  if (!first_ && (position != 0 || used_) && !source_->Seek(position))
    ThrowAbout(item_.source, "Seeking failed");
  used_ = true;
  if (replacement_) replacement_->Seek(offset);
  for (const VideoEffect& effect : effects_) effect.filter->SeekTo(static_cast<int>(offset));
  if (compositor_) compositor_->SeekTo(static_cast<int>(offset));
  if (!replacement && replacement_) replacement = &*replacement_;
  frames_.emplace(source_.get(), std::move(first_), ClipSpan{position, item_.trim_end, at}, mode_,
                  replacement, silence);
}

IRawVideoFrame* COpenItem::Apply(IVideoFilter& filter, int position, IRawVideoFrame* frame) const {
  Placement everywhere;
  everywhere.yAlign = 3;
  IRawVideoFrame* done = frame;
  if (!frame->CanBeModified())
    done = filter.ProcessFrame(&everywhere, position, frame);
  else if (!filter.ProcessFrameInPlace(&everywhere, position, frame))
    done = nullptr;
  return preview_ && !done ? frame : Checked(done);
}

IRawVideoFrame* COpenItem::Draw(IRawVideoFrame* frame, int position) {
  if (deinterlacer_ && frame->CanBeModified())
    deinterlacer_->ProcessInPlace(frame);
  else if (deinterlacer_)
    frame = Checked(deinterlacer_->Process(frame));
  if (cropPan_) frame = Checked(cropPan_->Process(frame));
  // Crops and pads count the clip's own pixels, so the picture is scaled only now.
  if (!converter_ && !IsKept(frame->GetPixelFormat()))
    converter_.reset(Checked(CreateImageConverter(pfYUV420P)));
  if (converter_) frame = Checked(converter_->Convert(frame));
  for (const VideoEffect& effect : effects_) {
    const int start = static_cast<int>(effect.start);
    if (start <= position && static_cast<unsigned>(position - start) <= effect.duration)
      frame = Apply(*effect.filter, position, frame);
  }
  if (compositor_) frame = Apply(*compositor_, position, frame);
  return frame;
}

}  // namespace AVBased
