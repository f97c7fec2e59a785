#pragma once

#include <QObject>

#include "platform/IProductPlatform.h"

// Turns the system's wish that the program ends into a call on the GUI thread.
class CProductConfig final : public QObject, public IProductConfig {
 public:
  void RegisterCallBack(IConfigCallBack* callback) override;

 private:
  bool eventFilter(QObject* receiver, QEvent* event) override;
  void Watch();
  void Quit();

  IConfigCallBack* callback_ = nullptr;
  bool watching_ = false;
};
