#pragma once

#include <QImage>
#include <QObject>
#include <atomic>
#include <memory>
#include <mutex>

#include "Preview/CTitleFollower.h"
#include "Preview/RZPlayerRunState.h"
#include "Preview/RZVideoEditorTabIndex.h"
#include "ProjectData/CRZAVBaseGrapPic.h"
#include "ProjectData/IRZVideoEditInfo.h"
#include "QtBased/DevUtils/CCropRect.h"
#include "platform/FrameHelpers.h"
#include "platform/IPlayer.h"
#include "platform/IVideoDriver.h"
#include "platform/Owned.h"

class CAudioEffectProc;
class CEffectsProc;
class CRZImageWatermarkProc;
class CRZTextWatermarkProc;

// Plays an item of the project with its edits into a frame view, and into a second window if there is one.
// Everything is called on the GUI thread. Pictures are drawn on the player's video thread under the drawing
// lock: whoever holds it must not stop, close or bind.
class CRZVideoPlayer final : public QObject {
  Q_OBJECT

 public:
  explicit CRZVideoPlayer(QObject* parent = nullptr);
  ~CRZVideoPlayer();

  void InitPlayer();  // once the view's window is set: pictures come from now on

  // ---- What plays

  // Frees the source of the item before. An item that can't be played is bound all the same, without media.
  // False: the last exception says why.
  bool SetSourceItem(IRZPlaySourceItem* item);
  IRZPlaySourceItem* GetSourceItem() const { return m_item; }
  bool IsSourceItemEmpty() const { return !m_item; }
  bool GetMediaEnabled() const { return m_mediaEnabled; }
  IPlayer* GetAVBasedPlayer() const { return m_player.get(); }

  // ---- Transport. Times in ms of the whole source

  void Open();
  void Play();  // from the start when it was stopped or closed
  void Pause();
  void Stop();
  void Close(bool dropSource);
  // False when closed. They leave the run state alone.
  bool Seek(unsigned ms);
  bool NextFrame();
  bool PreFrame();
  bool SetTrimStartPoint(unsigned ms);
  bool SetTrimEndPoint(unsigned ms);
  unsigned GetTrimStartPoint() const { return m_advanced->GetTrimStartPoint(); }
  unsigned GetTrimEndPoint() const { return m_advanced->GetTrimEndPoint(); }

  RZPlayerRunState GetPlayerRunState() const { return m_runState; }
  bool IsPlayerClose() const { return m_player->GetState() == psClosed; }
  bool Eof() const { return m_player->IsEof(); }
  CBaseTime GetDuration() const { return m_player->GetDuration() / 1000.0; }
  CBaseTime GetStartPoint() const { return 0; }
  unsigned GetIPlayerCurTime() const { return m_player->GetPosition(); }
  void SetVolume(unsigned percent) { m_volume = percent; }
  unsigned GetVolume() const { return m_volume; }

  // ---- Edits. The processors stay the caller's and must outlive what plays

  void SetEffectProc(CEffectsProc* effects) { m_effects = effects; }
  void SetImageWatermarkProc(CRZImageWatermarkProc* watermark) { m_imageWatermark = watermark; }
  void SetTextWatermarkProc(CRZTextWatermarkProc* watermark) { m_textWatermark = watermark; }
  void SetAudioEffectProc(CAudioEffectProc* effects) { m_audioEffects = effects; }
  CEffectsProc* callback_GetEffectProc() const { return m_effects; }
  CRZImageWatermarkProc* callback_GetImageWatermarkProc() const { return m_imageWatermark; }
  CRZTextWatermarkProc* callback_GetTextWatermarkProc() const { return m_textWatermark; }
  CAudioEffectProc* callback_GetAudioEffectProc() const { return m_audioEffects; }
  IAudioFrameFiller* GetAudioFrameFillter() const { return m_sound.get(); }  // the audio thread's
  void SetOrgEffect(bool on);  // the view too shows the edits, not only the result window
  bool GetOrgEffect() const { return m_selfEffect; }
  void SetCropSupport(bool on);
  bool GetCropSupport() const { return m_cropSupport; }
  RZFrameCropZoomType GetFrameZoomType() const { return GetFrameZoomTypeOf(m_item); }
  void SetVideoEditWidgetCurPage(RZVideoEditorTabIndex tab) { m_editorTab = tab; }  // only kept
  RZVideoEditorTabIndex callback_GetVideoEditWidgetCurPage() const { return m_editorTab; }
  void callback_UpdataWatermarkLine(int left, int top, int width, int height, int kind, bool shown) {
    emit signal_UpdataWatermarkLine(left, top, width, height, kind, shown);
  }

  // ---- Drawing

