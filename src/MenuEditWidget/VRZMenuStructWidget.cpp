/*
 * Mirrors the pages of a menu manager in a tree and tells by signals which page, and which title
 * or chapter on it, is selected. Rows keep a kind and a name, and Find turns them back into
 * pointers by looking the names up again. Larger changes go through Rebuild, which alters the rows
 * in silence, selects one and has Announce report once; a click reaches Announce directly.
 * Announce compares with what was told last, kept in m_page and m_node. The switches are passed to
 * the manager first, because hidden rows and output mode are then read back from it.
 */
#include "MenuEditWidget/VRZMenuStructWidget.h"

#include <QMenu>
#include <QTreeWidgetItemIterator>

#include "MenuEditWidget/dialogs/VRZChapterSettingDlg.h"
#include "MenuEditWidget/dialogs/VRZPlayBackSettingDlg.h"
#include "ProjectMgr/CRZOutputMgr.h"
#include "ui_VRZMenuStructWidget.h"

// The top rows are the main page, the title pages in their order, and the remark page while there is one.

VRZMenuStructWidget::VRZMenuStructWidget(QWidget* parent)
    : QFrame(parent),
      m_ui(new Ui_VRZMenuStructWidget),
      m_contextMenu(new QMenu(this)),
      m_createChapters(m_contextMenu->addAction(QString(), this, &VRZMenuStructWidget::CreateChapters)) {
  m_ui->setupUi(this);
  QTreeWidget* tree = m_ui->wMenuStructTree;
  tree->setFocusPolicy(Qt::ClickFocus);
  tree->setFocusProxy(this);
  // No room is kept for icons until the menuIconSize property is set.
  setMenuIconSize({0, 0});
  m_contextMenu->setWindowOpacity(0.8);
  connect(tree, &QTreeWidget::itemSelectionChanged, this, [=, this] {
    // A click beside the rows must not take the page away.
    if (Row* current = tree->currentItem(); current && !Selected()) return current->setSelected(true);
    // Selecting the current row again, as above, sends this signal once more, so the page is
    // announced by that second call.
    Announce(false);
  });
  connect(tree, &QWidget::customContextMenuRequested, this,
          [=, this](QPoint at) { m_contextMenu->popup(tree->viewport()->mapToGlobal(at)); });
  connect(m_ui->btnCreateChapter, &QToolButton::clicked, this, &VRZMenuStructWidget::CreateChapters);
  // The dialog is set after the constructor has run, so it is looked up at the click.
  connect(m_ui->btnPlaybackOption, &QToolButton::clicked, this, [this] { m_playbackDialog->exec(); });
  Retranslate();
}

// The tree is a child widget, destroyed by the base class after m_ui and the other members are
// gone. A selection change during that must not reach the lambda that uses them.
VRZMenuStructWidget::~VRZMenuStructWidget() { m_ui->wMenuStructTree->disconnect(this); }

// The output manager must be set before, since updateOutputMenuMode uses it here.
void VRZMenuStructWidget::SetMenuMgr(CRZMenuMgr* menus) {
  using Tree = VRZMenuStructWidget;
  m_menus = menus;
  connect(menus, &CRZMenuMgr::signal_TitleMenuCountChanged, this, &Tree::slot_UpdateMenuTreeContent);
  connect(menus, &CRZMenuMgr::signal_MenusContentChanged, this, &Tree::slot_UpdateMenuTreeContent);
  connect(menus, &CRZMenuMgr::signal_MenuDataChanged, this, &Tree::slot_MenuDataChanged);
  connect(menus, &CRZMenuMgr::signal_EnableInstructionMenuStateChanged, this,
          &Tree::slot_InstructionMenuEnableStateChanged);
  connect(menus, &CRZMenuMgr::signal_EnalbeMenuStateChanged, this, &Tree::slot_EnalbeMenuStateChanged);
  connect(menus, &CRZMenuMgr::signal_MenuStyleChanged, this, &Tree::slot_MenuStyleChanged);
  connect(menus, &CRZMenuMgr::signal_DVDRatioChanged, this, &Tree::slot_DVDRatioChanged);
  slot_UpdateMenuTreeContent();
  updateOutputMenuMode();

  (menus->GetEnableChapterMenu() ? m_ui->btnEnableChapter : m_ui->btnDisableChapter)->setChecked(true);
  m_ui->cbxEnableInstrution->setChecked(menus->GetEnableInstructionMenu());
  // Connected only after both switches show the manager's state, so that setting them isn't sent
  // back to it as a wish of the user.
  connect(m_ui->btnEnableChapter, &QToolButton::toggled, this, &Tree::SetLevels);
  connect(m_ui->cbxEnableInstrution, &QCheckBox::toggled, this, &Tree::signal_EnableInstrunctionPage);
  connect(this, &Tree::signal_EnableChapterPage, menus, &CRZMenuMgr::slot_EnableChapterPage);
  connect(this, &Tree::signal_EnableInstrunctionPage, menus, &CRZMenuMgr::slot_EnableInstrunctionPage);
}

