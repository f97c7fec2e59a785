#pragma once

#include <QObject>

#include "SourceDataWidget/slideshow/CRZPicListItemDelegate.h"

class CRZPicGroupItem;
class CRZPicItem;
class Ui_VRZSlideShowEditDlg;

// The list of a slideshow's pictures, and the buttons that move and remove them. Row i is picture i.
class CSlideList final : public QObject {
  Q_OBJECT

 public:
  explicit CSlideList(const Ui_VRZSlideShowEditDlg& form);

  void SetSlideshow(CRZPicGroupItem* slideshow);  // chooses its first picture; null: none
  void refreshPicItemListInfo();                  // after times changed

  CRZPicListItemDelegate delegate;

 signals:
  void signal_PictureChosen(CRZPicItem* picture);  // null: none; it comes before a picture goes

 private:
  int GetChosenRow() const;  // -1: none
  void ChooseNone();
  void SelectionChanged();
  void Move(int step);
  void Remove();

  const Ui_VRZSlideShowEditDlg& m_form;
  CRZPicGroupItem* m_slideshow = nullptr;
};
