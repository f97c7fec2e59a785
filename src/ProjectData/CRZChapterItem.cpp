#include "ProjectData/CRZChapterItem.h"

void CRZChapterItem::ThumbnailPicCopyFrom(QString path) { m_thumbnail.Follow(path); }

void CRZChapterItem::SetThumbnailPicPath(QString path) { m_thumbnail.Adopt(path); }

bool chapter_startime_Largger(CRZChapterItem* a, CRZChapterItem* b) {
  return b->GetStartPoint() > a->GetStartPoint();
}
