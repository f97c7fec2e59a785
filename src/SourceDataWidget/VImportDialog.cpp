#include "SourceDataWidget/VImportDialog.h"

#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QWindow>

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
  findChild<QPushButton*>()->setAutoDefault(false);  // Return still belongs to the dialog with the files
}

// After a short import it is hidden before the window manager has shown it. If its window lived on, Qt would
// go on taking that for the active one, and no key would work in the main window.
void VImportDialog::setVisible(bool visible) {
  QProgressDialog::setVisible(visible);
  if (!visible && windowHandle()) windowHandle()->destroy();
}

void VImportDialog::resizeEvent(QResizeEvent* event) {
  QProgressDialog::resizeEvent(event);
  m_ground->setGeometry(rect());
  CutCorners(this, 12);
}