  std::unique_lock<std::recursive_mutex> LockDrawing() {
    ++m_waiting;
    std::unique_lock lock(m_drawing);
    if (--m_waiting == 0) m_waiting.notify_all();
    return lock;
  }
  void LockDrawDC() { m_drawing.lock(); }
  void UnlockDrawDC() { m_drawing.unlock(); }
  std::recursive_mutex& GetWndAccessMutex() { return m_drawing; }
  void SetDesireDirverType(AVBased::VideoDriverType type);  // of drivers that are yet to be made
  void SetOrgDrawWndHandle(QWidget* view);
  void SetDstRect(const rect_t& view);           // all of it, from 0, 0
  void SetResultDrawWndHandle(QWidget* window);  // null: none
  QWidget* GetResultDrawWndHandle() const { return m_result; }
  void SetResultRect(const rect_t& window);
  void SetResultDrawRect(const rect_t& picture);
  void SetDrawThumbnailWhenStop(bool on) { m_thumbnailWhenStopped = on; }
  void SetEmptyViewImagePath(const QString& path);
  void SetPreviewBtnPicInfo(const QImage* picture, const QRect& place);  // over the film, in its view units
  void callback_GetPreviewBtnPicInfo(const QImage*& picture, QRect& place) const;  // null: none
  void SetCropRectLineColor(const color_t& color);
  color_t GetCropRectLineColor() const { return m_cropColor; }

  void UpdateVideo();  // draws what the view should show now
  void DrawImageOnWnd(QImage picture,
                      bool centred);        // else where the film stands; the result window is empty
  void LayOut();                            // after a change of what decides it
  void SetDrawRect(const rect_t& picture);  // holds until the next LayOut
  rect_t GetDrawRect();

  // The crop as the user drags it, in view pixels. It is there while there is a picture to crop.
  void UpdatePlayerCropRect();                       // takes it over from the item
  CCropRect* GetCropRect() { return m_crop.get(); }  // under the drawing lock
  void SetCropRect(CCropRect* crop);                 // takes it over
  bool GetCropRect(rect_t& crop);
  bool SetCropRect(const rect_t& crop);
  void slot_OnFrameCropRectChange();  // gives it to the item

  // The flag makes no difference.
  bool Snapshot(int width, int height, RZImageFormatType format, const std::string& path, bool = true);
  bool GetCurPicBorderTime(long long& stamp, int& duration);

 signals:
  void signal_createAVSourceFailed(bool& retry);
  void signal_UpdateResultRect();  // on the video thread, with every picture for the result window
  void signal_UpdataWatermarkLine(int left, int top, int width, int height, int kind, bool shown);

 private:
  void Unbind();
  CTitleFollower::Place Find(int ms) const;
  void PlaySound(uint8_t* data, unsigned bytes, int ms);

  void DoOnVideoOutputCallBack(AVBased::IRawVideoFrame* frame);
  bool buildVideoDriver();
  void LayOut(IRZDataItem* item, QSize frame);  // frame: for an item that knows no size
  AVBased::IRawVideoFrame* DrawExtendImg(AVBased::IRawVideoFrame* frame, IRZDataItem* item);
  AVBased::IRawVideoFrame* ProcEffect(AVBased::IRawVideoFrame* frame, const IRZVideoEditInfo* edits,
                                      int position);  // ms into the film as it is trimmed
  void DrawOrgArea(AVBased::IRawVideoFrame* frame, const IRZVideoEditInfo* edits);
  void DrawResultArea(AVBased::IRawVideoFrame* frame, const IRZVideoEditInfo* edits);

  const Owned<IPlayer> m_player;
  IPlayerAdvanced* const m_advanced;
  IRZPlaySourceItem* m_item = nullptr;
  Owned<CTitleFollower> m_follower;
  RZPlayerRunState m_runState = e_RunClosed;
  bool m_mediaEnabled = false, m_hasPictures = false;
  std::atomic<unsigned> m_volume = 100;  // percent

  CEffectsProc* m_effects = nullptr;
  CRZImageWatermarkProc* m_imageWatermark = nullptr;
  CRZTextWatermarkProc* m_textWatermark = nullptr;
  CAudioEffectProc* m_audioEffects = nullptr;
  const Owned<IAudioFrameFiller> m_sound;
  std::atomic<RZVideoEditorTabIndex> m_editorTab = e_NoTab;

  std::atomic<int> m_waiting = 0;  // for the next: the next picture lets them go first
  std::recursive_mutex m_drawing;  // guards what follows
  QWidget *m_view = nullptr, *m_result = nullptr;
  Owned<AVBased::IVideoDriver> m_viewDriver, m_resultDriver;
  Owned<IImageConverter> m_toColours;
  bool m_selfEffect = false, m_cropSupport = false, m_thumbnailWhenStopped = true;
  AVBased::VideoDriverType m_driverType = VideoDriverDesc().type;
  bool m_placed = false;  // the draw rectangle was given, not laid out
  rect_t m_viewRect, m_drawRect, m_resultRect, m_resultDrawRect;
  std::unique_ptr<CCropRect> m_crop;
  color_t m_cropColor{0, 255, 0, 255};
  QImage m_hover, m_empty;
  QRect m_hoverPlace;
};
