/*
 * Draws a picture as a scene of nested items: the slide, and on it the picture and the caption.
 * Both are placed in the slide's pixels and the slide alone is scaled to the widget, so a stored
 * place doesn't depend on the window's size. Changes to the picture come in through the update
 * methods; a drag goes the other way, through slot_text_moved.
 */
#include "SourceDataWidget/slideshow/VRZPicEditWidget.h"

#include <algorithm>
#include <utility>

#include "Components/VRZMenuBGItem.h"
#include "ProjectData/CRZPicItem.h"
#include "QtBased/DevUtils/Pictures.h"
#include "SourceDataWidget/slideshow/VRZSimplePicEditItem.h"

namespace {

void PutCaption(CRZPicItem& picture, QPoint place, QSize caption) {
  // A caption of 200 x 50 in a picture of 800 x 600 has room for 600 x 550, so (700, -20) becomes
  // (600, 0). A caption larger than the picture gets room 0 rather than a negative one, which
  // std::clamp can't take as its upper bound.
  const QSize room = (picture.GetImageDataRect().size() - caption).expandedTo({0, 0});
  picture.SetTextWatermarkX(static_cast<short>(std::clamp(place.x(), 0, room.width())));
  picture.SetTextWatermarkY(static_cast<short>(std::clamp(place.y(), 0, room.height())));
}

}  // namespace

VRZPicEditWidget::VRZPicEditWidget(QWidget* parent) : QGraphicsView(parent) {
  setScene(new QGraphicsScene(this));
  scene()->setBackgroundBrush(Qt::black);
  setFrameShape(NoFrame);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);  // or it would ask for the size that it had
  setFocusPolicy(Qt::ClickFocus);
  setRenderHints(QPainter::SmoothPixmapTransform | QPainter::TextAntialiasing);
}

void VRZPicEditWidget::SetPicItem(CRZPicItem* picture) {
  m_picItem = picture;
  // The scene owns the items and deletes them in clear, so the pointers are reset first.
  m_slide = m_bgItem = nullptr;
  m_textItem = nullptr;
  scene()->clear();
  if (!picture) return;
  scene()->addItem(m_slide = new VRZMenuBGItem);
  m_bgItem = new VRZMenuBGItem(m_slide);
  m_bgItem->SetBGPicImageData(picture->drawPicImageData());
  updatePicShow();
}

void VRZPicEditWidget::updatePicShow() {
  if (!m_picItem) return;
  m_bgItem->setRectF(m_picItem->GetImageDataRect());
  m_bgItem->SetPicRotationAngle(m_picItem->GetPicRotationAngle());
  FitSlide();
  updateTextShow();
}

void VRZPicEditWidget::FitSlide() {
  // With the scene as large as the widget one scene unit is one pixel, and nothing scrolls.
  setSceneRect(rect());
  if (!m_picItem || m_picItem->GetBGRect().isEmpty()) return;
  const QSize slide = m_picItem->GetBGRect().size();
  m_slide->setRectF(m_picItem->GetBGRect());
  m_slide->setPos(FitIntoBox(slide, size()).topLeft());
  // The smaller factor keeps the whole slide in view: 1920 x 1080 in 960 x 700 gives min(0.5,
  // 0.65) = 0.5. An empty slide was turned away above, as it would divide by zero.
  m_slide->setScale(std::min(double(width()) / slide.width(), double(height()) / slide.height()));
}

void VRZPicEditWidget::resizeEvent(QResizeEvent* event) {
  QGraphicsView::resizeEvent(event);
  FitSlide();
}

void VRZPicEditWidget::updateTextShow() {
  if (!m_picItem) return;
  if (m_picItem->GetTextWatermarkText().isEmpty()) {
    delete std::exchange(m_textItem, nullptr);
    return;
  }
  if (!m_textItem) {
    m_textItem = new VRZSimplePicEditItem(m_slide);  // on a narrow picture it goes on beside it
    connect(m_textItem, &VRZSimplePicEditItem::signal_text_moved, this, &VRZPicEditWidget::slot_text_moved);
  }
  QFont font(m_picItem->GetTextWatermarkFaceName());
  font.setPixelSize(m_picItem->GetFontSize());
  font.setBold(m_picItem->GetBold());
  font.setItalic(m_picItem->GetItalic());
  font.setUnderline(m_picItem->GetUnderline());
  font.setStrikeOut(m_picItem->GetStrikeline());
  m_textItem->setFont(font);
  m_textItem->setBrush(m_picItem->GetFontColor());
  m_textItem->setText(m_picItem->GetTextWatermarkText());
  // The place comes last, because setPos can call slot_text_moved, which measures the caption with
  // its font and text. That slot comes back here with the clamped place; setPos to the same place
  // reports nothing, which ends the round.
  m_textItem->setPos(m_picItem->GetImageDataRect().topLeft() +
                     QPoint(m_picItem->GetTextWatermarkX(), m_picItem->GetTextWatermarkY()));
}

void VRZPicEditWidget::slot_text_moved() {
  if (!m_textItem) return;
  // From the slide's pixels to the picture's: with the picture starting at x = 240, a caption
  // dropped at 300.6 is stored as 60 and redrawn at 300.
  const QPointF place = m_textItem->pos() - m_picItem->GetImageDataRect().topLeft();
  PutCaption(*m_picItem, {static_cast<int>(place.x()), static_cast<int>(place.y())},
             m_textItem->boundingRect().size().toSize());
  updateTextShow();
}

// In a picture of another shape the same place may lie outside the screen.
void VRZPicEditWidget::CopyCaptionTo(CRZPicItem& other) const {
  if (!m_picItem || &other == m_picItem) return;
  other.SetCaptionOf(*m_picItem);
  if (m_textItem)
    PutCaption(other, {other.GetTextWatermarkX(), other.GetTextWatermarkY()},
               m_textItem->boundingRect().size().toSize());
}
