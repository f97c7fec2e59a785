#pragma once

#include <map>
#include <string>

#include "ProjectData/EffectFilters.h"
#include "platform/Filters.h"
#include "platform/FrameHelpers.h"
#include "platform/IAVManager.h"
#include "platform/Owned.h"

// A film's effects on one picture at a time, as the disc will show them. Used by one thread at a time.
// What the manager doesn't offer is left out.
class CEffectsProc {
 public:
  explicit CEffectsProc(AVBased::IAVManager* manager) : m_manager(manager) {}
  AVBased::IAVManager* getAVManger() const { return m_manager; }

  void setEdits(const RZVideoEdits& edits);  // all of one film
  void resetEffectInfo() { setEdits({}); }
  void setBrightness(double value) { m_effects.brightness = value; }
  void setContrast(double value) { m_effects.contrast = value; }
  void setSaturation(double value) { m_effects.saturation = value; }
  void setEnableAgedFilmEffectSeriesType(EffectType type) { m_effects.series = type; }
  void setEnableDeinterlace(bool on) { m_deinterlace = on; }
  void setMirror(bool on) { m_effects.mirror = on; }
  void setVerReverse(bool on) { m_effects.verReverse = on; }
  void setRotateAngle(int angle) { m_effects.angle = angle; }
  void setEnable3DEffect(bool on) { m_effects.in3D = on; }
  void set3DEffectType(int type) { m_effects.type3D = type; }
  void set3DEffectDepth(int depth) { m_effects.depth3D = depth; }
  void rebuild3DEffectProc() { m_filters[filter3D].reset(m_manager->CreateVideoFilter(filter3D)); }

  void ProcFrameInPlace(AVBased::IRawVideoFrame*& frame);
  // Leaves the given picture as it was. True: frame is now a new one, which stays this object's until its
  // next call.
  bool ProcFrame(AVBased::IRawVideoFrame*& frame);

 private:
  bool Process(AVBased::IRawVideoFrame*& frame, bool inPlace);

  AVBased::IAVManager* m_manager;
  RZPictureEffects m_effects;
  bool m_deinterlace = false;
  Owned<IDeinterlacer> m_deinterlacer;
  std::map<std::string, Owned<AVBased::IVideoFilter>> m_filters;  // by name, once used
};
