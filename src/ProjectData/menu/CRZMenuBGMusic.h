#pragma once

#include <QString>

#include "QtBased/DevUtils/CBaseTime.h"

// The music of a menu page: a span of a sound file. Every loop of the page starts it anew.
class CRZMenuBGMusic {
 public:
  CRZMenuBGMusic() = default;
  CRZMenuBGMusic(const CRZMenuBGMusic&) = default;
  CRZMenuBGMusic& operator=(const CRZMenuBGMusic& other);              // its own defaults stay
  CRZMenuBGMusic* Clone() const { return new CRZMenuBGMusic(*this); }  // the caller's

  QString GetMusicFilePath() const { return m_now.path; }
  void SetMusicFilePath(QString path);  // a path without a file is ignored, an empty one is taken
  bool GetEnabled() const { return m_now.enabled; }
  void SetEnabled(bool on) { m_now.enabled = on; }
  CBaseTime GetTrimStartPoint() const { return m_now.start; }
  void SetTrimStartPoint(const CBaseTime& time) { m_now.start = time; }
  CBaseTime GetTrimEndPoint() const { return m_now.end; }
  void SetTrimEndPoint(const CBaseTime& time) { m_now.end = time; }
  CBaseTime GetMaxTrimLength() const;  // the page's own length
  double GetVolume() const { return m_now.volume; }
  void SetVolume(double factor) { m_now.volume = factor; }  // 0 to 4
  bool GetFadeIn() const { return m_now.fadeIn; }
  void SetFadeIn(bool on) { m_now.fadeIn = on; }
  bool GetFadeOut() const { return m_now.fadeOut; }
  void SetFadeOut(bool on) { m_now.fadeOut = on; }
  bool GetAutoRepeat() const { return m_now.repeat; }
  void SetAutoRepeat(bool on) { m_now.repeat = on; }

  void recordDefaultInfo() { m_default = m_now; }
  void resetDefault() { m_now = m_default; }

 private:
  struct Settings {
    QString path;
    bool enabled = false;
    CBaseTime start = 0, end = 30;
    double volume = 1;
    bool fadeIn = false, fadeOut = false, repeat = true;
  };
  Settings m_now, m_default;
};
