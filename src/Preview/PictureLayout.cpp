/*
 * Works out where a picture goes in a view. GetSize picks the proportions and fits them into the
 * view, and LayOutPicture centres the result.
 */
#include "Preview/PictureLayout.h"

#include "ProjectData/IRZVideoEditInfo.h"

namespace {

QSize Fit(QSize proportions, QSize room) { return proportions.scaled(room, Qt::KeepAspectRatio); }

QSize FitCrop(QSize picture, IRZDataItem* item, QSize room) {
  const IRZVideoEditInfo* edits = GetVideoEditInfo(item);
  if (!edits || item->GetPixelHeight() == 0) return room;
  const rect_t crop = edits->GetCrop();
  const int pixelRows = static_cast<int>(crop.bottom - crop.top);
  // Crop rows are in pixels and are scaled to displayed height: with 576 pixel rows displayed as
  // 540, a crop of 288 counts as 270.
  const QSize shown(static_cast<int>(crop.right - crop.left),
                    static_cast<int>(double(pixelRows) * item->GetViewHeight() / item->GetPixelHeight()));
  // An empty crop, or one of the whole picture, changes nothing.
  return shown.isEmpty() || shown == picture ? room : Fit(shown, room);
}

QSize GetSize(QSize view, QSize picture, IRZDataItem* item, bool whole) {
  if (picture.isEmpty()) return view;
  if (whole || !item) return Fit(picture, view);
  const RZFrameCropZoomType zoom = GetFrameZoomTypeOf(item);
  if (zoom == e_ZoomFull) return view;
  const QSize zoomed = GetZoomProportions(zoom);
  // A crop is fitted into the room of the uncropped picture, not into the whole view.
  return zoomed.isEmpty() ? FitCrop(picture, item, Fit(picture, view)) : Fit(zoomed, view);
}

}  // namespace

rect_t LayOutPicture(QSize view, QSize picture, IRZDataItem* item, bool whole) {
  const QSize size = GetSize(view, picture, item, whole);
  const float left = (view.width() - size.width()) * 0.5f, top = (view.height() - size.height()) * 0.5f;
  return {left, top, left + size.width(), top + size.height()};
}

QRect InWholePixels(const rect_t& area) {
  return {static_cast<int>(area.left), static_cast<int>(area.top), static_cast<int>(area.right - area.left),
          static_cast<int>(area.bottom - area.top)};
}
