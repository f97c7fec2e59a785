/*
 * Stacks a title bar over a content frame in a frameless dialog, and lays eight thin child widgets
 * along its border as grips for resizing. A size change, a change of window state and a switch of
 * resizability all end in placeEdges(), which shows or hides the grips and fits them to the
 * current size. Title and language changes are passed on to the title bar, and the resizing itself
 * is handed to the window system.
 */
#include "QtBased/windows/VBaseDialog.h"

#include <QKeyEvent>
#include <QVBoxLayout>
#include <QWindow>

namespace {

constexpr int kEdge = 5, kCorner = 10;  // Round corners leave little to grab.

// A strip along one edge, or a square in a corner, by which the window is resized.
class ResizeEdge : public QWidget {
 public:
  ResizeEdge(QWidget* window, Qt::Edges edges) : QWidget(window), edges_(edges) {
    const bool upright = edges & (Qt::LeftEdge | Qt::RightEdge),
               level = edges & (Qt::TopEdge | Qt::BottomEdge);
    // Bottom left to top right; the other two corners share the falling diagonal.
    const bool rising = edges == (Qt::LeftEdge | Qt::BottomEdge) || edges == (Qt::RightEdge | Qt::TopEdge);
    setCursor(!level     ? Qt::SizeHorCursor
              : !upright ? Qt::SizeVerCursor
              : rising   ? Qt::SizeBDiagCursor
                         : Qt::SizeFDiagCursor);
  }

  void place(QSize window) {
    const bool corner =
        (edges_ & (Qt::LeftEdge | Qt::RightEdge)) && (edges_ & (Qt::TopEdge | Qt::BottomEdge));
    const int reach = corner ? kCorner : kEdge;
    // In a window 400 wide the left grip gets x 0 and width 5, the right one 395 and 5, and the
    // top one 10 and 380, which leaves both ends to the corner squares.
    const auto [x, w] = span(window.width(), reach, edges_ & Qt::LeftEdge, edges_ & Qt::RightEdge);
    const auto [y, h] = span(window.height(), reach, edges_ & Qt::TopEdge, edges_ & Qt::BottomEdge);
    setGeometry(x, y, w, h);
    // A child added after the grips would otherwise lie over them and take their mouse presses.
    raise();
  }

 protected:
  void mousePressEvent(QMouseEvent* event) override {
    if (event->button() == Qt::LeftButton) window()->windowHandle()->startSystemResize(edges_);
  }

 private:
  static std::pair<int, int> span(int length, int reach, bool first, bool last) {
    if (first) return {0, reach};
    if (last) return {length - reach, reach};
    return {kCorner, length - 2 * kCorner};
  }

  const Qt::Edges edges_;
};

}  // namespace

VBaseDialog::VBaseDialog(QWidget* parent, Qt::WindowFlags flags)
    : VFloatingDialog(parent, flags), titleBar_(new VBaseTitleBar(this)), content_(new QFrame) {
  auto* layout = new QVBoxLayout(frame());
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(0);
  layout->addWidget(titleBar_);
  layout->addWidget(content_, 1);

  for (const Qt::Edges edges :
       {Qt::Edges(Qt::LeftEdge), Qt::Edges(Qt::RightEdge), Qt::Edges(Qt::TopEdge), Qt::Edges(Qt::BottomEdge),
        Qt::TopEdge | Qt::LeftEdge, Qt::TopEdge | Qt::RightEdge, Qt::BottomEdge | Qt::LeftEdge,
        Qt::BottomEdge | Qt::RightEdge})
    edges_ << new ResizeEdge(this, edges);
}

void VBaseDialog::setFixedSizeWidget(bool fixed) {
  // setOnlyCloseButton() writes the same flag, so the later of the two calls decides.
  resizable_ = !fixed;
  titleBar_->setFixedSizeWidget(fixed);
  placeEdges();
}

void VBaseDialog::setOnlyCloseButton(bool only) {
  resizable_ = !only;
  titleBar_->setOnlyCloseButton(only);
  placeEdges();
}

void VBaseDialog::setEnableCloseButton(bool enable) { titleBar_->setEnableCloseButton(enable); }

bool VBaseDialog::event(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) titleBar_->ReTranslate();
  if (event->type() == QEvent::WindowTitleChange) titleBar_->setTitle(windowTitle());
  return VFloatingDialog::event(event);
}

void VBaseDialog::resizeEvent(QResizeEvent* event) {
  VFloatingDialog::resizeEvent(event);
  placeEdges();
}

void VBaseDialog::changeEvent(QEvent* event) {
  if (event->type() == QEvent::WindowStateChange) placeEdges();
  VFloatingDialog::changeEvent(event);
}

void VBaseDialog::placeEdges() {
  for (QWidget* edge : edges_) {
    // A maximised window has no edge to drag, even when resizable_ is true.
    edge->setVisible(resizable_ && !isMaximized());
    // The cast holds because the constructor alone fills edges_, with nothing but ResizeEdge.
    static_cast<ResizeEdge*>(edge)->place(size());
  }
}

void VBaseDialog::keyPressEvent(QKeyEvent* event) {
  // QDialog would click its default button on these two keys; the others, Escape among them, go on
  // to it.
  if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) VFloatingDialog::keyPressEvent(event);
}
