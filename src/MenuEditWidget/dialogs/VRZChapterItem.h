#pragma once

#include <QListWidgetItem>
#include <QPixmap>

class CRZChapterItem;

// A row of the chapter list: picture, name, and the start time under Qt::UserRole. The picture is read when
// the row is first drawn, or when it has been taken, if that is later.
class VRZChapterItem final : public QListWidgetItem {
 public:
  VRZChapterItem();

  void SetChapterItem(const CRZChapterItem* chapter);  // which isn't kept
  QVariant data(int role) const override;

 private:
  QString m_picturePath;
  mutable QPixmap m_picture;
};
