/*
 * Shows one menu page as a graphics scene and keeps it fitted to the widget. Everything on the
 * page hangs below m_ground: ShowGround clears it and sets size and picture, then
 * UpdateMenuContent adds an item for each visible element, or ShowNoMenuBG puts a notice there
 * instead. m_ratio decides the page's size and the shape of the view, so it has to be set before
 * the ground is shown. KeepInReach limits where items can be put, in page units, while
 * updateGraphicScale turns page units into pixels.
 */
#include "MenuEditWidget/VRZMenuEditWidget.h"

#include <QEvent>
#include <QGraphicsView>
#include <algorithm>
#include <cmath>

#include "Components/VRZMenuBGItem.h"
#include "KavroBased/service/Guard.h"
#include "MenuEditWidget/VMenuEditToolBar.h"
#include "MenuEditWidget/VRZFontDlg.h"
#include "MenuEditWidget/items/VRZMenuEditScene.h"
#include "MenuEditWidget/items/VRZMenuPicItem.h"
#include "MenuEditWidget/items/VRZMenuTextItem.h"
#include "ProjectData/DiscFrame.h"
#include "ProjectData/menu/CRZMenuDecoration.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/windows/MessageBoxes.h"

VRZMenuEditWidget::VRZMenuEditWidget(QWidget* parent)
    : QFrame(parent),
      m_view(new QGraphicsView(this)),
      m_scene(new VRZMenuEditScene(m_view)),
      m_ground(new VRZMenuBGItem),
      m_toolBar(new VMenuEditToolBar(this)),
      m_fontPanel(new VRZFontDlg(this)) {
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
  m_view->setFrameShape(NoFrame);
  m_view->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  m_view->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  m_view->setRenderHints(QPainter::SmoothPixmapTransform);
  m_view->setViewportUpdateMode(QGraphicsView::FullViewportUpdate);  // handles and letters reach out of items
  m_view->setScene(m_scene);
  setFocusProxy(m_view);  // a click on the font panel ends here, and must leave the keyboard to the text
  m_scene->setBackgroundBrush(Qt::black);
  // From here on the scene owns the ground, and with it whatever is put on the ground.
  m_scene->addItem(m_ground);
  connect(m_scene, &QGraphicsScene::selectionChanged, this, &VRZMenuEditWidget::slot_scene_selectionChanged);
  initToolBar();
  initFontDialog();
}

// The items go while there still is an editor to hear of it.
VRZMenuEditWidget::~VRZMenuEditWidget() {
  // Clearing below changes the selection, and slot_scene_selectionChanged must not run while the
  // editor is being taken down.
  m_scene->disconnect(this);
  ClearAllViewElems();
}

void VRZMenuEditWidget::initToolBar() {
  using Tools = VMenuEditToolBar;
  using Editor = VRZMenuEditWidget;
  connect(m_toolBar, &Tools::signal_AddText, this, &Editor::slot_AddText);
  connect(m_toolBar, &Tools::signal_EditBGMusic, this, &Editor::slot_EditBGMusic);
  connect(m_toolBar, &Tools::signal_EditBGFrame, this, &Editor::slot_EditBGFrame);
  connect(m_toolBar, &Tools::signal_CustomizeThumbnail, this, &Editor::slot_CustomizeThumbnail);
  connect(m_toolBar, &Tools::signal_SwitchRatio, this, &Editor::slot_ChangeDVDRatio);
  connect(m_toolBar, &Tools::signal_queryEnableAddText, this, &Editor::slot_queryEnableAddText);
  connect(m_toolBar, &Tools::signal_queryEnableBGMusic, this, &Editor::slot_queryEnableBGMusic);
  connect(m_toolBar, &Tools::signal_queryEnableBGFrame, this, &Editor::slot_queryEnableBGFrame);
  connect(m_toolBar, &Tools::signal_queryEnableCustomBGThumbnail, this,
          &Editor::slot_queryEnableCustomBGThumbnail);
}

// ---- What is shown

void VRZMenuEditWidget::ShowMenuEditWidget() {
  if (m_menusOn && m_page)
    UpdateMenuContent();
  else
    ShowNoMenuBG();
}

void VRZMenuEditWidget::slot_SetMenuData(CRZMenuItem* page) {
  if (page == m_page) return;
  m_page = page;
  // Without a page there is only the bare ground, with no picture.
  page ? UpdateMenuContent() : ShowGround({});
}

void VRZMenuEditWidget::slot_EnalbeMenuStateChanged(bool on) {
  m_menusOn = on;
  if (on)
    UpdateMenuContent();
  else
    ShowNoMenuBG();
}

