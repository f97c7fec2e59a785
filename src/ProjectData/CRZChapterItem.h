#pragma once

#include <vector>

#include "ProjectData/CItemFile.h"
#include "QtBased/DevUtils/CBaseTime.h"

// A chapter of a title. Its timeline plays the title from here to the next chapter. A copy has files of its
// own; an assignment takes over what they hold.
class CRZChapterItem {
 public:
  void SetStartPoint(CBaseTime start) { m_start = start; }  // from the title's beginning
  CBaseTime GetStartPoint() const { return m_start; }
  void SetName(QString name) { m_name = name; }
  QString GetName() const { return m_name; }
  QString GetQvlFilePath() const { return m_qvl.Path(); }
  QString GetThumbnailPicPath() const { return m_thumbnail.Path(); }
  void ThumbnailPicCopyFrom(QString path);  // nothing happens without a file there
  void SetThumbnailPicPath(QString path);   // the file there, if there is one, becomes the chapter's

 private:
  CBaseTime m_start;
  QString m_name;
  CItemFile m_thumbnail{".png"}, m_qvl{".qvl"};
};

using CRZChapterItemList_t = std::vector<CRZChapterItem*>;

bool chapter_startime_Largger(CRZChapterItem* a, CRZChapterItem* b);  // b starts later than a
