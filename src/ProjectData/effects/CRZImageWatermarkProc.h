#pragma once

#include <QString>
#include <string>

#include "ProjectData/IRZVideoEditInfo.h"
#include "platform/IAVComposite.h"
#include "platform/Owned.h"

// Lays a picture or a film over pictures of another film. Positions count in pixels of the frame.
// Used by one thread at a time. Off, without a path or without a compositor, frames pass untouched.
class CRZImageWatermarkProc {
 public:
  explicit CRZImageWatermarkProc(AVBased::IAVManager* manager) : m_manager(manager) {}

  // All that follows, from one film. ms: where in its file the next picture stands, if its stamp doesn't say.
  void setEdits(const IRZVideoEditInfo& film, int ms = AVBased::noVideoTime);
  void resetImagewatermarkInfo();
  void setEnable(bool on) { m_on = on; }
  void setPath(QString path) { m_path = path.toStdString(); }
  void setX(int x) { m_x = x; }
  void setY(int y) { m_y = y; }
  void setWidth(int width) { m_width = width; }
  void setHeight(int height) { m_height = height; }
  void setOrigin(int x, int y);

  void ProcFrameInPlace(AVBased::IRawVideoFrame*& frame);
  void ProcFrame(AVBased::IRawVideoFrame*& frame);  // frame is then the compositor's, until its next call

 private:
  bool Prepare(AVBased::IRawVideoFrame* frame);

  AVBased::IAVManager* m_manager;
  Owned<AVBased::IVideoFilter> m_compositor;
  bool m_on = false;
  std::string m_path, m_appliedPath;
  int m_clip = -1;
  AVBased::Placement m_origin;
  int m_x = 0, m_y = 0, m_width = 64, m_height = 63;
  int m_time = AVBased::noVideoTime;
  unsigned m_lastTime = 0;
};
