/*
 * Binds a project item to the player, drives the transport, and gives each stretch of sound the
 * edits of the film it belongs to. SetSourceItem undoes the former binding before it makes the new
 * one, and puts a follower between player and source for a title whose children play as they are.
 * Find then turns a time of the whole source into a film and a place in it. The audio thread reads
 * m_item and m_follower without a lock, so both are exchanged only while the player is closed.
 */
#include "Preview/CRZVideoPlayer.h"

#include <algorithm>
#include <limits>

#include "KavroBased/service/Guard.h"
#include "ProjectData/CRZTitleItem.h"
#include "ProjectData/effects/CAudioEffectProc.h"

using namespace AVBased;

// m_advanced is another interface of the same player and isn't owned. It is initialised from
// m_player, which therefore has to be declared before it.
CRZVideoPlayer::CRZVideoPlayer(QObject* parent)
    : QObject(parent),
      m_player(NotNull(CreatePlayer())),
      m_advanced(static_cast<IPlayerAdvanced*>(m_player->GetInterface("IPlayerAdvancedName"))),
      m_sound(NotNull(CreateRawAudioFrameFiller())) {
  m_player->SetAudioOutputCallback(
      [](void* self, void* data, unsigned bytes, KavroSampleFormat, int ms, int) {
        Guard([&] { static_cast<CRZVideoPlayer*>(self)->PlaySound(static_cast<uint8_t*>(data), bytes, ms); });
      },
      this);
}

// Ends the callbacks while the members they use still exist; the player itself, declared first, is
// destroyed last.
CRZVideoPlayer::~CRZVideoPlayer() { m_player->Close(); }

void CRZVideoPlayer::InitPlayer() {
  m_player->SetVideoOutputCallback(
      [](void* self, IRawVideoFrame* frame) {
        Guard([&] { static_cast<CRZVideoPlayer*>(self)->DoOnVideoOutputCallBack(frame); });
      },
      this);
}

// ---- What plays

void CRZVideoPlayer::Unbind() {
  // The order runs from the outside in: the player lets go of its source before the follower,
  // which may be that source, is destroyed, and the follower goes before the item's source it was
  // built on.
  m_player->Close();
  m_player->SetSource(nullptr);
  m_follower.reset();
  if (m_item) m_item->FreeAVSource();
  m_item = nullptr;
  m_mediaEnabled = false;
  m_runState = e_RunClosed;
}

bool CRZVideoPlayer::SetSourceItem(IRZPlaySourceItem* item) {
  return Guard(false, [&] {
    GetKavroException()->Clear();
    if (item && item == m_item && !item->NeedUpdateSource()) return true;
    Unbind();
    if (item) {
      bool retry = true;
      // retry goes to the signal by reference, and a receiver sets it to true to have another
      // attempt. If nobody does, the loop ends after one failure and the item is bound anyway. The
      // receiver must be connected directly, since the value is read as soon as emit returns.
      while (retry && !item->UpdateAVSource()) {
        retry = false;
        emit signal_createAVSourceFailed(retry);
      }
      m_item = item;
      IAVSource* source = item->GetAVSourse();
      auto* title = dynamic_cast<CRZTitleItem*>(item);
      if (source && title && title->GetSourceMode() == e_ChildrenAsTheyAre) {
        m_follower.reset(new CTitleFollower(title, source));
        m_follower->Rewind();
        source = m_follower.get();
      }
      // The chain stops at the first failure, so a missing or empty source never reaches the
      // player.
      m_mediaEnabled = source && source->GetDuration() != 0 && m_player->SetSource(source) &&
                       m_player->OpenAudioOutput(2, 44100, sfS16, 0, 3);
      if (m_mediaEnabled) source->HasAV(&m_hasPictures, nullptr);
    }
    m_runState = e_RunStopped;
    LayOut();
    UpdatePlayerCropRect();
    // No picture will come from the player for such an item, so the view is drawn from here.
    if (item && !m_mediaEnabled) UpdateVideo();
    return true;
  });
}

CTitleFollower::Place CRZVideoPlayer::Find(int ms) const {
  if (m_follower) return m_follower->Find(ms);
  // A film by itself plays as a whole, also what comes before its trimmed part.
  const IRZVideoEditInfo* film = GetVideoEditInfo(m_item);
  // Positions count from the trim start. With a trim start of 5000, 7000 ms gives 2000 and 3000 ms
  // gives -2000, which lies before the trimmed part. The huge remainder means that no other film
  // follows.
  const int start = film ? film->GetTrimStartPoint().ToMillisecond() : 0;
  return {m_item, ms - start, std::numeric_limits<int>::max()};
}

// ---- Transport

