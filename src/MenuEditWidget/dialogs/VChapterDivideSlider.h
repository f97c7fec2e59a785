#pragma once

#include <QList>
#include <QPixmap>

#include "QtBased/widgets/VPlayerSlider.h"

// A play slider with a mark above every place where a chapter starts: 0 is its beginning, 1 its end.
// Whoever changes the marks has it repainted.
class VChapterDivideSlider : public VPlayerSlider {
  Q_OBJECT
  Q_PROPERTY(QString insertMarkerImg READ getInsertMarkerImg WRITE setInsertMarkerImg)

 public:
  using VPlayerSlider::VPlayerSlider;

  QString getInsertMarkerImg() const { return m_imagePath; }
  void setInsertMarkerImg(QString path);

  void InsertChapterMarkers(QList<double> positions) { m_markers = positions; }  // instead of all others
  void AddChapterMarker(double position);                                        // and sorts them
  void ClearChapterMarkers() { m_markers.clear(); }
  QList<double> GetInsertChapterMarkers() const { return m_markers; }

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  QList<double> m_markers;
  QString m_imagePath;
  QPixmap m_image;
};
