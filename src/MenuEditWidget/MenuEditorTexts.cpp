/*
 * Puts the menu's texts on the page as items, writes what the user does to them back into the
 * CRZMenuText behind each, and runs the panel that changes their look. AddTextItem ties an item to
 * its text; from then on typing, dragging and deleting arrive as signals of the item. A change of
 * look goes the other way: Restyle alters the data, then ShowLook reads it back into the item. The
 * loops over m_ground's children find only texts that lie directly on the ground, not those on a
 * picture.
 */
#include <QAbstractTextDocumentLayout>
#include <QGraphicsView>
#include <QTextDocument>

#include "Components/VRZMenuBGItem.h"
#include "MenuEditWidget/VRZFontDlg.h"
#include "MenuEditWidget/VRZMenuEditWidget.h"
#include "MenuEditWidget/items/VRZMenuEditScene.h"
#include "MenuEditWidget/items/VRZMenuPicItem.h"
#include "MenuEditWidget/items/VRZMenuTextItem.h"

// The page editor's texts: how they are shown, typed, moved, deleted and given another look.

namespace {

// The cast is unchecked: the item must already have its data element, and that must be a
// CRZMenuText. AddTextItem sees to both.
CRZMenuText* TextOf(const VRZMenuTextItem* item) { return static_cast<CRZMenuText*>(item->GetDataElem()); }

// Nobody could see such a button.
bool IsBlankLabel(const VRZMenuTextItem* item) {
  return dynamic_cast<const CRZMenuButton*>(TextOf(item)->Parent()) &&
         item->toPlainText().trimmed().isEmpty();
}

// Where a text begins depends on its font and on its letters.
void PlaceText(VRZMenuTextItem* item) {
  TextOf(item)->SpaceLines(*item->document());
  // An item's position counts from its parent: a text drawn at (130, 90) on a picture at (100, 80)
  // gets (30, 10).
  item->setPos(TextOf(item)->GetDrawPos() - item->parentItem()->pos().toPoint());
}

}  // namespace

// A text on a picture goes where the picture goes.
VRZMenuTextItem* VRZMenuEditWidget::AddTextItem(CRZMenuText* text, VRZMenuPicItem* on) {
  auto* item = new VRZMenuTextItem(on ? static_cast<QGraphicsItem*>(on) : m_ground);
  item->SetDataElem(text);
  item->setZValue(text->GetLayer() + 1);
  item->setPlainText(text->GetText());
  item->SetLastWords(text->GetText());
  item->SetSeletable(text->GetSelectable());
  // On a picture the text is a child item and moves with it, so it can't be dragged by itself.
  item->SetMoveable(!on && text->GetMovieable());
  item->SetEditable(text->GetEditable());
  // Filled and placed before the signals are connected, so that setting up isn't taken for typing
  // or dragging.
  ShowLook(item);
  if (!on) connect(item, &VRZMenuTextItem::signal_ItemMoved, this, [=, this] { StorePlace(item); });
  connect(item, &VRZMenuTextItem::signal_contentsChanged, this, [=] {
    // An emptied label keeps its last words in the data, while the item stays empty for further
    // typing until hideFontDialog puts them back.
    text->SetText(IsBlankLabel(item) ? item->GetLastWords() : item->toPlainText());
    PlaceText(item);
  });
  connect(item, &VRZMenuTextItem::signal_RemoveTextItem, this, [=, this] { Remove(item); });
  connect(item, &VRZMenuTextItem::signal_ShowFontDialog, this, [=, this](bool show) {
    if (show)
      ShowFontDialog(item);
    else
      hideFontDialog();
  });
  connect(item->document()->documentLayout(), &QAbstractTextDocumentLayout::documentSizeChanged, this,
          [=, this] {
            // A text on a picture stays where the picture has it, but either kind may have grown
            // under the panel.
            if (!on) KeepInReach(item);
            MakeWayFor(item);
          });
  return item;
}

// Reads everything anew from the data, so callers change the text first. The placing comes last,
// as it depends on what is set before it.
void VRZMenuEditWidget::ShowLook(VRZMenuTextItem* item) {
  const CRZMenuText* text = TextOf(item);
  item->setFont(text->GetFont());
  item->setTextWidth(text->getMaxWidth());
  item->setDefaultTextColor(text->GetColor());
  PlaceText(item);
}

