#pragma once

#include <string>

#include "platform/Filters.h"
#include "platform/IAVManager.h"
#include "platform/Owned.h"

// Fades, replacement sound and volume on one block of sound at a time. Used by one thread at a time.
// What the manager doesn't offer is left out.
class CAudioEffectProc {
 public:
  explicit CAudioEffectProc(AVBased::IAVManager* manager) : m_manager(manager) {}

  void SetVolume(double factor) { m_volume = factor; }
  void SetFadeIn(bool on, unsigned start, unsigned length) { m_fadeIn = {on, start, length}; }  // ms
  void SetFadeOut(bool on, unsigned start, unsigned length) { m_fadeOut = {on, start, length}; }
  void SetEnableReplace(bool on) { m_replace = on; }
  void SetReplacePath(std::string path) { m_path = path; }
  void SetEnableLoop(bool on) { m_loop = on; }
  void resetAuidoEffect();  // the fades begin anew

  void ProcFrameInPlace(AVBased::IRawAudioFrame*& frame);
  // Leaves the given block as it was. True: frame is now a new one, which stays this object's until its next
  // call.
  bool ProcFrame(AVBased::IRawAudioFrame*& frame);

 private:
  using Filter = Owned<AVBased::IAudioFilter>;
  struct Fade {
    bool on = false;
    unsigned start = 0, length = 0;
  };
  // Each gives the filter ready to run, or null when there is nothing to do.
  AVBased::IAudioFilter* Made(Filter& filter, const char* name);
  AVBased::IAudioFilter* Fader(Filter& filter, const Fade& fade, const char* from, const char* to);
  AVBased::IAudioFilter* Replacer(AVBased::IRawAudioFrame* frame);
  AVBased::IAudioFilter* Amplifier();

  AVBased::IAVManager* m_manager;
  double m_volume = 1;
  Fade m_fadeIn, m_fadeOut;
  bool m_replace = false, m_loop = false, m_appliedLoop = false;
  std::string m_path, m_appliedPath;
  long long m_lastTime = 0;
  Filter m_volumeFilter, m_fadeInFilter, m_fadeOutFilter, m_replaceFilter;
};
