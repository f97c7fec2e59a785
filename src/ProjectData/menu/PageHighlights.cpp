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
  const QRect seen = place & picture.rect();
  for (int y = seen.top(); y <= seen.bottom(); ++y) {
    const auto* from = reinterpret_cast<const QRgb*>(fitted.constScanLine(y - place.top())) - place.left();
    auto* to = reinterpret_cast<QRgb*>(picture.scanLine(y));
    for (int x = seen.left(); x <= seen.right(); ++x)
      if (qAlpha(from[x]) != 0) to[x] = from[x];
  }
}

}  // namespace

void CRZMenuItem::UpdateButtonsFGPicFile(int width, int height) {
  QImage normal(width, height, QImage::Format_ARGB32);
  normal.fill(Qt::transparent);
  QImage hover = normal, down = normal;
  for (CRZMenuVisibleElem* elem : GetVisibleElems(CRZMenuVisibleElem::e_AllButtons)) {
    CRZMenuButtonPictures* pictures = static_cast<CRZMenuButton*>(elem)->GetButtonPictures();
    const QRect place = OnDisc(elem->GetElemRect(), m_ratio == e_Ratio16x9, height);
    Lay(pictures->GetFGNormalPicData()->GetImageData(), place, normal);
    Lay(pictures->GetFGHoverPicData()->GetImageData(), place, hover);
    Lay(pictures->GetFGDownPicData()->GetImageData(), place, down);
  }
  SavePicture(normal, m_normalPicture.Path());
  SavePicture(hover, m_hoverPicture.Path());
  SavePicture(down, m_downPicture.Path());
}
