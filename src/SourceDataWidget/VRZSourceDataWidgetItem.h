#pragma once

#include <QTreeWidgetItem>

#include "ProjectData/ItemInterfaces.h"

class VRZSourceDataItemWidget;

// A row of the source list and the item of the project that it stands for. The item is the project's and may
// be gone already: the list compares rows with what the project holds before it looks into an item.
class VRZSourceDataWidgetItem final : public QTreeWidgetItem {
 public:
  explicit VRZSourceDataWidgetItem(IRZSourceItem* item = nullptr);

  void SetSourcItem(IRZSourceItem* item);
  IRZSourceItem* GetSourcItem() const { return m_item; }
  QList<VRZSourceDataWidgetItem*> Children() const;

  // A row has a widget only while it is in the list: taken out, it loses it.
  VRZSourceDataItemWidget* GetViewWidget() const;  // or null
  void rebuildItemWidget();                        // new ones, for its children too
  void refreshData();                              // has its widget show the item as it is now
  void updateAfterSeletion();
  void performRenameOption();

 private:
  IRZSourceItem* m_item;
};
