#include "SourceDataWidget/VRZSourceDataWidgetItem.h"

#include <QTreeWidget>

#include "ProjectData/IRZVideoEditInfo.h"
#include "QtBased/DevUtils/Formatting.h"
#include "SourceDataWidget/VRZSourceDataItemWidget.h"

VRZSourceDataWidgetItem::VRZSourceDataWidgetItem(IRZSourceItem* item) : m_item(item) {
  setSizeHint(0, {200, 52});
}

VRZSourceDataItemWidget* VRZSourceDataWidgetItem::GetViewWidget() const {
  return treeWidget() ? qobject_cast<VRZSourceDataItemWidget*>(
                            treeWidget()->itemWidget(const_cast<VRZSourceDataWidgetItem*>(this), 0))
                      : nullptr;
}

void VRZSourceDataWidgetItem::refreshData() {
  VRZSourceDataItemWidget* view = GetViewWidget();
  if (!view) return;
  CBaseTime duration = m_item->GetDuration();
  const IRZVideoEditInfo* film = GetVideoEditInfo(m_item);
  if (film && m_item->GetSourceType() == IRZSourceItem::e_Video)
    duration = film->GetTrimEndPoint() - film->GetTrimStartPoint();
  view->setExpandState(isExpanded());
  view->setSourceName(m_item->Name());
  view->setSourceDuration(QString::fromStdString(CBaseTimeFormat::BaseTimeToStrHH_MM_SS(duration)));
  view->setPicGroupCount(m_item->ContentItemCount());
  view->setThumbnailPath(m_item->GetThumbnailPicPath());
}
