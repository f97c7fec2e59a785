#pragma once

#include <QWidget>
#include <memory>

#include "Preview/dvd/VRZDVDPreviewPlayer.h"

class Ui_VRZDVDPreviewPageWidget;

// The third page: a DVD player that begins anew whenever the user comes here, and stops when they leave.
class VRZDVDPreviewPageWidget final : public QWidget {
  Q_OBJECT

 public:
  explicit VRZDVDPreviewPageWidget(QWidget* parent = nullptr);
  ~VRZDVDPreviewPageWidget();

  // Once, before it is shown. Nothing is owned.
  void SetAVManager(AVBased::IAVManager* manager) { m_player->SetAVManager(manager); }
  void SetSourceData(CRZSourceData* data) { m_player->SetSourceData(data); }
  void SetMenuMgr(CRZMenuMgr* menus) { m_player->SetMenuMgr(menus); }
  void SetOutputMgr(CRZOutputMgr* output) { m_player->SetOutputMgr(output); }
  bool SetWPreviewPlayer(QWidget* player);  // gives it the page's room. False: it is null

  void SetResting(bool resting);  // while the project changes by itself; afterwards the disc begins anew

 public slots:
  void slot_clearAllTitles() { m_player->StopPlay(); }  // lets go of all titles and pages at once

 signals:
  void signal_BeforeHideShowEvent(bool& leaves);  // the page is hidden: does another one take its place?

 protected:
  void showEvent(QShowEvent* event) override;
  void hideEvent(QHideEvent* event) override;

 private:
  const std::unique_ptr<Ui_VRZDVDPreviewPageWidget> m_ui;
  VRZDVDPreviewPlayer* const m_player;
  QTimer m_start;
  bool m_left = true, m_resting = false;
};
