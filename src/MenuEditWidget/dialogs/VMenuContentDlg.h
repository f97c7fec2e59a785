#pragma once

#include <memory>

#include "MenuEditWidget/dialogs/CViewControls.h"
#include "Preview/transport/CTrimControls.h"
#include "ProjectData/menu/CMenuPreviewItem.h"
#include "QtBased/windows/VPollingDialog.h"

class QLineEdit;
class Ui_VRZBGFrameSettingDlg;

// Lets the user choose what a background or a thumbnail shows. The derived dialog holds a copy of that; this
// one previews what is chosen, and OK can be pressed while there is something to see.
class VMenuContentDlg : public VPollingDialog {
  Q_OBJECT

 public:
  ~VMenuContentDlg() override;

  void SetAVManager(AVBased::IAVManager* manager) { m_avManager = manager; }  // once, first of all
  bool GetApplyToAll() const;                                                 // never the default
  QSize calcSnapShotSize() const;                                             // -1, -1 without a preview
  void ReTranslate() override;

  void accept() override;  // stays open, and says why, when the result can't be written
  void done(int result) override;

 protected:
  enum Choice { e_Default, e_Portion, e_Frame, e_Picture };

  explicit VMenuContentDlg(QWidget* parent);

  void showCopy(Choice choice, const QString& file);  // a new one, as it is

  // The copy gets its default back, and then the file unless the default is the choice.
  virtual void setCopy(Choice choice, const QString& file) = 0;
  virtual std::unique_ptr<CMenuPreviewItem> makePlayItem() const = 0;  // of the copy
  // The copy takes what an item of makePlayItem shows; of a video, with the picture at that time. Throws.
  virtual void takeResult(CMenuPreviewItem& item, Choice choice, const CBaseTime& picture) = 0;

  // A single frame has no span. Its time stands in the trim start, and the dialog opens there again.
  template <class Content>
  static void noteFrameTime(Content& copy, const CBaseTime& time, const CMenuPreviewItem& item) {
    copy.SetTrimStartPoint(time);
    copy.SetTrimEndPoint(std::min(time + longestPortion, item.GetDuration()));
  }

  void keyPressEvent(QKeyEvent* event) override;
  bool focusNextPrevChild(bool next) override;

 private:
  static const CBaseTime longestPortion;

  Choice getChoice() const;
  QLineEdit* getPathField() const;  // of the choice; null for the default
  QString getPath() const;
  bool isPathOpen() const;
  void browse(QString (*choose)(QWidget*));
  void showChoice();
  QString rebuildPlayItem();  // what to tell the user, if anything
  void releasePlayItem();
  void updateControlStates();
  void slot_timer_trigger() override;

  const std::unique_ptr<Ui_VRZBGFrameSettingDlg> m_ui;
  CViewControls m_controls;
  CTrimControls m_trim;
  AVBased::IAVManager* m_avManager = nullptr;
  std::unique_ptr<CMenuPreviewItem> m_playItem;
  QString m_shownPath;  // the field may have been typed in since
  bool m_filling = false;
};
