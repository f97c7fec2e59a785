#pragma once

#include <QWidget>

#include "Preview/CRZVideoPlayer.h"

// Shows an item of the project, playing or still. Whoever has one calls InitPlayer once, lends it the
// processors that the edits need, and binds items; to change or free an item it first binds another or null.
class VRZFramePlayer : public QWidget {
  Q_OBJECT
  Q_PROPERTY(QColor cropLineColor READ GetCropLineColor WRITE SetCropLineColor)

 public:
  explicit VRZFramePlayer(QWidget* parent = nullptr);
  ~VRZFramePlayer();

  void InitPlayer();
  void SetSkinPath(const QString& skin);
  void SetDesireDirverType(AVBased::VideoDriverType type) { m_player->SetDesireDirverType(type); }
  void SetEmptyViewImagePath(const QString& path) { m_player->SetEmptyViewImagePath(path); }

  // ---- Edits

  void SetEffectProc(CEffectsProc* effects) { m_player->SetEffectProc(effects); }
  void SetAudioEffectProc(CAudioEffectProc* effects) { m_player->SetAudioEffectProc(effects); }
  void SetImageWatermarkProc(CRZImageWatermarkProc* mark) { m_player->SetImageWatermarkProc(mark); }
  void SetTextWatermarkProc(CRZTextWatermarkProc* mark) { m_player->SetTextWatermarkProc(mark); }
  void SetSelfEffect(bool on) { m_player->SetOrgEffect(on); }  // show them here, too
  void SetCropSupport(bool on) { m_player->SetCropSupport(on); }
  bool GetCropSupport() const { return m_player->GetCropSupport(); }
  void SetCropLineColor(const QColor& color);
  QColor GetCropLineColor() const;
  void SetVideoEditWidgetCurPage(RZVideoEditorTabIndex tab) { m_player->SetVideoEditWidgetCurPage(tab); }
  void SetEnableMouseOperation(bool on) { m_mouseOperation = on; }  // the user may drag the crop
  bool GetEnableMouseOperation() const { return m_mouseOperation; }

  // A second window, registered with RegisterVideoSurface, that shows the cropped and edited picture. The
  // rectangles are in its pixels: all of it, and where the picture goes.
  void SetResultDrawWndHandle(QWidget* window) { m_player->SetResultDrawWndHandle(window); }
  QWidget* GetResultDrawWndHandle() const { return m_player->GetResultDrawWndHandle(); }
  void SetResultRect(const rect_t& window) { m_player->SetResultRect(window); }
  void SetResultDrawRect(const rect_t& picture) { m_player->SetResultDrawRect(picture); }

  void SetPreviewBtnPicInfo(const QImage* picture, const QRect& place) {
    m_player->SetPreviewBtnPicInfo(picture, place);
  }
  void SetDrawThumbnailWhenStop(bool on) { m_player->SetDrawThumbnailWhenStop(on); }
  void SetVolume(unsigned percent) { m_player->SetVolume(percent); }
  unsigned GetVolume() const { return m_player->GetVolume(); }

  // ---- Playing. False without an item

  bool SetSourceItem(IRZPlaySourceItem* item);  // null: none. False: the last exception says why
  void Open() { m_player->Open(); }
  bool Play();
  bool Pause();
  bool Stop();
  void Close();  // keeps the item
  // These end paused, with the picture on screen; false also while closed.
  bool Seek(unsigned ms);
  bool NextFrame();
  bool PreFrame();
  bool SetTrimStartPoint(unsigned ms) { return m_player->SetTrimStartPoint(ms); }
  bool SetTrimEndPoint(unsigned ms) { return m_player->SetTrimEndPoint(ms); }

  RZPlayerRunState GetPlayerRunState() const { return m_player->GetPlayerRunState(); }
  bool IsPlayerClose() const { return m_player->IsPlayerClose(); }
  bool Eof() const { return m_player->Eof(); }
  CBaseTime GetDuration() const { return m_player->GetDuration(); }  // 0 while closed
  CBaseTime GetStartPoint() const { return m_player->GetStartPoint(); }
  unsigned GetIPlayerCurTime() const { return m_player->GetIPlayerCurTime(); }  // ms
  bool IsSourceItemEmpty() const { return m_player->IsSourceItemEmpty(); }
  IRZPlaySourceItem* GetSourceItem() const { return m_player->GetSourceItem(); }
  CRZVideoPlayer* GetVideoPlayer() const { return m_player; }

  // The picture on screen: saved without edits, and its time with how long it stays, in ms.
  bool Snapshot(int width, int height, RZImageFormatType format, const std::string& path, bool flag = true) {
    return m_player->Snapshot(width, height, format, path, flag);
  }
  bool GetCurPicBorderTime(long long& stamp, int& duration) {
    return m_player->GetCurPicBorderTime(stamp, duration);
  }

  // ---- Layout

  RZFrameCropZoomType GetFrameZoomType() const { return m_player->GetFrameZoomType(); }
  bool UpdateDisplayFrameSize();  // takes the window's size anew, and lays the picture out in it; always true
  void UpdateFrameWhileChanged() { m_player->LayOut(); }
  void UpdataAfterSetFrameZoomType();  // the same, and draws it
  rect_t GetDrawRect() const { return m_player->GetDrawRect(); }
  QRect GetCRZDrawFrameRect() const;

 public slots:
  void slot_GetCropRect(rect_t& crop);                              // in window pixels; unchanged without one
  void slot_GetFrameWidthAndHeight(double& width, double& height);  // as displayed, 0 when unknown
  void slot_FrameGetBgRect(QRect& view) { view = rect(); }

 signals:
  void signal_PlayerStateUpdata(RZPlayerRunState state);  // only with a result window
  void signal_DrawFrameMousePressPos(QPoint position);
  void signal_DrawFrameMouseDoubleClickPos(QPoint position);  // in place of the second press
  void signal_DrawFrameMouseMovePos(QPoint position);
  void signal_UpdateResultRect();  // each time a picture is drawn into the result window
  void signal_UpdataWatermarkLine(int left, int top, int width, int height, int kind, bool shown);

 protected:
  bool event(QEvent* event) override;
  void showEvent(QShowEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;

 private:
  void DoStateChange(RZPlayerRunState state);
  void DrawAnew();
  CCropRect* GetDraggedCrop();

  CRZVideoPlayer* const m_player;
  bool m_mouseOperation = true;
  bool m_outdated = false;  // what was drawn last
};
