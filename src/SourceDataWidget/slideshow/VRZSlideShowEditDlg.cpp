/*
 * Edits a copy of a slideshow with five parts that share one form. Show hands the copy, or null,
 * to playback, list and music; the list's signal passes the chosen picture on to timing and look.
 * Changed times go back to the list and the music, and a timer refreshes playback and music.
 */
#include "SourceDataWidget/slideshow/VRZSlideShowEditDlg.h"

#include <QKeyEvent>

#include "QtBased/widgets/CWheelFilter.h"
#include "QtBased/widgets/Form.h"
#include "ui_VRZSlideShowEditDlg.h"

using namespace std::chrono_literals;

// The parts keep references to the form, so m_ui must be built before them and outlive them.
VRZSlideShowEditDlg::VRZSlideShowEditDlg(AVBased::IAVManager* manager, QWidget* parent)
    : VPollingDialog(parent, 233ms),
      m_ui(SetUpForm<Ui_VRZSlideShowEditDlg>(this)),
      m_list(*m_ui),
      m_timing(*m_ui),
      m_look(*m_ui),
      m_music(*m_ui, manager),
      m_playback(*m_ui, manager) {
  AnswerWith(m_ui->btnBox);
  m_ui->tbEdit->setCurrentIndex(0);
  new CWheelFilter(m_ui->scrSettings,
                   {m_ui->sldPlayer, m_ui->sbDuration, m_ui->cbxEffect, m_ui->sbTrDuration, m_ui->cbxFont,
                    m_ui->cbxSize, m_ui->cbxColor, m_ui->sldVolume, m_ui->trimBar});
  connect(&m_list, &CSlideList::signal_PictureChosen, this, [this](CRZPicItem* picture) {
    m_timing.Show(GetPicGroupItem(), picture);
    m_look.Show(GetPicGroupItem(), picture);
  });
  connect(&m_timing, &CSlideTiming::signal_TimesChanged, &m_list, &CSlideList::refreshPicItemListInfo);
  connect(&m_timing, &CSlideTiming::signal_LengthChanged, &m_music, &CSlideMusic::updateBGMusicSetting);
  connect(&m_timing, &CSlideTiming::signal_TransitionChosen, &m_playback, &CSlidePlayback::PlayTransition);
  // Both slots run before the view gets the slideshow, so it plays with the typed times and
  // without the editor's music player.
  connect(&m_playback, &CSlidePlayback::signal_AboutToPlay, &m_timing, &CSlideTiming::TakeTypedTimes);
  connect(&m_playback, &CSlidePlayback::signal_AboutToPlay, &m_music, &CSlideMusic::Silence);
  ReTranslate();
}

VRZSlideShowEditDlg::~VRZSlideShowEditDlg() { Show(nullptr); }

void VRZSlideShowEditDlg::SetPicGroupItem(const CRZPicGroupItem* slideshow) {
  // The parts hold plain pointers into the old copy and must drop them before reset deletes it.
  Show(nullptr);
  m_picGroupItem.reset(slideshow->Clone());
  Show(GetPicGroupItem());
  WarnWhenShown(m_music.GetFault());
  m_ui->tbEdit->setFocus();
}

void VRZSlideShowEditDlg::Show(CRZPicGroupItem* slideshow) {
  // Playback goes first, so that nothing plays the old slideshow while its rows are cleared.
  m_playback.SetSlideshow(slideshow);
  m_list.SetSlideshow(slideshow);
  m_music.SetSlideshow(slideshow);
}

void VRZSlideShowEditDlg::done(int result) {
  // Clearing the list makes the timing part take a number that is still being typed, so it reaches
  // the copy before the dialog closes.
  Show(nullptr);
  if (m_picGroupItem) m_picGroupItem->CloseImporter();  // the copy stays, its files needn't
  QDialog::done(result);
}

void VRZSlideShowEditDlg::slot_timer_trigger() {
  m_playback.Refresh();
  m_music.Refresh();
}

// While something plays nobody can press Cancel, and Escape ends only that.
void VRZSlideShowEditDlg::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Escape && m_playback.IsRunning()) return m_playback.Stop();
  VPollingDialog::keyPressEvent(event);
}

void VRZSlideShowEditDlg::ReTranslate() {
  m_ui->retranslateUi(this);
  // The names of the effects aren't in the form, so they are set separately.
  m_timing.Retranslate();
  setWindowTitle(tr("Slideshow Editor", "幻灯片编辑器"));
}
