/*
 * Keeps the rows of the list widget in step with the pictures of a slideshow, and turns a change
 * of selection into one signal. Filling, moving and removing first choose none, then change rows
 * and pictures, then set the current row. The selection change that follows sets the buttons,
 * tells the slideshow its current picture and passes that picture on.
 */
#include "SourceDataWidget/slideshow/CSlideList.h"

#include "ProjectData/CRZPicGroupItem.h"
#include "SourceDataWidget/slideshow/VRZPicListItem.h"
#include "ui_VRZSlideShowEditDlg.h"

CSlideList::CSlideList(const Ui_VRZSlideShowEditDlg& form) : m_form(form) {
  QListWidget* list = form.lstImages;
  list->setItemDelegate(&delegate);
  list->setFocusPolicy(Qt::NoFocus);
  list->setSelectionMode(QAbstractItemView::SingleSelection);
  list->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
  list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  connect(list, &QListWidget::itemSelectionChanged, this, &CSlideList::SelectionChanged);
  connect(form.btnMoveUp, &QAbstractButton::clicked, this, [this] { Move(-1); });
  connect(form.btnMoveDown, &QAbstractButton::clicked, this, [this] { Move(1); });
  connect(form.btnRemovePic, &QAbstractButton::clicked, this, &CSlideList::Remove);
}

void CSlideList::SetSlideshow(CRZPicGroupItem* slideshow) {
  QListWidget* list = m_form.lstImages;
  // The old slideshow must still be alive and set: clearing a selection runs SelectionChanged,
  // which writes to it.
  ChooseNone();
  list->clear();
  m_slideshow = slideshow;
  if (!slideshow) return;
  for (CRZPicItem* picture : slideshow->GetPicItems()) {
    auto* row = new VRZPicListItem;
    row->SetPicItem(picture);
    list->addItem(row);
  }
  list->setCurrentRow(0);
}

void CSlideList::refreshPicItemListInfo() {
  for (int row = 0; row < m_form.lstImages->count(); ++row)
    static_cast<VRZPicListItem*>(m_form.lstImages->item(row))->updateInfo();
}

int CSlideList::GetChosenRow() const {
  return m_form.lstImages->row(m_form.lstImages->selectedItems().value(0));
}

void CSlideList::ChooseNone() {
  // NoUpdate leaves the selection alone, so the current row is already none when clearSelection
  // reports. Otherwise SelectionChanged would select the row again.
  m_form.lstImages->setCurrentRow(-1, QItemSelectionModel::NoUpdate);
  m_form.lstImages->clearSelection();
}

void CSlideList::SelectionChanged() {
  // Only we choose none: a slide that is dragged out of the list, or clicked with Ctrl, stays chosen.
  if (QListWidgetItem* current = m_form.lstImages->currentItem(); current && GetChosenRow() < 0)
    return current->setSelected(true);
  const int row = GetChosenRow(), count = m_form.lstImages->count();
  m_form.btnMoveUp->setEnabled(row > 0);
  m_form.btnMoveDown->setEnabled(row >= 0 && row < count - 1);
  m_form.btnRemovePic->setEnabled(count > 1);
  m_slideshow->SetCurPicItemIndex(row);
  emit signal_PictureChosen(row < 0 ? nullptr : m_slideshow->GetPicItem(row));
}

void CSlideList::Move(int step) {
  QListWidget* list = m_form.lstImages;
  const int row = GetChosenRow(), to = row + step;
  if (!m_slideshow->MovePicItem(row, to)) return;
  ChooseNone();  // or a neighbour would be chosen meanwhile
  // The target counts in the list without the row: B of A, B, C moved down is taken out, and goes
  // in at 2 behind C.
  list->insertItem(to, list->takeItem(row));
  list->setCurrentRow(to);
}

void CSlideList::Remove() {
  QListWidget* list = m_form.lstImages;
  const int row = GetChosenRow();
  if (row < 0 || list->count() == 1) return;
  // Listeners get null here, while the picture still exists, and can let go of it.
  ChooseNone();
  delete list->takeItem(row);
  m_slideshow->RemovePicItem(row);
  // The next slide has moved up into the gap. After the last of three, min(2, 1) chooses row 1.
  list->setCurrentRow(std::min(row, list->count() - 1));
}
