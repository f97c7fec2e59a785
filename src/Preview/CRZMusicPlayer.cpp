/*
 * Plays one music item and treats its sound block by block on the way out. The GUI thread binds
 * the item and drives the transport, while the player's audio thread calls PlaySound, which reads
 * the item's settings afresh for each block. The effects are shared under m_effectsLock; the item
 * has no lock and is therefore exchanged only while the player is closed. A timer compares the
 * position with the trim points and rewinds or repeats. Without a prior SetAVManager, sound passes
 * through unchanged.
 */
#include "Preview/CRZMusicPlayer.h"

#include "KavroBased/service/Guard.h"
#include "ProjectData/CRZMusicPlayItem.h"

using namespace std::chrono_literals;

CRZMusicPlayer::CRZMusicPlayer(QObject* parent)
    : QObject(parent), m_player(NotNull(CreatePlayer())), m_sound(NotNull(CreateRawAudioFrameFiller())) {
  m_player->SetAudioOutputCallback(
      [](void* self, void* data, unsigned bytes, AVBased::KavroSampleFormat, int ms, int) {
        Guard([&] { static_cast<CRZMusicPlayer*>(self)->PlaySound(data, bytes, ms); });
      },
      this);
  connect(&m_check, &QTimer::timeout, this, &CRZMusicPlayer::slot_CheckPlayState);
  m_check.start(66ms);
}

// Members are destroyed in reverse order, so the effects and their lock go before the player.
// Closing it first keeps the audio callback from using them after that.
CRZMusicPlayer::~CRZMusicPlayer() { m_player->Close(); }

void CRZMusicPlayer::SetAVManager(AVBased::IAVManager* manager) {
  m_effects = std::make_unique<CAudioEffectProc>(manager);
}

void CRZMusicPlayer::SetMusicItem(CRZMusicPlayItem* item) {
  // Binding the same item again doesn't interrupt it unless its source is out of date.
  if (item && item == m_item && !item->NeedUpdateSource()) return;
  m_player->Close();
  m_player->SetSource(nullptr);
  m_runState = e_RunClosed;
  if (item) {
    // A failed update counts as an error only if an exception code was set. After the throw m_item
    // still names the former item, but the player is closed and has no source.
    if (!item->UpdateAVSource() && GetKavroException()->GetExceptionCode() != 0)
      throw CBaseException(GetKavroException());
    m_player->SetSource(item->GetAVSourse());
    m_totalTime = m_ignoreTrim ? item->GetTrimDuartion() : item->GetDuration();
  }
  m_item = item;
  // True only with an item, so code that tests this flag first may use m_item without a null
  // check. An item of no length gets full volume, no fades and no repeat.
  m_mediaEnabled = item && item->GetDuration() != 0;
  if (item) slot_Open();
}

// ---- The item's settings

CBaseTime CRZMusicPlayer::GetTrimStartPoint() const {
  return m_item && !m_ignoreTrim ? m_item->GetTrimStartPoint() : 0;
}
CBaseTime CRZMusicPlayer::GetTrimEndPoint() const {
  return m_item && !m_ignoreTrim ? m_item->GetTrimEndPoint() : 0;
}
double CRZMusicPlayer::GetVolume() const { return m_item ? m_item->GetVolume() : 0; }

void CRZMusicPlayer::UpdateAuidoEffect() {
  constexpr int fade = 3000;
  const int start = GetTrimStartPoint().ToMillisecond(), end = GetTrimEndPoint().ToMillisecond();
  m_effects->SetVolume(m_mute ? 0 : m_mediaEnabled ? GetVolume() : 1);
  m_effects->SetFadeIn(m_mediaEnabled && m_item->GetFadeIn(), static_cast<unsigned>(start), fade);
  // The fade starts 3000 ms before the trim end, but not before the trim start. A trim from 10000
  // to 60000 gives 57000; one from 10000 to 12000 gives 10000, and the end cuts the fade short.
  // The limit also keeps a negative number out of the unsigned cast when both points are 0.
  m_effects->SetFadeOut(m_mediaEnabled && m_item->GetFadeOut(),
                        static_cast<unsigned>(std::max(start, end - fade)), fade);
}

void CRZMusicPlayer::RestartFades() {
  const std::lock_guard lock(m_effectsLock);
  if (m_effects) m_effects->resetAuidoEffect();
}

void CRZMusicPlayer::PlaySound(void* data, unsigned bytes, int ms) {
  const std::lock_guard lock(m_effectsLock);
  if (!m_effects) return;
  UpdateAuidoEffect();
  m_sound->SetBuffer(data, bytes);
  m_sound->SetTime(ms);
  AVBased::IRawAudioFrame* frame = m_sound->GetFrame();
  m_effects->ProcFrameInPlace(frame);
}

// ---- Transport

void CRZMusicPlayer::slot_Open() {
  const int state = m_player->GetState();
  // A playing or paused player is left where it is, so slot_Play can resume after a pause.
  if (state != psClosed && state != psStopped) return;
  if (m_player->OpenAudioOutput(2, 44100, AVBased::sfS16, 0, 3)) m_player->Seek(0);
}

void CRZMusicPlayer::slot_Play() {
  slot_Open();
  if (m_player->GetState() == psClosed) return;
  // Opening leaves it at 0, where the next check would stop it again.
  if (GetCurPlayTime() < GetTrimStartPoint())
    m_player->Seek(static_cast<unsigned>(GetTrimStartPoint().ToMillisecond()));
  RestartFades();
  m_player->Play();
  m_runState = e_RunPlaying;
}

void CRZMusicPlayer::slot_Pause() {
  if (m_player->GetState() == psClosed) return;
  m_player->Pause();
  m_runState = e_RunPaused;
}

void CRZMusicPlayer::slot_Stop() {
  if (m_player->GetState() == psClosed) return;
  m_player->Stop();
  m_runState = e_RunStopped;
}

void CRZMusicPlayer::slot_Close() { m_player->Close(); }

void CRZMusicPlayer::slot_Seek(uint32_t ms) {
  if (m_player->GetState() == psClosed) return;
  m_player->Seek(ms);
  m_runState = e_RunPaused;
  RestartFades();
}

void CRZMusicPlayer::slot_CheckPlayState() {
  const int position = static_cast<int>(m_player->GetPosition());
  const int start = GetTrimStartPoint().ToMillisecond(), end = GetTrimEndPoint().ToMillisecond();
  // With trims ignored both points read 0, and any later position would count as outside, so only
  // the end of the file matters then.
  if ((m_ignoreTrim || (start <= position && position <= end)) && !Eof()) return;
  // Must be decided before slot_Seek, which sets the run state to paused. With a trim from 10000
  // to 60000 and the position at 60040, repeating music seeks to 10000 and plays on; other music
  // is stopped, then left paused at 10000.
  const bool again = m_runState == e_RunPlaying && m_mediaEnabled && m_item->GetAutoRepeat();
  if (!again) slot_Stop();
  slot_Seek(static_cast<uint32_t>(start));
  if (again) slot_Play();
}
