/*
 * Fills the strip with button styles of one class and reports the double-clicked one. The setters
 * only store a list and its class; refreshButtonView builds the cells from it, at each showing or
 * when called directly. A cell carries its style's pointer and picture, from which the delegate
 * paints and the double click picks the signal.
 */
#include "MenuEditWidget/styles/VRZButtonStyleWidget.h"

#include <QShowEvent>

#include "Components/ScreenPicture.h"

e_ButtonClass VRZButtonStyleItem::GetBtnClass() const {
  return m_switch ? e_PlainButtonClass : m_thumbnail ? e_ThumbnailButtonClass : e_NoButtonClass;
}

// The style must not be null, as its picture is read at once. Clearing the other pointer keeps a
// cell to one kind, which GetBtnClass and the double click rely on.
void VRZButtonStyleItem::SetSwitchBtnStyle(CRZSwithBtnStyle* style) {
  m_switch = style;
  m_thumbnail = nullptr;
  setData(Qt::DecorationRole, ScreenPicture(style->GetBGFilePath()));
}

void VRZButtonStyleItem::SetThumbnailBtnStyle(CRZThumbnailBtnStyle* style) {
  m_switch = nullptr;
  m_thumbnail = style;
  setData(Qt::DecorationRole, ScreenPicture(style->GetBGFilePath()));
}

void CRZButtonStyleItemDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                                       const QModelIndex& index) const {
  PaintGround(painter, option);
  const auto picture = index.data(Qt::DecorationRole).value<QImage>();
  // Also keeps the division below from meeting a width of zero.
  if (picture.isNull()) return;
  const QRect room = option.rect.adjusted(6, 6, -6, -6);
  // The picture fills the width and keeps its proportions: in a room of 48 x 48, one of 96 x 64
  // becomes 48 x 32 and starts 8 below the top. Multiplying first avoids losing the fraction to
  // integer division.
  const int height = room.width() * picture.height() / picture.width();
  PaintPicture(painter, {room.left(), room.top() + (room.height() - height) / 2, room.width(), height},
               picture);
}

VRZButtonStyleWidget::VRZButtonStyleWidget(QWidget* parent)
    : VStyleStrip(parent, new CRZButtonStyleItemDelegate, {60, 60}) {
  connect(this, &QTableWidget::itemDoubleClicked, this, &VRZButtonStyleWidget::slot_itemDoubleClicked);
}

void VRZButtonStyleWidget::SetSwitchButtonStyleList(CRZSwithBtnStyleList_t styles, e_ButtonFunction) {
  m_switchStyles = std::move(styles);
  m_class = e_PlainButtonClass;
}

void VRZButtonStyleWidget::SetThumbnailButtonStyleList(CRZThumbnailBtnStyleList_t styles) {
  m_thumbnailStyles = std::move(styles);
  m_class = e_ThumbnailButtonClass;
}

void VRZButtonStyleWidget::refreshButtonView() {
  Clear();
  // Both lists are handled alike; the member function passed along decides which kind of style the
  // new cell takes.
  const auto offer = [this](const auto& styles, auto set) {
    for (auto* style : styles) {
      auto* cell = new VRZButtonStyleItem;
      (cell->*set)(style);
      Append(cell);
    }
  };
  // With e_NoButtonClass neither line applies, and the strip stays empty.
  if (m_class == e_PlainButtonClass) offer(m_switchStyles, &VRZButtonStyleItem::SetSwitchBtnStyle);
  if (m_class == e_ThumbnailButtonClass) offer(m_thumbnailStyles, &VRZButtonStyleItem::SetThumbnailBtnStyle);
}

void VRZButtonStyleWidget::showEvent(QShowEvent* event) {
  VStyleStrip::showEvent(event);
  if (!event->spontaneous()) refreshButtonView();  // back from being minimised, it stands as it was left
}

// The cast holds because refreshButtonView fills the strip with VRZButtonStyleItem cells, each
// given one style. Without a switch style, the thumbnail style is therefore there.
void VRZButtonStyleWidget::slot_itemDoubleClicked(QTableWidgetItem* cell) {
  const auto* chosen = static_cast<VRZButtonStyleItem*>(cell);
  if (const auto* style = chosen->GetSwitchBtnStyle())
    emit signal_changeSwitchBtnStyle(style->GetBtnInfo());
  else
    emit signal_changeThumbnailBtnStyle(chosen->GetThumbnailBtnStyle()->GetBtnInfo());
}
