#pragma once

#include <QTreeWidgetItem>

#include "ProjectData/ItemInterfaces.h"

class VRZSourceDataItemWidget;

// A row of the source list and the item of the project that it stands for. The item is the project's and may
// be gone already: the list compares rows with what the project holds before it looks into an item.
class VRZSourceDataWidgetItem final : public QTreeWidgetItem {
 public:
  explicit VRZSourceDataWidgetItem(IRZSourceItem* item);

  IRZSourceItem* GetSourcItem() const { return m_item; }
  VRZSourceDataItemWidget* GetViewWidget() const;  // null: none, or not yet in the list
  void refreshData();                              // has its widget show the item as it is now

 private:
  IRZSourceItem* const m_item;
};
