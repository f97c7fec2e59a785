#pragma once

#include "Preview/VRZFramePlayer.h"
#include "ProjectData/effects/CAudioEffectProc.h"
#include "ProjectData/effects/CEffectsProc.h"
#include "ProjectData/effects/CRZImageWatermarkProc.h"
#include "ProjectData/effects/CRZTextWatermarkProc.h"

// All that a view needs to play films with their edits, lent to it. The view lets go of its item before this
// goes.
class CEditProcessors {
 public:
  CEditProcessors(AVBased::IAVManager* manager, VRZFramePlayer* view)
      : m_effects(manager), m_textWatermark(manager), m_imageWatermark(manager), m_audioEffects(manager) {
    view->SetEffectProc(&m_effects);
    view->SetTextWatermarkProc(&m_textWatermark);
    view->SetImageWatermarkProc(&m_imageWatermark);
    view->SetAudioEffectProc(&m_audioEffects);
  }

 private:
  CEffectsProc m_effects;
  CRZTextWatermarkProc m_textWatermark;
  CRZImageWatermarkProc m_imageWatermark;
  CAudioEffectProc m_audioEffects;
};
