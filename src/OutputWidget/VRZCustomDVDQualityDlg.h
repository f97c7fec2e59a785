#pragma once

#include <memory>

#include "QtBased/windows/VBaseDialog.h"

class Ui_VRZCustomDVDQualityDlg;

// Asks for a quality of the user's own, in Mbit/s.
class VRZCustomDVDQualityDlg final : public VBaseDialog {
  Q_OBJECT

 public:
  static constexpr int lowest = 2, highest = 9;

  explicit VRZCustomDVDQualityDlg(QWidget* parent);
  ~VRZCustomDVDQualityDlg();

  int GetBitRate() const;
  void Retranslate();

 public slots:
  void accept() override;  // stays open until the number is within range

 private:
  const std::unique_ptr<Ui_VRZCustomDVDQualityDlg> m_ui;
};
