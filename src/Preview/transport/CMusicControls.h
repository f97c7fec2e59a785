#pragma once

#include "Preview/CRZMusicPlayer.h"
#include "Preview/transport/CSeeker.h"
#include "Preview/transport/CTrimControls.h"

class QAbstractButton;
class QLabel;

// The controls with which background music is set and listened to, and the player behind them. What the user
// changes goes into the item at once; the owner's poll calls Refresh. The controls must outlive it.
class CMusicControls final : public QObject {
  Q_OBJECT

 public:
  struct Controls {
    QAbstractButton *play, *stop, *mute, *fadeIn, *fadeOut, *loop;
    QAbstractSlider* volume;
    VRZVideoTrimBar* bar;
    QLabel* time;
    QTimeEdit *start = nullptr, *end = nullptr;
  };
  explicit CMusicControls(const Controls& controls);

  CRZMusicPlayer& GetPlayer() { return m_player; }  // it needs the AV manager

  // Shows the item's settings, and plays it if it is to be heard and can be. Before the item gets another
  // file or goes, give null.
  void SetItem(CRZMusicPlayItem* item, bool heard = true);
  void Refresh();

 signals:
  void signal_AboutToPlay();

 private:
  const Controls m_controls;
  CRZMusicPlayItem* m_item = nullptr;
  CRZMusicPlayer m_player;
  CSeeker m_seeker;
  CTrimControls m_trim;
};
