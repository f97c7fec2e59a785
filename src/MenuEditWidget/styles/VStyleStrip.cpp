/*
 * Turns a one-row table into a strip of cells and paints a ground behind them. The strip owns the
 * two ground pictures, and its delegate keeps only pointers to them, so a picture loaded later is
 * used at the next painting without being handed over again. The cells' size is held by the
 * default section sizes of the two hidden headers. Clear() followed by Append() for the new cells
 * fills the strip anew.
 */
#include "MenuEditWidget/styles/VStyleStrip.h"

#include <QHeaderView>
#include <QPainter>
#include <QScrollBar>
#include <QWheelEvent>

void CStripDelegate::PaintGround(QPainter* painter, const QStyleOptionViewItem& option) const {
  painter->setRenderHint(QPainter::SmoothPixmapTransform);
  // The pointer is null until the strip has set it. A picture that was not loaded is a null
  // pixmap, which draws nothing.
  if (const QPixmap* ground = option.state & QStyle::State_Selected ? m_selected : m_normal)
    painter->drawPixmap(option.rect, *ground);
}

// A painter would skip most pixels of a picture that is so much larger.
void CStripDelegate::PaintPicture(QPainter* painter, const QRect& place, const QImage& picture) {
  if (picture.isNull()) return;
  // Scaled to device pixels and drawn into the logical rectangle: a place of 100x60 at a ratio of
  // 1.5 takes a picture of 150x90.
  painter->drawImage(place, picture.scaled(place.size() * painter->device()->devicePixelRatio(),
                                           Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

VStyleStrip::VStyleStrip(QWidget* parent, CStripDelegate* delegate, QSize cell) : QTableWidget(1, 0, parent) {
  setFrameShape(NoFrame);
  horizontalHeader()->hide();
  verticalHeader()->hide();
  // It always has its room, but the skin only shows it while there is something to scroll.
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
  QScrollBar* bar = horizontalScrollBar();
  connect(bar, &QScrollBar::rangeChanged, bar, [bar](int least, int most) { bar->setEnabled(most > least); });
  // rangeChanged comes only with a change, so the first state is set by hand.
  bar->setEnabled(false);
  setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setSelectionMode(SingleSelection);
  setShowGrid(false);
  setItemWidth(cell.width());
  setItemHeight(cell.height());
  delegate->setParent(this);
  delegate->setItemNormalBGImgPixmap(&m_normal.picture);
  delegate->setItemSeletedBGImgPixmap(&m_selected.picture);
  setItemDelegate(delegate);
}

void VStyleStrip::Ground::Load(const QString& file) {
  // The new path is stored either way. Setting the same one again loads nothing, and a file that
  // can't be loaded leaves the picture before it in place.
  if (std::exchange(path, file) == file) return;
  if (const QPixmap loaded(file); !loaded.isNull()) picture = loaded;
}

int VStyleStrip::getItemHeight() const { return verticalHeader()->defaultSectionSize(); }

void VStyleStrip::setItemHeight(int height) { verticalHeader()->setDefaultSectionSize(height); }

int VStyleStrip::getItemWidth() const { return horizontalHeader()->defaultSectionSize(); }

void VStyleStrip::setItemWidth(int width) { horizontalHeader()->setDefaultSectionSize(width); }

void VStyleStrip::Clear() {
  clear();
  // clear() removes the items but keeps the columns. The single row stays for Append().
  setColumnCount(0);
}

void VStyleStrip::Append(QTableWidgetItem* cell) {
  cell->setFlags(Qt::ItemIsSelectable | Qt::ItemIsEnabled);
  // The column has to be there before setItem(): with three columns the count becomes 4 and the
  // cell goes to column 3.
  setColumnCount(columnCount() + 1);
  setItem(0, columnCount() - 1, cell);
}

// The current cell may have been brought into view before the strip had its width.
void VStyleStrip::resizeEvent(QResizeEvent* event) {
  QTableWidget::resizeEvent(event);
  // Starting from the left end makes the result independent of the old position. Without a current
  // cell scrollTo() does nothing, and the strip stays at its beginning.
  horizontalScrollBar()->setValue(0);
  scrollTo(currentIndex());
}

void VStyleStrip::wheelEvent(QWheelEvent* event) {
  if (const int turn = event->angleDelta().y(); turn != 0)
    horizontalScrollBar()->triggerAction(turn > 0 ? QScrollBar::SliderSingleStepSub
                                                  : QScrollBar::SliderSingleStepAdd);
  QTableWidget::wheelEvent(event);
}
