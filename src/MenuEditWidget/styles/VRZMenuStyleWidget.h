#pragma once

#include "MenuEditWidget/styles/VStyleStrip.h"
#include "ProjectData/ItemInterfaces.h"
#include "ProjectMgr/CRZMenuStyleMgr.h"

// A template in the strip, or "No Menu", whose record has no id.
class VRZMenuStyleItem final : public QTableWidgetItem {
 public:
  void SetStyleInfo(SinglePatternID info);  // reads its previews
  const SinglePatternID* GetStyleInfo() const { return &m_info; }
  void set4x3ThumnalpicPath(QString path);
  void set16x9ThumnalpicPath(QString path);
  void SetDVDFrameRatio(DVDFrameRatio ratio);  // shows that preview

 private:
  SinglePatternID m_info{nullptr, nullptr, nullptr, nullptr};
  QImage m_preview4x3, m_preview16x9;
};

class CRZMenuStyleItemDelegate final : public CStripDelegate {
 public:
  void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
};

// The menu templates, and "No Menu" after them. A double click changes to one, once the user has agreed to
// lose what was changed on the pages. Whenever it is shown, it asks what there is and which one is in use.
class VRZMenuStyleWidget final : public VStyleStrip {
  Q_OBJECT

 public:
  explicit VRZMenuStyleWidget(QWidget* parent = nullptr);

  // These count from the next filling on.
  void SetNoMenu4x3BGPicPath(QString path) { m_noMenu4x3 = path; }
  void SetNoMenu16x9BGPicPath(QString path) { m_noMenu16x9 = path; }

  void updateItemSeletion();

 public slots:
  void slot_refreshStyleList(SinglePatternIDList_t templates);
  void slot_SetDVDRatio(DVDFrameRatio ratio) { m_ratio = ratio; }  // likewise
  void slot_DVDRatioChanged(DVDFrameRatio ratio);
  void slot_MenuStyleChanged(SinglePatternID* current);
  void slot_EnalbeMenuStateChanged(bool on);
  void slot_itemDoubleClicked(QTableWidgetItem* cell);

 signals:
  void signal_queryStyleList();  // answered by slot_refreshStyleList
  void signal_queryEnableMenuState(bool& on);
  void signal_queryCurStyle(SinglePatternID** current);
  void signal_switchStyle(const SinglePatternID& id);  // answered by slot_MenuStyleChanged, unless it fails
  void signal_setEnableMenus(bool on);

 protected:
  void showEvent(QShowEvent* event) override;

 private:
  VRZMenuStyleItem* Cell(int column) const { return static_cast<VRZMenuStyleItem*>(item(0, column)); }
  void SwitchTo(const SinglePatternID& chosen);

  DVDFrameRatio m_ratio = e_Ratio4x3;
  SinglePatternID* m_current = nullptr;  // in the manager's list
  bool m_menusOn = true;
  QString m_noMenu4x3, m_noMenu16x9;
};
