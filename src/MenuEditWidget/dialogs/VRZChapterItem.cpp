/*
 * Gives a list row its name and start time at once, but loads the picture only when the view asks
 * for it.
 */
#include "MenuEditWidget/dialogs/VRZChapterItem.h"

#include "Preview/transport/Captions.h"
#include "ProjectData/CRZChapterItem.h"

VRZChapterItem::VRZChapterItem() { setFlags(Qt::ItemIsSelectable | Qt::ItemIsEnabled); }

void VRZChapterItem::SetChapterItem(const CRZChapterItem* chapter) {
  m_picturePath = chapter->GetThumbnailPicPath();
  setText(chapter->GetName());
  setData(Qt::UserRole, TimeText(chapter->GetStartPoint()));
}

QVariant VRZChapterItem::data(int role) const {
  if (role != Qt::DecorationRole) return QListWidgetItem::data(role);
  // While the file can't be read the pixmap stays null, so the next drawing tries again.
  if (m_picture.isNull()) m_picture = QPixmap::fromImage(QImage(m_picturePath));
  return m_picture;
}
