#pragma once

#include <QObject>

#include "QtBased/DevUtils/CBaseTime.h"

class CRZOutputMgr;
class QAbstractButton;
class QComboBox;
class QLabel;
class VRZEstimateBar;

// The choice of quality, and how much of a disc the project takes with it: one list, two buttons for the size
// of the disc, a text and a bar. The quality is the output manager's, so whoever shows it asks again whenever
// it comes into view; the size of the disc is each owner's own choice.
class CDiscEstimate final : public QObject {
  Q_OBJECT

 public:
  struct Widgets {
    QComboBox* quality;
    QLabel* size;
    VRZEstimateBar* bar;
    QAbstractButton *d5, *d9;  // in one exclusive group
  };
  // The bar has its width already.
  CDiscEstimate(const Widgets& widgets, int pixelsPerTick, QWidget* parent);

  void SetOutputMgr(CRZOutputMgr* output) { m_output = output; }  // not owned; before ShowQuality
  void SetSizePrefix(const QString& text);                        // stands before the size
  void SetDuration(const CBaseTime& titlesAndMenus);
  void initDVDQualityInfo();  // fills the list anew, with the lowest chosen
  void ShowQuality();         // as the output manager has it
  void Retranslate();
  qint64 GetEstimateSize() const { return m_size; }  // bytes

 private:
  void SelectQuality(int mbits);
  void QualitySelected(int index);
  void AskForQuality(int index);
  void ShowSize();

  const Widgets m_widgets;
  CRZOutputMgr* m_output = nullptr;
  QString m_prefix;
  CBaseTime m_duration;
  int m_quality = 2;  // Mbit/s, picture and sound
  qint64 m_size = 0;
};
