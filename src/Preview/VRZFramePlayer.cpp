/*
 * The widget around CRZVideoPlayer: it turns window events and calls from outside into calls to
 * the player, and paints what the player has drawn. Playing calls check for an item first, then
 * drive the player and report the state. Resizing and mouse handling share the crop and the
 * rectangles with the video thread, so they hold the player's drawing lock. A drag changes the
 * crop in the window first, and then the film's edits.
 */
#include "Preview/VRZFramePlayer.h"

#include <QDir>
#include <QMouseEvent>
#include <QPainter>
#include <utility>

#include "Preview/PictureLayout.h"

VRZFramePlayer::VRZFramePlayer(QWidget* parent) : QWidget(parent), m_player(new CRZVideoPlayer(this)) {
  resize(456, 324);
  setAttribute(Qt::WA_OpaquePaintEvent);
  // Moves are wanted without a button too, for the cursor over the crop's handles.
  setMouseTracking(true);
  RegisterVideoSurface(this);
  // Emitted on the video thread; the default connection queues it to this widget's thread, so
  // rectangles set in answer may count only from a later picture.
  connect(m_player, &CRZVideoPlayer::signal_UpdateResultRect, this, &VRZFramePlayer::signal_UpdateResultRect);
  connect(m_player, &CRZVideoPlayer::signal_UpdataWatermarkLine, this,
          &VRZFramePlayer::signal_UpdataWatermarkLine);
}

VRZFramePlayer::~VRZFramePlayer() {
  delete m_player;  // ends its threads before the surface goes
  UnregisterVideoSurface(this);
}

void VRZFramePlayer::InitPlayer() {
  m_player->SetOrgDrawWndHandle(this);
  m_player->InitPlayer();
}

void VRZFramePlayer::SetSkinPath(const QString& skin) {
  SetEmptyViewImagePath(QDir(skin).filePath("start.png"));
}

void VRZFramePlayer::SetCropLineColor(const QColor& color) {
  m_player->SetCropRectLineColor(
      {uint8_t(color.red()), uint8_t(color.green()), uint8_t(color.blue()), uint8_t(color.alpha())});
}

QColor VRZFramePlayer::GetCropLineColor() const {
  const color_t color = m_player->GetCropRectLineColor();
  return {color.r, color.g, color.b, color.a};
}

// ---- Playing

void VRZFramePlayer::DoStateChange(RZPlayerRunState state) {
  // An item whose media isn't enabled is reported as closed, whatever state was passed.
  if (GetResultDrawWndHandle())
    emit signal_PlayerStateUpdata(m_player->GetMediaEnabled() ? state : e_RunClosed);
}

// Pictures of what played so far may still wait to be painted: they don't count.
void VRZFramePlayer::DrawAnew() {
  m_outdated = true;
  update();
}

bool VRZFramePlayer::SetSourceItem(IRZPlaySourceItem* item) {
  DrawAnew();
  DoStateChange(e_RunClosed);
  // Has to come before the item is unbound, as Close does nothing without one.
  if (!item) Close();
  if (!m_player->SetSourceItem(item)) return false;
  if (m_player->GetMediaEnabled()) DoStateChange(GetPlayerRunState());
  return true;
}

bool VRZFramePlayer::Play() {
  if (IsSourceItemEmpty()) return false;
  DoStateChange(e_RunPlaying);
  m_player->Play();
  m_player->UpdateVideo();
  return true;
}

bool VRZFramePlayer::Pause() {
  if (IsSourceItemEmpty()) return false;
  if (GetPlayerRunState() == e_RunPaused) return true;
  m_player->UpdateVideo();
  DoStateChange(e_RunPaused);
  m_player->Pause();
  return true;
}

bool VRZFramePlayer::Stop() {
  if (IsSourceItemEmpty()) return false;
  if (IsPlayerClose()) return true;
  DrawAnew();
  m_player->Stop();
  DoStateChange(e_RunStopped);
  return true;
}

void VRZFramePlayer::Close() {
  if (IsSourceItemEmpty() || IsPlayerClose()) return;
  DrawAnew();
  // Stop reports e_RunStopped, so it is skipped if the player has stopped already.
  if (GetPlayerRunState() != e_RunStopped) Stop();
  m_player->Close(false);
}

bool VRZFramePlayer::Seek(unsigned ms) {
  if (IsSourceItemEmpty() || IsPlayerClose()) return false;
  const bool found = m_player->Seek(ms);
  // Play has to come between, as Pause returns at once when the player is already paused. The pair
  // also leaves a stopped player paused.
  Play();
  Pause();
  return found;
}

bool VRZFramePlayer::NextFrame() {
  if (IsSourceItemEmpty() || IsPlayerClose()) return false;
  // A stopped player is started before it steps. Pause below follows even if no frame was found.
  if (GetPlayerRunState() == e_RunStopped) Play();
  const bool found = m_player->NextFrame();
  Pause();
  return found;
}

bool VRZFramePlayer::PreFrame() {
  if (IsSourceItemEmpty() || IsPlayerClose()) return false;
  if (GetPlayerRunState() == e_RunStopped) Play();
  const bool found = m_player->PreFrame();
  Pause();
  return found;
}

