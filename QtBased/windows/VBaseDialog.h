#pragma once

#include "QtBased/windows/VBaseTitleBar.h"
#include "QtBased/windows/VFloatingDialog.h"

// A dialog with a title bar of its own, and below it a content widget for a form. It is moved by its title
// bar and resized by its edges. While it is modal, it is minimised together with its parent's window.
//
// A form is set up on getContentWidget(), so the derived dialog connects its slots itself:
//   ui->setupUi(getContentWidget());
//   QMetaObject::connectSlotsByName(this);
//
// Return and Enter do nothing unless a button has the focus. Escape and the close button call reject(), which
// may refuse.
class VBaseDialog : public VFloatingDialog {
  Q_OBJECT

 public:
  explicit VBaseDialog(QWidget* parent = nullptr, Qt::WindowFlags flags = {});

  QFrame* getContentWidget() const { return content_; }

  void setFixedSizeWidget(bool fixed);  // true: the edges no longer resize
  void setOnlyCloseButton(bool only);   // true: nothing but the close button, and no resizing
  void setEnableCloseButton(bool enable);

 protected:
  bool event(QEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void changeEvent(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void placeEdges();

  VBaseTitleBar* titleBar_;
  QFrame* content_;
  QList<QWidget*> edges_;
  bool resizable_ = true;
};
