/*
 * Draws what the player shows: film pictures as they arrive on the video thread, and stills that
 * the GUI thread asks for. Both ways use the same drivers, which buildVideoDriver makes when first
 * needed, and the same rectangles, so drawing and layout happen under LockDrawing. A film picture
 * is laid out first, then gets the hover picture, the effects and the watermarks, and is drawn and
 * presented last. The crop lives twice, in item pixels in the film's edits and in window pixels in
 * m_crop, and the methods at the end carry it from one to the other.
 */
#include <QImageReader>
#include <QPainter>
#include <QWidget>
#include <cmath>

#include "KavroBased/service/Guard.h"
#include "Preview/CRZVideoPlayer.h"
#include "Preview/CropOverlay.h"
#include "Preview/PictureLayout.h"
#include "ProjectData/effects/CEffectsProc.h"
#include "ProjectData/effects/CRZImageWatermarkProc.h"
#include "ProjectData/effects/CRZTextWatermarkProc.h"
#include "QtBased/windows/Skin.h"

using namespace AVBased;

namespace {

// Cuts each edge towards zero, so 10.7 becomes 10 and the driver gets whole pixels.
rect_t Truncated(const rect_t& area) {
  return {std::trunc(area.left), std::trunc(area.top), std::trunc(area.right), std::trunc(area.bottom)};
}

rect_t GetPixels(IRZDataItem* item) {
  return {0, 0, static_cast<float>(item->GetPixelWidth()), static_cast<float>(item->GetPixelHeight())};
}

// The QImage borrows the frame's buffer without a copy: painting on it changes the frame, and the
// frame must outlive it.
QImage Dress(IRawVideoFrame* frame) {  // of pfBGRA
  unsigned width = 0, height = 0, stride = 0;
  frame->GetDimension(&width, &height);
  uint8_t* bytes = frame->GetBuffer(0, nullptr, &stride, nullptr);
  return {bytes, static_cast<int>(width), static_cast<int>(height), static_cast<qsizetype>(stride),
          QImage::Format_ARGB32};
}

}  // namespace

// ---- Settings

void CRZVideoPlayer::SetOrgEffect(bool on) {
  const auto lock = LockDrawing();
  m_selfEffect = on;
}

void CRZVideoPlayer::SetCropSupport(bool on) {
  const auto lock = LockDrawing();
  m_cropSupport = on;
}

void CRZVideoPlayer::SetOrgDrawWndHandle(QWidget* view) {
  const auto lock = LockDrawing();
  m_view = view;
}

void CRZVideoPlayer::SetDesireDirverType(VideoDriverType type) {
  const auto lock = LockDrawing();
  m_driverType = type;
}

void CRZVideoPlayer::SetDstRect(const rect_t& view) {
  const auto lock = LockDrawing();
  m_viewRect = view;
  // LayOut takes the lock again while it is held here, so LockDrawing has to allow that to the
  // same thread.
  LayOut();
}

void CRZVideoPlayer::SetResultDrawWndHandle(QWidget* window) {
  const auto lock = LockDrawing();
  if (window == m_result) return;
  m_result = window;
  // The old driver draws into the old window. buildVideoDriver makes the next one, or none if the
  // window is null.
  m_resultDriver.reset();
  // Whether there is a result window decides if the view shows the whole picture or the crop, so
  // the layout changes with it.
  LayOut();
}

void CRZVideoPlayer::SetResultRect(const rect_t& window) {
  const auto lock = LockDrawing();
  m_resultRect = window;
}

void CRZVideoPlayer::SetResultDrawRect(const rect_t& picture) {
  const auto lock = LockDrawing();
  m_resultDrawRect = picture;
}

void CRZVideoPlayer::SetEmptyViewImagePath(const QString& path) {
  QImageReader reader(PictureFor(m_view ? m_view->devicePixelRatioF() : 1, path), "png");
  reader.setAutoDetectImageFormat(false);  // which would load the plug-ins of all formats, at every start
  const auto lock = LockDrawing();
  m_empty = reader.read();
}

void CRZVideoPlayer::SetPreviewBtnPicInfo(const QImage* picture, const QRect& place) {
  const auto lock = LockDrawing();
  // A null image is what switches the hover picture off, here and in the video callback.
  m_hover = picture ? *picture : QImage();
  m_hoverPlace = place;
}

