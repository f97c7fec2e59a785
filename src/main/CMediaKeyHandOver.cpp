#include "main/CMediaKeyHandOver.h"

#include "QtBased/AppConfigure/AppConfigKeys.h"

using namespace std::chrono_literals;

CMediaKeyHandOver::CMediaKeyHandOver(AVBased::IAVManager* manager)
    : m_answer(CAppVariableInfo::GetInstance()->AskForAccessKey()) {
  m_poll.callOnTimeout([this, manager] {
    if (m_answer.wait_for(0s) != std::future_status::ready) return;
    m_poll.stop();
    const QVariant key =
        CAppVariableInfo::GetInstance()->GetInfoValue(STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY, "");
    manager->SetProperty(AVBased::optNameTiVoMediaAccessKey, key.toString().toUtf8());
  });
  m_poll.start(50ms);
}

// An answer that is on its way comes before the program is taken apart; a prompt for a password isn't waited
// for.
CMediaKeyHandOver::~CMediaKeyHandOver() { m_answer.wait_for(1s); }
