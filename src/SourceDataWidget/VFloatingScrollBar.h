#pragma once

#include <QAbstractScrollArea>
#include <QScrollBar>

// Floats over the edge of an area whose own scroll bars are off, and takes no room from it. The owner shows
// it when the pointer comes near; it hides itself when the pointer leaves it.
class VFloatingScrollBar final : public QScrollBar {
  Q_OBJECT

 public:
  VFloatingScrollBar(Qt::Orientation orientation, QAbstractScrollArea* area);

  void setBorderSpacing(int pixels) { m_spacing = pixels; }  // to the area's edge, from its next resize on

 public slots:
  void slot_rangeChanged(int least, int most) { setRange(least, most); }
  void slot_parent_size_changed(int width, int height);

 protected:
  void leaveEvent(QEvent* event) override;

 private:
  int m_spacing = 0;
};
