/*
 * Offers the menu templates and keeps the marked cell in step with the manager's state. It holds
 * no list of its own: signals ask for the templates and the current one, and slots take the
 * answers and later changes. A double click asks the user, then switches through signals and
 * learns of success by slot_MenuStyleChanged being called back. Queries and switches are read
 * right after the emit, so their receivers must be connected directly.
 */
#include "MenuEditWidget/styles/VRZMenuStyleWidget.h"

#include <QPainter>
#include <QShowEvent>

#include "Components/ScreenPicture.h"
#include "KavroBased/service/Exception.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/DevUtils/Pictures.h"
#include "QtBased/windows/MessageBoxes.h"

void VRZMenuStyleItem::SetStyleInfo(SinglePatternID info) {
  m_info = info;
  set4x3ThumnalpicPath(QString::fromUtf8(info.preview43));
  set16x9ThumnalpicPath(QString::fromUtf8(info.preview169));
}

void VRZMenuStyleItem::set4x3ThumnalpicPath(QString path) { m_preview4x3 = ScreenPicture(path); }

void VRZMenuStyleItem::set16x9ThumnalpicPath(QString path) { m_preview16x9 = ScreenPicture(path); }

// Copies the preview into the cell's data, so it has to be called again after a preview or the
// ratio changes.
void VRZMenuStyleItem::SetDVDFrameRatio(DVDFrameRatio ratio) {
  setData(Qt::DecorationRole, ratio == e_Ratio16x9 ? m_preview16x9 : m_preview4x3);
}

void CRZMenuStyleItemDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                                     const QModelIndex& index) const {
  PaintGround(painter, option);
  // A cell of 88 x 64 leaves a preview of 78 x 56. The name's band is its lowest quarter, starting
  // 42 down and 14 high.
  const QRect preview = option.rect.adjusted(2, 2, -8, -6);
  // Cut, never squeezed, and darker towards the name.
  const auto picture = index.data(Qt::DecorationRole).value<QImage>();
  PaintPicture(painter, preview, picture.copy(FitIntoBox(preview.size(), picture.size())));
  // Clear down to the middle, then darkening to the bottom edge, to keep a light name readable on
  // a bright picture.
  QLinearGradient shade(0, preview.center().y(), 0, preview.bottom());
  shade.setStops({{0, Qt::transparent}, {1, QColor(0, 0, 0, 190)}});
  painter->fillRect(preview, shade);
  const QRect band(preview.left(), preview.top() + preview.height() * 3 / 4, preview.width(),
                   preview.height() / 4);
  painter->fillRect(band, QColor(0, 0, 0, 100));
  painter->drawText(band, Qt::AlignCenter,
                    option.fontMetrics.elidedText(index.data().toString(), Qt::ElideRight, band.width()));
}

VRZMenuStyleWidget::VRZMenuStyleWidget(QWidget* parent)
    : VStyleStrip(parent, new CRZMenuStyleItemDelegate, {88, 64}) {
  connect(this, &QTableWidget::itemDoubleClicked, this, &VRZMenuStyleWidget::slot_itemDoubleClicked);
}

void VRZMenuStyleWidget::showEvent(QShowEvent* event) {
  VStyleStrip::showEvent(event);
  if (event->spontaneous()) return;  // back from being minimised, it stands as it was left
  // The list comes first, since the marking at the end looks for the current template among the
  // cells.
  emit signal_queryStyleList();
  emit signal_queryEnableMenuState(m_menusOn);
  // If nobody answers, no template counts as current, rather than one from an earlier showing.
  m_current = nullptr;
  emit signal_queryCurStyle(&m_current);
  updateItemSeletion();
}

