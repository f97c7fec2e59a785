/*
 * Keeps the picture items of the scene and the elements of the page in step. The element holds the
 * valid place: a drag goes from the item's signal through StorePlace or Resize into the element,
 * and Place sets the item from it. TakeAlong then moves a plate together with what lies on it,
 * while m_carrying keeps these further moves from being stored as the user's. Items are children
 * of m_ground and are found by their element's address.
 */
#include <QFile>
#include <QScopedValueRollback>

#include "Components/VRZMenuBGItem.h"
#include "MenuEditWidget/VRZMenuEditWidget.h"
#include "MenuEditWidget/items/VRZMenuEditScene.h"
#include "MenuEditWidget/items/VRZMenuPicItem.h"
#include "MenuEditWidget/items/VRZMenuTextItem.h"

// The page editor's pictures: how they are shown, selected, moved, resized and given another style.

VRZMenuPicItem* VRZMenuEditWidget::AddPicItem(CRZMenuVisibleElem* elem, const QString& picture) {
  auto* item = new VRZMenuPicItem(m_ground);
  item->SetDataElem(elem);
  item->SetPicFile(picture);
  // Without a picture file the item is hidden but still made, so PicItemOf finds it for the
  // element.
  item->setVisible(QFile::exists(picture));
  // One more than the layer, so that layer 0 lies above siblings left at Qt's default of 0.
  item->setZValue(elem->GetLayer() + 1);
  // Taken from the original size, so resizing doesn't change it. Without the cast, 4 by 3 would
  // give 1.
  item->SetPicWHRatio(static_cast<double>(elem->GetElemOrgRect().width()) / elem->GetElemOrgRect().height());
  // Placed before the signals are connected, so this first move is not stored as one of the
  // user's.
  Place(item);
  ShowThumbnail(item);
  connect(item, &VRZMenuPicItem::signal_ItemMoved, this, [=, this] { StorePlace(item); });
  connect(item, &VRZMenuPicItem::signal_ItemDragResized, this,
          [=, this](QRectF rect, QPointF pos) { Resize(item, rect.size(), pos); });
  return item;
}

// Where the page has it, with all that is in it.
void VRZMenuEditWidget::Place(VRZMenuPicItem* item) {
  const QRect place = item->GetDataElem()->GetElemRect();
  // The rectangle starts at the item's own origin; the position alone says where it is on the
  // page.
  item->setRectF({QPointF(), place.size()});
  item->setPos(place.topLeft());
  // The mask's window is in page coordinates and the item needs its own: a window at (120, 90) in
  // a button at (100, 80) becomes (20, 10).
  if (const CRZMenuThumbnail* thumbnail = ThumbnailOf(item->GetDataElem()))
    item->SetMaskRect(
        thumbnail->GetMaskItem()->WindowIn(thumbnail->GetElemRect()).translated(-place.topLeft()));
  // The children are cast to text items unchecked, so nothing else may be made a child of a
  // picture.
  for (QGraphicsItem* text : item->childItems()) ShowLook(static_cast<VRZMenuTextItem*>(text));
}

void VRZMenuEditWidget::StorePlace(VRZMenuPicItem* item) {
  // Placing items in TakeAlong can signal moves again; storing those would start the carrying anew
  // from within itself.
  if (m_carrying) return;
  CRZMenuVisibleElem* elem = item->GetDataElem();
  if (item->isVisible()) KeepInReach(item);  // a label is seen in its button's place
  // KeepInReach may have shifted the item, so its position is read only now, and rounded to whole
  // pixels.
  elem->SetElemPos(item->pos().toPoint());
  ShowLabelOf(elem);
  TakeAlong(elem);
}

// A plate and all that lies on it, whichever of them was moved.
void VRZMenuEditWidget::TakeAlong(const CRZMenuVisibleElem* moved) {
  using Elem = CRZMenuVisibleElem;
  constexpr Elem::ElemTypes bound(Elem::e_DecorationPic | Elem::e_TextButton | Elem::e_Text);
  if (!(bound & moved->GetElemType())) return;
  // The rollback resets the flag on every way out, the early return included.
  const QScopedValueRollback carrying(m_carrying, true);
  bool carried = false;
  for (Elem* plate : m_page->GetVisibleElems(Elem::e_DecorationPic)) {
    if (!moved->LiesOn(*plate)) continue;
    // The plate moves by the distance between where the element is and where the plate would have
    // it: if its place is (120, 110) and it was dragged to (150, 115), the plate moves by (30, 5).
    plate->SetElemPos(plate->GetElemPos() + moved->GetElemPos() - moved->PlaceOn(*plate).topLeft());
    // The plate has already moved, so the others take their places from its new position, not the
    // old one.
    for (Elem* other : m_page->GetVisibleElems(bound))
      if (other != plate && other->LiesOn(*plate)) other->SetElemRect(other->PlaceOn(*plate));
    carried = true;
  }
  if (!carried) return;
  // What is no picture is taken for a text unchecked, so m_ground may have no other kind of child.
  for (QGraphicsItem* one : m_ground->childItems())
    if (auto* picture = dynamic_cast<VRZMenuPicItem*>(one))
      Place(picture);
    else
      Place(static_cast<VRZMenuTextItem*>(one));
}

