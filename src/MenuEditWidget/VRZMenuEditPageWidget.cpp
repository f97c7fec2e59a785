/*
 * Joins the page editor, the style tabs and the menu structure into one page. When the editor
 * reports which class of button is selected, slot_EnableBtnStyle asks for the matching styles
 * through a signal and shows them in a tab, or takes that tab away. A style chosen there goes
 * straight back to the editor. The font panel is hidden when the keyboard goes to the structure or
 * the tabs, and when the page itself gets the focus or is hidden.
 */
#include "MenuEditWidget/VRZMenuEditPageWidget.h"

#include <QDesktopServices>
#include <QToolButton>
#include <QUrl>

#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppFixedInfo.h"
#include "ui_VRZMenuEditPageWidget.h"

VRZMenuEditPageWidget::VRZMenuEditPageWidget(QWidget* parent)
    : QWidget(parent), m_ui(new Ui_VRZMenuEditPageWidget), m_moreTemplates(new QToolButton(this)) {
  m_moreTemplates->setObjectName("btnDownTemplate");  // before the form connects slots by name
  m_ui->setupUi(this);
  // The tab widget exists only after setupUi, so the button starts as a child of the page and is
  // handed over here.
  m_moreTemplates->setParent(m_ui->wMenuStyle);
  m_ui->wMenuStructure->installEventFilter(this);
  m_ui->wMenuStyle->installEventFilter(this);
  m_ui->wMenuStyle->focusProxy()->installEventFilter(this);  // its row of tabs, which gets the keyboard
  connect(m_ui->wMenuEditor, &VRZMenuEditWidget::signal_EnableBtnStyle, this,
          &VRZMenuEditPageWidget::slot_EnableBtnStyle);
  connect(m_ui->tbButtonStyle, &VRZButtonStyleWidget::signal_changeSwitchBtnStyle, m_ui->wMenuEditor,
          &VRZMenuEditWidget::slot_changeSwitchBtnStyle);
  connect(m_ui->tbButtonStyle, &VRZButtonStyleWidget::signal_changeThumbnailBtnStyle, m_ui->wMenuEditor,
          &VRZMenuEditWidget::slot_changeThumbnailBtnStyle);
  // Starts without the tab for button styles. That path returns early, so the texts are set
  // separately below.
  slot_EnableBtnStyle(e_NoButtonClass, e_NoFunction);
  Retranslate();
}

VRZMenuEditPageWidget::~VRZMenuEditPageWidget() = default;

VRZMenuEditWidget* VRZMenuEditPageWidget::GetMenuEditWidget() const { return m_ui->wMenuEditor; }

VRZMenuStyleWidget* VRZMenuEditPageWidget::GetMenuStyleWidget() const { return m_ui->tbMenuStyle; }

VRZButtonStyleWidget* VRZMenuEditPageWidget::GetButtonStyleWidget() const { return m_ui->tbButtonStyle; }

VRZMenuStructWidget* VRZMenuEditPageWidget::GetMenuStructWidget() const { return m_ui->wMenuStructure; }

void VRZMenuEditPageWidget::ShowMenuEditPage() { m_ui->wMenuEditor->ShowMenuEditWidget(); }

void VRZMenuEditPageWidget::slot_EnableBtnStyle(e_ButtonClass ofClass, e_ButtonFunction function) {
  QTabWidget* tabs = m_ui->wMenuStyle;
  VRZButtonStyleWidget* strip = m_ui->tbButtonStyle;
  // removeTab doesn't delete the widget, so the strip can be added again; if it has no tab, the
  // index is -1 and nothing happens.
  tabs->removeTab(tabs->indexOf(strip));  // it is filled by being shown again
  if (ofClass == e_PlainButtonClass) {
    CRZSwithBtnStyleList_t styles;
    // The list is filled by reference and used right after the emit, so the receiver must be
    // connected directly.
    emit signal_querySwitchBtnStyleList(styles, function);
    strip->SetSwitchButtonStyleList(styles, function);
  } else if (ofClass == e_ThumbnailButtonClass) {
    CRZThumbnailBtnStyleList_t styles;
    emit signal_queryThumbnailBtnStyleList(styles);
    strip->SetThumbnailButtonStyleList(styles);
  } else {
    return;
  }
  // Added without a title: Retranslate names it by the class of button the strip now holds, so the
  // strip has to be filled before.
  tabs->setCurrentIndex(tabs->addTab(strip, {}));
  Retranslate();
}

void VRZMenuEditPageWidget::on_btnDownTemplate_clicked() {
  QDesktopServices::openUrl(
      CAppFixedInfo::GetInstance()->GetInfoValue(FIXED_INFO_FREE_DVD_TEMPLATE_URL).toString());
}

void VRZMenuEditPageWidget::Retranslate() {
  m_ui->retranslateUi(this);
  m_moreTemplates->setToolTip(tr("Get More Template", "获取更多模板"));
  const bool frames = m_ui->tbButtonStyle->GetCurButtonClass() == e_ThumbnailButtonClass;
  m_ui->wMenuStyle->setTabText(m_ui->wMenuStyle->indexOf(m_ui->tbButtonStyle),
                               frames ? tr("Frame", "边框") : tr("Button", "按钮"));
}

bool VRZMenuEditPageWidget::eventFilter(QObject* watched, QEvent* event) {
  // Applies to each of the watched widgets, whereas the resize below matters only for the tabs.
  if (event->type() == QEvent::FocusIn) m_ui->wMenuEditor->hideFontDialog();
  if (event->type() == QEvent::Resize && watched == m_ui->wMenuStyle) {
    m_moreTemplates->adjustSize();
    // Six pixels from the right edge: tabs 400 wide and a button 80 wide give x = 314.
    m_moreTemplates->move(m_ui->wMenuStyle->width() - m_moreTemplates->width() - 6, 2);
  }
  // The base class returns false, so the watched widget still gets the event.
  return QWidget::eventFilter(watched, event);
}

void VRZMenuEditPageWidget::changeEvent(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) Retranslate();
  QWidget::changeEvent(event);
}

void VRZMenuEditPageWidget::focusInEvent(QFocusEvent* event) {
  QWidget::focusInEvent(event);
  m_ui->wMenuEditor->hideFontDialog();
}

void VRZMenuEditPageWidget::hideEvent(QHideEvent* event) {
  QWidget::hideEvent(event);
  m_ui->wMenuEditor->hideFontDialog();
}
