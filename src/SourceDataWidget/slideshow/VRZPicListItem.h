#pragma once

#include <QListWidgetItem>
#include <QPixmap>

class CRZPicItem;

// A picture's row in the slideshow editor. Its thumbnail is read when it is first asked for.
class VRZPicListItem final : public QListWidgetItem {
 public:
  enum Role { e_TransitionSeconds = Qt::UserRole, e_SlideSeconds };  // texts

  void SetPicItem(CRZPicItem* picture);  // not owned; null is ignored
  CRZPicItem* GetPicItem() const { return m_picItem; }
  void updateInfo();  // after its times changed

  QVariant data(int role) const override;

 private:
  CRZPicItem* m_picItem = nullptr;
  mutable QPixmap m_thumbnail;
};
