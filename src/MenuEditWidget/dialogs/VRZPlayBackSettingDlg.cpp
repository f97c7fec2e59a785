/*
 * Copies the playback settings between the output manager and two groups of radio buttons plus a
 * check box. Opening reads the manager into the controls, and OK writes them back before the
 * dialog closes, so Cancel needs no undoing. The manager must therefore be set before the first
 * showing.
 */
#include "MenuEditWidget/dialogs/VRZPlayBackSettingDlg.h"

#include <QShowEvent>

#include "ProjectMgr/CRZOutputMgr.h"
#include "ui_VRZPlayBackSettingDlg.h"

VRZPlayBackSettingDlg::VRZPlayBackSettingDlg(QWidget* parent)
    : VBaseDialog(parent), m_ui(new Ui_VRZPlayBackSettingDlg) {
  m_ui->setupUi(getContentWidget());
  setFixedSizeWidget(true);
  // The enum value serves as the button's id, so settings are looked up and stored without a
  // switch. A mode that the manager can return needs a button here, since showEvent uses the one
  // it finds without a check.
  m_firstPlay.addButton(m_ui->rbtnStartMainMenu, e_StartWithMenu);
  m_firstPlay.addButton(m_ui->rbtnStartFirstTitle, e_StartWithFirstTitle);
  m_playback.addButton(m_ui->rbtnPlaybackSingle, e_PlaySingleTitle);
  m_playback.addButton(m_ui->rbtnPlaybackAllTitles, e_PlayAllTitles);
  m_playback.addButton(m_ui->rbtnLoopAllTitles, e_LoopAllTitles);
  m_playback.addButton(m_ui->rbtnLoopSingleTitle, e_LoopSingleTitle);
  connect(m_ui->btnBox, &QDialogButtonBox::accepted, this, &VRZPlayBackSettingDlg::accept);
  connect(m_ui->btnBox, &QDialogButtonBox::rejected, this, &VRZPlayBackSettingDlg::reject);
  ReTranslate();
}

VRZPlayBackSettingDlg::~VRZPlayBackSettingDlg() = default;

void VRZPlayBackSettingDlg::showEvent(QShowEvent* event) {
  if (!event->spontaneous()) {  // not when it comes back from being minimised
    m_firstPlay.button(m_output->GetFirstNavMode())->setChecked(true);
    m_playback.button(m_output->GetPlayBackMode())->setChecked(true);
    m_ui->cbxOptimize->setChecked(m_output->GetOptimizeMode() == e_PlaySingleChapterAtOnce);
  }
  VBaseDialog::showEvent(event);
}

void VRZPlayBackSettingDlg::accept() {
  // Opening has checked a button in both groups, so checkedId() gives a real mode and not -1.
  m_output->SetFirstNavMode(static_cast<FPCNavMode>(m_firstPlay.checkedId()));
  m_output->SetPlayBackMode(static_cast<PlayBackMode>(m_playback.checkedId()));
  m_output->SetOptimizeMode(m_ui->cbxOptimize->isChecked() ? e_PlaySingleChapterAtOnce : e_NeverOptimize);
  VBaseDialog::accept();
}

void VRZPlayBackSettingDlg::ReTranslate() {
  // This resets only the texts inside the content widget; the window's title belongs to the dialog
  // and is set separately.
  m_ui->retranslateUi(getContentWidget());
  setWindowTitle(tr("Playback Preference", "播放设置"));
}

void VRZPlayBackSettingDlg::changeEvent(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) ReTranslate();
  VBaseDialog::changeEvent(event);
}
