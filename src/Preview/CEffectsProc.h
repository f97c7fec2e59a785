#pragma once

#include "ProjectData/IRZVideoEditInfo.h"
#include "platform/Filters.h"
#include "platform/FrameHelpers.h"
#include "platform/Owned.h"

// A film's effects on one picture at a time, as the disc will show them. Used by one thread at a time.
// What the manager doesn't offer is left out.
class CEffectsProc {
 public:
  explicit CEffectsProc(AVBased::IAVManager* manager) : m_manager(manager) {}
  AVBased::IAVManager* getAVManger() const { return m_manager; }

  void setEdits(const RZVideoEdits& edits);  // all that follows but rotation and 3D, from one film
  void resetEffectInfo();                    // all off
  void setBrightness(double value) { m_brightness = value; }
  void setContrast(double value) { m_contrast = value; }
  void setSaturation(double value) { m_saturation = value; }
  void setEnableAgedFilmEffectSeriesType(EffectType type) { m_series = type; }
  void setEnableDeinterlace(bool on) { m_deinterlace = on; }
  void setMirror(bool on) { m_mirror = on; }
  void setVerReverse(bool on) { m_verReverse = on; }
  void setRotateAngle(int angle) { m_angle = angle; }
  void setEnable3DEffect(bool on) { m_3D = on; }
  void set3DEffectType(int type) { m_3DType = type; }
  void set3DEffectDepth(int depth) { m_3DDepth = depth; }
  void rebuild3DEffectProc();

  void ProcFrameInPlace(AVBased::IRawVideoFrame*& frame);
  // Leaves the given frame as it was. True: frame is now a new one, which stays this object's until its next
  // call.
  bool ProcFrame(AVBased::IRawVideoFrame*& frame);

 private:
  using Filter = Owned<AVBased::IVideoFilter>;
  bool Process(AVBased::IRawVideoFrame*& frame, bool inPlace);

  AVBased::IAVManager* m_manager;
  double m_brightness = 0, m_contrast = 0, m_saturation = 0;
  EffectType m_series = e_NoEffect, m_appliedSeries = e_NoEffect;
  bool m_deinterlace = false, m_mirror = false, m_verReverse = false;
  int m_angle = 0;
  bool m_3D = false;
  int m_3DType = 1, m_3DDepth = 0;
  Owned<IDeinterlacer> m_deinterlacer;
  Filter m_colorFilter, m_seriesFilter, m_flipFilter, m_turnFilter, m_3DFilter;
};
