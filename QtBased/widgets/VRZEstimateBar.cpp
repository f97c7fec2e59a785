/*
 * Turns a size in bytes into the length of a coloured fill, with a ruler laid over it. setRatio
 * works out the bytes per pixel from width and tick distance; until that has succeeded,
 * updateEstimateSize does nothing.
 */
#include "QtBased/widgets/VRZEstimateBar.h"

#include <QHBoxLayout>
#include <algorithm>

#include "QtBased/windows/Skin.h"

VRZEstimateBar::VRZEstimateBar(QWidget* parent)
    : QFrame(parent), fill_(new QLabel(this)), ruler_(new VRZCalcRuler(this)) {
  setObjectName("VRZEstimateBar");
  resize(400, 23);
  fill_->setObjectName("lblEstimate");
  fill_->setFixedWidth(0);
  auto* layout = new QHBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(0);
  layout->addWidget(fill_);
  layout->addSpacerItem(new QSpacerItem(528, 20, QSizePolicy::Expanding, QSizePolicy::Minimum));
}

void VRZEstimateBar::SetPixInterval(int pixels) { interval_ = pixels; }

void VRZEstimateBar::setRatio(double ratio) {
  if (width() <= 0 || interval_ <= 0 || ratio <= 0) return;
  // A width of 400, ticks 8 apart and a ratio of 0.5 make 10 numbers, or 5 GB in all: 12,500,000
  // bytes per pixel, with the limit of 4.7 GB at pixel 376.
  const qint64 fullScale = qint64(double(width()) / interval_ / 5.0 * 1e9 * ratio);
  bytesPerPixel_ = fullScale / width();
  if (bytesPerPixel_ <= 0) return;
  capacity_ = int(2 * ratio) == 1 ? 4'700'000'000 : 8'500'000'000;
  ruler_->setScale(interval_, ratio, int(std::min<qint64>(capacity_ / bytesPerPixel_, QWIDGETSIZE_MAX)));
}

void VRZEstimateBar::updateEstimateSize(qint64 bytes) {
  if (bytesPerPixel_ <= 0) return;
  const int length = int(std::clamp<qint64>(bytes / bytesPerPixel_, 0, width()));
  // Compared in bytes, since a small excess can fall on the same pixel as the limit.
  const bool overfull = bytes > capacity_;
  fill_->setFixedWidth(length);
  fill_->setProperty("overfull", overfull);
  Repolish(fill_);
  ruler_->setWarning(overfull ? length : 0);
}

void VRZEstimateBar::resizeEvent(QResizeEvent* event) {
  QFrame::resizeEvent(event);
  // The ruler isn't in the layout, where it would stand beside the fill instead of over it.
  ruler_->setGeometry(rect());
}
