#pragma once

#include <memory>
#include <vector>

#include "MenuEditWidget/dialogs/CRZChapterItemDelegate.h"
#include "MenuEditWidget/dialogs/CViewControls.h"
#include "Preview/CEditProcessors.h"
#include "ProjectData/CChapterPictures.h"
#include "ProjectData/CRZSourceData.h"
#include "QtBased/windows/VPollingDialog.h"

class Ui_VRZChapterSettingDlg;

// Makes the chapters of the titles: one at the play position, or all anew by file, length or number. It works
// on copies of the titles that it shows, and offers only chapters that a disc can have.
class VRZChapterSettingDlg final : public VPollingDialog {
  Q_OBJECT
  Q_PROPERTY(int chapterNameFontSize READ getChapterNameFontSize WRITE setChapterNameFontSize)
  Q_PROPERTY(int thumbBorderSpacing READ getThumbBorderSpacing WRITE setThumbBorderSpacing)

 public:
  explicit VRZChapterSettingDlg(AVBased::IAVManager* manager, QWidget* parent = nullptr);
  ~VRZChapterSettingDlg() override;

  void SetSourceDataNode(CRZSourceData* data) { m_data = data; }  // once, first of all
  void SetEditTitleItem(const CRZTitleItem* title);               // one of the project, before every exec()
  std::vector<CRZTitleItem*> GetEditTitles() const;               // the copies, until the dialog closes
  void clearData();
  void ReTranslate() override;

  int getChapterNameFontSize() const { return m_delegate.getChapterNameFontSize(); }
  void setChapterNameFontSize(int pixels) { m_delegate.setChapterNameFontSize(pixels); }
  int getThumbBorderSpacing() const { return m_delegate.getThumbBorderSpacing(); }
  void setThumbBorderSpacing(int pixels) { m_delegate.setThumbBorderSpacing(pixels); }

  void accept() override;
  void done(int result) override;

 signals:
  // On OK, for every title that was shown. The chapters end with the emission.
  void signal_setTitleChapters(CRZTitleItem* title, CRZChapterItemList_t chapters);

 protected:
  void showEvent(QShowEvent* event) override;

 private slots:
  void on_btnInsert_clicked();
  void on_btnInsertbyFile_clicked();
  void on_btnInsertByDuration_clicked();
  void on_btnInsertEvenly_clicked();
  void on_btnPreTitle_clicked() { showNeighbour(-1); }
  void on_btnNextTitle_clicked() { showNeighbour(1); }

 private:
  std::vector<CRZTitleItem*> getTitles() const;
  int getTitleIndex() const;  // of the one shown, among those; -1: it isn't there
  QString findFault() const;  // to tell the user; empty: none
  void showNeighbour(int step);
  void updateSwitchTool();
  void updateModeControls();
  void showChapters();
  bool confirmReplacing();
  bool checkInterval(const CBaseTime& interval);  // these two tell the user what is wrong
  bool checkCount(int chapters);
  void slot_timer_trigger() override { m_controls.Refresh(); }

  const std::unique_ptr<Ui_VRZChapterSettingDlg> m_ui;
  CViewControls m_controls;
  CEditProcessors m_processors;
  CRZChapterItemDelegate m_delegate;
  CChapterPictures m_pictures;
  CRZSourceData* m_data = nullptr;
  std::vector<std::unique_ptr<CRZTitleItem>> m_copies;  // in the order of their first showing
  CRZTitleItem* m_title = nullptr;                      // the one of them that is shown
};
