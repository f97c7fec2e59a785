#pragma once

#include <QFlags>
#include <QRect>
#include <memory>
#include <vector>

#include "platform/IDVDPattern.h"

// Anything that is seen on a menu page. All rectangles, those of children too, are in page units from the
// page's corner: 720 × 540, or 720 × 404 for 16:9. Times are frames of the page's intro, at 25 a second.
// An element owns its children and lays them out whenever its own rectangle changes.
class CRZMenuVisibleElem {
 public:
  enum ElemType {
    e_NoElem = 0,
    e_Text = 1,
    e_Button = 2,
    e_ThumbnailButton = 4,
    e_TextButton = 8,
    e_DecorationVideo = 16,
    e_DecorationPic = 32,
    e_Thumbnail = 64,
    e_AllButtons = e_Button | e_ThumbnailButton | e_TextButton,
    e_AllElems = 0xFFFF,
  };
  using ElemTypes = QFlags<ElemType>;

  explicit CRZMenuVisibleElem(ElemType type = e_NoElem) : m_type(type) {}
  virtual ~CRZMenuVisibleElem() = default;
  CRZMenuVisibleElem& operator=(const CRZMenuVisibleElem&) = delete;

  ElemType GetElemType() const { return m_type; }

  void AddChildItem(CRZMenuVisibleElem* child);  // this element's from now on
  std::vector<CRZMenuVisibleElem*> GetChildItems(ElemTypes types = e_AllElems) const;
  CRZMenuVisibleElem* Parent() const { return m_family.parent; }
  void SetParent(CRZMenuVisibleElem* parent) { m_family.parent = parent; }  // who owns it stays the same
  bool isTopLevelElement() const { return !Parent(); }

  // Where the element rests. Its size is kept within the zoom limits, which count from the template's, so the
  // original rectangle comes first; so do appearance and times, from which the entrance follows.
  QRect GetElemRect() const { return m_rect; }
  void SetElemRect(const QRect& rect);
  QPoint GetElemPos() const { return m_rect.topLeft(); }
  void SetElemPos(const QPoint& pos) { SetElemRect({pos, m_rect.size()}); }
  int GetWidth() const { return m_rect.width(); }
  int GetHeight() const { return m_rect.height(); }
  void SetWidth(int width) { SetElemRect({GetElemPos(), QSize(width, GetHeight())}); }
  void SetHeight(int height) { SetElemRect({GetElemPos(), QSize(GetWidth(), height)}); }
  void ZoomElem(double factor) { ZoomElem(factor, factor); }  // of the original size
  void ZoomElem(double ofWidth, double ofHeight);
  double GetCurZoomRatio() const;  // of the width
  double getMaxZoomRatio() const { return m_maxZoom; }
  void setMaxZoomRatio(double ratio) { m_maxZoom = ratio; }
  double getMinZoomRatio() const { return m_minZoom; }
  void setMinZoomRatio(double ratio) { m_minZoom = ratio; }

  QRect GetElemOrgRect() const { return m_orgRect; }  // as the template has it
  void SetElemOrgRect(const QRect& rect) { m_orgRect = rect; }
  // What the template lays on a plate is one thing with it to the eye, and so to the hand.
  bool LiesOn(const CRZMenuVisibleElem& plate) const { return plate.m_orgRect.contains(m_orgRect); }
  QRect PlaceOn(const CRZMenuVisibleElem& ground) const;  // the template's, moved and stretched with it
  QRect GetElemStartRect() const { return m_startRect; }  // where the entrance begins
  void SetElemStartRect(const QRect& rect) { m_startRect = rect; }
  QRect GetElemOrgStartRect() const { return m_orgStartRect; }
  void SetElemOrgStartRect(const QRect& rect) { m_orgStartRect = rect; }
  void SetHome(
      const QRect& rect);       // the template's place, and the element rests there from the first moment on
  virtual void resetDefault();  // back to the template's; children follow with the next SetElemRect

  // What the editor lets the user do.
  bool GetMovieable() const { return m_movable; }
  void SetMovieable(bool on) { m_movable = on; }
  bool GetResizeable() const { return m_resizable; }
  void SetResizeable(bool on) { m_resizable = on; }
  bool GetSelectable() const { return m_selectable; }
  void SetSelectable(bool on) { m_selectable = on; }
  bool GetEditable() const { return m_editable; }
  void SetEditable(bool on) { m_editable = on; }
  bool GetReplaceable() const { return m_replaceable; }  // by another picture or style
  void SetReplaceable(bool on) { m_replaceable = on; }
  void SetRights(const DiscPattern::Flags& flags);  // the first three

  int GetLayer() const { return m_layer; }  // higher is in front; the page deals them out
  virtual void SetLayer(int layer) { m_layer = layer; }

  // The entrance.
  void SetEntrance(const DiscPattern::Entry& entry);  // all of it, with the place where it ends
  e_Appearance GetAppearanceType() const { return m_appearance; }
  void SetAppearanceType(e_Appearance type) { m_appearance = type; }
  int GetStartTime() const { return m_startTime; }
  void SetStartTime(int frame) { m_startTime = frame; }
  int GetEndTime() const { return m_endTime; }
  void SetEndTime(int frame) { m_endTime = frame; }
  DiscPattern::MoveIn GetMoveinAction() const { return m_move; }
  void SetMoveinAction(const DiscPattern::MoveIn& move);  // places the element as well
  DiscPattern::GraduallyShow GetGraduallyShow() const { return m_show; }
  void SetGraduallyShow(const DiscPattern::GraduallyShow& show);  // likewise
  void updateElemAppearanceInfo();                                // follows the element's place

  // How far a button's corner lies from this one's, where that matters.
  int GetOffSetX() const { return m_offsetX; }
  void SetOffSetX(int x) { m_offsetX = x; }
  int GetOffSetY() const { return m_offsetY; }
  void SetOffSetY(int y) { m_offsetY = y; }

 protected:
  CRZMenuVisibleElem(const CRZMenuVisibleElem&) = default;  // without parent and children

 private:
  struct Family {
    Family() = default;
    Family(const Family&) {}
    CRZMenuVisibleElem* parent = nullptr;
    std::vector<std::unique_ptr<CRZMenuVisibleElem>> children;
  };

  const ElemType m_type;
  Family m_family;
  QRect m_rect, m_orgRect, m_startRect, m_orgStartRect;
  double m_maxZoom = 4, m_minZoom = 0.25;
  bool m_movable = true, m_resizable = true, m_selectable = true, m_editable = true, m_replaceable = true;
  int m_layer = -1;
  e_Appearance m_appearance = e_NoRectangle;
  DiscPattern::MoveIn m_move, m_orgMove;
  DiscPattern::GraduallyShow m_show, m_orgShow;
  int m_startTime = 0, m_endTime = 0;
  int m_offsetX = 0, m_offsetY = 0;
};

// Rectangles of a template end behind their last pixel.
inline QRect FromTemplate(const DiscPattern::Rect& r) { return {r.l, r.t, r.r - r.l, r.b - r.t}; }
