#pragma once

#include "QtBased/widgets/CTextStyleControls.h"

class CRZPicGroupItem;
class CRZPicItem;
class Ui_VRZSlideShowEditDlg;

// How the chosen picture looks: the Text tab with its caption, the buttons that turn it, and the view that
// shows both.
class CSlideLook final : public QObject {
 public:
  explicit CSlideLook(const Ui_VRZSlideShowEditDlg& form);

  void Show(CRZPicGroupItem* slideshow, CRZPicItem* picture);  // without a picture nothing is written

 private:
  void ApplyCaptionToAll();
  void Turn(int degrees);

  const Ui_VRZSlideShowEditDlg& m_form;
  CTextStyleControls m_style;
  CRZPicGroupItem* m_slideshow = nullptr;
  CRZPicItem* m_picture = nullptr;
};
