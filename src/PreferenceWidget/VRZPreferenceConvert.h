/*
 * Declares the preference page that limits how many conversions run and how many cores they use.
 */
#pragma once

#include <memory>

#include "PreferenceWidget/VRZPreferencePageWidget.h"
#include "platform/IAVConverter.h"

class Ui_VRZPreferenceConvert;

// How much of the machine conversions may use.
class VRZPreferenceConvert final : public VRZPreferencePageWidget {
  Q_OBJECT

 public:
  explicit VRZPreferenceConvert(AVBased::IAVConverter* converter, QWidget* parent = nullptr);
  // Defined in the .cpp, because unique_ptr needs the complete form class to delete it.
  ~VRZPreferenceConvert();

  void initPageInfo() override;
  void accept() override;
  void Retranslate() override;
  QString GetPageName() const override { return tr("Convert", "转换"); }

 private:
  const std::unique_ptr<Ui_VRZPreferenceConvert> m_ui;
  // Not owned, and used unchecked in accept().
  AVBased::IAVConverter* const m_converter;
};
