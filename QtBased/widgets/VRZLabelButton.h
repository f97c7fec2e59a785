#pragma once

#include <QLabel>
#include <QToolButton>

// A tool button with a caption of its own beside the picture, as the page tabs have it. The caption is a
// label, so that the skin can place and colour it; while the button is checked, the label's property "on" is
// true.
class VRZLabelButton : public QToolButton {
  Q_OBJECT

 public:
  explicit VRZLabelButton(QWidget* parent = nullptr);

  void setLabelText(QString text);
  QLabel* GetLabel() const { return label_; }

  QSize sizeHint() const override;

 private:
  QLabel* label_;
};
