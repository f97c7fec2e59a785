/*
 * Takes over another page's music settings while the recorded defaults stay, and keeps the path of
 * a missing file out.
 */
#include "ProjectData/menu/CRZMenuBGMusic.h"

#include <QFile>

#include "ProjectData/menu/CRZMenuItem.h"

CRZMenuBGMusic& CRZMenuBGMusic::operator=(const CRZMenuBGMusic& other) {
  m_now = other.m_now;
  return *this;
}

void CRZMenuBGMusic::SetMusicFilePath(QString path) {
  if (path.isEmpty() || QFile::exists(path)) m_now.path = path;
}

CBaseTime CRZMenuBGMusic::GetMaxTrimLength() const { return CRZMenuItem::loopLength; }
