#include "MenuEditWidget/items/VRZMenuTextItem.h"

#include <QAbstractTextDocumentLayout>
#include <QCursor>
#include <QGraphicsScene>
#include <QGraphicsSceneMouseEvent>
#include <QKeyEvent>
#include <QPainter>
#include <QStyleOptionGraphicsItem>
#include <QTextCursor>
#include <QTextDocument>
#include <QTimer>

#include "Components/ScreenPicture.h"

namespace {

constexpr int band = 4;  // the document's margin: Qt moves a text that is held there

}  // namespace

VRZMenuTextItem::VRZMenuTextItem(QGraphicsItem* parent) : QGraphicsTextItem(parent) {
  setFlags(flags() | ItemIsMovable | ItemIsSelectable | ItemSendsGeometryChanges);
  SetEditable(true);
  QFont first = font();
  first.setPixelSize(20);
  setFont(first);
  setAcceptHoverEvents(true);
  // What is pasted must not bring a look of its own, which the disc wouldn't get. Only the item's hidden
  // editor has a switch for that.
  for (QObject* editor : children()) editor->setProperty("acceptRichText", false);
  connect(document(), &QTextDocument::contentsChanged, this, [this] {
    m_heldByEdge = false;  // Delete takes a letter of a text that is being typed
    emit signal_contentsChanged();
  });
}

void VRZMenuTextItem::SetEditable(bool on) {
  setTextInteractionFlags(on ? Qt::TextEditorInteraction : Qt::NoTextInteraction);
  setFlag(ItemIsFocusable);  // for Delete
}

void VRZMenuTextItem::setTextBGPicPath(QString path) { m_background = ScreenPicture(path); }

void VRZMenuTextItem::paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget) {
  QStyleOptionGraphicsItem frameless = *option;
  frameless.state &= ~(QStyle::State_Selected | QStyle::State_HasFocus);
  painter->drawImage(option->rect.topLeft(), m_background);
  const bool marked = textCursor().hasSelection();
  painter->save();
  if (!marked) {
    QGraphicsTextItem::paint(painter, &frameless, widget);  // with the caret, but nothing beyond the lines
    QPainterPath beyond;
    beyond.addRect(boundingRect());
    beyond.addRect(boundingRect().marginsAdded(QMarginsF() + font().pixelSize()));
    painter->setClipPath(beyond, Qt::IntersectClip);
  }
  DrawText(painter, widget ? widget->palette() : QPalette());
  painter->restore();
  if (!isSelected() && !isUnderMouse()) return;

  painter->setPen(QPen(isSelected() ? Qt::red : Qt::blue, 1, Qt::DashLine));
  painter->drawRect(option->rect);
  for (const QBrush& brush : {QBrush(Qt::white), QBrush(Qt::black, Qt::BDiagPattern)}) {
    painter->setPen(QPen(brush, band));
    painter->drawRect(option->rect.adjusted(3, 3, -3, -3));
  }
}

// Whole, as the disc shows it: accents and tails may reach far out of their lines.
void VRZMenuTextItem::DrawText(QPainter* painter, const QPalette& palette) const {
  QAbstractTextDocumentLayout::PaintContext context;
  context.palette.setColor(QPalette::Text, defaultTextColor());
  if (textCursor().hasSelection()) {
    QTextCharFormat marked;
    marked.setBackground(palette.highlight());
    marked.setForeground(palette.highlightedText());
    context.selections.append({textCursor(), marked});
  }
  document()->documentLayout()->draw(painter, context);
}

bool VRZMenuTextItem::IsInText(const QPointF& point) const {
  return boundingRect().adjusted(band, band, -band, -band).contains(point);
}

void VRZMenuTextItem::Mark(bool all) {
  QTextCursor cursor = textCursor();
  if (all)
    cursor.select(QTextCursor::Document);
  else
    cursor.clearSelection();
  setTextCursor(cursor);
}

void VRZMenuTextItem::TakeKeyboard() {
  setFocus();
  Mark(true);
}

// The marking waits, since the press that leads here places the cursor.
void VRZMenuTextItem::BeginEditing(bool on) {
  emit signal_ShowFontDialog(on);
  QTimer::singleShot(0, this, [this, on] { Mark(on); });
}

QVariant VRZMenuTextItem::itemChange(GraphicsItemChange change, const QVariant& value) {
  if (change == ItemPositionHasChanged) emit signal_ItemMoved();
  if (change == ItemSelectedChange && !value.toBool()) BeginEditing(false);
  if (change == ItemSelectedChange && value.toBool() && scene()) scene()->clearSelection();
  return QGraphicsTextItem::itemChange(change, value);
}

void VRZMenuTextItem::mousePressEvent(QGraphicsSceneMouseEvent* event) {
  Mark(false);  // marked words could be dragged, and end up in another text
  QGraphicsTextItem::mousePressEvent(event);
  setSelected(true);
  m_heldByEdge = !IsInText(event->pos());
  BeginEditing(!m_heldByEdge);
}

// On an empty line Qt would only take back how far its lines are apart.
void VRZMenuTextItem::BreakLine() {
  QTextCursor cursor = textCursor();
  cursor.insertBlock();
  setTextCursor(cursor);
}

void VRZMenuTextItem::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Delete && m_heldByEdge)
    emit signal_RemoveTextItem();
  else if (event->matches(QKeySequence::InsertParagraphSeparator) && GetEditable())
    BreakLine();
  else
    QGraphicsTextItem::keyPressEvent(event);
}

void VRZMenuTextItem::hoverEnterEvent(QGraphicsSceneHoverEvent* event) {
  QGraphicsTextItem::hoverEnterEvent(event);
  update();
}

void VRZMenuTextItem::hoverMoveEvent(QGraphicsSceneHoverEvent* event) {
  QGraphicsTextItem::hoverMoveEvent(event);
  setCursor(IsInText(event->pos()) ? Qt::IBeamCursor : Qt::SizeAllCursor);
}

void VRZMenuTextItem::hoverLeaveEvent(QGraphicsSceneHoverEvent* event) {
  QGraphicsTextItem::hoverLeaveEvent(event);
  update();
  setCursor(Qt::ArrowCursor);
}
