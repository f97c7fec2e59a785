/*
 * Keeps a two-level tree of rows in step with the items it is given and turns what the user does
 * there into signals. ShowItems creates, moves and deletes the rows; a drop moves nothing itself,
 * it only sends out the rows or files concerned. A change of selection goes through one slot,
 * which first brings the selected rows to one level and then reports the last of them. The casts
 * to Row need the tree to hold nothing but rows of that type.
 */
#include "SourceDataWidget/VRZSourceTreeWidget.h"

#include <QDrag>
#include <QDropEvent>
#include <QMimeData>
#include <QScopedValueRollback>
#include <QSignalBlocker>
#include <QUrl>
#include <algorithm>
#include <cstring>

#include "SourceDataWidget/VRZSourceDataItemWidget.h"

namespace {

// Drags of rows carry the addresses of the rows, in the order of the list. They mean something only here.
constexpr char titlesFormat[] = "sourceData/titles", itemsFormat[] = "sourceData/items";

}  // namespace

// Addresses that are no local files are left out, so the result can be empty although the data had
// URLs.
QStringList LocalFiles(const QMimeData* data) {
  QStringList files;
  for (const QUrl& url : data->urls())
    if (url.isLocalFile()) files.append(url.toLocalFile());
  return files;
}

VRZSourceTreeWidget::VRZSourceTreeWidget(QWidget* parent)
    : QTreeWidget(parent), m_scrollBar(new VFloatingScrollBar(Qt::Vertical, this)) {
  setFrameShape(QFrame::NoFrame);
  setHeaderHidden(true);
  setRootIsDecorated(false);
  setIndentation(14);
  setContextMenuPolicy(Qt::CustomContextMenu);
  setFocusPolicy(Qt::NoFocus);
  setMouseTracking(true);
  viewport()->setMouseTracking(true);
  setDragDropMode(QAbstractItemView::DragDrop);
  setDropIndicatorShown(false);  // nothing here moves it: it would stay in the corner
  setSelectionMode(QAbstractItemView::ExtendedSelection);
  setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  m_scrollBar->hide();

  connect(this, &VRZSourceTreeWidget::signal_size_changed, m_scrollBar,
          &VFloatingScrollBar::slot_parent_size_changed);
  connect(this, &QTreeWidget::itemSelectionChanged, this, &VRZSourceTreeWidget::slot_itemSelectionChanged);
  const auto showExpanded = [](QTreeWidgetItem* item) {
    if (auto* view = static_cast<Row*>(item)->GetViewWidget()) view->setExpandState(item->isExpanded());
  };
  connect(this, &QTreeWidget::itemExpanded, this, showExpanded);
  connect(this, &QTreeWidget::itemCollapsed, this, showExpanded);
}

// ---- Rows

QList<VRZSourceDataWidgetItem*> VRZSourceTreeWidget::AllTitleItems() const {
  QList<Row*> rows;
  for (int i = 0; i < topLevelItemCount(); ++i) rows.append(static_cast<Row*>(topLevelItem(i)));
  return rows;
}

QList<VRZSourceDataWidgetItem*> VRZSourceTreeWidget::AllRows() const {
  QList<Row*> rows;
  for (Row* title : AllTitleItems()) rows << title << title->Children();
  return rows;
}

QList<VRZSourceDataWidgetItem*> VRZSourceTreeWidget::SelectedRows() const {
  QList<Row*> rows;
  for (QTreeWidgetItem* item : selectedItems()) rows.append(static_cast<Row*>(item));
  return rows;
}

VRZSourceDataWidgetItem* VRZSourceTreeWidget::findViewItemBySourceItem(const IRZSourceItem* item) const {
  const QList<Row*> rows = AllRows();
  const auto found =
      std::find_if(rows.begin(), rows.end(), [&](const Row* row) { return row->GetSourcItem() == item; });
  return found == rows.end() ? nullptr : *found;
}

void VRZSourceTreeWidget::ShowItems(Row* parentRow, const std::vector<IRZSourceItem*>& items,
                                    QList<Row*>& changed) {
  QTreeWidgetItem* parent = parentRow ? parentRow : invisibleRootItem();
  int gone = -1;
  for (int i = 0; i < parent->childCount();) {
    const IRZSourceItem* item = static_cast<Row*>(parent->child(i))->GetSourcItem();
    if (std::find(items.begin(), items.end(), item) != items.end())
      ++i;
    else
      delete parent->takeChild(gone = i);
  }
  // Has to come before new rows are inserted, while the index still counts the rows that stayed.
  // Of A B C D, losing B and D leaves `gone` at 2 with two rows, and min(2, 1) picks C.
  if (gone >= 0 && parent->childCount() > 0)
    changed.append(static_cast<Row*>(parent->child(std::min(gone, parent->childCount() - 1))));

  // Rows before i already match the items, so the search starts at i. With rows A B C and items B
  // A C, B is found at 1 and moved to 0; A and C are then in place and stay untouched.
  for (int i = 0; i < static_cast<int>(items.size()); ++i) {
    IRZSourceItem* const item = items[static_cast<size_t>(i)];
    int place = i;
    while (place < parent->childCount() && static_cast<Row*>(parent->child(place))->GetSourcItem() != item)
      ++place;
    const bool isNew = place == parent->childCount();
    if (place == i && !isNew) continue;
    Row* row = isNew ? new Row(item) : static_cast<Row*>(parent->child(place));
    // takeChild costs the row its expanded state and its widget. So the state is read before, and
    // set again only after the insertion, because an item outside a view can't be expanded.
    const bool expanded = isNew || row->isExpanded();
    if (!isNew) parent->takeChild(place);
    parent->insertChild(i, row);
    row->setExpanded(expanded);
    row->rebuildItemWidget();
    if (!isNew) continue;
    changed.append(row);
    parent->setExpanded(true);
  }
}

