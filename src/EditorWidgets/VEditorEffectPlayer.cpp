/*
 * Works out where the edited picture lies in the view, and leaves the painting to the video
 * surface registered for it. Each layout asks for film size and crop through signals, picks the
 * proportions and stores the result in m_drawRect, which the getters return until the next layout.
 */
#include "EditorWidgets/VEditorEffectPlayer.h"

#include <QPainter>

#include "Preview/PictureLayout.h"
#include "platform/IVideoDriver.h"

VEditorEffectPlayer::VEditorEffectPlayer(QWidget* parent) : QWidget(parent) {
  resize(459, 323);
  // Qt no longer clears the background before paintEvent, so the painting has to cover the whole
  // view.
  setAttribute(Qt::WA_OpaquePaintEvent);
  RegisterVideoSurface(this);
}

VEditorEffectPlayer::~VEditorEffectPlayer() { UnregisterVideoSurface(this); }

QWidget* VEditorEffectPlayer::GetResultDrawWndHandle() {
  UpdateFrameWhileChanged();
  return this;
}

QSize VEditorEffectPlayer::GetProportions() {
  // These stay 0 if nobody answers the signal, and the picture then fills the view.
  double width = 0, height = 0;
  emit signal_GetFrameWidthAndHeight(width, height);
  if (width <= 0 || height <= 0 || m_zoom == e_ZoomFull) return size();
  // A zoom type with proportions of its own goes before the crop, and the crop before the film's
  // size.
  if (const QSize zoomed = GetZoomProportions(m_zoom); !zoomed.isEmpty()) return zoomed;
  rect_t crop;
  emit signal_GetCropRect(crop);
  // The crop is a few pixels of a small view: their fractions decide its shape.
  const QSize cropped = (QSizeF(crop.right - crop.left, crop.bottom - crop.top) * 1000).toSize();
  return cropped.isEmpty() ? QSizeF(width, height).toSize() : cropped;
}

void VEditorEffectPlayer::UpdateFrameWhileChanged() {
  m_drawRect = LayOutPicture(size(), GetProportions(), nullptr, true);
}

rect_t VEditorEffectPlayer::GetRect() const {
  return {0, 0, static_cast<float>(width()), static_cast<float>(height())};
}

QRect VEditorEffectPlayer::GetResultAreaRect() const { return InWholePixels(m_drawRect); }

void VEditorEffectPlayer::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  PaintVideoSurface(this, painter);
}
