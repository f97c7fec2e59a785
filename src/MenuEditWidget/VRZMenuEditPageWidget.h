#pragma once

#include <QWidget>
#include <memory>

#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectMgr/CRZMenuStyleMgr.h"

class QToolButton;
class Ui_VRZMenuEditPageWidget;
class VRZButtonStyleWidget;
class VRZMenuEditWidget;
class VRZMenuStructWidget;
class VRZMenuStyleWidget;

// The Menu page: the page editor, below it the templates and the styles for the selected button, beside it
// the structure of the menu.
class VRZMenuEditPageWidget final : public QWidget {
  Q_OBJECT

 public:
  explicit VRZMenuEditPageWidget(QWidget* parent = nullptr);
  ~VRZMenuEditPageWidget();

  VRZMenuEditWidget* GetMenuEditWidget() const;
  VRZMenuStyleWidget* GetMenuStyleWidget() const;
  VRZButtonStyleWidget* GetButtonStyleWidget() const;
  VRZMenuStructWidget* GetMenuStructWidget() const;

  void ShowMenuEditPage();  // whenever the user comes to it
  void Retranslate();

 public slots:
  void slot_EnableBtnStyle(e_ButtonClass ofClass, e_ButtonFunction function);
  void on_btnDownTemplate_clicked();

 signals:
  void signal_querySwitchBtnStyleList(CRZSwithBtnStyleList_t& styles, e_ButtonFunction function);
  void signal_queryThumbnailBtnStyleList(CRZThumbnailBtnStyleList_t& styles);

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;
  void changeEvent(QEvent* event) override;
  void focusInEvent(QFocusEvent* event) override;
  void hideEvent(QHideEvent* event) override;

 private:
  const std::unique_ptr<Ui_VRZMenuEditPageWidget> m_ui;
  QToolButton* const m_moreTemplates;  // floats over the row of tabs
};