// Not virtual in the base class: a call through a QTreeWidget pointer would skip these
// connections. The lambdas hold the row, so the view must not send signals once its row is
// deleted.
void VRZSourceTreeWidget::setItemWidget(QTreeWidgetItem* item, int column, QWidget* widget) {
  using View = VRZSourceDataItemWidget;
  auto* view = qobject_cast<View*>(widget);
  if (!view) return;
  Row* row = static_cast<Row*>(item);
  connect(view, &View::signal_btnExpand_clicked, this, [row](bool expand) { row->setExpanded(expand); });
  connect(view, &View::signal_btnImport_clicked, this, [this, row] {
    row->setExpanded(true);
    emit signal_importMediaQuery(row);
  });
  connect(view, &View::signal_btnEdit_clicked, this, [this, row] {
    setCurrentItem(row);
    emit signal_ItemEditQuery(row);
  });
  // The row is used again after the signal, so a receiver must not delete it meanwhile.
  connect(view, &View::signal_aboutToChangeName, this, [this, row](const QString& name) {
    emit signal_RenameItem(row, name);
    row->refreshData();  // the name may have been refused
  });
  QTreeWidget::setItemWidget(row, column, view);
}

void VRZSourceTreeWidget::insertTopLevelItems(int index, const QList<QTreeWidgetItem*>& items) {
  QTreeWidget::insertTopLevelItems(index, items);
  for (QTreeWidgetItem* item : items) {
    static_cast<Row*>(item)->rebuildItemWidget();
    static_cast<Row*>(item)->refreshData();
  }
}

void VRZSourceTreeWidget::refreshData() {
  for (Row* row : AllRows()) {
    row->refreshData();
    row->updateAfterSeletion();
  }
}

// The user's hand is at the current row, in whatever order a range of rows is listed.
void VRZSourceTreeWidget::setSelection(const QRect& area, QItemSelectionModel::SelectionFlags how) {
  // The base class reports the change within this call, so slot_itemSelectionChanged sees the
  // flag; on return it goes back to what it was.
  const QScopedValueRollback byHand(m_byHand, true);
  QTreeWidget::setSelection(area, how);
}

void VRZSourceTreeWidget::slot_itemSelectionChanged() {
  const QList<Row*> rows = SelectedRows();
  Row* last = rows.isEmpty() ? nullptr : rows.back();
  // A row just taken out of the selection with Ctrl is current but not selected; then the last
  // selected row stands.
  if (m_byHand && rows.contains(currentItem())) last = static_cast<Row*>(currentItem());
  {
    // Titles are never selected together with what is in them.
    const QSignalBlocker quiet(this);
    // With a title and a film selected and the film last, the title is deselected. An empty
    // selection leaves `last` null, but then the loop doesn't run. Signals are blocked because
    // setSelected would call this slot again.
    for (Row* row : rows)
      if (!row->parent() != !last->parent()) row->setSelected(false);
  }
  for (Row* row : AllRows()) row->updateAfterSeletion();
  emit signal_LastSelectItemChanged(last);
}

// ---- Mouse

void VRZSourceTreeWidget::mousePressEvent(QMouseEvent* event) {
  m_pressedEmpty = !RowAt(event->pos());  // which leaves the selection as it is
  if (m_pressedEmpty)
    event->ignore();
  else
    QTreeWidget::mousePressEvent(event);
}

void VRZSourceTreeWidget::mouseReleaseEvent(QMouseEvent* event) {
  // The base class gets the release only if it got the press; the flag is cleared either way,
  // ready for the next press.
  if (!std::exchange(m_pressedEmpty, false)) QTreeWidget::mouseReleaseEvent(event);
}

void VRZSourceTreeWidget::mouseDoubleClickEvent(QMouseEvent* event) {
  QTreeWidget::mouseDoubleClickEvent(event);
  Row* row = RowAt(event->pos());
  if (row && event->button() == Qt::LeftButton) emit signal_SelectItemMouseDClick(row);
}

void VRZSourceTreeWidget::mouseMoveEvent(QMouseEvent* event) {
  if (!m_pressedEmpty) QTreeWidget::mouseMoveEvent(event);
  ShowScrollBarNear(event->pos().x());
}

