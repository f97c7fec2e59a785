#pragma once

#include "ProjectData/CItemFile.h"
#include "QtBased/DevUtils/CBaseTime.h"
#include "platform/IDVDPattern.h"

// What lies behind everything on a menu page.
class CRZMenuBGFrame {
 public:
  enum BGFrameMode {
    e_TemplateDefault = 0,
    e_VideoPortion = 1,  // of the source file, cut and fitted to the page in the timeline
    e_VideoFrame = 2,    // in the own picture, as large as the page
    e_OwnPicture = 3,    // likewise
  };

  CRZMenuBGFrame() = default;
  CRZMenuBGFrame(const CRZMenuBGFrame& other);  // with copies of its files
  CRZMenuBGFrame& operator=(const CRZMenuBGFrame&) = delete;
  virtual ~CRZMenuBGFrame() = default;
  CRZMenuBGFrame* Clone() const { return new CRZMenuBGFrame(*this); }  // the caller's

  BGFrameMode GetBGMode() const { return m_mode; }
  void SetBGMode(BGFrameMode mode) { m_mode = mode; }
  e_FileMode GetDefaultBGFileMode() const { return m_fileMode; }  // what kind of file the template has
  void SetDefaultBGFileMode(e_FileMode mode) { m_fileMode = mode; }
  bool GetEditable() const { return m_editable; }
  void SetEditable(bool on) { m_editable = on; }

  QString GetSourceFilePath() const { return m_source.file; }
  virtual void SetSourceFilePath(QString path) { m_source.file = path; }
  QString GetViewPicFilePath() const { return m_source.viewPicture; }  // what the editor shows
  void SetViewPicFilePath(QString path) { m_source.viewPicture = path; }
  QString GetMaskFilePath() const { return m_source.mask; }
  void SetMaskFilePath(QString path) { m_source.mask = path; }
  void SetDuration(const CBaseTime& duration) { m_source.duration = duration; }
  virtual CBaseTime GetTrimStartPoint() const { return m_source.trimStart; }
  virtual void SetTrimStartPoint(const CBaseTime& time) { m_source.trimStart = time; }
  virtual CBaseTime GetTrimEndPoint() const { return m_source.trimEnd; }
  virtual void SetTrimEndPoint(const CBaseTime& time) { m_source.trimEnd = time; }
  virtual CBaseTime GetTrimDuration() const { return m_source.trimEnd - m_source.trimStart; }

  // Files of its own: what the user chose, and the view picture of a title.
  QString GetQvlFilePath() const { return m_qvl.Path(); }
  QString GetTmpPicFilePath() const { return m_ownPicture.Path(); }
  QString GetSourceViewPicPath() const { return m_titlePicture.Path(); }

  void recordDefaultInfo() { m_default = m_source; }
  void resetDefault();
  // For a template that shows a title: this is the one, with its picture in GetSourceViewPicPath(). What the
  // user has chosen stays, and the title waits behind it as the default.
  void SetDefaultTitle(QString timeline, const CBaseTime& length);
  // Takes over what the other one shows, with copies of its files. Throws, and changes nothing, when this one
  // isn't editable or the copies can't be written.
  void SetMenuBGFramInfo(const CRZMenuBGFrame* other);

 protected:
  struct Source {
    QString file, mask, viewPicture;
    CBaseTime duration, trimStart, trimEnd;
  };
  Source m_source;

 private:
  QString Mine(const QString& path, const CRZMenuBGFrame& other) const;

  BGFrameMode m_mode = e_TemplateDefault;
  e_FileMode m_fileMode = e_NoFile;
  bool m_editable = true;
  Source m_default;
  CItemFile m_qvl{".qvl"}, m_ownPicture{".png"}, m_titlePicture{".png"};
};
