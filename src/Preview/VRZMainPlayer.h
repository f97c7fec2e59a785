#pragma once

#include <QFrame>
#include <QTimer>
#include <memory>

#include "Preview/RZPlayerRunState.h"
#include "ProjectData/ItemInterfaces.h"

class CAudioEffectProc;
class CEffectsProc;
class CRZImageWatermarkProc;
class CRZTextWatermarkProc;
class IRZVideoEditInfo;
class Ui_VRZMainPlayer;

// The player of the Source page: shows the chosen title, film or slideshow with its edits, a film only within
// its trims. It keeps no hold on the item: before an item changes or goes, it gets another one or null.
class VRZMainPlayer final : public QFrame {
  Q_OBJECT

 public:
  explicit VRZMainPlayer(QWidget* parent = nullptr);
  ~VRZMainPlayer();

  void SetAVManager(AVBased::IAVManager* manager);  // once
  void SetSkinPath(const QString& skin);

  bool SetSourceItem(IRZPlaySourceItem* item, IRZSourceItem::SourceType type);  // null, e_NoSource: none
  bool ApplyTrimEdited();  // after the item's trims were changed; false: it has none
  void SetEnablePlayer(bool enable);
  bool GetEnablePlayer() const { return m_enabled; }

  void Play();
  void Pause();
  void Stop();
  void SetMute(bool mute);
  bool GetMute() const { return m_mute; }

  void UpdateFramePlayer();    // draws the picture anew
  QRect GetFrameRect() const;  // where in the view it stands

 protected:
  bool event(QEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;

 private slots:
  void on_btnPlay_clicked(bool checked);
  void on_btnPlay_toggled(bool checked);
  void on_btnStop_clicked();
  void on_btnPreNext_clicked();
  void on_btnNext_clicked();
  void on_btnVolume_clicked(bool checked) { SetMute(checked); }
  void on_sldVolume_valueChanged(int percent) { SetVolume(percent); }
  void on_sldPlayer_sliderMoved(int value);
  void on_sldPlayer_valueChanged(int value);

 private:
  void slot_OnCheckPlaySliderTimerTrigger();
  void slot_OnUpdatePlayerTime();
  void ShowTime(const CBaseTime& position);
  void UpdateControlElemStates();
  void SetVolume(int percent);

  CBaseTime GetTimeAt(double share) const;  // of the slider, in the source
  void SeekTo(int value);                   // unless the picture is about there
  void ForgetSeek();

  const std::unique_ptr<Ui_VRZMainPlayer> m_ui;
  std::unique_ptr<CEffectsProc> m_effects;
  std::unique_ptr<CRZTextWatermarkProc> m_textWatermark;
  std::unique_ptr<CRZImageWatermarkProc> m_imageWatermark;
  std::unique_ptr<CAudioEffectProc> m_audioEffects;

  const IRZVideoEditInfo* m_film = nullptr;  // only of a film
  CBaseTime m_spanStart, m_spanLength;       // what of the source is played
  bool m_enabled = false;

  QTimer m_update, m_sliderCheck;
  int m_pendingValue = 0;  // of the slider while it is dragged
  bool m_seeked = false;   // by the slider, and nothing happened since
  CBaseTime m_seekedTo;    // in the source
  bool m_mute = false;
  int m_audibleVolume = 100;  // percent: what un-muting returns to
};
