#pragma once

#include "MenuEditWidget/styles/VStyleStrip.h"
#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectMgr/CRZMenuStyleMgr.h"

// A style in the strip, of the kind that it was given last. Styles are the template manager's.
class VRZButtonStyleItem final : public QTableWidgetItem {
 public:
  e_ButtonClass GetBtnClass() const;
  CRZSwithBtnStyle* GetSwitchBtnStyle() const { return m_switch; }
  void SetSwitchBtnStyle(CRZSwithBtnStyle* style);
  CRZThumbnailBtnStyle* GetThumbnailBtnStyle() const { return m_thumbnail; }
  void SetThumbnailBtnStyle(CRZThumbnailBtnStyle* style);

 private:
  CRZSwithBtnStyle* m_switch = nullptr;
  CRZThumbnailBtnStyle* m_thumbnail = nullptr;
};

class CRZButtonStyleItemDelegate final : public CStripDelegate {
 public:
  void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
};

// The looks that the selected button can have; a double click chooses one. It offers the list that it was
// given last, from the next time on that it is shown.
class VRZButtonStyleWidget final : public VStyleStrip {
  Q_OBJECT

 public:
  explicit VRZButtonStyleWidget(QWidget* parent = nullptr);

  void SetSwitchButtonStyleList(CRZSwithBtnStyleList_t styles, e_ButtonFunction);
  void SetThumbnailButtonStyleList(CRZThumbnailBtnStyleList_t styles);
  e_ButtonClass GetCurButtonClass() const { return m_class; }
  void refreshButtonView();

 public slots:
  void slot_itemDoubleClicked(QTableWidgetItem* cell);

 signals:
  void signal_changeSwitchBtnStyle(DiscPattern::SwitchBtn* style);
  void signal_changeThumbnailBtnStyle(DiscPattern::SonVideoBtn* style);

 protected:
  void showEvent(QShowEvent* event) override;

 private:
  e_ButtonClass m_class = e_NoButtonClass;
  CRZSwithBtnStyleList_t m_switchStyles;
  CRZThumbnailBtnStyleList_t m_thumbnailStyles;
};
