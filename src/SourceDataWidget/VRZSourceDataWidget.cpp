/*
 * Turns what the tree, the buttons, the keys and the menu report into signals that carry project
 * items or title indexes instead of rows. The way back is refreshData, which fits the rows to
 * m_data again, keeps the selection and tells the tree's selection handler when the result
 * differs. The selected rows are the one state that the menu, the keys and the buttons share: each
 * asks the tree for them at the moment it acts. SetSourceData has to come before all of this, as
 * m_data is used without a check.
 */
#include "SourceDataWidget/VRZSourceDataWidget.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QShortcut>
#include <QSignalBlocker>
#include <algorithm>

#include "KavroBased/service/Guard.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/windows/MessageBoxes.h"
#include "SourceDataWidget/VSourceDataPropertyDlg.h"
#include "ui_VRZSourceDataWidget.h"

using Row = VRZSourceDataWidgetItem;

namespace {

// Films are left out whatever their count, as IsMuch counts them apart; a title or group without
// content does not matter either.
bool HoldsSomething(IRZSourceItem* item) {
  return item->GetSourceType() != IRZSourceItem::e_Video && item->ContentItemCount() > 0;
}

// A single film comes back with one import.
bool IsMuch(const std::vector<IRZSourceItem*>& items) {
  // One film and one empty title: nothing holds anything and the count is 1, so no question. Two
  // films give 2 > 1, and a title with a single film passes the first test: both ask. An empty
  // selection is not much.
  return std::ranges::any_of(items, HoldsSomething) ||
         std::ranges::count(items, IRZSourceItem::e_Video, &IRZSourceItem::GetSourceType) > 1;
}

bool ConfirmRemoval(const char* answerKey, const char* showKey, const QString& text) {
  return ExecVarAttrConfirmMessageBox(answerKey, showKey, text, QDialogButtonBox::Yes, QDialogButtonBox::No,
                                      QMessageBox::Warning, QDialogButtonBox::No);
}

}  // namespace

VRZSourceDataWidget::VRZSourceDataWidget(QWidget* parent) : QFrame(parent), m_ui(new Ui_VRZSourceDataWidget) {
  // This also connects slots such as on_btnClearTitles_clicked, by their names: renaming the slot
  // or the object in the form cuts the link without a compile error.
  m_ui->setupUi(this);
  setFocusPolicy(Qt::StrongFocus);  // the rows have none, so keys come here
  // Focus meant for the tree lands here too, where the shortcuts and keyPressEvent wait for it.
  m_ui->wSourceList->setFocusProxy(this);
  for (const QKeySequence key : {Qt::Key_Delete, Qt::Key_Backspace}) {
    // WidgetShortcut limits the keys to the time when this widget itself has the focus: in a name
    // field they still delete letters.
    auto* shortcut = new QShortcut(key, this, nullptr, nullptr, Qt::WidgetShortcut);
    shortcut->setAutoRepeat(false);  // the next film is selected then
    connect(shortcut, &QShortcut::activated, this, &VRZSourceDataWidget::DeleteSelected);
  }

  VRZSourceTreeWidget* list = m_ui->wSourceList;
  // With nothing chosen the new title will be, and so gets what is added next.
  connect(this, &VRZSourceDataWidget::signal_AddTitle, list, &QTreeWidget::clearSelection);
  // Titles go out as their index in the project. It is looked up when a signal comes, since m_data
  // is still null here, and the lambda is copied into the connections below because they outlive
  // the constructor.
  const auto indexOf = [this](const Row* title) {
    return m_data->IndexOfTitleItem(dynamic_cast<CRZTitleItem*>(title->GetSourcItem()));
  };
  connect(list, &VRZSourceTreeWidget::signal_AddTitle, this, &VRZSourceDataWidget::signal_AddTitle);
  connect(list, &VRZSourceTreeWidget::signal_importMediaQuery, this,
          [=, this](const Row* title) { emit signal_importMediaQuery(indexOf(title)); });
  connect(list, &VRZSourceTreeWidget::signal_TitleimportMedia, this,
          [=, this](const Row* title, const QStringList& files, int position) {
            emit signal_TitleimportMedia(indexOf(title), files, position);
          });
  // The items are gathered before the signal goes out, so no row is read after its receivers have
  // changed the project.
  connect(list, &VRZSourceTreeWidget::signal_DataItemsMoveTo, this,
          [this](const Row* target, const QList<Row*>& rows) {
            QList<IRZSourceItem*> items;
            for (const Row* row : rows) items.append(row->GetSourcItem());
            emit signal_move_sourceItems_to(items, target->GetSourcItem());
          });
  connect(list, &VRZSourceTreeWidget::signal_LastSelectItemChanged, this,
          [this](const Row* row) { emit signal_LastSelectItemChanged(row ? row->GetSourcItem() : nullptr); });
  connect(list, &VRZSourceTreeWidget::signal_SelectItemMouseDClick, this,
          &VRZSourceDataWidget::signal_SelectItemMouseDClick);
  connect(list, &VRZSourceTreeWidget::signal_RenameItem, this, [this](const Row* row, const QString& name) {
    emit signal_RenameSourceItem(row->GetSourcItem(), name);
  });
  connect(list, &VRZSourceTreeWidget::signal_ItemEditQuery, this,
          [this](const Row* row) { emit signal_SourceItemEditQuery(row->GetSourcItem()); });
}

