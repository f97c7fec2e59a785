/*
 * Connects the sound controls to the film's volume and replacement sound. Each handler changes the
 * film through the base class, which then calls Show to set all the controls anew. So a handler
 * sets no control itself: the mute button, for one, follows from the volume.
 */
#include "EditorWidgets/CAudioTab.h"

#include "EditorWidgets/AddedFiles.h"
#include "ui_VRZVideoEditorDlg.h"

CAudioTab::CAudioTab(Ui_VRZVideoEditorDlg& form)
    : CEditorTab(form), m_volume(form.sldAudioVolume, form.edtAudioVolumeShow) {
  m_volume.SetRange(0, 400);
  // The slider counts in percent, the film in factors: 250 becomes 2.5.
  OnEdit(&m_volume, &CSliderWithNumber::signal_Edited,
         [](CRZVideoItem& film, int percent) { film.SetVolume(percent / 100.0); });
  OnEdit(form.btnAudioMute, &QAbstractButton::toggled, [this](CRZVideoItem& film, bool mute) {
    // Only the user's press gets here. When Show checks the button, the edit is suppressed, or the
    // volume remembered would be overwritten with 0.
    if (mute) m_beforeMute = film.GetVolume();
    film.SetVolume(mute ? 0 : m_beforeMute);
  });
  OnEdit(form.cbxAudioReplaceEnable, &QCheckBox::toggled, [this](CRZVideoItem& film, bool on) {
    film.SetEnableAudioReplace(on);
    if (on && m_ui.btnAudioMute->isChecked()) film.SetVolume(m_beforeMute);  // the new sound is to be heard
  });
  OnEdit(form.cbxAudioLoop, &QCheckBox::toggled, &CRZVideoItem::SetAudioReplaceLoop);
  OnClick(form.btnAudioReplaceBrowse, [this](CRZVideoItem& film) {
    film.SetAudioReplaceFullPath(ChooseSound(m_ui.pageAudio->window(), film));
  });
  OnClick(form.btnResetAudio, [](CRZVideoItem& film) {
    // A newly made set of edits supplies the defaults, so they aren't repeated here.
    const RZVideoEdits fresh;
    film.SetVolume(fresh.volume);
    film.SetEnableAudioReplace(fresh.audioReplaced);
    film.SetAudioReplaceFullPath(fresh.audioPath);
    film.SetAudioReplaceLoop(fresh.audioLoop);
  });
}

void CAudioTab::Show(const CRZVideoItem& film) {
  const bool replaced = film.IsEnableAudioReplace();
  const QString path = film.GetAudioReplaceFullPath();
  m_ui.cbxAudioReplaceEnable->setChecked(replaced);
  m_ui.edtAudioReplacePath->setEnabled(replaced);
  m_ui.btnAudioReplaceBrowse->setEnabled(replaced);
  ShowPath(m_ui.edtAudioReplacePath, path);
  m_ui.cbxAudioLoop->setEnabled(replaced && !path.isEmpty());
  m_ui.cbxAudioLoop->setChecked(film.IsAudioReplaceLoop());
  // Rounded, not cut off: 0.29 * 100 is slightly below 29 in floating point and would show as 28.
  const int percent = qRound(film.GetVolume() * 100);
  m_volume.Show(percent);
  m_ui.btnAudioMute->setChecked(percent == 0);
}
