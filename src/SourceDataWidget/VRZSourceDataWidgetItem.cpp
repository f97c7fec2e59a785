/*
 * Ties a row of the tree to an item of the project and to the widget that draws it. The widget
 * belongs to the tree and is asked for each time instead of being kept, so calls on a row without
 * one do nothing. rebuildItemWidget gives a new widget only its kind; refreshData has to follow to
 * fill in the rest.
 */
#include "SourceDataWidget/VRZSourceDataWidgetItem.h"

#include "Preview/transport/Captions.h"
#include "ProjectData/IRZVideoEditInfo.h"
#include "SourceDataWidget/VRZSourceDataItemWidget.h"
#include "SourceDataWidget/VRZSourceTreeWidget.h"

namespace {

using View = VRZSourceDataItemWidget;

View::Type TypeOf(IRZSourceItem& item) {
  const IRZSourceItem::SourceType type = item.GetSourceType();
  return type == IRZSourceItem::e_Title   ? View::e_Title
         : type == IRZSourceItem::e_Video ? View::e_Video
                                          : View::e_PicGroup;
}

}  // namespace

VRZSourceDataWidgetItem::VRZSourceDataWidgetItem(IRZSourceItem* item) : m_item(item) {
  setSizeHint(0, {200, 52});
}

void VRZSourceDataWidgetItem::SetSourcItem(IRZSourceItem* item) {
  m_item = item;
  refreshData();
}

QList<VRZSourceDataWidgetItem*> VRZSourceDataWidgetItem::Children() const {
  QList<VRZSourceDataWidgetItem*> rows;
  for (int i = 0; i < childCount(); ++i) rows.append(dynamic_cast<VRZSourceDataWidgetItem*>(child(i)));
  return rows;
}

void VRZSourceDataWidgetItem::rebuildItemWidget() {
  // A row outside the list is left alone; it has to be rebuilt once it is in.
  auto* list = qobject_cast<VRZSourceTreeWidget*>(treeWidget());
  if (!list) return;
  auto* view = new View;
  if (m_item) view->setType(TypeOf(*m_item));  // before the skin has seen it
  list->setItemWidget(this, 0, view);
  for (VRZSourceDataWidgetItem* row : Children()) row->rebuildItemWidget();
}

void VRZSourceDataWidgetItem::updateAfterSeletion() {
  if (View* view = GetViewWidget()) view->setSeleted(isSelected());
}

void VRZSourceDataWidgetItem::performRenameOption() {
  if (View* view = GetViewWidget()) view->performRenameOption();
}

VRZSourceDataItemWidget* VRZSourceDataWidgetItem::GetViewWidget() const {
  return treeWidget() ? qobject_cast<VRZSourceDataItemWidget*>(
                            treeWidget()->itemWidget(const_cast<VRZSourceDataWidgetItem*>(this), 0))
                      : nullptr;
}

void VRZSourceDataWidgetItem::refreshData() {
  VRZSourceDataItemWidget* view = GetViewWidget();
  if (!view || !m_item) return;
  view->setType(TypeOf(*m_item));
  CBaseTime duration = m_item->GetDuration();
  const IRZVideoEditInfo* film = GetVideoEditInfo(m_item);
  // A trimmed film shows what is left of it: cut from second 10 to second 25, it shows 15 seconds.
  // Other kinds keep their full duration.
  if (film && TypeOf(*m_item) == View::e_Video)
    duration = film->GetTrimEndPoint() - film->GetTrimStartPoint();
  view->setExpandState(isExpanded());
  view->setSourceName(m_item->Name());
  view->setSourceDuration(TimeText(duration));
  view->setPicGroupCount(m_item->ContentItemCount());
  // The widget ignores a thumbnail while its kind is a title, so setType has to come before this.
  view->setThumbnailPath(m_item->GetThumbnailPicPath());
}
