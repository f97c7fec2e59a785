/*
 * Reads the stored chapter choice, shows it, and on OK stores what the widgets say and applies it
 * to the project data. Opening the page applies the choice too, not only accepting it. The reset
 * button stands apart from this: it writes its settings at once, so cancelling the dialog doesn't
 * take them back.
 */
#include "PreferenceWidget/VRZPreferenceGeneral.h"

#include "Components/StoredChoices.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/windows/MessageBoxes.h"
#include "ui_VRZPreferenceGeneral.h"

VRZPreferenceGeneral::VRZPreferenceGeneral(CRZSourceData* data, QWidget* parent)
    : VRZPreferencePageWidget(parent, e_General), m_ui(new Ui_VRZPreferenceGeneral), m_data(data) {
  m_ui->setupUi(this);
  m_ui->frmChapterInterval->hide();
  connect(m_ui->rbtnInsertEvenly, &QRadioButton::toggled, m_ui->spbChapterCount, &QWidget::setEnabled);
}

VRZPreferenceGeneral::~VRZPreferenceGeneral() = default;

void VRZPreferenceGeneral::Retranslate() { m_ui->retranslateUi(this); }

void VRZPreferenceGeneral::initChapterGenerationPolicy() {
  const ChapterChoice choice = ReadChapterChoice();
  Apply(choice, *m_data);  // reading may have corrected it
  const bool evenly = choice.policy == e_ChaptersEvenly;
  (evenly ? m_ui->rbtnInsertEvenly : m_ui->rbtnInsertbyFile)->setChecked(true);
  // toggled is emitted only when a button's state changes, so the connection from the constructor
  // may not fire here, and the box gets its state directly.
  m_ui->spbChapterCount->setEnabled(evenly);
  m_ui->spbChapterCount->setValue(choice.count);
}

void VRZPreferenceGeneral::accept() {
  // Starts from the stored choice so that the count survives a switch to one chapter per child.
  // With 5 stored and 8 in the disabled box, 5 is stored again.
  ChapterChoice choice = ReadChapterChoice();
  choice.policy = m_ui->rbtnInsertEvenly->isChecked() ? e_ChaptersEvenly : e_ChapterPerChild;
  if (choice.policy == e_ChaptersEvenly) choice.count = m_ui->spbChapterCount->value();
  Store(choice);
  Apply(choice, *m_data);
}

// setupUi connects this slot by its name, so renaming it or the button cuts the link without a
// build error.
void VRZPreferenceGeneral::on_btnResetHint_clicked() {
  for (const char* key :
       {STR_VARIABLECONFG_NAME_CONFIRM_SWITCH_DVDRATIO, STR_VARIABLECONFG_NAME_CONFIRM_CHANGE_MENU_TEMPLATE,
        STR_VARIABLECONFG_NAME_CONFIRM_CLEAR_TITLES, STR_VARIABLECONFG_NAME_CONFIRM_REMOVE_SELECTED,
        STR_VARIABLECONFG_NAME_CONFIRM_CLOSE, STR_VARIABLECONFG_NAME_SHOW_CONFIRM_SWITCH_DVDRATIO_MSGBOX,
        STR_VARIABLECONFG_NAME_SHOW_CONFIRM_CHANGE_MENU_TEMPLATE_MSGBOX,
        STR_VARIABLECONFG_NAME_SHOW_CONFIRM_CLEAR_TITLES_MSGBOX,
        STR_VARIABLECONFG_NAME_SHOW_CONFIRM_REMOVE_SELECTED_MSGBOX,
        STR_VARIABLECONFG_NAME_SHOW_CONFIRM_CLOSE_MSGBOX})
    CAppVariableInfo::GetInstance()->SetInfoValue(key, true);
  ExecPromptMessageBox(tr("Reset succeeded!", "重置成功"), QDialogButtonBox::Ok, QMessageBox::Information);
}
