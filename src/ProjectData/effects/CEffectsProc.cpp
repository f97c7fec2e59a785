/*
 * Deinterlaces a picture if asked to, then runs the filters that EffectFilters derives from the
 * stored effects, in its order. Both entry points share Process and differ in whether the given
 * picture may be overwritten.
 */
#include "ProjectData/effects/CEffectsProc.h"

// Replaces what the single setters left, so call those afterwards.
void CEffectsProc::setEdits(const RZVideoEdits& edits) {
  m_effects = RZPictureEffects(edits);
  m_deinterlace = edits.deinterlace;
}

void CEffectsProc::ProcFrameInPlace(AVBased::IRawVideoFrame*& frame) { Process(frame, true); }

bool CEffectsProc::ProcFrame(AVBased::IRawVideoFrame*& frame) { return Process(frame, false); }

bool CEffectsProc::Process(AVBased::IRawVideoFrame*& frame, bool inPlace) {
  bool made = false;
  const auto take = [&](AVBased::IRawVideoFrame* result) {
    if (!result) return;
    frame = result;
    made = true;
  };

  if (m_deinterlace) {
    if (!m_deinterlacer) m_deinterlacer.reset(CreateImageDeinterlace());
    if (m_deinterlacer && inPlace)
      m_deinterlacer->ProcessInPlace(frame);
    else if (m_deinterlacer)
      take(m_deinterlacer->Process(frame));
  }

  const AVBased::Placement everywhere;
  for (const RZFilter& step : EffectFilters(m_effects)) {
    Owned<AVBased::IVideoFilter>& filter = m_filters[step.name];
    // A filter that couldn't be made is asked for again at the next picture.
    if (!filter) filter.reset(m_manager->CreateVideoFilter(step.name));
    if (!filter) continue;
    for (const auto& [name, value] : step.parameters) filter->SetParameter(name, value.c_str());
    // After the first new picture the others work on it in place, so the caller's is still
    // untouched.
    if (inPlace || made)
      filter->ProcessFrameInPlace(&everywhere, AVBased::noVideoTime, frame);
    else
      take(filter->ProcessFrame(&everywhere, AVBased::noVideoTime, frame));
  }
  return made;
}
