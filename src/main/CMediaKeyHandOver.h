#pragma once

#include <QTimer>

#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "platform/IAVManager.h"

// Gives the AV manager the user's media access key as soon as the keyring has answered. The window doesn't
// wait for that. The manager must outlive it.
class CMediaKeyHandOver {
 public:
  explicit CMediaKeyHandOver(AVBased::IAVManager* manager);
  ~CMediaKeyHandOver();

 private:
  const std::shared_future<CAppVariableInfo::KeyringAnswer> m_answer;
  QTimer m_poll;
};
