/*
 * Shows the media access key and, on OK, writes it to the settings and hands it to the AV manager.
 * The settings deliver the key through a future, which a 50 ms timer polls from the moment the
 * page opens. The running timer is also the sign that the key isn't known yet, and accept relies
 * on it.
 */
#include "PreferenceWidget/VRZPreferenceTivo.h"

#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/windows/MessageBoxes.h"
#include "ui_VRZPreferenceTivo.h"

using namespace std::chrono_literals;

VRZPreferenceTivo::VRZPreferenceTivo(AVBased::IAVManager* manager, QWidget* parent)
    : VRZPreferencePageWidget(parent, e_Tivo), m_ui(new Ui_VRZPreferenceTivo), m_manager(manager) {
  m_ui->setupUi(this);
  m_poll.callOnTimeout(this, &VRZPreferenceTivo::ShowKey);
}

VRZPreferenceTivo::~VRZPreferenceTivo() = default;

void VRZPreferenceTivo::initPageInfo() {
  // Started before ShowKey, which stops it at once if the key is there. The other way round, a
  // late tick would overwrite what the user had begun to type.
  m_poll.start(50ms);
  ShowKey();
}

// The keyring may take long, and the dialog doesn't wait. Until then there is no key to change.
void VRZPreferenceTivo::ShowKey() {
  CAppVariableInfo* settings = CAppVariableInfo::GetInstance();
  // Waiting for zero seconds only asks whether the answer is there, so the GUI thread isn't held
  // up.
  const bool known = settings->AskForAccessKey().wait_for(0s) == std::future_status::ready;
  m_ui->edtTivo->setEnabled(known);
  m_ui->edtTivo->setPlaceholderText(known ? QString()
                                          : tr("Waiting for the keyring...", "正在等待密钥环..."));
  if (!known) return;
  m_poll.stop();
  m_ui->edtTivo->setText(settings->GetInfoValue(STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY, "").toString());
}

void VRZPreferenceTivo::accept() {
  // The box doesn't hold the stored key yet, and saving it now could replace that key with an
  // empty one.
  if (m_poll.isActive()) return;
  CAppVariableInfo* settings = CAppVariableInfo::GetInstance();
  // Read before the new key is written, or the comparison below would find no change.
  const QString before = settings->GetInfoValue(STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY, "").toString(),
                key = m_ui->edtTivo->text();
  settings->SetInfoValue(STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY, key);
  m_manager->SetProperty(AVBased::optNameTiVoMediaAccessKey, key.toUtf8());
  if (key != before && !key.isEmpty() && settings->AskForAccessKey().get().result == CredResult::Unavailable)
    ExecWarningMessageBox(window()->parentWidget(),
                          tr("No keyring is open that could keep the media access key.\n"
                             "It will be forgotten when the program ends.",
                             "没有已解锁的密钥环可保存媒体访问密钥。\n程序结束后密钥将丢失。"));
}
