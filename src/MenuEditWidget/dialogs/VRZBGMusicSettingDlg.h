#pragma once

#include <memory>

#include "Preview/transport/CMusicControls.h"
#include "ProjectData/menu/CRZMenuBGMusic.h"
#include "QtBased/windows/VPollingDialog.h"

class Ui_VRZBGMusicSettingDlg;

// The music of a page: the file, the part of it that plays, and how.
class VRZBGMusicSettingDlg final : public VPollingDialog {
  Q_OBJECT

 public:
  explicit VRZBGMusicSettingDlg(QWidget* parent = nullptr);
  ~VRZBGMusicSettingDlg() override;

  void SetAVManager(AVBased::IAVManager* manager);   // once, first of all
  void SetBGMusicItem(const CRZMenuBGMusic* music);  // before every exec(); the dialog works on a copy
  CRZMenuBGMusic* GetBGMusicItem() const { return m_music.get(); }  // the copy, until the next one is made
  bool GetApplyToAll() const;
  void ReTranslate() override;

  void accept() override;
  void done(int result) override;

 private slots:
  void on_cbxEnableBGMusic_toggled(bool on);
  void on_cbxEnableBGMusic_clicked(bool on);  // by the user
  void on_btnBrowse_clicked();
  void on_btnDefault_clicked();

 private:
  std::unique_ptr<CRZMusicPlayItem> openMusic(const QString& file) const;  // without it if it can't be played
  QString findFault(const CRZMusicPlayItem& item) const;                   // to tell the user; empty: none
  void showMusic();
  void setPlayItem(std::unique_ptr<CRZMusicPlayItem> item);
  void slot_timer_trigger() override { m_controls.Refresh(); }

  const std::unique_ptr<Ui_VRZBGMusicSettingDlg> m_ui;
  AVBased::IAVManager* m_manager = nullptr;
  std::unique_ptr<CRZMenuBGMusic> m_music;
  std::unique_ptr<CRZMusicPlayItem> m_playItem;  // holds what the user sets, until OK
  CMusicControls m_controls;                     // the last member: its player ends first
};
