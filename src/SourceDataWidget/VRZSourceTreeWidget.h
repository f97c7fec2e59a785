#pragma once

#include <QTreeWidget>

#include "SourceDataWidget/VFloatingScrollBar.h"
#include "SourceDataWidget/VRZSourceDataWidgetItem.h"

QStringList LocalFiles(const QMimeData* data);  // those that were dropped

// The list itself: titles, and below each its films and its slideshow. It changes nothing in the project;
// what the user does with rows goes out as signals, and the rows follow the project afterwards.
class VRZSourceTreeWidget final : public QTreeWidget {
  Q_OBJECT

 public:
  using Row = VRZSourceDataWidgetItem;

  explicit VRZSourceTreeWidget(QWidget* parent = nullptr);

  // As the base class has them, but rows get their widgets, and the list hears what the user does with those.
  // A widget that is no row's own kind is ignored.
  void setItemWidget(QTreeWidgetItem* item, int column, QWidget* widget);
  void insertTopLevelItems(int index, const QList<QTreeWidgetItem*>& items);
  void insertTopLevelItem(int index, QTreeWidgetItem* item) { insertTopLevelItems(index, {item}); }
  void addTopLevelItems(const QList<QTreeWidgetItem*>& items) {
    insertTopLevelItems(topLevelItemCount(), items);
  }
  void addTopLevelItem(QTreeWidgetItem* item) { addTopLevelItems({item}); }
  void refreshData();  // every row shows its item as it is now

  // Makes the rows below `parent` (null: the titles) stand for exactly these items, in this order. Rows whose
  // item stays keep their place, their state and what is being typed in them. `changed` gets the rows that
  // are new and, when some went, the one that took the place of the last of them.
  void ShowItems(Row* parent, const std::vector<IRZSourceItem*>& items, QList<Row*>& changed);

  QList<Row*> AllTitleItems() const;
  Row* findViewItemBySourceItem(const IRZSourceItem* item) const;  // null: none shows it
  QList<Row*> AllRows() const;                                     // titles, each before what is in it
  QList<Row*> SelectedRows() const;                                // in the order of selecting

 public slots:
  void slot_itemSelectionChanged();

 signals:
  void signal_size_changed(int width, int height);
  void signal_importMediaQuery(VRZSourceDataWidgetItem* title);
  void signal_TitleimportMedia(VRZSourceDataWidgetItem* title, QStringList files,
                               int position);  // -1: the end
  void signal_DataItemsMoveTo(VRZSourceDataWidgetItem* target, QList<VRZSourceDataWidgetItem*> rows);
  void signal_AddTitle(bool askForFiles = false);
  void signal_LastSelectItemChanged(VRZSourceDataWidgetItem* row);  // null: nothing is selected
  void signal_SelectItemMouseDClick(VRZSourceDataWidgetItem* row);
  void signal_RenameItem(VRZSourceDataWidgetItem* row, QString name);
  void signal_ItemEditQuery(VRZSourceDataWidgetItem* row);

 protected:
  bool event(QEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void leaveEvent(QEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void setSelection(const QRect& area, QItemSelectionModel::SelectionFlags how) override;

  void startDrag(Qt::DropActions actions) override;
  void dragEnterEvent(QDragEnterEvent* event) override;
  void dragMoveEvent(QDragMoveEvent* event) override;
  void dropEvent(QDropEvent* event) override;
  QMimeData* mimeData(const QList<QTreeWidgetItem*>& items) const override;

 private:
  Row* RowAt(const QPoint& point) const { return static_cast<Row*>(itemAt(point)); }
  void ShowScrollBarNear(int x);  // in the viewport, or beside it
  QList<Row*> DraggedRows(const QDropEvent* event) const;

  VFloatingScrollBar* const m_scrollBar;
  bool m_pressedEmpty = false;  // the mouse button went down beside all rows
  bool m_byHand = false;        // with the mouse or a key something is being selected
};