void CRZVideoPlayer::Open() {
  if (m_player->GetState() != psClosed && m_player->GetState() != psStopped) return;
  if (m_player->OpenAudioOutput(2, 44100, sfS16, 0, 3)) m_player->Seek(0);
}

void CRZVideoPlayer::Play() {
  Open();
  if (IsPlayerClose() || m_player->GetState() == psPlaying) return;
  m_player->Play();
  m_runState = e_RunPlaying;
}

void CRZVideoPlayer::Pause() {
  if (IsPlayerClose() || m_runState == e_RunPaused) return;
  m_player->Pause();
  m_runState = e_RunPaused;
}

void CRZVideoPlayer::Stop() {
  if (IsPlayerClose()) return;
  m_player->Stop();
  // Playing starts again from 0 after a stop, so the follower has to go back to the first film as
  // well.
  if (m_follower) m_follower->Rewind();
  m_runState = e_RunStopped;
}

// The item stays bound either way. If the source is kept too, Open can start it again without a
// new SetSourceItem.
void CRZVideoPlayer::Close(bool dropSource) {
  m_player->Close();
  if (dropSource) m_player->SetSource(nullptr);
  m_runState = e_RunClosed;
}

bool CRZVideoPlayer::Seek(unsigned ms) { return !IsPlayerClose() && m_player->Seek(ms); }
bool CRZVideoPlayer::NextFrame() { return !IsPlayerClose() && m_advanced->NextFrame(); }
bool CRZVideoPlayer::PreFrame() { return !IsPlayerClose() && m_advanced->PreFrame(); }
bool CRZVideoPlayer::SetTrimStartPoint(unsigned ms) {
  return !IsPlayerClose() && m_advanced->SetTrimStartPoint(ms);
}
bool CRZVideoPlayer::SetTrimEndPoint(unsigned ms) {
  return !IsPlayerClose() && m_advanced->SetTrimEndPoint(ms);
}

// ---- Sound, on the player's audio thread

void CRZVideoPlayer::PlaySound(uint8_t* data, unsigned bytes, int ms) {
  if (!m_audioEffects) return;
  // Where a title goes on to its next film, so do the edits, in the midst of a block.
  for (;;) {
    const CTitleFollower::Place place = Find(ms);
    // Turns the ms left in this film into bytes: 44.1 samples per ms, 4 bytes for two 16-bit
    // channels. 15 ms gives 6615 / 10 = 661 samples, so 2644 bytes. Dividing before the
    // multiplication by 4 keeps the cut between whole samples, and 64 bits hold even the largest
    // remainder.
    const unsigned part = static_cast<unsigned>(std::min<int64_t>(place.left * 441LL / 10 * 4, bytes));
    const IRZVideoEditInfo* film = GetVideoEditInfo(place.item);
    const RZVideoEdits edits = film ? film->GetEdits() : RZVideoEdits();
    m_audioEffects->SetEnableReplace(edits.audioReplaced);
    m_audioEffects->SetReplacePath(edits.audioPath.toStdString());
    m_audioEffects->SetEnableLoop(edits.audioLoop);
    // Two factors multiplied: the player at 50 percent and a film volume of 0.8 give 0.4.
    m_audioEffects->SetVolume(m_volume / 100.0 * edits.volume);
    m_sound->SetBuffer(data, part);
    m_sound->SetTime(place.position);
    IRawAudioFrame* frame = m_sound->GetFrame();
    m_audioEffects->ProcFrameInPlace(frame);
    if (part == bytes) return;
    // Goes on with the rest under the next film's edits. Of 4096 bytes with 15 ms left, 2644 are
    // done, and 1452 remain for a time 15 ms later.
    data += part;
    bytes -= part;
    ms += place.left;
  }
}

// ---- The picture on screen

bool CRZVideoPlayer::Snapshot(int width, int height, RZImageFormatType format, const std::string& path,
                              bool) {
  return Guard(false, [&] {
    GetKavroException()->Clear();
    IRawVideoFrame* shown = nullptr;
    m_player->GetCurrentFrame(&shown);
    // Takes over the frame that the player handed out, so it is released on the throw below as
    // well as on return.
    const Owned<IRawVideoFrame> frame(shown);
    if (!frame) Throw(e_General, "Fail to get player video buffer");
    return CRZAVBaseGrapPic(frame.get()).grapPicAndSaveTo(path.c_str(), format, width, height);
  });
}

bool CRZVideoPlayer::GetCurPicBorderTime(long long& stamp, int& duration) {
  int scratch = 0;
  // Cleared first, so duration reads 0 if the first query fails and the second is never made.
  stamp = duration = 0;
  return m_advanced->GetBorderTime(0, &stamp, &scratch) && m_advanced->GetBorderTime(1, &duration, &scratch);
}
