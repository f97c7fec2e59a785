/*
 * Saves a still of a film at its trim start to an image file, in two ways. The function opens a
 * source of its own for each call and takes the picture unedited, at an offset if wanted. The
 * class keeps its source between calls and draws the enabled edits into the frame before cropping
 * and scaling. Both share the same opening and the same computation of the output size.
 */
#include "ProjectData/CRZVideoItemPicGrapper.h"

#include "KavroBased/service/Guard.h"

namespace {

struct Size {
  int width, height;
};

// Where pixels aren't square, the view size carries the true proportions. If either side of it is
// 0, the stored pixel size stands in.
Size ShownSize(CRZVideoItem* item) {
  const Size view{int(item->GetViewWidth()), int(item->GetViewHeight())};
  return view.width && view.height ? view : Size{int(item->GetPixelWidth()), int(item->GetPixelHeight())};
}

// The given side is kept and the other is derived, with its fraction cut off: a film shown as
// 720x404 at width 320 gives 320x179. Without known proportions the size is taken as asked.
Size OutputSize(CRZVideoItem* item, int width, int height, bool keepAspect, bool byHeight) {
  const Size shown = ShownSize(item);
  if (!keepAspect || !shown.width || !shown.height) return {width, height};
  const double ratio = static_cast<double>(shown.width) / shown.height;
  return byHeight ? Size{static_cast<int>(height * ratio), height}
                  : Size{width, static_cast<int>(width / ratio)};
}

// The importer must be opened first, because until then the movie and stream ids are -1. No sound
// stream is asked for, as only pictures are read.
Owned<AVBased::IAVSource> OpenForPictures(CRZVideoItem* item) {
  NotNull(item)->OpenImporter();
  return Owned<AVBased::IAVSource>(
      NotNull(NotNull(item->GetImporter())
                  ->CreateRawSource(item->GetCurMovieID(), item->GetCurVideoStreamID(), AVBased::noStream)));
}

}  // namespace

bool GrapVideoItemPic(CRZVideoItem* item, int offset, std::string path, RZImageFormatType format, int width,
                      int height, bool keepAspect, bool byHeight) {
  return Guard(false, [&] {
    const Owned<AVBased::IAVSource> source = OpenForPictures(item);
    // Counted from the film's beginning: a trim start of 5000 and an offset of 200 give 5200.
    const int time = item->GetTrimStartPoint().ToMillisecond() + offset;
    // At the beginning, several threads would only decode pictures that nobody wants.
    auto* set = static_cast<AVBased::IAVSourcePropertySet*>(source->GetInterface("IAVSourceSetProperty"));
    if (time == 0 && set) set->SetProperty(AVBased::spMultiThreadedDecoding, false);
    CRZAVBaseGrapPic grabber(source.get(), time, item->IsEnableDeinterlace());
    const Size size = OutputSize(item, width, height, keepAspect, byHeight);
    return grabber.grapPicAndSaveTo(path.c_str(), format, size.width, size.height);
  });
}

// The item is held by a bare pointer, so it must outlive this object.
CRZVideoItemPicGrapper::CRZVideoItemPicGrapper(AVBased::IAVManager* manager, CRZVideoItem* item)
    : m_item(item), m_effects(manager), m_text(manager), m_image(manager) {}

bool CRZVideoItemPicGrapper::GrapPic(std::string path, RZImageFormatType format, int width, int height,
                                     bool keepAspect, bool byHeight) {
  return Guard(false, [&] {
    // The source keeps the video stream that was current when it was opened. After another stream
    // is chosen, ReleaseAVSource() has to come before the next picture.
    if (!m_source) m_source = OpenForPictures(m_item);
    AVBased::IRawVideoFrame* frame =
        ReadPictureAt(m_source.get(), m_item->GetTrimStartPoint().ToMillisecond());

    // Watermark positions count in the flipped picture, so the effects have to run before the
    // watermarks. The edits are read anew in each call, so changes show without reopening the
    // film.
    if (m_effectOn) {
      m_effects.setEdits(m_item->GetEdits());
      m_effects.ProcFrameInPlace(frame);
    }
    if (m_imageOn) {
      m_image.setEdits(*m_item);
      m_image.ProcFrameInPlace(frame);
    }
    if (m_textOn) {
      m_text.setEdits(*m_item);
      m_text.ProcFrame(frame);
    }

    CRZAVBaseGrapPic grabber(frame);
    const Size size = OutputSize(m_item, width, height, keepAspect, byHeight);
    if (!m_cropOn) return grabber.grapPicAndSaveTo(path.c_str(), format, size.width, size.height);
    // The crop counts in the film's pixels, which the output stretches.
    const float x = static_cast<float>(size.width) / m_item->GetPixelWidth();
    // If the film is 1920 wide and the output 480, x is 0.25 and a crop edge at 400 lands at 100.
    // The factors can differ, since the output follows the shown proportions and the crop the
    // stored pixels.
    const float y = static_cast<float>(size.height) / m_item->GetPixelHeight();
    const rect_t crop = m_item->GetShownCrop();
    return grabber.grapPicAndSaveTo(path.c_str(), format,
                                    {crop.left * x, crop.top * y, crop.right * x, crop.bottom * y},
                                    size.width, size.height);
  });
}