// The skin leaves a margin around the rows, and a quick pointer is there without having passed their edge.
bool VRZSourceTreeWidget::event(QEvent* event) {
  if (event->type() == QEvent::MouseMove)
    ShowScrollBarNear(static_cast<QMouseEvent*>(event)->pos().x() - viewport()->x());
  return QTreeWidget::event(event);
}

void VRZSourceTreeWidget::ShowScrollBarNear(int x) {
  // The strip is half a bar wide: with a viewport of 300 and a bar of 12 it begins at 294. Places
  // beyond the viewport count too; hiding is left to leaveEvent.
  const int strip = viewport()->width() - m_scrollBar->sizeHint().width() / 2;
  if (x >= strip && m_scrollBar->maximum() > 0) m_scrollBar->show();
}

void VRZSourceTreeWidget::leaveEvent(QEvent*) { m_scrollBar->hide(); }

void VRZSourceTreeWidget::resizeEvent(QResizeEvent* event) {
  QTreeWidget::resizeEvent(event);
  emit signal_size_changed(width(), height());
}

// ---- Drag and drop

QMimeData* VRZSourceTreeWidget::mimeData(const QList<QTreeWidgetItem*>& items) const {
  if (items.isEmpty()) return nullptr;
  QByteArray addresses;
  // Walks the list rather than `items`, which may come in another order. What is stored is the
  // pointer's own bytes, 24 for three rows where a pointer has 8.
  for (Row* row : AllRows())
    if (items.contains(row)) addresses.append(reinterpret_cast<const char*>(&row), sizeof row);
  auto* data = new QMimeData;
  data->setData(items.front()->parent() ? itemsFormat : titlesFormat, addresses);
  return data;
}

void VRZSourceTreeWidget::startDrag(Qt::DropActions) {
  const QList<Row*> rows = SelectedRows();
  if (rows.isEmpty()) return;
  auto* drag = new QDrag(this);
  drag->setMimeData(mimeData(selectedItems()));
  drag->setPixmap(viewport()->grab(visualItemRect(rows.back())));
  drag->setHotSpot({24, 26});
  drag->exec(Qt::CopyAction);  // after a move the view would delete the rows
}

QList<VRZSourceDataWidgetItem*> VRZSourceTreeWidget::DraggedRows(const QDropEvent* event) const {
  QList<Row*> dragged;
  if (event->source() != this) return dragged;
  const QMimeData* data = event->mimeData();
  const QByteArray addresses = data->data(data->hasFormat(titlesFormat) ? titlesFormat : itemsFormat);
  const QList<Row*> rows = AllRows();
  // The bytes may lie unaligned, hence memcpy; a rest shorter than a pointer is ignored. An
  // address counts only if a row of the list has it now, and nothing is read through it before.
  for (qsizetype at = 0; at + qsizetype(sizeof(Row*)) <= addresses.size(); at += sizeof(Row*)) {
    Row* row;
    std::memcpy(&row, addresses.data() + at, sizeof row);
    if (rows.contains(row)) dragged.append(row);
  }
  return dragged;
}

void VRZSourceTreeWidget::dragEnterEvent(QDragEnterEvent* event) {
  const QMimeData* data = event->mimeData();
  // Only the kind of data counts here; dragMoveEvent decides about the place. Without this
  // acceptance no moves would arrive.
  event->setAccepted(data->hasUrls() || data->hasFormat(titlesFormat) || data->hasFormat(itemsFormat));
}

void VRZSourceTreeWidget::dragMoveEvent(QDragMoveEvent* event) {
  Row* const target = RowAt(event->position().toPoint());
  const QList<Row*> dragged = DraggedRows(event);
  // A row inside a title may go onto a title or another such row, a title only onto another title,
  // and neither onto a row that is being dragged.
  const bool fits = !dragged.isEmpty() && target && !dragged.contains(target) &&
                    (dragged.front()->parent() || !target->parent());
  event->setDropAction(Qt::CopyAction);  // a file manager would delete what was moved
  event->setAccepted(event->mimeData()->hasUrls() || fits);
}

void VRZSourceTreeWidget::dropEvent(QDropEvent* event) {
  Row* target = RowAt(event->position().toPoint());
  if (event->mimeData()->hasUrls()) {
    int position = -1;
    // Files over the film at index 2 go to its title at position 2; over a title they go to its
    // end.
    if (target && target->parent()) {
      position = target->parent()->indexOfChild(target);
      target = static_cast<Row*>(target->parent());
    }
    // signal_AddTitle must be handled at once, as the new title is looked up on the next line. If
    // none came, topLevelItem(-1) gives null and nothing is sent.
    if (!target && topLevelItemCount() == 0) emit signal_AddTitle(false);
    if (!target) target = static_cast<Row*>(topLevelItem(topLevelItemCount() - 1));
    event->setDropAction(Qt::CopyAction);
    event->accept();
    if (target) emit signal_TitleimportMedia(target, LocalFiles(event->mimeData()), position);
    return;
  }
  const QList<Row*> dragged = DraggedRows(event);
  event->setAccepted(target && !dragged.isEmpty());
  if (event->isAccepted()) emit signal_DataItemsMoveTo(target, dragged);
}
