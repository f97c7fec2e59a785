/*
 * Keeps a menu background, the default it can return to, and the files that belong to it. Copying,
 * by constructor or by SetMenuBGFramInfo, copies files as well, and paths that named the other's
 * files are turned to this one's, so neither depends on the other's.
 */
#include "ProjectData/menu/CRZMenuBGFrame.h"

#include <algorithm>

#include "KavroBased/service/Exception.h"
#include "ProjectData/menu/CRZMenuItem.h"

CRZMenuBGFrame::CRZMenuBGFrame(const CRZMenuBGFrame& other)
    : m_source(other.m_source),
      m_mode(other.m_mode),
      m_fileMode(other.m_fileMode),
      m_editable(other.m_editable),
      m_default(other.m_default),
      m_qvl(other.m_qvl),
      m_ownPicture(other.m_ownPicture),
      m_titlePicture(other.m_titlePicture) {
  // Done in the body, when the file members that Mine asks for exist.
  m_source.viewPicture = Mine(m_source.viewPicture, other);
  m_default.viewPicture = Mine(m_default.viewPicture, other);
}

// A path that names one of the other's own files names this one's copy of it instead.
QString CRZMenuBGFrame::Mine(const QString& path, const CRZMenuBGFrame& other) const {
  if (path == other.GetTmpPicFilePath()) return GetTmpPicFilePath();
  if (path == other.GetSourceViewPicPath()) return GetSourceViewPicPath();
  return path;
}

void CRZMenuBGFrame::resetDefault() {
  // The mask goes back to the default one too.
  m_source = m_default;
  m_mode = e_TemplateDefault;
}

void CRZMenuBGFrame::SetDefaultTitle(QString timeline, const CBaseTime& length) {
  m_default.file = timeline;
  m_default.viewPicture = GetSourceViewPicPath();
  m_default.duration = length;
  m_default.trimStart = 0;
  m_default.trimEnd = std::min(length, CRZMenuItem::loopLength);
  // In another mode the new default waits for resetDefault.
  if (m_mode == e_TemplateDefault) m_source = m_default;
}

void CRZMenuBGFrame::SetMenuBGFramInfo(const CRZMenuBGFrame* other) {
  if (NotNull(other) == this) return;
  if (!m_editable) Throw(e_StandardException, "Can not Edit BG Info");
  // Copied into locals before any member changes, so an exception here leaves this background as
  // it was.
  CItemFile qvl(".qvl"), ownPicture(".png");
  qvl.CopyFrom(other->GetQvlFilePath());
  ownPicture.CopyFrom(other->GetTmpPicFilePath());
  // The mask stays this one's own; all else in the source is the other's.
  const QString mask = m_source.mask;
  m_source = other->m_source;
  m_source.mask = mask;
  m_mode = other->m_mode;
  m_qvl.Take(qvl);
  m_ownPicture.Take(ownPicture);
  // Outside the default mode the view is always the own picture. Within it, only a path to the
  // other's title picture is redirected; a different one is kept as it is.
  if (m_mode != e_TemplateDefault) {
    m_source.viewPicture = GetTmpPicFilePath();
  } else if (m_source.viewPicture == other->GetSourceViewPicPath()) {
    m_titlePicture.Follow(other->GetSourceViewPicPath());
    m_source.viewPicture = GetSourceViewPicPath();
  }
}
