#pragma once

#include <QColor>
#include <QImage>
#include <QString>
#include <memory>

// The shape that marks a button in one of its states, painted in one colour. Buttons with the same shape
// share its pixels.
class CRZMenuButtonFGPic {
 public:
  void SetPicPath(QString path);  // loads the picture, filled if it is to be
  QString GetPicPath() const { return m_path; }
  void SetHasFillColr(bool on) { m_hasFill = on; }
  void SetFillColor(QColor color) { m_fill = color; }
  void UpdateFillColor();  // all that isn't clear gets exactly that colour, or its own ones back
  const QImage* GetImageData() const { return m_picture.get(); }  // null: there is none

 private:
  QString m_path;
  bool m_hasFill = false;
  QColor m_fill;
  std::shared_ptr<const QImage> m_picture;
};

class CRZMenuButtonPictures {
 public:
  CRZMenuButtonFGPic* GetFGNormalPicData() { return &m_normal; }
  CRZMenuButtonFGPic* GetFGHoverPicData() { return &m_hover; }
  CRZMenuButtonFGPic* GetFGDownPicData() { return &m_down; }
  QString GetBGFilePath() const { return m_background; }  // the button itself
  void SetBGFilePath(QString path) { m_background = path; }

 private:
  CRZMenuButtonFGPic m_normal, m_hover, m_down;
  QString m_background;
};