void CRZVideoPlayer::callback_GetPreviewBtnPicInfo(const QImage*& picture, QRect& place) const {
  picture = m_hover.isNull() ? nullptr : &m_hover;
  place = m_hoverPlace;
}

void CRZVideoPlayer::SetCropRectLineColor(const color_t& color) {
  const auto lock = LockDrawing();
  m_cropColor = color;
}

// ---- Layout

void CRZVideoPlayer::LayOut(IRZDataItem* item, QSize frame) {
  // A place given through SetDrawRect holds until LayOut() without arguments clears m_placed.
  if (m_placed) return;
  QSize picture = frame;
  // The size the item is displayed at goes before the frame's. With neither, the picture is empty
  // and fills the view.
  if (item && item->GetViewHeight() != 0)
    picture = {static_cast<int>(item->GetViewWidth()), static_cast<int>(item->GetViewHeight())};
  // Right and bottom serve as width and height, so m_viewRect has to start at 0, 0.
  const QSize view(static_cast<int>(m_viewRect.right), static_cast<int>(m_viewRect.bottom));
  m_drawRect = LayOutPicture(view, picture, item, m_result != nullptr);
}

void CRZVideoPlayer::LayOut() {
  const auto lock = LockDrawing();
  m_placed = false;
  LayOut(m_item, {});
}

void CRZVideoPlayer::SetDrawRect(const rect_t& picture) {
  const auto lock = LockDrawing();
  m_drawRect = picture;
  m_placed = true;
}

rect_t CRZVideoPlayer::GetDrawRect() {
  const auto lock = LockDrawing();
  return m_drawRect;
}

// ---- A picture of the film, on the player's video thread

void CRZVideoPlayer::DoOnVideoOutputCallBack(IRawVideoFrame* frame) {
  while (const int before = m_waiting) m_waiting.wait(before);
  // Reached only after m_waiting was seen at 0. The wait comes before the lock, so this thread
  // never sleeps there while holding it.
  const auto lock = LockDrawing();
  if (!buildVideoDriver()) return;
  // The picture's own time selects the item, because reading may already be further on.
  const CTitleFollower::Place place = Find(frame->GetTimeStamp());
  IRZDataItem* const item = place.item;
  // Sound has a picture too, but no size of its own and nothing to edit.
  const IRZVideoEditInfo* const film = item && item->GetPixelHeight() != 0 ? GetVideoEditInfo(item) : nullptr;
  unsigned width = 0, height = 0;
  frame->GetDimension(&width, &height);
  // Done for each picture, as the next one may belong to an item of another size.
  LayOut(item, {static_cast<int>(width), static_cast<int>(height)});
  // Comes before the effects, so the edited and the unedited picture both carry it.
  if (!m_hover.isNull() && item) frame = DrawExtendImg(frame, item);
  // The effects are worked out only if a window shows them.
  IRawVideoFrame* const edited =
      m_selfEffect || m_resultDriver ? ProcEffect(frame, film, place.position) : frame;
  DrawOrgArea(m_selfEffect ? edited : frame, film);
  DrawResultArea(edited, film);
  m_viewDriver->Present();
  if (m_resultDriver) m_resultDriver->Present();
}

// Fills in just the drivers that are missing, so a new m_driverType doesn't touch an existing one.
// Without a driver for the view nothing is drawn; one for the result window may be missing and is
// tried again at the next call.
bool CRZVideoPlayer::buildVideoDriver() {
  const auto make = [this](QWidget* window) {
    VideoDriverDesc description;
    description.window = window;
    description.type = m_driverType;
    return CreateVideoDriver(&description);
  };
  if (!m_viewDriver && m_view) m_viewDriver.reset(make(m_view));
  if (!m_resultDriver && m_result) m_resultDriver.reset(make(m_result));
  return m_viewDriver != nullptr;
}

