#include "ProjectData/CRZChapterItem.h"

void CRZChapterItem::ThumbnailPicCopyFrom(QString path) { m_thumbnail.Follow(path); }

void CRZChapterItem::SetThumbnailPicPath(QString path) { m_thumbnail.Adopt(path); }

void CRZChapterItem::ForgetThumbnail() {
  m_life.token = std::make_shared<char>();  // first, or one that is being taken would stay
  m_thumbnail.Renew();
}

bool chapter_startime_Largger(CRZChapterItem* a, CRZChapterItem* b) {
  return b->GetStartPoint() > a->GetStartPoint();
}
