#pragma once

#include <QObject>
#include <QTimer>
#include <atomic>
#include <memory>
#include <mutex>

#include "Preview/RZPlayerRunState.h"
#include "ProjectData/effects/CAudioEffectProc.h"
#include "QtBased/DevUtils/CBaseTime.h"
#include "platform/FrameHelpers.h"
#include "platform/IPlayer.h"
#include "platform/Owned.h"

class CRZMusicPlayItem;

// Plays background music with its trims, volume, fades and repeat. Within 66 ms it is back at the trim start
// whenever it stands outside the trimmed span: playing on if the music repeats, else paused.
class CRZMusicPlayer final : public QObject {
  Q_OBJECT

 public:
  explicit CRZMusicPlayer(QObject* parent = nullptr);
  ~CRZMusicPlayer();

  void SetAVManager(AVBased::IAVManager* manager);  // once, before anything plays
  // Throws when the item's source can't be made; the item before then stays.
  void SetMusicItem(CRZMusicPlayItem* item);
  CRZMusicPlayItem* GetMusicItem() const { return m_item; }

  RZPlayerRunState getPlayerRunState() const { return m_runState; }
  bool GetMediaEnabled() const { return m_mediaEnabled; }
  bool GetMute() const { return m_mute; }
  CBaseTime GetTotalTime() const { return m_totalTime; }  // of the file
  CBaseTime GetCurPlayTime() const { return m_player->GetPosition() / 1000.0; }
  bool Eof() const { return m_player->IsEof(); }
  // The item's; 0 without one.
  CBaseTime GetTrimStartPoint() const;
  CBaseTime GetTrimEndPoint() const;
  CBaseTime GetTrimDuation() const { return GetTrimEndPoint() - GetTrimStartPoint(); }
  double GetVolume() const;
  // The trim points then read 0, and the next item's total time is that of its trimmed span.
  void setIgnoreTrim(bool ignore) { m_ignoreTrim = ignore; }
  // Both are in use on the audio thread while something plays.
  IAudioFrameFiller* GetAudioFrameFillter() const { return m_sound.get(); }
  CAudioEffectProc* GetAudioEffectProc() const { return m_effects.get(); }

 public slots:
  void slot_Open();
  void slot_Play();
  void slot_Pause();
  void slot_Stop();
  void slot_Close();
  void slot_Seek(uint32_t ms);  // and pauses
  void slot_SetMute(bool mute) { m_mute = mute; }
  void slot_ActivateTimer() { m_check.start(); }
  void slot_DeactivateTimer() { m_check.stop(); }

 private:
  void slot_CheckPlayState();
  void RestartFades();
  void PlaySound(void* data, unsigned bytes, int ms);  // on the player's audio thread
  void UpdateAuidoEffect();                            // there too: hands the item's settings over

  const Owned<IPlayer> m_player;
  const Owned<IAudioFrameFiller> m_sound;
  CRZMusicPlayItem* m_item = nullptr;
  std::mutex m_effectsLock;
  std::unique_ptr<CAudioEffectProc> m_effects;
  QTimer m_check;
  CBaseTime m_totalTime;
  RZPlayerRunState m_runState = e_RunClosed;
  bool m_mediaEnabled = false;  // like the item, changed only while the player is closed
  std::atomic<bool> m_mute = false, m_ignoreTrim = false;
};
