#pragma once

#include <QFrame>
#include <QTimer>
#include <memory>

#include "Preview/transport/CSeeker.h"
#include "Preview/transport/CVolumeControls.h"
#include "ProjectData/ItemInterfaces.h"

class CEditProcessors;
class IRZVideoEditInfo;
class Ui_VRZMainPlayer;

// The player of the Source page: shows the chosen title, film or slideshow with its edits, a film only within
// its trims. It keeps no hold on the item: before an item changes or goes, it gets another one or null.
class VRZMainPlayer final : public QFrame, public CLastSeek {
  Q_OBJECT

 public:
  explicit VRZMainPlayer(QWidget* parent = nullptr);
  ~VRZMainPlayer();

  void SetAVManager(AVBased::IAVManager* manager);  // once
  void SetSkinPath(const QString& skin);

  bool SetSourceItem(IRZPlaySourceItem* item, IRZSourceItem::SourceType type);  // null, e_NoSource: none
  bool ApplyTrimEdited();  // after the item's trims were changed; false: it has none
  void SetEnablePlayer(bool enable);
  bool GetEnablePlayer() const { return m_enabled; }

  void Play();
  void Pause();
  void Stop();
  void SetMute(bool mute) { m_volume.SetMute(mute); }
  bool GetMute() const { return m_volume.GetMute(); }

  void UpdateFramePlayer();    // draws the picture anew
  QRect GetFrameRect() const;  // where in the view it stands
  void ReTranslate();

 protected:
  bool event(QEvent* event) override;

 private slots:
  void on_btnPlay_clicked(bool checked);
  void on_btnStop_clicked();
  void on_btnPreNext_clicked();
  void on_btnNext_clicked();

 private:
  void slot_OnUpdatePlayerTime();
  void UpdateControlElemStates();
  QString FindMissingFile() const;

  const std::unique_ptr<Ui_VRZMainPlayer> m_ui;
  std::unique_ptr<CEditProcessors> m_processors;
  CSeeker m_seeker;
  CVolumeControls m_volume;
  QTimer m_update;
  const IRZVideoEditInfo* m_film = nullptr;  // only of a film
  bool m_enabled = false;
};