void VRZMenuStyleWidget::slot_refreshStyleList(SinglePatternIDList_t templates) {
  Clear();
  for (const SinglePatternID& info : templates) {
    auto* cell = new VRZMenuStyleItem;
    cell->SetStyleInfo(info);
    cell->setText(QString::fromLatin1(info.name));
    Append(cell);
  }
  // It gets no SetStyleInfo, so its id stays null; that is how the marking and the double click
  // recognise it.
  auto* none = new VRZMenuStyleItem;
  none->set4x3ThumnalpicPath(m_noMenu4x3);
  none->set16x9ThumnalpicPath(m_noMenu16x9);
  none->setText(tr("No Menu", "无菜单"));
  Append(none);
  // The new cells have loaded both previews but show neither until the ratio picks one.
  slot_DVDRatioChanged(m_ratio);
}

void VRZMenuStyleWidget::slot_DVDRatioChanged(DVDFrameRatio ratio) {
  m_ratio = ratio;
  for (int i = 0; i < columnCount(); ++i) Cell(i)->SetDVDFrameRatio(ratio);
}

void VRZMenuStyleWidget::slot_MenuStyleChanged(SinglePatternID* current) {
  m_current = current;
  updateItemSeletion();
}

void VRZMenuStyleWidget::slot_EnalbeMenuStateChanged(bool on) {
  m_menusOn = on;
  updateItemSeletion();
}

void VRZMenuStyleWidget::updateItemSeletion() {
  // Menus are on but no template is known, so there is no id to compare and the marking stays
  // where it is.
  if (m_menusOn && !m_current) return;
  // Ids are compared by their text, not by address. With menus off the id sought is null, which
  // qstrcmp finds equal only to another null: the "No Menu" cell.
  for (int i = 0; i < columnCount(); ++i)
    if (qstrcmp(Cell(i)->GetStyleInfo()->id, m_menusOn ? m_current->id : nullptr) == 0)
      return setCurrentCell(0, i, QItemSelectionModel::ClearAndSelect);
}

void VRZMenuStyleWidget::slot_itemDoubleClicked(QTableWidgetItem* cell) {
  const SinglePatternID chosen = *static_cast<VRZMenuStyleItem*>(cell)->GetStyleInfo();  // the cell may go
  const bool agreed = ExecVarAttrConfirmMessageBox(
      STR_VARIABLECONFG_NAME_CONFIRM_CHANGE_MENU_TEMPLATE,
      STR_VARIABLECONFG_NAME_SHOW_CONFIRM_CHANGE_MENU_TEMPLATE_MSGBOX,
      tr("Change Menu Template,the custom menu item will be restored to default values, are you sure to "
         "continue?",
         "切换菜单模板会导致自定义菜单元件恢复至默认值，你确定要继续吗"),
      QDialogButtonBox::Yes, QDialogButtonBox::No, QMessageBox::Warning, QDialogButtonBox::No);
  // Three outcomes: a refusal puts the marking back, a template with an id is switched to, and "No
  // Menu" merely turns the menus off.
  if (!agreed)
    updateItemSeletion();  // the click has moved it
  else if (chosen.id)
    SwitchTo(chosen);
  else
    emit signal_setEnableMenus(false);
}

// Switches to the template, or goes back to the state before and tells the user why. m_current is
// the sign of success: it is emptied first, and only slot_MenuStyleChanged fills it during the
// switch.
void VRZMenuStyleWidget::SwitchTo(const SinglePatternID& chosen) {
  // Kept now, because turning the menus on may come back through slot_EnalbeMenuStateChanged and
  // overwrite m_menusOn.
  const bool wereOn = m_menusOn;
  emit signal_setEnableMenus(true);
  const SinglePatternID* before = std::exchange(m_current, nullptr);
  emit signal_switchStyle(chosen);
  if (m_current) return;

  // Fetched before the old template is loaded again, so that the message tells of the failed one.
  const QString reason = QString::fromUtf8(GetKavroException()->GetExceptionMsg());
  // The answer to this switch also sets m_current again and marks the old cell. Without an earlier
  // template, only the menus' state is put back.
  if (before) emit signal_switchStyle(*before);
  emit signal_setEnableMenus(wereOn);
  ExecWarningMessageBox(window(), tr("The template \"%1\" can't be loaded: %2", "无法加载模板“%1”：%2")
                                      .arg(QString::fromLatin1(chosen.name), reason));
}
