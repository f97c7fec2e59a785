#pragma once

#include <QFrame>
#include <QLabel>

#include "QtBased/widgets/VRZCalcRuler.h"

// How much room a project takes on the disc. The scale follows from the bar's width: fix that first, then the
// tick distance, then the ratio.
class VRZEstimateBar : public QFrame {
  Q_OBJECT

 public:
  explicit VRZEstimateBar(QWidget* parent = nullptr);

  void SetPixInterval(int pixels);  // between two ticks; shows with the next setRatio

  // Gigabytes from one numbered tick to the next. Below 1 the limit is that of a single-layer disc.
  void setRatio(double ratio);

  void updateEstimateSize(qint64 bytes);  // beyond the limit, the fill has the property "overfull"

 protected:
  void resizeEvent(QResizeEvent* event) override;

 private:
  QLabel* fill_;
  VRZCalcRuler* ruler_;
  int interval_ = 0;
  qint64 capacity_ = 0;
  qint64 bytesPerPixel_ = 0;  // 0: no scale yet
};
