/*
 * Puts the buttons, seek slider and volume controls of a simulated disc player on one widget.
 * Menu, arrow and chapter presses go straight to the navigator, which is a base class. The
 * navigator acts on the screen through the four private overrides further down, so control runs
 * from slot to base and back into this class.
 */
#pragma once

#include <QTimer>
#include <QWidget>
#include <memory>

#include "Preview/dvd/CDVDNavigator.h"
#include "Preview/transport/CSeeker.h"
#include "Preview/transport/CVolumeControls.h"

class CEditProcessors;
class Ui_VRZDVDPreviewPlayer;

// The screen and the remote control of the simulated DVD player. What a press leads to is the navigator's.
class VRZDVDPreviewPlayer final : public QWidget, public CDVDNavigator, public CLastSeek {
  Q_OBJECT

 public:
  explicit VRZDVDPreviewPlayer(QWidget* parent = nullptr);
  // Defined out of line, because deleting what the unique_ptr members hold needs the complete
  // types, and here they are only declared.
  ~VRZDVDPreviewPlayer();

  void SetAVManager(AVBased::IAVManager* manager);  // once
  void SetEnablePlayer(bool enable);                // false also stops it
  bool GetEnablePlayer() const { return m_enabled; }
  // Muting goes through the volume, where it is the same as 0.
  void SetMute(bool mute) { m_volume.SetMute(mute); }
  bool GetMute() const { return m_volume.GetMute(); }

  void UpdateControlElemStates();
  void ReTranslate();

 public slots:
  void slot_StartPreview() { StartPreview(); }
  void slot_StopPlay() { StopPlay(); }

 protected:
  bool event(QEvent* event) override;

 private slots:
  void on_btnMenu_clicked() { PressMenu(); }
  void on_btnEnter_clicked() { PressEnter(); }
  void on_btnMoveLeft_clicked() { toDoMove(CButtonCursor::e_Left); }
  void on_btnMoveUp_clicked() { toDoMove(CButtonCursor::e_Up); }
  void on_btnMoveRight_clicked() { toDoMove(CButtonCursor::e_Right); }
  void on_btnMoveDown_clicked() { toDoMove(CButtonCursor::e_Down); }
  void on_btnPlay_clicked(bool checked);
  void on_btnStop_clicked() { toDoStartPlayer(); }
  void on_btnPreNext_clicked() { SkipChapters(-1); }
  void on_btnNext_clicked() { SkipChapters(1); }

 private:
  void Show(IRZPlaySourceItem* item, unsigned fromMs) override;
  void JumpTo(unsigned ms) override;
  void Highlight(const QImage* mark, const QRect& place) override;
  QRect GetPictureRect() const override;

  void slot_OnUpdatePlayerTime();

  // Members are built in this order: the seeker and the volume controls take their widgets in
  // their constructors, so the form comes before them.
  const std::unique_ptr<Ui_VRZDVDPreviewPlayer> m_ui;
  std::unique_ptr<CEditProcessors> m_processors;
  CSeeker m_seeker;
  CVolumeControls m_volume;
  QTimer m_update;
  RZDVDPreviewState m_pressedIn = e_PreviewStopped;
  bool m_enabled = false;
};
