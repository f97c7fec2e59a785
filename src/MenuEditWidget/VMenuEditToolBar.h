#pragma once

#include <QFrame>
#include <QTimer>
#include <memory>

#include "ProjectData/ItemInterfaces.h"

class Ui_VMenuEditToolBar;

// The tools at the left edge of the page editor. While it is seen, it keeps asking which of them can be used;
// one that nobody answers for is off.
class VMenuEditToolBar final : public QFrame {
  Q_OBJECT

 public:
  explicit VMenuEditToolBar(QWidget* parent);
  ~VMenuEditToolBar();

  void SetDVDRatio(DVDFrameRatio ratio);  // tells nobody
  void Retranslate();

 public slots:
  void slot_timer_trigger();

 signals:
  void signal_AddText();
  void signal_EditBGMusic();
  void signal_EditBGFrame();
  void signal_CustomizeThumbnail();
  void signal_SwitchRatio(DVDFrameRatio ratio);
  void signal_queryEnableAddText(bool& enable);
  void signal_queryEnableBGMusic(bool& enable);
  void signal_queryEnableBGFrame(bool& enable);
  void signal_queryEnableCustomBGThumbnail(bool& enable);

 protected:
  void changeEvent(QEvent* event) override;
  void showEvent(QShowEvent* event) override;
  void hideEvent(QHideEvent* event) override;

 private:
  const std::unique_ptr<Ui_VMenuEditToolBar> m_ui;
  QTimer m_poll;
};
