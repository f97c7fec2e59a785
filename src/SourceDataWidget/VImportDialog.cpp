#include "SourceDataWidget/VImportDialog.h"

#include <QApplication>
#include <QLabel>
#include <QPainter>
#include <QTimer>

#include "QtBased/windows/VFloatingDialog.h"

namespace {

// The dialog grows with its label, and a long name would push Cancel off the screen: this one asks for no
// room, and leaves out the middle of what doesn't fit.
class PathLabel final : public QLabel {
 public:
  PathLabel() { setTextFormat(Qt::PlainText); }
  QSize sizeHint() const override { return {0, fontMetrics().height()}; }

 protected:
  void paintEvent(QPaintEvent*) override {
    const QRect room = contentsRect();
    QPainter(this).drawText(room, alignment() | Qt::TextSingleLine,
                            fontMetrics().elidedText(text(), Qt::ElideMiddle, room.width()));
  }
};

}  // namespace

VImportDialog::VImportDialog(QWidget* parent)
    : QProgressDialog(parent, Qt::Dialog | Qt::FramelessWindowHint | Qt::WindowCloseButtonHint),
      m_ground(new QFrame(this)) {
  reset();  // or it would open by itself after some seconds
  setAutoClose(false);
  setAutoReset(false);
  setWindowModality(Qt::WindowModal);
  setWindowOpacity(0.8);
  setAttribute(Qt::WA_TranslucentBackground);
  m_ground->setObjectName("wWindow");
  m_ground->lower();

  setLabel(new PathLabel);
}

// After a short import it is gone before the window manager has shown it. Qt then goes on taking it for the
// active window, and no key works in the main one.
bool VImportDialog::event(QEvent* event) {
  if (event->type() == QEvent::WindowActivate || event->type() == QEvent::Hide)
    QTimer::singleShot(0, this, [this] {
      if (isHidden() && QApplication::activeWindow() == this) QApplication::setActiveWindow(parentWidget());
    });
  return QProgressDialog::event(event);
}

void VImportDialog::resizeEvent(QResizeEvent* event) {
  QProgressDialog::resizeEvent(event);
  m_ground->setGeometry(rect());
  CutCorners(this, 12);
}