VRZSourceDataWidget::~VRZSourceDataWidget() = default;

bool VRZSourceDataWidget::event(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) ReTranslate();
  return QFrame::event(event);
}

// Covers the texts of this form only; the row widgets answer the language change themselves.
void VRZSourceDataWidget::ReTranslate() { m_ui->retranslateUi(this); }

// ---- Keyboard: the focus is here, and the rows follow it

void VRZSourceDataWidget::keyPressEvent(QKeyEvent* event) {
  VRZSourceTreeWidget* list = m_ui->wSourceList;
  const QList<Row*> rows = list->SelectedRows();
  // The tree moves on from its current row, but refreshData selects rows without making them
  // current. So the row selected last becomes current first, with NoUpdate to leave the selection
  // as it is.
  if (!rows.isEmpty() && !rows.contains(list->currentItem()))
    list->setCurrentItem(rows.back(), 0, QItemSelectionModel::NoUpdate);
  // The cast is needed because event() is public in QObject but protected in the widget classes.
  static_cast<QObject*>(list)->event(event);  // sent the usual way, what it ignores would come back here
}

void VRZSourceDataWidget::contextMenuEvent(QContextMenuEvent* event) {
  const QList<Row*> rows = m_ui->wSourceList->SelectedRows();
  // Only the menu key is handled here; a right click comes through the tree's own signal. The
  // centre of the row is in viewport coordinates, which is what the slot expects.
  if (event->reason() == QContextMenuEvent::Keyboard && !rows.isEmpty())
    on_wSourceList_customContextMenuRequested(m_ui->wSourceList->visualItemRect(rows.back()).center());
}

// ---- Following the project

void VRZSourceDataWidget::SetSourceData(CRZSourceData* data) {
  // Must not be null, because refreshData reads it at once.
  m_data = data;
  refreshData();
}

