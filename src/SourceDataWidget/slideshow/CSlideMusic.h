#pragma once

#include "Preview/transport/CMusicControls.h"

class CRZPicGroupItem;
class Ui_VRZSlideShowEditDlg;

// A slideshow's background music: whether it has any, which file, and the controls to set and hear it. The
// owner's poll calls Refresh.
class CSlideMusic final : public QObject {
  Q_OBJECT

 public:
  CSlideMusic(const Ui_VRZSlideShowEditDlg& form, AVBased::IAVManager* manager);

  void SetSlideshow(CRZPicGroupItem* slideshow);  // null: none
  QString GetFault();                // for the user: its music is on, but can't be played any more
  void Choose(const QString& file);  // warns of one that can't be played, and keeps the old one
  void updateBGMusicSetting();       // after the slideshow's length changed: the music fills it
  void Silence();
  void Refresh();

 private:
  void updateBGMusicEditInfo();
  void Browse();

  const Ui_VRZSlideShowEditDlg& m_form;
  CMusicControls m_controls;
  CRZPicGroupItem* m_slideshow = nullptr;
};
