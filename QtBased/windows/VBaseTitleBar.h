/*
 * Shows the title and three window buttons; the dialog hands title, language and button settings
 * down, while the bar acts on its window itself when clicked or dragged.
 */
#pragma once

#include <QFrame>
#include <QLabel>
#include <QToolButton>

// The title bar that a VBaseDialog draws itself: moves its window, and has its buttons.
class VBaseTitleBar : public QFrame {
  Q_OBJECT

 public:
  explicit VBaseTitleBar(QWidget* window);

  void setTitle(const QString& title) { title_->setText(title); }
  void setFixedSizeWidget(bool fixed);
  void setOnlyCloseButton(bool only);
  void setEnableCloseButton(bool enable) { close_->setEnabled(enable); }
  void ReTranslate();

 protected:
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;

 private:
  QToolButton* addButton(const char* name);
  void minimize();
  void toggleMaximized();

  QLabel* title_;
  QToolButton *minimize_, *maximize_, *close_;
  // Set by a left press and used up by the first move, so one press starts one system move at
  // most.
  bool grabbed_ = false;
};
