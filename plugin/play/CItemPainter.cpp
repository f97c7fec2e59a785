/*
 * Turns a decoded picture of an item into the one to be shown. The constructor builds the helpers
 * that the item asks for, and a step without a helper is left out. Each picture then runs through
 * Shape, which deinterlaces, crops, pads and converts it, next through the effects that are on, in
 * the item's order, and last through the compositor that holds the watermarks. Draw and
 * DrawByStamp share this path and differ in the time they tell the filters. Helpers keep state
 * between pictures, so SeekTo must tell them of a jump.
 */
#include "plugin/play/CItemPainter.h"

#include <algorithm>

#include "KavroBased/Texts.h"
#include "KavroBased/service/Guard.h"
#include "plugin/play/Opening.h"

namespace AVBased {

namespace {

// What a helper gave, or its reason for giving nothing.
template <class T>
T* Checked(T* object) {
  if (!object) ThrowPending("A picture can't be changed");
  return object;
}

// Formats that go on to effects and watermarks unconverted, as long as there is no converter.
bool IsKept(unsigned format) {
  constexpr unsigned kept[] = {pfYUV420P, pfYUV444P, pfYUV410P,  pfYUV411P,
                               pfYUV422P, pfBGRA,    pfYUVA420P, pfYUVA444P};
  return std::find(std::begin(kept), std::end(kept), format) != std::end(kept);
}

Owned<ICropPan> MakeCropPan(const SETimeLineItem& item) {
  // Or-ing the eight values gives 0 just when all are 0; then no helper is made and Shape skips
  // the step.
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

// cropPan_ has to be set before AddWaterMarks runs, which reads it to decide on keep_borders.
CItemPainter::CItemPainter(IAVManager& manager, const SETimeLineItem& item, bool preview)
    : preview_(preview), cropPan_(MakeCropPan(item)) {
  if (item.deinterlace != 0) deinterlacer_.reset(Checked(CreateImageDeinterlace()));
  AddEffects(manager, item);
  AddWaterMarks(manager, item);
}

void CItemPainter::ScaleTo(PixelFormat format, unsigned width, unsigned height) {
  // Shape makes a converter of its own where there is none, so a format and size set here hold for
  // the pictures that follow.
  converter_.reset(Checked(CreateImageConverterEx(static_cast<unsigned>(format), width, height, 0)));
}

void CItemPainter::DecodeOnOneThread() {
  if (compositor_) compositor_->SetParameter("usemultithreaddecode", "0");
}

void CItemPainter::SeekTo(int position) {
  for (const VideoEffect& effect : effects_) effect.filter->SeekTo(position);
  if (compositor_) compositor_->SeekTo(position);
}

void CItemPainter::AddEffects(IAVManager& manager, const SETimeLineItem& item) {
  for (const tagEffectNode& effect : item.video_effects) {
    Owned<IVideoFilter> filter(manager.CreateVideoFilter(effect.name.c_str()));
    // An effect that the manager can't make, or that is of another kind, is left out without an
    // error, outside previews too.
    if (!filter || filter->GetKind() != videoEffectKind) continue;
    // Set before the item's own parameters, so one of the same name is applied later.
    filter->SetParameter("duration", KavroBased::IntToStr(static_cast<int>(effect.duration)).c_str());
    for (const auto& [name, value] : effect.params) filter->SetParameter(name.c_str(), value.c_str());
    effects_.push_back({effect.start, effect.duration, std::move(filter)});
  }
}

void CItemPainter::AddWaterMarks(IAVManager& manager, const SETimeLineItem& item) {
  if (item.watermarks.empty()) return;
  compositor_.reset(manager.CreateVideoFilter("VideoComposite"));
  auto* composite = Ask<IAVComposite>(compositor_.get(), "IAVComposite");
  if (!composite) return;
  // A watermark ends where its film ends, as in every preview.
  if (cropPan_) compositor_->SetParameter("keep_borders", "1");
  if (preview_) compositor_->SetParameter("live", "1");
  for (const tagWaterMarkNode& watermark : item.watermarks) {
    // In a preview a watermark that fails is left out and the next ones are still added. Otherwise
    // the error leaves the constructor.
    if (preview_)
      Guard([&] { AddWaterMark(*composite, watermark); });
    else
      AddWaterMark(*composite, watermark);
  }
}

void CItemPainter::AddWaterMark(IAVComposite& composite, const tagWaterMarkNode& watermark) {
  // An error left from earlier would otherwise still be standing when AddClip fails.
  GetKavroException()->Clear();
  const int clip = composite.AddClip(watermark.source.c_str(), &watermark.clip);
  if (clip == -1) ThrowAbout(watermark.source, "Can't be drawn onto the picture");
  // The text goes to whichever of the two interfaces the source offers; a source with neither is
  // drawn without it. The subtitle's offset comes from the source's own URL.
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
    // An effect that couldn't be added has no filter to take parameters and is passed over.
    IVideoFilter* filter = id == -1 ? nullptr : effects->GetEffect(clip, id);
    if (!filter) continue;
    for (const auto& [name, value] : effect.params) filter->SetParameter(name.c_str(), value.c_str());
  }
}

IRawVideoFrame* CItemPainter::Apply(IVideoFilter& filter, int position, IRawVideoFrame* frame) const {
  Placement everywhere;
  everywhere.yAlign = 3;
  IRawVideoFrame* done = frame;
  // A picture that may not be written to goes through ProcessFrame, which returns the result;
  // others are changed where they are.
  if (!frame->CanBeModified())
    done = filter.ProcessFrame(&everywhere, position, frame);
  else if (!filter.ProcessFrameInPlace(&everywhere, position, frame))
    done = nullptr;
  // When a filter fails, a preview goes on with the picture that went in, while elsewhere Checked
  // throws.
  return preview_ && !done ? frame : Checked(done);
}

IRawVideoFrame* CItemPainter::Shape(IRawVideoFrame* frame) {
  // Deinterlacing comes before the crop, since cutting an odd number of rows from the top would
  // swap the two fields.
  if (deinterlacer_ && frame->CanBeModified())
    deinterlacer_->ProcessInPlace(frame);
  else if (deinterlacer_)
    frame = Checked(deinterlacer_->Process(frame));
  if (cropPan_) frame = Checked(cropPan_->Process(frame));
  // Crops and pads count the clip's own pixels, so the picture is scaled only now.
  if (!converter_ && !IsKept(frame->GetPixelFormat()))
    converter_.reset(Checked(CreateImageConverter(pfYUV420P)));
  if (converter_) frame = Checked(converter_->Convert(frame));
  return frame;
}

IRawVideoFrame* CItemPainter::Draw(IRawVideoFrame* frame, int position) {
  frame = Shape(frame);
  // Both ends count: an effect with start 1000 and duration 500 is on from 1000 to 1500. It is
  // told the position in the item, not the time since its own start.
  for (const VideoEffect& effect : effects_)
    if (effect.IsOn(position)) frame = Apply(*effect.filter, position, frame);
  return compositor_ ? Apply(*compositor_, position, frame) : frame;
}

IRawVideoFrame* CItemPainter::DrawByStamp(IRawVideoFrame* frame) {
  // Read before Shape, which may give back another frame object.
  const int stamp = frame->GetTimeStamp();
  frame = Shape(frame);
  // With start 1000 and stamp 1200 the filter is told 200.
  for (const VideoEffect& effect : effects_)
    if (effect.IsOn(stamp)) frame = Apply(*effect.filter, stamp - static_cast<int>(effect.start), frame);
  return compositor_ ? Apply(*compositor_, noVideoTime, frame) : frame;
}

}  // namespace AVBased
