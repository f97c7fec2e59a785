#pragma once

#include <memory>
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
  void ThumbnailPicCopyFrom(QString path);  // without a file there it has none
  void SetThumbnailPicPath(QString path);   // the file there, if there is one, becomes the chapter's
  void ForgetThumbnail();                   // what it shows has changed. The next one has another name
  // Expires with the chapter or its picture: for whoever takes that on another thread.
  std::weak_ptr<void> GetLife() const { return m_life.token; }

 private:
  struct Life {
    Life() = default;
    Life(const Life&) {}
    Life& operator=(const Life&) { return *this; }
    std::shared_ptr<void> token = std::make_shared<char>();
  };

  CBaseTime m_start;
  QString m_name;
  CItemFile m_thumbnail{".png"}, m_qvl{".qvl"};
  Life m_life;  // the last member: it ends before the files are removed
};

using CRZChapterItemList_t = std::vector<CRZChapterItem*>;

bool chapter_startime_Largger(CRZChapterItem* a, CRZChapterItem* b);  // b starts later than a