void VRZMenuEditWidget::ShowThumbnail(VRZMenuPicItem* item) {
  const CRZMenuThumbnail* thumbnail = ThumbnailOf(item->GetDataElem());
  if (!thumbnail) return;
  item->SetMaskPicPath({});  // the same path may hold another picture by now
  item->SetMaskPath(thumbnail->GetMaskItem()->GetMaskFilePath());
  item->SetMaskPicPlace(thumbnail->GetPicturePlace());
  item->SetMaskPicPath(thumbnail->GetThumbnailPicPath());
  item->update();
}

void VRZMenuEditWidget::slot_UpdateThumbnails() {
  for (QGraphicsItem* one : m_ground->childItems())
    if (auto* item = dynamic_cast<VRZMenuPicItem*>(one)) ShowThumbnail(item);
}

// A thumbnail button gives the thumbnail it holds, and a bare thumbnail gives itself; null and all
// other elements give null.
CRZMenuThumbnail* VRZMenuEditWidget::ThumbnailOf(CRZMenuVisibleElem* elem) {
  if (const auto* button = dynamic_cast<CRZMenuThumbnailButton*>(elem)) return button->GetThumbnailItem();
  return dynamic_cast<CRZMenuThumbnail*>(elem);
}

void VRZMenuEditWidget::Resize(VRZMenuPicItem* item, const QSizeF& size, const QPointF& pos) {
  CRZMenuVisibleElem* elem = item->GetDataElem();
  // The limits are measured from the original size, so repeated drags don't add up: with ratios of
  // 0.5 and 2, a width of 200 may go from 100 to 400.
  const auto allowed = [&](double length, int original) {
    return length >= original * elem->getMinZoomRatio() && length <= original * elem->getMaxZoomRatio();
  };
  const QSize original = elem->GetElemOrgRect().size();
  // One side out of bounds refuses the whole resize, and element and item stay as they were.
  if (!allowed(size.width(), original.width()) || !allowed(size.height(), original.height())) return;
  elem->SetElemRect({pos.toPoint(), size.toSize()});
  // Place must come first, because StorePlace reads the position from the item and then takes the
  // plate along.
  Place(item);
  StorePlace(item);
}

// ---- The selection

VRZMenuPicItem* VRZMenuEditWidget::PicItemOf(const CRZMenuVisibleElem* elem) const {
  // The element is compared by address and never followed, so a pointer to a deleted one may be
  // passed.
  for (QGraphicsItem* one : m_ground->childItems())
    if (auto* item = dynamic_cast<VRZMenuPicItem*>(one); item && item->GetDataElem() == elem) return item;
  return nullptr;
}

void VRZMenuEditWidget::SelectOnly(VRZMenuPicItem* item) {
  if (!item) return;
  m_scene->clearSelection();
  item->setSelected(true);
}

CRZMenuVisibleElem* VRZMenuEditWidget::SelectedElem() const {
  const QList<QGraphicsItem*> selected = m_scene->selectedItems();
  // Several selected items count as none, so commands for one element don't pick one of them by
  // chance.
  if (selected.size() != 1) return nullptr;
  if (const auto* picture = dynamic_cast<VRZMenuPicItem*>(selected.front())) return picture->GetDataElem();
  return static_cast<VRZMenuTextItem*>(selected.front())->GetDataElem();
}

void VRZMenuEditWidget::slot_ContentNodeSeletionChanged(CRZMenuContentNode* node) {
  if (node) SelectOnly(PicItemOf(node->GetNodeViewElem()));
}

// ---- Styles of buttons

void VRZMenuEditWidget::slot_scene_selectionChanged() {
  const auto* button = dynamic_cast<CRZMenuButton*>(SelectedElem());
  const bool hasStyles = button && button->GetEditable() && button->GetReplaceable();
  // Nothing suitable selected is announced too, as e_NoButtonClass, so receivers can react to a
  // lost selection. It also keeps the null button from being asked for its function.
  const e_ButtonClass ofClass = hasStyles ? button->GetButtonClass() : e_NoButtonClass;
  emit signal_EnableBtnStyle(ofClass,
                             ofClass == e_PlainButtonClass ? button->GetButtonFunction() : e_NoFunction);
}

void VRZMenuEditWidget::slot_changeSwitchBtnStyle(DiscPattern::SwitchBtn* style) {
  auto* button = dynamic_cast<CRZMenuButton*>(SelectedElem());
  if (!style || !button || button->GetButtonClass() != e_PlainButtonClass) return;
  // The receiver must have changed the button before emit returns, as a direct connection does:
  // the next line reads the new picture's path.
  emit signal_changeSwitchButtonBG(button, style);
  PicItemOf(button)->SetPicFile(button->GetButtonPictures()->GetBGFilePath());
  m_scene->update();
}

void VRZMenuEditWidget::slot_changeThumbnailBtnStyle(DiscPattern::SonVideoBtn* style) {
  auto* button = dynamic_cast<CRZMenuThumbnailButton*>(SelectedElem());
  if (!style || !button) return;
  emit signal_changeThumbnailButtonBG(button, style);
  VRZMenuPicItem* item = PicItemOf(button);
  item->SetPicFile(button->GetButtonPictures()->GetBGFilePath());
  // The thumbnail's mask and picture place are read again as well, since they may differ in the
  // new style.
  ShowThumbnail(item);
}