void VRZMenuEditWidget::UpdateMenuContent() {
  hideFontDialog();
  if (!m_page) return;
  // Before ShowGround, which takes the page's height from the ratio.
  SetDVDFrameRatio(m_page->GetDVDFrameRatio());
  // The files come first, since the picture paths are read from here on.
  Guard([this] { m_page->RestoreFiles(); });
  ShowGround(m_page->GetBGFrame()->GetViewPicFilePath());
  for (CRZMenuVisibleElem* elem : m_page->GetVisibleElems(CRZMenuVisibleElem::e_AllElems))
    AddVisibleViewItem(elem);
  const auto thumbnails = m_page->GetVisibleElems(CRZMenuVisibleElem::e_Thumbnail);
  if (m_page->GetMenuType() == e_MainMenu && !thumbnails.empty())
    SelectOnly(PicItemOf(*std::ranges::max_element(thumbnails, {}, &CRZMenuVisibleElem::GetLayer)));
}

// The first cast that fits wins, so a type derived from another one in this chain has to be tested
// before it. An element that fits none gets no item.
void VRZMenuEditWidget::AddVisibleViewItem(CRZMenuVisibleElem* elem) {
  if (auto* text = dynamic_cast<CRZMenuText*>(elem)) {
    AddTextItem(text);
  } else if (auto* button = dynamic_cast<CRZMenuTextButton*>(elem)) {
    AddPicItem(elem, {});  // never seen, but moved with the label: the highlight lies there
    // The label lies on the ground, not on the button's item, so it can be dragged itself;
    // StorePlace then moves the button's item by the same distance.
    AddTextItem(button->GetTextItem());
  } else if (const auto* button = dynamic_cast<CRZMenuButton*>(elem)) {
    AddPicItem(elem, button->GetButtonPictures()->GetBGFilePath());
  } else if (const auto* thumbnail = dynamic_cast<CRZMenuThumbnail*>(elem)) {
    AddPicItem(elem, thumbnail->GetBGFilePath());
  } else if (const auto* video = dynamic_cast<CRZMenuDecorationVideo*>(elem)) {
    AddPicItem(elem, video->GetViewPicPath());
  } else if (const auto* picture = dynamic_cast<CRZMenuDecorationPic*>(elem)) {
    VRZMenuPicItem* item = AddPicItem(elem, picture->GetPicFilePath());
    // Here the text becomes a child of the picture's item and follows it without further help.
    if (const auto* withText = dynamic_cast<CRZMenuTextPic*>(elem))
      AddTextItem(withText->GetTextItem(), item);
  }
}

void VRZMenuEditWidget::ShowNoMenuBG() {
  const bool wide = m_ratio == e_Ratio16x9;
  ShowGround(wide ? m_noMenu16x9 : m_noMenu4x3);
  // A child of the ground, so the next ShowGround removes it. It is no VRZMenuTextItem, and the
  // loops over texts pass it by.
  auto* notice = new QGraphicsTextItem(m_ground);
  QFont letters = font();
  letters.setPixelSize(wide ? 11 : 14);
  notice->setFont(letters);
  notice->setDefaultTextColor(Qt::white);
  notice->setPos(wide ? QPoint(100, 120) : QPoint(70, 175));
  // Leaves the same margin on the right as on the left, so the position must be set before: x =
  // 100 gives discWidth - 200.
  notice->setTextWidth(discWidth - 2 * notice->x());
  notice->setPlainText(
      tr("When you use \"No Menu\" style it means that the DVD titles will be played sequentially with a "
         "standard "
         "DVD Player.\nBack to Source page if you'd like to reset first play title.",
         "选择无菜单样式，DVD播放器会顺序播放所有DVD标题。\n需要调整标题顺序请返回源页面。"));
}

// With nothing on it.
void VRZMenuEditWidget::ShowGround(const QString& picture) {
  // Before clearing, because hiding the panel still goes through the text items.
  hideFontDialog();
  ClearAllViewElems();
  const QRectF page(0, 0, discWidth, DiscHeight(m_ratio == e_Ratio16x9));
  m_scene->setSceneRect(page);
  m_ground->setRectF(page);
  m_ground->SetBGPicFilePath(picture);
  // The page may have another size now although the widget hasn't, so no resize event would fit
  // it.
  updateGraphicScale();
}

void VRZMenuEditWidget::ClearAllViewElems() {
  m_scene->clearSelection();  // at once, or what is left of it would be looked at after each item
  // childItems returns a copy, so the loop isn't disturbed as items leave their parent. It holds
  // direct children only; a text on a picture is deleted by its picture.
  qDeleteAll(m_ground->childItems());
}

void VRZMenuEditWidget::Retranslate() {
  // The notice is the only translated text that stays on the scene.
  if (!m_menusOn) ShowNoMenuBG();
}