// ---- Rows

QSize VRZMenuStructWidget::getMenuIconSize() const { return m_ui->wMenuStructTree->iconSize(); }

void VRZMenuStructWidget::setMenuIconSize(QSize size) { m_ui->wMenuStructTree->setIconSize(size); }

void VRZMenuStructWidget::SetIcon(RowKind kind, const QIcon& icon) {
  m_icons[kind] = icon;
  // Icons may be set after the tree was filled; later rows take theirs from m_icons.
  for (QTreeWidgetItemIterator row(m_ui->wMenuStructTree); *row; ++row)
    if ((*row)->type() == kind) (*row)->setIcon(0, icon);
}

QTreeWidgetItem* VRZMenuStructWidget::NewRow(RowKind kind, const QString& name) const {
  auto* row = new Row({name}, kind);
  row->setSizeHint(0, {50, 20});
  row->setIcon(0, m_icons[kind]);
  return row;
}

// With all that is below it.
QTreeWidgetItem* VRZMenuStructWidget::NewPageRow(const CRZMenuItem& page) const {
  // Indexed by the menu type, so the order here must follow the values of that enum.
  constexpr RowKind kinds[] = {e_MainPage, e_TitlePage, e_ChapterPage, e_RemarkPage};
  Row* row = NewRow(kinds[page.GetMenuType()], page.GetMenuName());
  for (int i = 0; i < page.GetContentNodeCount(); ++i) {
    const CRZMenuContentNode* node = page.GetContentNode(i);
    row->addChild(NewRow(row->type() == e_TitlePage ? e_Title : e_Chapter, node->GetContentName()));
    // One row was added for each node, so child i belongs to node i; slot_MenuDataChanged relies
    // on this too. The recursion ends with pages whose nodes have no child pages.
    for (const CRZMenuItem* chapters : node->GetChildMenus()) row->child(i)->addChild(NewPageRow(*chapters));
  }
  return row;
}

void VRZMenuStructWidget::Fill() {
  QTreeWidget* tree = m_ui->wMenuStructTree;
  tree->clear();
  // Without menus the tree stays empty, which also disables the chapter button and its menu entry
  // in Rebuild.
  if (m_menus->NoMenu() || !m_menus->GetMainMenu()) return;
  tree->addTopLevelItem(NewPageRow(*m_menus->GetMainMenu()));
  for (const CRZMenuItem* page : m_menus->GetTitleMenus()) tree->addTopLevelItem(NewPageRow(*page));
  if (const CRZMenuItem* remark = m_menus->GetInstructionMenu()) tree->addTopLevelItem(NewPageRow(*remark));
}

// A selected chapter, or its page, leaves the selection to its title.
void VRZMenuStructWidget::UpdateChapterVisibleState() {
  // Done before rows are hidden, and also while chapter pages are shown, so a rebuild never leaves
  // a chapter selected. A selected title just stays.
  if (Row* title = Above(Selected(), e_Title)) m_ui->wMenuStructTree->setCurrentItem(title);
  for (QTreeWidgetItemIterator row(m_ui->wMenuStructTree); *row; ++row)
    if ((*row)->type() == e_ChapterPage) (*row)->setHidden(!m_menus->GetEnableChapterMenu());
}

// ---- Following the manager

