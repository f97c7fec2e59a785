#pragma once

#include <memory>

#include "ProjectData/CRZPicGroupItem.h"
#include "QtBased/windows/VPollingDialog.h"
#include "SourceDataWidget/slideshow/CSlideList.h"
#include "SourceDataWidget/slideshow/CSlideLook.h"
#include "SourceDataWidget/slideshow/CSlideMusic.h"
#include "SourceDataWidget/slideshow/CSlidePlayback.h"
#include "SourceDataWidget/slideshow/CSlideTiming.h"

// The slideshow editor. It works on a copy, which its caller takes over after OK; each part of the window is
// a class of its own that writes into that copy at once.
class VRZSlideShowEditDlg final : public VPollingDialog {
  Q_OBJECT
  Q_PROPERTY(int thumbBorderSpacing READ getThumbBorderSpacing WRITE setThumbBorderSpacing)

 public:
  explicit VRZSlideShowEditDlg(AVBased::IAVManager* manager, QWidget* parent = nullptr);
  ~VRZSlideShowEditDlg();

  void SetPicGroupItem(const CRZPicGroupItem* slideshow);  // before each exec()
  // The copy. It stays the editor's, until the next slideshow comes; null before the first.
  CRZPicGroupItem* GetPicGroupItem() const { return m_picGroupItem.get(); }

  int getThumbBorderSpacing() const { return m_list.delegate.getThumbBorderSpacing(); }
  void setThumbBorderSpacing(int pixels) { m_list.delegate.setThumbBorderSpacing(pixels); }

  void ReTranslate() override;
  void done(int result) override;

 private:
  void slot_timer_trigger() override;
  void keyPressEvent(QKeyEvent* event) override;
  void Show(CRZPicGroupItem* slideshow);  // null: all parts let go

  const std::unique_ptr<Ui_VRZSlideShowEditDlg> m_ui;
  std::unique_ptr<CRZPicGroupItem> m_picGroupItem;
  CSlideList m_list;
  CSlideTiming m_timing;
  CSlideLook m_look;
  CSlideMusic m_music;
  CSlidePlayback m_playback;
};
