/*
 * Keeps a picture's name and times as texts in the list item, and makes its thumbnail on demand.
 */
#include "SourceDataWidget/slideshow/VRZPicListItem.h"

#include <QFileInfo>

#include "ProjectData/CRZPicItem.h"

void VRZPicListItem::SetPicItem(CRZPicItem* picture) {
  if (!picture) return;
  m_picItem = picture;
  // Emptied so that data draws the new picture instead of returning the old thumbnail.
  m_thumbnail = {};
  updateInfo();
}

void VRZPicListItem::updateInfo() {
  if (!m_picItem) return;
  const auto seconds = [](const CBaseTime& time) { return QString::number(time.ToMillisecond() / 1000); };
  setText(QFileInfo(m_picItem->GetSrcFileFullPath()).completeBaseName());
  setData(e_SlideSeconds, seconds(m_picItem->GetDuration()));
  setData(e_TransitionSeconds, seconds(m_picItem->GetTransitionDuation()));
}

QVariant VRZPicListItem::data(int role) const {
  if (role != Qt::DecorationRole || !m_picItem) return QListWidgetItem::data(role);
  // Views ask often, so the scaled picture is kept. A null result isn't kept and is tried again
  // next time.
  if (m_thumbnail.isNull())
    m_thumbnail =
        QPixmap::fromImage(m_picItem->drawPicImageData().scaledToWidth(160, Qt::SmoothTransformation));
  return m_thumbnail;
}
