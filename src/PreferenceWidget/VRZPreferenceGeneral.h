#pragma once

#include <memory>

#include "PreferenceWidget/VRZPreferencePageWidget.h"

class CRZSourceData;
class Ui_VRZPreferenceGeneral;

// How titles get their chapters, and the questions that the user silenced.
class VRZPreferenceGeneral final : public VRZPreferencePageWidget {
  Q_OBJECT

 public:
  explicit VRZPreferenceGeneral(CRZSourceData* data, QWidget* parent = nullptr);
  ~VRZPreferenceGeneral();

  void initPageInfo() override { initChapterGenerationPolicy(); }
  void initChapterGenerationPolicy();
  void accept() override;
  void Retranslate() override;
  QString GetPageName() const override { return tr("General", "常规"); }

 private slots:
  void on_btnResetHint_clicked();  // takes effect at once

 private:
  const std::unique_ptr<Ui_VRZPreferenceGeneral> m_ui;
  CRZSourceData* const m_data;
};
