#include "PreferenceWidget/VRZPreferenceTivo.h"

#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "ui_VRZPreferenceTivo.h"

VRZPreferenceTivo::VRZPreferenceTivo(AVBased::IAVManager* manager, QWidget* parent)
    : VRZPreferencePageWidget(parent, e_Tivo), m_ui(new Ui_VRZPreferenceTivo), m_manager(manager) {
  m_ui->setupUi(this);
}

VRZPreferenceTivo::~VRZPreferenceTivo() = default;

void VRZPreferenceTivo::initPageInfo() {
  m_ui->edtTivo->setText(CAppVariableInfo::GetInstance()
                             ->GetInfoValue(STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY, QString(""))
                             .toString());
}

void VRZPreferenceTivo::accept() {
  const QString key = m_ui->edtTivo->text();
  CAppVariableInfo::GetInstance()->SetInfoValue(STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY, key);
  m_manager->SetProperty(AVBased::optNameTiVoMediaAccessKey, key.toUtf8());
}