// What only moved isn't laid out anew: it may be in the middle of that, while it is typed.
void VRZMenuEditWidget::Place(VRZMenuTextItem* item) {
  // Equal fonts mean that a new position is enough. No parent's offset is taken off here, so the
  // item must lie on the ground, not on a picture.
  if (item->font() == TextOf(item)->GetFont())
    item->setPos(TextOf(item)->GetDrawPos());
  else
    ShowLook(item);
}

// A label takes its button along, and the button then lays it out.
void VRZMenuEditWidget::StorePlace(VRZMenuTextItem* item) {
  if (m_carrying) return;
  KeepInReach(item);
  CRZMenuText* text = TextOf(item);
  // The element's position needn't be where drawing starts, so the distance moved is added to it:
  // drawn at (110, 60) and dragged to (130, 60), an element at (100, 50) goes to (120, 50).
  const QPoint way = item->pos().toPoint() - text->GetDrawPos();
  if (const CRZMenuVisibleElem* button = text->Parent())
    return PicItemOf(button)->setPos(button->GetElemPos() + way);
  text->SetElemPos(text->GetElemPos() + way);
  TakeAlong(text);
}

void VRZMenuEditWidget::ShowLabelOf(const CRZMenuVisibleElem* button) {
  for (QGraphicsItem* one : m_ground->childItems())
    if (auto* item = dynamic_cast<VRZMenuTextItem*>(one); item && TextOf(item)->Parent() == button)
      Place(item);
}

void VRZMenuEditWidget::slot_MenuTextAdded(CRZMenuItem* page, CRZMenuText* text) {
  // A page that isn't shown gets its items when UpdateMenuContent builds it.
  if (page != m_page) return;
  VRZMenuTextItem* item = AddTextItem(text);
  item->setSelected(true);
  // Or the keys would go on changing the text before, which no longer looks selected.
  m_view->setFocus();
  item->TakeKeyboard();
}

void VRZMenuEditWidget::Remove(VRZMenuTextItem* item) {
  if (!TextOf(item)->isTopLevelElement()) return;
  emit signal_RemoveText(m_page, TextOf(item));
  item->hide();
  item->deleteLater();  // it is still handling the key
}

// ---- The font panel

void VRZMenuEditWidget::initFontDialog() {
  using Editor = VRZMenuEditWidget;
  connect(m_fontPanel, &VRZFontDlg::signal_font_changed, this, &Editor::slot_font_changed);
  connect(m_fontPanel, &VRZFontDlg::signal_FontSizeChanged, this, &Editor::slot_FontSizeChanged);
  connect(m_fontPanel, &VRZFontDlg::signal_TextColorChanged, this, &Editor::slot_TextColorChanged);
  connect(m_fontPanel, &VRZFontDlg::signal_bold_changed, this, &Editor::slot_bold_changed);
  connect(m_fontPanel, &VRZFontDlg::signal_Italic_changed, this, &Editor::slot_Italic_changed);
  connect(m_fontPanel, &VRZFontDlg::signal_Underline_changed, this, &Editor::slot_Underline_changed);
  connect(m_fontPanel, &VRZFontDlg::signal_Strikeout_changed, this, &Editor::slot_Strikeout_changed);
  connect(m_fontPanel, &VRZFontDlg::signal_resetDefaultFont, this, &Editor::slot_resetDefaultFont);
  connect(m_fontPanel, &VRZFontDlg::signal_applyFontToAll, this, &Editor::slot_applyFontToAll);
  // The panel is a plain child widget and would come up together with the editor if it weren't
  // hidden here.
  hideFontDialog();
}

// Whoever was typing has gone elsewhere.
void VRZMenuEditWidget::hideFontDialog() {
  m_fontPanel->hide();
  for (QGraphicsItem* one : m_ground->childItems()) {
    auto* item = dynamic_cast<VRZMenuTextItem*>(one);
    if (!item) continue;
    // First a blank label gets its words back, then what is shown becomes the fallback for next
    // time. The other way round, the empty words would be kept.
    if (IsBlankLabel(item)) item->setPlainText(item->GetLastWords());
    item->SetLastWords(item->toPlainText());
  }
}

void VRZMenuEditWidget::ShowFontDialog(VRZMenuTextItem* item) {
  // While the panel is up, a repeated request must not move it or reset its controls.
  if (m_fontPanel->isVisible()) return;
  m_fontPanel->setCurrentFont(item->font());
  m_fontPanel->setColor(item->defaultTextColor());
  // The position is worked out from the panel's size, so that has to be final first.
  m_fontPanel->adjustSize();
  m_fontPanel->move(calculateFontDlgPos(item));
  m_fontPanel->show();
  m_scene->setFocusItem(item);
}