// `change` returns the row to be selected. Meanwhile nobody hears which rows Qt selects in place of those
// that go.
void VRZMenuStructWidget::Rebuild(const std::function<Row*()>& change) {
  QTreeWidget* tree = m_ui->wMenuStructTree;
  {
    // The block ends before Announce, which reports the final selection once instead of each step
    // on the way.
    const QSignalBlocker silence(tree);
    Row* selected = change();
    tree->expandAll();
    tree->setCurrentItem(selected, 0, QItemSelectionModel::ClearAndSelect);
    UpdateChapterVisibleState();
  }
  m_ui->btnCreateChapter->setEnabled(tree->topLevelItemCount() > 0);
  m_createChapters->setEnabled(tree->topLevelItemCount() > 0);
  // True, because even the same page may have new content and its listeners must take it up again.
  Announce(true);
}

// The top row above the selection takes it over, or the main page for one that is gone.
void VRZMenuStructWidget::slot_UpdateMenuTreeContent() {
  // The name is copied before Fill deletes all rows. With a title of the second title page
  // selected, that page's row is found again by its name; findItems looks at top rows only. If
  // nothing was selected, nothing will be.
  Rebuild([this]() -> Row* {
    const Row* titlePage = Above(Selected(), e_TitlePage);
    const Row* top = titlePage ? titlePage : Selected();
    const QString name = top ? top->text(0) : QString();
    Fill();
    if (name.isEmpty()) return nullptr;
    const QTreeWidget* tree = m_ui->wMenuStructTree;
    return tree->findItems(name, Qt::MatchExactly).value(0, tree->topLevelItem(0));
  });
}

void VRZMenuStructWidget::slot_MenuDataChanged(CRZMenuItem* titlePage, CRZMenuMgr::DataChangeType type) {
  QTreeWidget* tree = m_ui->wMenuStructTree;
  // The main page is row 0, so the title page with index 1 is row 2. If the row there isn't a
  // title page, the tree is left as it is.
  const int index = 1 + m_menus->IndexOfTitleMenu(titlePage);
  Row* row = tree->topLevelItem(index);
  if (!row || row->type() != e_TitlePage) return;
  Rebuild([&] {
    Row* selected = Selected();
    // Rows are found again by name, so their texts must follow the nodes before Rebuild announces
    // the selection. Only texts change here, and the selected row stays valid.
    if (type == CRZMenuMgr::e_NameChanged) {
      for (int i = 0; i < row->childCount(); ++i)
        row->child(i)->setText(0, titlePage->GetContentNode(i)->GetContentName());
      return selected;
    }
    Row* fresh = NewPageRow(*titlePage);
    // A selection on or below the old row would point to freed memory after the delete, so it
    // moves to the new page row. A selection elsewhere is kept.
    if (Above(selected, e_TitlePage) == row) selected = fresh;
    delete row;
    tree->insertTopLevelItem(index, fresh);
    return selected;
  });
}

void VRZMenuStructWidget::slot_InstructionMenuEnableStateChanged(bool) {
  QTreeWidget* tree = m_ui->wMenuStructTree;
  Row* last = tree->topLevelItem(tree->topLevelItemCount() - 1);
  if (!last) return;
  if (last->type() == e_RemarkPage) {
    // The main page is selected with signals on and before the row goes, so listeners are given
    // another page than the remark page.
    if (last->isSelected()) tree->setCurrentItem(tree->topLevelItem(0));
    delete last;
  }
  if (const CRZMenuItem* remark = m_menus->GetInstructionMenu()) tree->addTopLevelItem(NewPageRow(*remark));
  if (tree->topLevelItem(0)->isSelected()) emit signal_UpdateMainMenuContent();  // for its button
}

void VRZMenuStructWidget::slot_EnalbeMenuStateChanged(bool) {
  slot_UpdateMenuTreeContent();
  updateOutputMenuMode();
  // The tree was empty while menus were off, so the rebuild had no name to look for and selected
  // nothing; the main page is taken then.
  SelectSomething();
}

void VRZMenuStructWidget::slot_MenuStyleChanged() {
  Rebuild([this] {
    Fill();
    return m_ui->wMenuStructTree->topLevelItem(0);
  });
}

// ---- The selection

