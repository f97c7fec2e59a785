#pragma once

#include <QGraphicsTextItem>
#include <QImage>

class CRZMenuVisibleElem;

// Shows a text of a menu page. Inside, the mouse and the keys edit the text; by the band along its edge it is
// moved and deleted as a whole. It changes no element itself.
class VRZMenuTextItem final : public QGraphicsTextItem {
  Q_OBJECT

 public:
  explicit VRZMenuTextItem(QGraphicsItem* parent);

  CRZMenuVisibleElem* GetDataElem() const { return m_elem; }
  void SetDataElem(CRZMenuVisibleElem* elem) { m_elem = elem; }  // the page's

  bool GetEditable() const { return textInteractionFlags() & Qt::TextEditable; }
  void SetEditable(bool on);
  bool GetSeletable() const { return flags() & ItemIsSelectable; }
  void SetSeletable(bool on) { setFlag(ItemIsSelectable, on); }
  bool GetMoveable() const { return flags() & ItemIsMovable; }
  void SetMoveable(bool on) { setFlag(ItemIsMovable, on); }
  void setTextBGPicPath(QString path);  // lies behind the text, at its own size
  void TakeKeyboard();                  // what is typed next replaces the text
  // What it said before the user began to type: for a text that mustn't stay blank.
  QString GetLastWords() const { return m_lastWords; }
  void SetLastWords(QString words) { m_lastWords = words; }

  void paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget) override;

 signals:
  void signal_ShowFontDialog(bool show);
  // Both also when the program does it.
  void signal_ItemMoved();
  void signal_contentsChanged();
  void signal_RemoveTextItem();

 protected:
  QVariant itemChange(GraphicsItemChange change, const QVariant& value) override;
  void mousePressEvent(QGraphicsSceneMouseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void hoverEnterEvent(QGraphicsSceneHoverEvent* event) override;
  void hoverMoveEvent(QGraphicsSceneHoverEvent* event) override;
  void hoverLeaveEvent(QGraphicsSceneHoverEvent* event) override;

 private:
  void BreakLine();
  void DrawText(QPainter* painter, const QPalette& palette) const;
  bool IsInText(const QPointF& point) const;
  void Mark(bool all);  // or nothing
  void BeginEditing(bool on);

  CRZMenuVisibleElem* m_elem = nullptr;
  QString m_lastWords;
  QImage m_background;
  bool m_heldByEdge = false;  // since the last press
};