void VRZSourceDataWidget::refreshData() {
  VRZSourceTreeWidget* list = m_ui->wSourceList;
  // Both are kept: the rows to see at the end whether the selection differs, the items to find
  // their rows again. An item may be gone by now, so its pointer serves only for the search.
  const QList<Row*> selected = list->SelectedRows();
  const std::vector<IRZSourceItem*> items = SelectedItems();
  QList<Row*> changed;
  {
    // Keeps the tree silent while its rows are half done. The block has to end before
    // slot_itemSelectionChanged is called below, or the signals sent from there would be lost.
    const QSignalBlocker quiet(list);
    const std::vector<CRZTitleItem*> titles = m_data->GetTitleItems();
    // Titles go first: the loop below needs their rows as parents, and may look into their items
    // only once the rows match the project.
    list->ShowItems(nullptr, {titles.begin(), titles.end()}, changed);
    for (Row* row : list->AllTitleItems())
      list->ShowItems(row, static_cast<CRZTitleItem*>(row->GetSourcItem())->getChildItems(), changed);

    // Taken out and put back, a row has lost its selection.
    for (const IRZSourceItem* item : items)
      if (Row* row = list->findViewItemBySourceItem(item)) row->setSelected(true);
    // Only when nothing of the old selection is left does the first changed row take its place. If
    // no row has changed either, nothing is selected here.
    if (list->selectedItems().isEmpty() && !changed.isEmpty()) {
      changed.front()->setSelected(true);
      list->scrollToItem(changed.front());  // a new title is below all others
    }
    list->refreshData();
  }
  const QList<Row*> now = list->SelectedRows();
  // A selected row among the changed ones counts even if the list of selected rows is the same as
  // before. The lists are compared with their order.
  const bool isNew = std::any_of(now.begin(), now.end(), [&](Row* row) { return changed.contains(row); });
  if (isNew || now != selected) list->slot_itemSelectionChanged();
}

void VRZSourceDataWidget::slot_sourceDataChanged() {
  refreshData();
  // Sent after each refresh, not only when the answer changes. A project without titles counts as
  // empty too.
  std::vector<CRZTitleItem*> filled;
  m_data->GetNoEmptyTitles(filled);
  emit signal_checkSourceEmpty(filled.empty());
}

// ---- What the user asks for

std::vector<IRZSourceItem*> VRZSourceDataWidget::SelectedItems() const {
  // Copies pointers without looking into the items, so it also works before a refresh, when some
  // of them may be gone. The order is that of SelectedRows.
  std::vector<IRZSourceItem*> items;
  for (const Row* row : m_ui->wSourceList->SelectedRows()) items.push_back(row->GetSourcItem());
  return items;
}

void VRZSourceDataWidget::on_wSourceList_customContextMenuRequested(QPoint at) {
  const std::vector<IRZSourceItem*> items = SelectedItems();
  if (items.empty()) return;
  IRZSourceItem* const item = items.front();
  // The kind of the first item decides for the menu. With several selected, the entries that
  // depend on the kind are disabled.
  const IRZSourceItem::SourceType type = item->GetSourceType();
  const bool one = items.size() == 1;

  // popup() returns at once, so the menu lives on the heap and deletes itself. For the same reason
  // the actions capture by value, while add itself may use references: it is done before this
  // method returns.
  auto* menu = new QMenu(this);
  menu->setAttribute(Qt::WA_DeleteOnClose);
  // The list's own Delete key works meanwhile, and the entries are about rows that are there.
  connect(m_ui->wSourceList->model(), &QAbstractItemModel::rowsRemoved, menu, &QWidget::close);
  const auto add = [&](const QString& text, bool enabled, auto action) {
    QAction* entry = menu->addAction(text, this, action);
    entry->setEnabled(enabled);
    return entry;
  };
  add(tr("Play", "播放"), one, [this] { emit signal_playSourceItem(); });
  add(tr("Edit", "编辑"), one && type != IRZSourceItem::e_Title,
      [=, this] { emit signal_SourceItemEditQuery(item); });
  menu->addSeparator();
  add(tr("Rename", "重命名"), one,
      [this] { m_ui->wSourceList->SelectedRows().front()->performRenameOption(); });
  add(tr("Delete", "删除"), true, [this] { DeleteSelected(); })->setShortcut(Qt::Key_Delete);
  add(tr("Clone", "克隆"), one && type != IRZSourceItem::e_PicGroup,
      [=, this] { emit signal_cloneSourceItem(item); });
  menu->addSeparator();
  add(tr("Move up", "上移"), true, [this] { moveSelectedItemsData(false); });
  add(tr("Move down", "下移"), true, [this] { moveSelectedItemsData(true); });
  menu->addSeparator();
  add(type == IRZSourceItem::e_Video ? tr("Choose Stream", "选择流") : tr("Properties", "属性"), one,
      [=, this] { ShowProperties(item); });
  menu->popup(m_ui->wSourceList->viewport()->mapToGlobal(at));
}

