#pragma once

#include <QWidget>

#include "ProjectData/ItemInterfaces.h"
#include "platform/Geometry.h"

// The video editor's output view. The player of the original view draws the edited picture into it; all that
// the view does itself is to say where.
class VEditorEffectPlayer final : public QWidget {
  Q_OBJECT

 public:
  explicit VEditorEffectPlayer(QWidget* parent = nullptr);
  ~VEditorEffectPlayer();

  QWidget* GetResultDrawWndHandle();  // lays the picture out first
  void UpdateFrameWhileChanged();     // lays it out: in the middle, in the proportions of zoom type or crop
  rect_t GetRect() const;             // all of the view
  rect_t GetDrawRect() const { return m_drawRect; }
  QRect GetResultAreaRect() const;  // the same in whole pixels

  void SetFrameZoomType(RZFrameCropZoomType type) { m_zoom = type; }  // counts from the next layout
  RZFrameCropZoomType GetFrameZoomType() const { return m_zoom; }

 signals:
  // Questions of the layout, answered at once: the film as it is displayed, and its crop at any scale.
  void signal_GetFrameWidthAndHeight(double& width, double& height);
  void signal_GetCropRect(rect_t& crop);

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  QSize GetProportions();

  RZFrameCropZoomType m_zoom = e_ZoomKeep;
  rect_t m_drawRect;
};
