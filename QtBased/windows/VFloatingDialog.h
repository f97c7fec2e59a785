#pragma once

#include <QDialog>
#include <QFrame>
#include <optional>

// A dialog without the system's frame, with round corners. What it shows lies in its own frame; the dialog
// itself is transparent, for the sake of the corners.
class VFloatingDialog : public QDialog {
  Q_OBJECT
  Q_PROPERTY(int cornerRadius MEMBER cornerRadius_)

 public:
  explicit VFloatingDialog(QWidget* parent = nullptr, Qt::WindowFlags flags = {});

  // Where on the desktop the middle of its upper edge is to be. Else it opens in the middle of its parent.
  void SetTopCentre(QPoint point) { topCentre_ = point; }

 protected:
  QFrame* frame() const { return frame_; }
  void FitContent();  // after some of it was shown or hidden

  bool event(QEvent* event) override;
  void showEvent(QShowEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void hideEvent(QHideEvent* event) override;
  void changeEvent(QEvent* event) override;

 private:
  void restoreOwners();
  void takePlace();
  void cutCorners();

  QFrame* frame_;
  int cornerRadius_ = 0;
  std::optional<QPoint> topCentre_;
  QPoint place_;  // where it was shown, until that is sure
};

void CutCorners(QWidget* window, int radius);  // for screens where no compositor makes them clear