// ---- Layout

bool VRZFramePlayer::UpdateDisplayFrameSize() {
  // Starts at 0, 0, because the player's layout takes right and bottom as the size of the view.
  m_player->SetDstRect({0, 0, static_cast<float>(width()), static_cast<float>(height())});
  return true;
}

void VRZFramePlayer::UpdataAfterSetFrameZoomType() {
  UpdateFrameWhileChanged();
  m_player->UpdateVideo();
}

QRect VRZFramePlayer::GetCRZDrawFrameRect() const { return InWholePixels(GetDrawRect()); }

void VRZFramePlayer::slot_GetCropRect(rect_t& crop) {
  // Brings the crop up to date with the film's edits before it is read.
  m_player->UpdatePlayerCropRect();
  m_player->GetCropRect(crop);
}

void VRZFramePlayer::slot_GetFrameWidthAndHeight(double& width, double& height) {
  IRZPlaySourceItem* item = GetSourceItem();
  width = item ? item->GetViewWidth() : 0;
  height = item ? item->GetViewHeight() : 0;
}

// ---- Window

bool VRZFramePlayer::event(QEvent* event) {
  if (event->type() != QEvent::Resize) return QWidget::event(event);
  // Held until resizeEvent, which the base class calls from here, has stored the new size.
  const auto lock = m_player->LockDrawing();  // no picture is drawn while the size changes
  return QWidget::event(event);
}

void VRZFramePlayer::resizeEvent(QResizeEvent*) {
  UpdateDisplayFrameSize();
  // Comes after the new layout, since the crop's panel is the rectangle the picture is drawn in.
  m_player->UpdatePlayerCropRect();
}

// What was drawn before may be of another film, or have another size.
void VRZFramePlayer::showEvent(QShowEvent* event) {
  // Clears the view when the program shows the widget, but not when the window system does, as
  // after minimizing.
  if (!event->spontaneous()) m_player->DrawImageOnWnd({}, false);
  m_player->UpdateVideo();
}

void VRZFramePlayer::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  // Reset before drawing, so a DrawAnew that comes during it still counts for the next paint.
  const bool outdated = std::exchange(m_outdated, false);
  if (PaintVideoSurface(this, painter) && !outdated) return;
  m_player->UpdateVideo();
  PaintVideoSurface(this, painter);  // stills are there at once
}

// ---- Mouse

CCropRect* VRZFramePlayer::GetDraggedCrop() {
  // Null means that the mouse isn't for the crop, and the handlers then pass the event to QWidget.
  return m_mouseOperation && GetCropSupport() ? m_player->GetCropRect() : nullptr;
}

void VRZFramePlayer::mousePressEvent(QMouseEvent* event) {
  // Qt's default double-click handler calls this one, so both kinds of press arrive here.
  if (event->type() == QEvent::MouseButtonDblClick)
    emit signal_DrawFrameMouseDoubleClickPos(event->pos());
  else
    emit signal_DrawFrameMousePressPos(event->pos());
  m_player->UpdatePlayerCropRect();  // it may have been typed in meanwhile
  // Held as long as the crop pointer is used, since UpdatePlayerCropRect can delete the object.
  const auto lock = m_player->LockDrawing();
  if (CCropRect* crop = GetDraggedCrop())
    crop->TriggerMouseDown(true, event->pos().x(), event->pos().y(), true, false);
  else
    QWidget::mousePressEvent(event);
}

void VRZFramePlayer::mouseReleaseEvent(QMouseEvent* event) {
  const auto lock = m_player->LockDrawing();
  if (CCropRect* crop = GetDraggedCrop())
    crop->TriggerMouseDown(false, event->pos().x(), event->pos().y(), true, false);
  else
    QWidget::mouseReleaseEvent(event);
}

void VRZFramePlayer::mouseMoveEvent(QMouseEvent* event) {
  // Indexed by part, so the order must follow CCropRect::Part, and a part without an entry here
  // would read past the end.
  constexpr Qt::CursorShape shapes[] = {Qt::ArrowCursor,     Qt::SizeHorCursor,   Qt::SizeFDiagCursor,
                                        Qt::SizeVerCursor,   Qt::SizeBDiagCursor, Qt::SizeHorCursor,
                                        Qt::SizeBDiagCursor, Qt::SizeVerCursor,   Qt::SizeFDiagCursor,
                                        Qt::SizeAllCursor};  // by CCropRect::Part
  emit signal_DrawFrameMouseMovePos(event->pos());
  unsigned part = CCropRect::e_None;
  {
    const auto lock = m_player->LockDrawing();
    CCropRect* crop = GetDraggedCrop();
    if (!crop) return QWidget::mouseMoveEvent(event);
    // The crop has to learn the new position before it is asked which part lies under the mouse.
    crop->TriggerMousePoint(event->pos().x(), event->pos().y(), true, false);
    crop->IsMouseInRect(part);
  }
  setCursor(shapes[part]);
  // Mere hovering changes just the cursor. With the left button down on a part, the crop is
  // written to the film and the picture drawn again, after the lock above is released.
  if (part != CCropRect::e_None && event->buttons() & Qt::LeftButton) m_player->slot_OnFrameCropRectChange();
}
