#pragma once

#include <QObject>

class CRZPicGroupItem;
class CRZPicItem;
class Ui_VRZSlideShowEditDlg;

// The Transition tab: how long the chosen picture stays, and how it gives way to the next. A transition is
// never longer than its picture.
class CSlideTiming final : public QObject {
  Q_OBJECT

 public:
  explicit CSlideTiming(const Ui_VRZSlideShowEditDlg& form);

  void Show(CRZPicGroupItem* slideshow, CRZPicItem* picture);  // without a picture nothing is written
  void TakeTypedTimes();  // what is typed counts when its field is left, which not every click does
  void Retranslate();

 signals:
  void signal_TimesChanged();
  void signal_LengthChanged();     // of the slideshow
  void signal_TransitionChosen();  // other than none

 private:
  void Fill();
  void SetDuration(int seconds);
  void SetTransitionDuration(int seconds);
  void SetTransition();
  void TakeOver(const CRZPicItem& model, const std::vector<CRZPicItem*>& pictures);
  void LengthChanged();

  const Ui_VRZSlideShowEditDlg& m_form;
  CRZPicGroupItem* m_slideshow = nullptr;
  CRZPicItem* m_picture = nullptr;
};