void VRZMenuEditWidget::changeEvent(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) Retranslate();
  QFrame::changeEvent(event);
}

// What is moved or changes its size leaves a strip where the mouse can take hold of it: on the page, and not
// behind the tool bar.
void VRZMenuEditWidget::KeepInReach(QGraphicsItem* item) {
  if (m_carrying) return;
  // In page units. The tool bar hides this much of a wide page while the window has its first size.
  constexpr double strip = 24, toolsWidth = 50, toolsHeight = 220;
  QRectF reach = m_ground->boundingRect();
  const QRectF place = item->sceneBoundingRect();
  const auto isBesideTools = [&](double y) {
    return std::abs(y - reach.center().y()) < toolsHeight / 2 + strip;
  };
  // Counts only if both edges lie in the band beside the tools, 110 + 24 = 134 to either side of
  // the middle. With the middle at 200 that is 66 to 334: an item from 100 to 160 is kept clear of
  // the bar, while one from 40 to 160 shows enough above it to be grasped.
  if (isBesideTools(place.top()) && isBesideTools(place.bottom())) reach.setLeft(toolsWidth);

  const QRectF own = item->boundingRect();
  // An item smaller than the strip has to stay on the page whole.
  const QSizeF hold = own.size().boundedTo({strip, strip});
  // With a reach of 0 to 700 and an item from 0 to 100 in its own coordinates, x may run from 24 -
  // 100 = -76 to 700 - 24 = 676, so 24 units remain at either end. The item's own edges are used
  // because its rectangle needn't start at 0.
  item->setPos(std::clamp(item->x(), reach.left() + hold.width() - own.right(),
                          reach.right() - hold.width() - own.left()),
               std::clamp(item->y(), reach.top() + hold.height() - own.bottom(),
                          reach.bottom() - hold.height() - own.top()));
}

// ---- The shape of the screen

void VRZMenuEditWidget::SetDVDFrameRatio(DVDFrameRatio ratio) {
  m_ratio = ratio;
  m_toolBar->SetDVDRatio(ratio);
}

void VRZMenuEditWidget::slot_ChangeDVDRatio(DVDFrameRatio ratio) {
  const bool agreed = ExecVarAttrConfirmMessageBox(
      STR_VARIABLECONFG_NAME_CONFIRM_SWITCH_DVDRATIO,
      STR_VARIABLECONFG_NAME_SHOW_CONFIRM_SWITCH_DVDRATIO_MSGBOX,
      tr("Change the aspect ratio,the custom menu item will be restored to default values, are you sure to "
         "continue?",
         "改变显示比例会导致自定义菜单元件恢复至默认值，你确定要继续吗？"),
      QDialogButtonBox::Yes, QDialogButtonBox::No, QMessageBox::Warning, QDialogButtonBox::No);
  // The click has already switched the button, so a refusal sets it back to the ratio still in
  // force.
  if (!agreed) return m_toolBar->SetDVDRatio(m_ratio);
  emit signal_ChangeDVDRatio(ratio);  // which brings the new main page
  SetDVDFrameRatio(ratio);
  // The notice is laid out by ratio, so it is built again after m_ratio has changed.
  if (!m_menusOn) ShowNoMenuBG();
}

// The page fills the view: a wide one, a line short of 16:9, loses a hair at both sides.
void VRZMenuEditWidget::updateGraphicScale() {
  // The largest area of that shape which fits, centred: an editor of 900x600 gives 900x506 for
  // 16:9, with 47 pixels above it, and 800x600 for 4:3, with 50 at the left.
  const QSize screen =
      (m_ratio == e_Ratio4x3 ? QSize(4, 3) : QSize(16, 9)).scaled(size(), Qt::KeepAspectRatio);
  m_view->setGeometry({QPoint((width() - screen.width()) / 2, (height() - screen.height()) / 2), screen});
  const QRectF page = m_ground->boundingRect();
  // A resize can come before the first ShowGround; an empty page would mean dividing by zero.
  if (page.isEmpty() || screen.isEmpty()) return;
  // The larger factor fills both directions and lets the other one overhang: a page of 800x448 in
  // a view of 800x450 is scaled by 1.0045 and loses about 2 pixels at either side.
  const double scale = std::max(screen.width() / page.width(), screen.height() / page.height());
  m_view->setTransform(QTransform::fromScale(scale, scale));
  m_view->centerOn(page.center());
}

void VRZMenuEditWidget::resizeEvent(QResizeEvent* event) {
  QFrame::resizeEvent(event);
  // The view first: the font panel's place is mapped through it.
  updateGraphicScale();
  PlaceFontDialog();
  m_toolBar->ensurePolished();  // the skin has its size
  m_toolBar->move(0, (height() - m_toolBar->height()) / 2);
}