IRawVideoFrame* CRZVideoPlayer::DrawExtendImg(IRawVideoFrame* frame, IRZDataItem* item) {
  if (!m_toColours) m_toColours.reset(CreateImageConverter(pfBGRA));
  IRawVideoFrame* drawn = m_toColours ? m_toColours->Convert(frame) : nullptr;
  // If the conversion fails or the displayed size is unknown, the picture goes on without the
  // hover picture. The height test also guards the division below.
  if (!drawn || item->GetViewHeight() == 0) return frame;
  QImage picture = Dress(drawn);
  QPainter painter(&picture);
  // m_hoverPlace counts in displayed size, the painter in frame pixels. A frame 1440 wide that is
  // displayed 1920 wide gives 0.75, so x = 400 lands on pixel 300.
  painter.scale(double(picture.width()) / item->GetViewWidth(),
                double(picture.height()) / item->GetViewHeight());
  painter.drawImage(m_hoverPlace, m_hover);
  return drawn;
}

// Each step leaves a picture that isn't ours as it was, and gives one that is.
IRawVideoFrame* CRZVideoPlayer::ProcEffect(IRawVideoFrame* frame, const IRZVideoEditInfo* film,
                                           int position) {
  // Kept to tell later whether a step has already replaced the caller's picture with one of ours.
  IRawVideoFrame* const lent = frame;
  if (m_effects) {
    // The processors keep their settings between pictures, so without a film they are reset, or
    // the last film's edits would show.
    if (film)
      m_effects->setEdits(film->GetEdits());
    else
      m_effects->resetEffectInfo();
    m_effects->ProcFrame(frame);
  }
  if (m_imageWatermark) {
    // position counts from the trim start, the watermark's time from the start of the film: 2000
    // ms into a film trimmed at 5000 ms is 7000.
    if (film)
      m_imageWatermark->setEdits(*film, position + film->GetTrimStartPoint().ToMillisecond());
    else
      m_imageWatermark->resetImagewatermarkInfo();
    // Working in place is allowed only on a picture of our own; the lent one may still be drawn
    // unedited in the view.
    if (frame == lent)
      m_imageWatermark->ProcFrame(frame);
    else
      m_imageWatermark->ProcFrameInPlace(frame);
  }
  if (m_textWatermark) {
    if (film)
      m_textWatermark->setEdits(*film);
    else
      m_textWatermark->resetTextWatermarkInfo();
    m_textWatermark->ProcFrame(frame);
  }
  return frame;
}

void CRZVideoPlayer::DrawOrgArea(IRawVideoFrame* frame, const IRZVideoEditInfo* film) {
  const rect_t target = Truncated(m_drawRect);
  m_viewDriver->SetOutputRect(&m_viewRect);
  m_viewDriver->Clear();
  // With a result window the view shows the whole picture, in step with the last argument of
  // LayOutPicture.
  if (film && !m_result) {
    // The crop has to fit the picture: GetShownCrop goes with the edited one, as in
    // DrawResultArea, and GetCrop with the unedited.
    const rect_t crop = m_selfEffect ? film->GetShownCrop() : film->GetCrop();
    m_viewDriver->DrawFrame(frame, &crop, &target);
  } else {
    m_viewDriver->DrawFrame(frame, nullptr, &target);
  }
  rect_t crop;
  if (m_cropSupport && GetCropRect(crop)) DrawCropOverlay(*m_viewDriver, m_drawRect, crop, m_cropColor);
}

void CRZVideoPlayer::DrawResultArea(IRawVideoFrame* frame, const IRZVideoEditInfo* film) {
  if (!m_resultDriver) return;
  // Emitted before the rectangles are read, so a slot that runs directly can still set them for
  // this picture.
  emit signal_UpdateResultRect();
  const rect_t target = Truncated(m_resultDrawRect), crop = film ? film->GetShownCrop() : rect_t();
  m_resultDriver->SetOutputRect(&m_resultRect);
  m_resultDriver->Clear();
  m_resultDriver->DrawFrame(frame, film ? &crop : nullptr, &target);
}

// ---- Stills, on the GUI thread

void CRZVideoPlayer::UpdateVideo() {
  Guard([&] {
    if (!m_item || m_runState == e_RunClosed) {
      DrawImageOnWnd(m_empty, true);
    } else if (!m_mediaEnabled || !m_hasPictures || (m_runState == e_RunStopped && m_thumbnailWhenStopped)) {
      {
        const auto lock = LockDrawing();
        // No film picture comes along to do the layout, so it is done here for the thumbnail.
        LayOut(m_item, {});
      }
      // The file is read before DrawImageOnWnd takes the lock, so loading doesn't hold up the
      // video thread. If it can't be read, the view is just cleared.
      DrawImageOnWnd(QImage(m_item->GetThumbnailPicPath()), false);
    } else {
      m_player->RefreshVideo();
    }
  });
}