QTreeWidgetItem* VRZMenuStructWidget::Selected() const {
  return m_ui->wMenuStructTree->selectedItems().value(0);
}

void VRZMenuStructWidget::SelectSomething() {
  QTreeWidget* tree = m_ui->wMenuStructTree;
  if (!Selected()) tree->setCurrentItem(tree->topLevelItem(0), 0, QItemSelectionModel::ClearAndSelect);
}

// Accepts null, and gives null once it has climbed past the top row.
QTreeWidgetItem* VRZMenuStructWidget::Above(Row* row, RowKind kind) {
  while (row && row->type() != kind) row = row->parent();
  return row;
}

// The page of a row, and its title or chapter there: for a list page the first one.
std::pair<CRZMenuItem*, CRZMenuContentNode*> VRZMenuStructWidget::Find(const Row* row) const {
  if (!row) return {};
  const QString name = row->text(0);
  // The parents are resolved first, down from the top row. For a chapter that means title page,
  // title, chapter page and then the chapter's node, each looked up by name within the one before.
  // A name that is no longer there gives null, and so does what is looked up below it.
  const auto [above, title] = Find(row->parent());
  CRZMenuItem* page = nullptr;
  switch (row->type()) {
    case e_Title:
    case e_Chapter:
      return {above, above ? above->GetContentNodeByName(name) : nullptr};
    case e_MainPage:
      return {m_menus->GetMainMenu(), nullptr};
    case e_RemarkPage:
      return {m_menus->GetInstructionMenu(), nullptr};
    case e_TitlePage:
      page = m_menus->GetTitleMenuByName(name);
      break;
    case e_ChapterPage:
      if (title) page = title->GetChildMenuByName(name);
  }
  return {page, page ? page->GetContentNode(0) : nullptr};
}

void VRZMenuStructWidget::Announce(bool pagesChanged) {
  const auto [page, node] = Find(Selected());
  // The old pointer is only compared, never followed, as its page may be gone. Having no page is
  // told every time. Another title on the same page changes only the node, so just the second
  // signal is sent.
  if (std::exchange(m_page, page) != page || !page)
    emit signal_MenuSelectionChanged(page);
  else if (pagesChanged)
    emit signal_UpdateMainMenuContent();
  if (std::exchange(m_node, node) != node || !page || pagesChanged)
    emit signal_ContentNodeSeletionChanged(node);
}

void VRZMenuStructWidget::showEvent(QShowEvent* event) {
  QFrame::showEvent(event);
  SelectSomething();
}

// ---- Switches and dialogs

void VRZMenuStructWidget::SetLevels(bool withChapters) {
  // The manager must have taken the new state before the next two calls, since both read it from
  // there.
  emit signal_EnableChapterPage(withChapters);
  UpdateChapterVisibleState();
  updateOutputMenuMode();
}

void VRZMenuStructWidget::updateOutputMenuMode() { m_output->SetMenuMode(MenuModeOf(*m_menus)); }

// For the title that the selection belongs to, else the first one of its page, else the very first.
void VRZMenuStructWidget::CreateChapters() {
  if (!m_page) return;
  const Row* row = Above(Selected(), e_Title);
  // From a chapter page this is the first title page, but the name asked for below still comes
  // from the title row above the selection. From the main or remark page it is the first title of
  // that page.
  const CRZMenuItem* page = m_page->GetMenuType() == e_TitleMenu ? m_page : m_menus->GetTitleMenu(0);
  if (!page) return;
  CRZTitleItem* title = nullptr;
  // Whoever answers writes through the pointer to a local variable, so the connection has to be a
  // direct one.
  emit signal_QueryTitleItemByName(&title, row ? row->text(0) : page->GetContentNode(0)->GetContentName());
  if (!title) return;
  m_chapterDialog->SetEditTitleItem(title);
  m_chapterDialog->exec();
}

void VRZMenuStructWidget::Retranslate() {
  m_ui->retranslateUi(this);
  // This action isn't part of the form, so retranslateUi doesn't reach it.
  m_createChapters->setText(tr("Create Chapters", "创建章节"));
}

void VRZMenuStructWidget::changeEvent(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) Retranslate();
  QFrame::changeEvent(event);
}
