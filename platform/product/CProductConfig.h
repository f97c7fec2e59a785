#pragma once

#include <QObject>

#include "platform/IProductPlatform.h"

// Turns the system's wish that the program ends into a call on the GUI thread.
class CProductConfig final : public IProductConfig {
 public:
  void RegisterCallBack(IConfigCallBack* callback) override;

 private:
  void Watch();
  void Quit();

  IConfigCallBack* callback_ = nullptr;
  bool watching_ = false;
  QObject context_;  // the connections end with it
};
