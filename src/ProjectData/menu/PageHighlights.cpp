/*
 * Draws the shapes of a page's buttons for one state into a transparent picture of the frame's
 * size, and saves such a picture for each of three states. Where buttons overlap, the later one
 * wins.
 */
#include <algorithm>

#include "ProjectData/DiscFrame.h"
#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectData/menu/CRZMenuItem.h"
#include "QtBased/DevUtils/Pictures.h"

namespace {

// Copied, never blended, and stretched without smoothing: a disc takes a handful of colours and no more.
void Lay(const QImage* shape, const QRect& place, QImage& picture) {
  if (!shape || shape->isNull() || place.isEmpty()) return;
  const QImage fitted = shape->scaled(place.size(), Qt::IgnoreAspectRatio, Qt::FastTransformation);
  // A button may reach over the edge of the frame; just the part inside is copied.
  const QRect seen = place & picture.rect();
  for (int y = seen.top(); y <= seen.bottom(); ++y) {
    // Shifted back so that both rows take the same x: with a place at 100, x 105 reads pixel 5 of
    // the shape. The shape must have 32 bits a pixel.
    const auto* from = reinterpret_cast<const QRgb*>(fitted.constScanLine(y - place.top())) - place.left();
    auto* to = reinterpret_cast<QRgb*>(picture.scanLine(y));
    for (int x = seen.left(); x <= seen.right(); ++x)
      if (qAlpha(from[x]) != 0) to[x] = from[x];
  }
}

}  // namespace

QImage CRZMenuItem::DrawHighlights(ButtonState state, QSize frame) const {
  QImage picture(frame, QImage::Format_ARGB32);
  picture.fill(Qt::transparent);
  for (CRZMenuVisibleElem* elem : GetVisibleElems(CRZMenuVisibleElem::e_AllButtons))
    Lay((static_cast<CRZMenuButton*>(elem)->GetButtonPictures()->*state)()->GetImageData(),
        OnDisc(elem->GetElemRect(), m_ratio == e_Ratio16x9, frame.height()), picture);
  return picture;
}

void CRZMenuItem::UpdateButtonsFGPicFile(int width, int height) {
  using Pictures = CRZMenuButtonPictures;
  const QSize frame(width, height);
  SavePicture(DrawHighlights(&Pictures::GetFGNormalPicData, frame), m_normalPicture.Path());
  SavePicture(DrawHighlights(&Pictures::GetFGHoverPicData, frame), m_hoverPicture.Path());
  SavePicture(DrawHighlights(&Pictures::GetFGDownPicData, frame), m_downPicture.Path());
}
