/*
 * Describes the pictures and videos that decorate a menu page. These elements only store paths, a
 * length and a text child; nothing here opens a file or checks that it exists.
 */
#pragma once

#include "ProjectData/menu/CRZMenuText.h"
#include "QtBased/DevUtils/CBaseTime.h"

// Used as it is and as the base of the picture with a text. Both have the type e_DecorationPic, so
// asking a page for that type gives both.
class CRZMenuDecorationPic : public CRZMenuVisibleElem {
 public:
  CRZMenuDecorationPic() : CRZMenuVisibleElem(e_DecorationPic) {}

  QString GetPicFilePath() const { return m_path; }
  void SetPicFilePath(QString path) { m_path = path; }

 private:
  QString m_path;
};

// A picture with a text that belongs to it.
class CRZMenuTextPic final : public CRZMenuDecorationPic {
 public:
  CRZMenuTextPic() { AddChildItem(m_text); }

  CRZMenuText* GetTextItem() const { return m_text; }
  // The text goes one above its picture: given 15, the picture takes 15 and the text 16.
  void SetLayer(int layer) override {
    CRZMenuDecorationPic::SetLayer(layer);
    m_text->SetLayer(layer + 1);
  }

 private:
  CRZMenuText* const m_text = new CRZMenuText;  // a child
};

// The setters are independent: a new video path leaves the view picture, mask and duration as they
// were.
class CRZMenuDecorationVideo final : public CRZMenuVisibleElem {
 public:
  CRZMenuDecorationVideo() : CRZMenuVisibleElem(e_DecorationVideo) {}

  QString GetViewPicPath() const { return m_viewPicture; }  // what the editor shows
  void SetViewPicPath(QString path) { m_viewPicture = path; }
  QString GetVideoFilePath() const { return m_video; }
  void SetVideoFilePath(QString path) { m_video = path; }
  QString GetMaskVideoFilePath() const { return m_mask; }
  void SetMaskVideoFilePath(QString path) { m_mask = path; }
  CBaseTime GetDuration() const { return m_duration; }
  void SetDuration(CBaseTime duration) { m_duration = duration; }

 private:
  QString m_viewPicture, m_video, m_mask;
  CBaseTime m_duration;
};
