/*
 * Takes a block of sound through fades, replacement and volume, with filters that are made on
 * first use and kept. The helpers set a filter up and return it, or null to leave the step out,
 * and the two entry points run what they get. In place the fades come first and the volume last;
 * ProcFrame starts with the volume and ends with the replacement.
 */
#include "ProjectData/effects/CAudioEffectProc.h"

using AVBased::IAudioFilter;
using AVBased::IRawAudioFrame;

// The settings stay; with a fade still on, the next block gets a new filter through Made.
void CAudioEffectProc::resetAuidoEffect() {
  m_fadeInFilter.reset();
  m_fadeOutFilter.reset();
}

// When the manager has none, the filter stays empty and the next call asks again.
IAudioFilter* CAudioEffectProc::Made(Filter& filter, const char* name) {
  if (!filter) filter.reset(m_manager->CreateAudioFilter(name));
  return filter.get();
}

IAudioFilter* CAudioEffectProc::Fader(Filter& filter, const Fade& fade, const char* from, const char* to) {
  if (!fade.on || !Made(filter, "audio_fader")) return nullptr;
  filter->SetParameter("fader_start_time", std::to_string(fade.start).c_str());
  filter->SetParameter("fader_duration", std::to_string(fade.length).c_str());
  filter->SetParameter("fader_start_scale", from);
  filter->SetParameter("fader_end_scale", to);
  return filter.get();
}

IAudioFilter* CAudioEffectProc::Replacer(IRawAudioFrame* frame) {
  if (!m_replace || m_path.empty() || !Made(m_replaceFilter, "audio_replace")) return nullptr;
  const long long time = frame->GetTimeStamp();
  // Path and loop are sent only when they change, but a new path sends the loop again too.
  const bool newPath = m_path != m_appliedPath;
  if (newPath) m_replaceFilter->SetParameter("audio_replace_path", m_path.c_str());
  if (newPath || m_loop != m_appliedLoop)
    m_replaceFilter->SetParameter("audio_replace_loop", m_loop ? "1" : "0");
  // The film was seeked: its new sound goes along.
  constexpr long long jump = 100 * AVBased::audioTicksPerMs;  // blocks are shorter
  // After a block at 5000 ms, one at 5100 plays on, while 5101 or 4999 seeks.
  if (newPath || time < m_lastTime || time > m_lastTime + jump) m_replaceFilter->Seek(time);
  m_lastTime = time;
  m_appliedPath = m_path;
  m_appliedLoop = m_loop;
  return m_replaceFilter.get();
}

IAudioFilter* CAudioEffectProc::Amplifier() {
  // The fraction is cut off: 0.5 gives 50, and 1.009 gives 100, which needs no filter.
  const int percent = static_cast<int>(m_volume * 100);
  if (percent == 100 || !Made(m_volumeFilter, "audio_volume")) return nullptr;
  m_volumeFilter->SetParameter("audio_volume", std::to_string(percent).c_str());
  return m_volumeFilter.get();
}

void CAudioEffectProc::ProcFrameInPlace(IRawAudioFrame*& frame) {
  const auto run = [&](IAudioFilter* filter) {
    if (filter) filter->ProcessFrameInPlace(frame);
  };
  run(Fader(m_fadeInFilter, m_fadeIn, "0", "1.00"));
  run(Fader(m_fadeOutFilter, m_fadeOut, "1.00", "0"));
  run(Replacer(frame));
  run(Amplifier());
}

bool CAudioEffectProc::ProcFrame(IRawAudioFrame*& frame) {
  bool made = false;
  const auto run = [&](IAudioFilter* filter) {
    if (!filter) return;
    // Once a step has made a new block, the rest may overwrite that one; the caller's stays as it
    // was.
    if (made) return filter->ProcessFrameInPlace(frame);
    if (IRawAudioFrame* result = filter->ProcessFrame(frame)) {
      frame = result;
      made = true;
    }
  };
  run(Amplifier());
  run(Fader(m_fadeInFilter, m_fadeIn, "0", "1.00"));
  run(Fader(m_fadeOutFilter, m_fadeOut, "1.00", "0"));
  run(Replacer(frame));
  return made;
}
