/*
 * Feeds one clip, a picture or a film, to a compositor that lays it over the frames. The setters
 * only store values; Prepare brings the compositor in line with them before a frame is processed,
 * and its false lets the frame pass.
 */
#include "ProjectData/effects/CRZImageWatermarkProc.h"

#include "platform/IAVManager.h"

void CRZImageWatermarkProc::setEdits(const IRZVideoEditInfo& film, int ms) {
  const RZVideoEdits edits = film.GetEdits();
  const rect_t crop = film.GetShownCrop();
  m_time = ms;
  setEnable(edits.imageOn);
  setPath(edits.imagePath);
  // The edits count from the corner of the shown crop, the compositor from that of the frame: x 10
  // with a crop starting at 8 gives 18.
  setX(edits.imageX + static_cast<int>(crop.left));
  setY(edits.imageY + static_cast<int>(crop.top));
  setWidth(edits.imageWidth);
  setHeight(edits.imageHeight);
}

void CRZImageWatermarkProc::resetImagewatermarkInfo() {
  m_on = false;
  m_path.clear();
  // Makes the next path count as new, even if it is the same one.
  m_appliedPath.clear();
  m_origin = {};
  m_x = m_y = 0;
  m_width = 64;
  m_height = 63;
}

void CRZImageWatermarkProc::setOrigin(int x, int y) {
  m_origin.x = static_cast<short>(x);
  m_origin.y = static_cast<short>(y);
}

bool CRZImageWatermarkProc::Prepare(AVBased::IRawVideoFrame* frame) {
  if (!m_on || m_path.empty()) return false;
  if (!m_compositor) m_compositor.reset(m_manager->CreateVideoFilter("VideoComposite"));
  auto* composite = m_compositor
                        ? static_cast<AVBased::IAVComposite*>(m_compositor->GetInterface("IAVComposite"))
                        : nullptr;
  if (!composite) return false;

  AVBased::tagClipInfo clip;
  const bool newPath = m_path != m_appliedPath;
  // Read first, so that what isn't set below keeps its value in the clip.
  if (!newPath) composite->GetClipInfo(m_clip, &clip);
  clip.x = static_cast<short>(m_x);
  clip.y = static_cast<short>(m_y);
  clip.width = static_cast<unsigned short>(m_width);
  clip.height = static_cast<unsigned short>(m_height);
  if (newPath) {
    composite->RemoveClip(m_clip);
    m_clip = composite->AddClip(m_path.c_str(), &clip);
    m_appliedPath = m_path;
  } else {
    composite->SetClipInfo(m_clip, &clip);
  }

  // A film that jumps takes the one over it along.
  const unsigned time = m_time == AVBased::noVideoTime ? frame->GetTimeStamp() : m_time;
  // The order matters: the times are unsigned, and a step back would wrap in the subtraction.
  // After 10000, 15000 plays on, while 15001 and 9999 seek.
  if (newPath || time < m_lastTime || time - m_lastTime > 5000) m_compositor->SeekTo(time);
  m_lastTime = time;
  return true;
}

void CRZImageWatermarkProc::ProcFrameInPlace(AVBased::IRawVideoFrame*& frame) {
  if (Prepare(frame)) m_compositor->ProcessFrameInPlace(&m_origin, m_time, frame);
}

void CRZImageWatermarkProc::ProcFrame(AVBased::IRawVideoFrame*& frame) {
  if (!Prepare(frame)) return;
  // Without a result the frame stays the caller's.
  if (auto* result = m_compositor->ProcessFrame(&m_origin, m_time, frame)) frame = result;
}
