#pragma once

#include <QTimer>
#include <memory>

#include "PreferenceWidget/VRZPreferencePageWidget.h"
#include "platform/IAVManager.h"

class Ui_VRZPreferenceTivo;

// The user's key to TiVo recordings. It is a secret: never shown, and kept in the keyring alone.
class VRZPreferenceTivo final : public VRZPreferencePageWidget {
  Q_OBJECT

 public:
  explicit VRZPreferenceTivo(AVBased::IAVManager* manager, QWidget* parent = nullptr);
  ~VRZPreferenceTivo();

  void initPageInfo() override;
  void accept() override;
  QString GetPageName() const override { return tr("Tivo", "Tivo"); }

 private:
  void ShowKey();

  const std::unique_ptr<Ui_VRZPreferenceTivo> m_ui;
  AVBased::IAVManager* const m_manager;
  QTimer m_poll;  // runs until the keyring has answered
};