void VRZSourceDataWidget::DeleteSelected() {
  const std::vector<IRZSourceItem*> items = SelectedItems();
  // With nothing selected no question is asked and agreed is true; the check for an empty list
  // below then stops the signal.
  const bool agreed = !IsMuch(items) ||
                      ConfirmRemoval(STR_VARIABLECONFG_NAME_CONFIRM_REMOVE_SELECTED,
                                     STR_VARIABLECONFG_NAME_SHOW_CONFIRM_REMOVE_SELECTED_MSGBOX,
                                     tr("This removes what is selected, with all films and photos in it. Do "
                                        "you want to continue?",
                                        "这将移除所选内容及其中的全部视频和照片。您要继续吗？"));
  if (agreed && !items.empty()) emit signal_removeSouItems(items);
}

void VRZSourceDataWidget::on_btnClearTitles_clicked() {
  std::vector<CRZTitleItem*> filled;
  m_data->GetNoEmptyTitles(filled);
  // If the titles are all empty they are cleared without a question.
  const bool agreed = filled.empty() ||
                      ConfirmRemoval(STR_VARIABLECONFG_NAME_CONFIRM_CLEAR_TITLES,
                                     STR_VARIABLECONFG_NAME_SHOW_CONFIRM_CLEAR_TITLES_MSGBOX,
                                     tr("This removes all titles, with all films and photos in them. Do you "
                                        "want to continue?",
                                        "这将移除所有标题及其中的全部视频和照片。您要继续吗？"));
  if (agreed) emit signal_clearAllTitles();
}

void VRZSourceDataWidget::ShowProperties(IRZSourceItem* item) {
  VSourceDataPropertyDlg dialog(window());
  dialog.setSourceItem(item);
  // The signal goes out while the dialog still exists, as its receivers read the choice from the
  // dialog's item. For other kinds, accepting sends nothing.
  if (dialog.exec() == QDialog::Accepted && item->GetSourceType() == IRZSourceItem::e_Video)
    emit signal_changeVideoSourceStream(item, dialog.getSourceItem());
}

void VRZSourceDataWidget::moveSelectedItemsData(bool down) {
  std::vector<IRZSourceItem*> items;  // in the order of the list, not of selecting
  for (const Row* row : m_ui->wSourceList->AllRows())
    if (row->isSelected()) items.push_back(row->GetSourcItem());
  // Titles take precedence: with a title and a film of another title selected, only the title
  // moves. Without a title the items go out as they are, even as an empty list.
  std::vector<CRZTitleItem*> titles;
  for (IRZSourceItem* item : items)
    if (auto* title = dynamic_cast<CRZTitleItem*>(item)) titles.push_back(title);
  if (titles.empty())
    emit signal_move_sourceItems(items, down);
  else
    emit signal_move_titles(titles, down);
}

void VRZSourceDataWidget::slot_addFiles(QStringList files) {
  Guard([&] {
    const QList<Row*> rows = m_ui->wSourceList->SelectedRows();
    const CRZTitleItem* title = nullptr;
    // The first selected row decides. A row without a parent is a title itself; otherwise its
    // parent is the title.
    if (!rows.isEmpty()) {
      QTreeWidgetItem* parent = rows.front()->parent();
      title =
          dynamic_cast<CRZTitleItem*>((parent ? static_cast<Row*>(parent) : rows.front())->GetSourcItem());
    }
    // In an empty project this adds the title, without asking for files, and it is there when the
    // signal returns. The lookup of the last title below relies on that.
    if (!title && m_data->GetTitleItemCount() == 0) emit signal_AddTitle(false);
    if (!title) title = NotNull(m_data->GetTitleItemByIndex(-1));
    emit signal_TitleimportMedia(m_data->IndexOfTitleItem(title), files, -1);
  });
}
