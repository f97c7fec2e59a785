#pragma once

#include "platform/Geometry.h"

// A crop that the user draws with the mouse on a panel, which is where a picture is shown in a window.
// Points and rectangles are in the window's coordinates unless a reference rectangle is given: then the crop
// is meant in its coordinates, such as the picture's own pixels.
class CCropRect {
 public:
  enum Part : unsigned {
    e_None,
    e_Left,
    e_TopLeft,
    e_Top,
    e_TopRight,
    e_Right,
    e_BottomLeft,
    e_Bottom,
    e_BottomRight,
    e_Inside
  };

  explicit CCropRect(const rect_t& panel);  // the crop is the whole panel

  void SetPanelRect(const rect_t& panel);  // the crop keeps its place in the picture
  void SetCropRect(const rect_t& crop, const rect_t* reference = nullptr);
  void GetCropRect(rect_t& crop, const rect_t* reference = nullptr) const;

  void SetAutoActivate(bool active) { m_autoActivate = active; }  // off at first: the mouse does nothing
  void TriggerMousePoint(float x, float y, bool resizeAllowed, bool keepAspect);
  void TriggerMouseDown(bool pressed, float x, float y, bool resizeAllowed, bool keepAspect);
  bool IsMouseInRect(unsigned& part) const;
  bool IsChangingCropRect() const { return m_part != e_None; }  // also while the mouse only points at it

 private:
  Part PartAt(point_t at, bool resizeAllowed) const;
  void Drag(point_t to, bool keepAspect);

  float m_left, m_top, m_width, m_height;  // the panel
  rect_t m_crop;                           // from the panel's corner
  bool m_autoActivate = false;
  Part m_part = e_None;
  bool m_dragging = false;
  point_t m_anchor;  // where the drag began
  rect_t m_cropBefore;
};