void VRZMenuEditWidget::PlaceFontDialog() {
  for (const QGraphicsItem* one : m_scene->selectedItems())
    if (const auto* item = dynamic_cast<const VRZMenuTextItem*>(one))
      m_fontPanel->move(calculateFontDlgPos(item));
}

// A text must not grow under the panel.
void VRZMenuEditWidget::MakeWayFor(const VRZMenuTextItem* item) {
  if (item->isSelected() && m_fontPanel->geometry().intersects(OnScreen(item)))
    m_fontPanel->move(calculateFontDlgPos(item));
}

QRect VRZMenuEditWidget::OnScreen(const VRZMenuTextItem* item) const {
  // Scene to view, then view to editor: the panel is moved in the same coordinates, so the two can
  // be compared.
  return m_view->mapFromScene(item->sceneBoundingRect()).boundingRect().translated(m_view->pos());
}

// Beside the text, else below it, else above it; always within the editor.
QPoint VRZMenuEditWidget::calculateFontDlgPos(const VRZMenuTextItem* item) const {
  const QRect text = OnScreen(item);
  // The farthest corner at which the panel still fits. An editor of 800x600 and a panel of 300x80
  // leave 500x520: a text ending at x 399 gets the panel at x 400; one ending at 599 has no room
  // beside it, so the panel goes below or above, with x cut to 500.
  const QSize room = size() - m_fontPanel->size();
  QPoint pos(text.right() + 1, text.top());
  if (pos.x() > room.width())
    pos.setY(text.bottom() < room.height() ? text.bottom() + 1 : text.top() - m_fontPanel->height());
  // Not std::clamp, which forbids a lower limit above the upper one: room is negative when the
  // panel is larger than the editor.
  return {std::min(std::max(pos.x(), 0), room.width()), std::min(std::max(pos.y(), 0), room.height())};
}

// ---- The look of the selected text

void VRZMenuEditWidget::Restyle(const std::function<void(CRZMenuText&)>& change) {
  auto* text = dynamic_cast<CRZMenuText*>(SelectedElem());
  if (!text) return;
  change(*text);
  // Relies on the first selected item being the one that shows the text just changed.
  auto* item = static_cast<VRZMenuTextItem*>(m_scene->selectedItems().front());
  ShowLook(item);
  m_view->setFocus();  // a list that was open has had the keyboard
  item->setFocus();
}

void VRZMenuEditWidget::slot_font_changed(QString face) {
  Restyle([&](CRZMenuText& text) { text.SetFaceName(face); });
}

void VRZMenuEditWidget::slot_FontSizeChanged(int pixels) {
  Restyle([&](CRZMenuText& text) { text.SetFontSize(pixels); });
}

void VRZMenuEditWidget::slot_TextColorChanged(QColor color) {
  Restyle([&](CRZMenuText& text) { text.SetColor(color); });
}

void VRZMenuEditWidget::slot_bold_changed(bool on) {
  Restyle([&](CRZMenuText& text) { text.SetBold(on); });
}

void VRZMenuEditWidget::slot_Italic_changed(bool on) {
  Restyle([&](CRZMenuText& text) { text.SetItalic(on); });
}

void VRZMenuEditWidget::slot_Underline_changed(bool on) {
  Restyle([&](CRZMenuText& text) { text.SetUnderline(on); });
}

void VRZMenuEditWidget::slot_Strikeout_changed(bool on) {
  Restyle([&](CRZMenuText& text) { text.SetStrikeout(on); });
}

void VRZMenuEditWidget::slot_resetDefaultFont() { Restyle(&CRZMenuText::resetDefaultFont); }

void VRZMenuEditWidget::slot_applyFontToAll() {
  if (auto* text = dynamic_cast<CRZMenuText*>(SelectedElem())) applyTextFontToAll(text);
}

void VRZMenuEditWidget::applyTextFontToAll(CRZMenuText* source) {
  for (QGraphicsItem* one : m_ground->childItems())
    if (auto* item = dynamic_cast<VRZMenuTextItem*>(one)) {
      // The source is among these items too, and copying its own look changes nothing.
      TextOf(item)->CopyLook(*source);
      ShowLook(item);
    }
}