void CRZVideoPlayer::DrawImageOnWnd(QImage picture, bool centred) {
  const auto lock = LockDrawing();
  if (!buildVideoDriver()) return;
  m_viewDriver->SetOutputRect(&m_viewRect);
  m_viewDriver->Clear();
  if (!picture.isNull()) {
    rect_t target = Truncated(m_drawRect);
    if (centred) {
      const QSizeF size = picture.deviceIndependentSize();
      // The corner is cut to a whole pixel: a picture 201 wide in a view of 456 starts at 127, not
      // 127.5, and ends at 328.
      const auto left = static_cast<float>(static_cast<int>((m_viewRect.right - size.width()) / 2)),
                 top = static_cast<float>(static_cast<int>((m_viewRect.bottom - size.height()) / 2));
      target = {left, top, left + static_cast<float>(size.width()), top + static_cast<float>(size.height())};
    }
    // The bytes must be in the order that pfBGRA names. picture is a copy, so the caller's image,
    // such as m_empty, keeps its format.
    picture.convertTo(QImage::Format_ARGB32);
    const Owned<IVideoFrameFiller> filler(NotNull(CreateRawVideoFrameFiller()));
    filler->Init(pfBGRA, static_cast<unsigned>(picture.width()), static_cast<unsigned>(picture.height()),
                 true);
    filler->SetPlane(0, picture.bits(), static_cast<unsigned>(picture.bytesPerLine()));
    m_viewDriver->DrawFrame(filler->GetFrame(), nullptr, &target);
  }
  m_viewDriver->Present();
  // Stills appear in the view alone; the result window is cleared.
  if (!m_resultDriver) return;
  m_resultDriver->SetOutputRect(&m_resultRect);
  m_resultDriver->Clear();
  m_resultDriver->Present();
}

// ---- Crop

void CRZVideoPlayer::UpdatePlayerCropRect() {
  const auto lock = LockDrawing();
  if (!m_cropSupport) return;
  // m_mediaEnabled is tested first, because m_item is used after it without a null test.
  if (!m_mediaEnabled || m_item->GetViewWidth() == 0 || m_item->GetViewHeight() == 0) return m_crop.reset();
  if (!m_crop) {
    m_crop = std::make_unique<CCropRect>(m_drawRect);
    m_crop->SetAutoActivate(true);
  }
  const IRZVideoEditInfo* film = GetVideoEditInfo(m_item);
  if (!film) return;
  const rect_t picture = GetPixels(m_item);
  // The panel is set before the crop, so that the film's crop, in item pixels, is placed in the
  // current m_drawRect.
  m_crop->SetPanelRect(m_drawRect);
  m_crop->SetCropRect(film->GetCrop(), &picture);
}

void CRZVideoPlayer::SetCropRect(CCropRect* crop) {
  const auto lock = LockDrawing();
  // Takes ownership and deletes the crop held before.
  m_crop.reset(crop);
}

bool CRZVideoPlayer::GetCropRect(rect_t& crop) {
  const auto lock = LockDrawing();
  if (m_crop) m_crop->GetCropRect(crop);
  return m_crop != nullptr;
}

bool CRZVideoPlayer::SetCropRect(const rect_t& crop) {
  const auto lock = LockDrawing();
  if (!m_cropSupport || !m_crop) return false;
  // In window pixels, as no picture size is passed. The film's edits stay as they are until
  // slot_OnFrameCropRectChange.
  m_crop->SetCropRect(crop);
  return true;
}

void CRZVideoPlayer::slot_OnFrameCropRectChange() {
  IRZVideoEditInfo* film = GetVideoEditInfo(m_item);
  if (film && m_crop) {
    const auto lock = LockDrawing();
    const rect_t picture = GetPixels(m_item);
    rect_t crop;
    m_crop->GetCropRect(crop, &picture);
    // The way through window pixels leaves fractions; rounding makes 99.6 into 100, where cutting
    // off would lose a pixel.
    film->SetCrop(std::round(crop.left), std::round(crop.top), std::round(crop.right),
                  std::round(crop.bottom));
  }
  UpdateVideo();
}
