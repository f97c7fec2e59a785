#include "ProjectData/CRZVideoItemPicGrapper.h"

#include "KavroBased/service/Guard.h"

namespace {

struct Size {
  int width, height;
};

Size ShownSize(CRZVideoItem* item) {
  const Size view{int(item->GetViewWidth()), int(item->GetViewHeight())};
  return view.width && view.height ? view : Size{int(item->GetPixelWidth()), int(item->GetPixelHeight())};
}

Size OutputSize(CRZVideoItem* item, int width, int height, bool keepAspect, bool byHeight) {
  const Size shown = ShownSize(item);
  if (!keepAspect || !shown.width || !shown.height) return {width, height};
  const double ratio = static_cast<double>(shown.width) / shown.height;
  return byHeight ? Size{static_cast<int>(height * ratio), height}
                  : Size{width, static_cast<int>(width / ratio)};
}

}  // namespace

bool GrapVideoItemPic(CRZVideoItem* item, int offset, std::string path, RZImageFormatType format, int width,
                      int height, bool keepAspect, bool byHeight) {
  return Guard(false, [&] {
    if (!NotNull(item)->OpenImporter()) ThrowPending("The film can't be opened");
    const Owned<AVBased::IAVSource> source(item->GetImporter()->CreateRawSource(
        item->GetCurMovieID(), item->GetCurVideoStreamID(), AVBased::noStream));
    if (!source) ThrowPending("The film can't be played");
    CRZAVBaseGrapPic grabber(source.get(), item->GetTrimStartPoint().ToMillisecond() + offset,
                             item->IsEnableDeinterlace());
    const Size size = OutputSize(item, width, height, keepAspect, byHeight);
    return grabber.grapPicAndSaveTo(path.c_str(), format, size.width, size.height);
  });
}

CRZVideoItemPicGrapper::CRZVideoItemPicGrapper(AVBased::IAVManager* manager, CRZVideoItem* item)
    : m_item(item), m_effects(manager), m_text(manager), m_image(manager) {}

bool CRZVideoItemPicGrapper::GrapPic(std::string path, RZImageFormatType format, int width, int height,
                                     bool keepAspect, bool byHeight) {
  return Guard(false, [&] {
    if (!m_source) {
      if (!NotNull(m_item)->OpenImporter()) ThrowPending("The film can't be opened");
      m_source.reset(m_item->GetImporter()->CreateRawSource(
          m_item->GetCurMovieID(), m_item->GetCurVideoStreamID(), AVBased::noStream));
      if (!m_source) ThrowPending("The film can't be played");
    }
    AVBased::IRawVideoFrame* frame =
        ReadPictureAt(m_source.get(), m_item->GetTrimStartPoint().ToMillisecond());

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
    const float y = static_cast<float>(size.height) / m_item->GetPixelHeight();
    const rect_t crop = m_item->GetShownCrop();
    return grabber.grapPicAndSaveTo(path.c_str(), format,
                                    {crop.left * x, crop.top * y, crop.right * x, crop.bottom * y},
                                    size.width, size.height);
  });
}
