#include "QtBased/windows/SkinStyle.h"

#include <QDialogButtonBox>
#include <QEvent>
#include <QFileDialog>
#include <QHeaderView>
#include <QLayout>
#include <QTreeView>

#include "QtBased/windows/VBaseDialog.h"

namespace {

// Qt's own file dialog, for desktops that bring none. It measures its columns before it has the skin's font.
void Tidy(QFileDialog* dialog) {
  auto* files = dialog->findChild<QTreeView*>("treeView");
  if (!files) return;
  QHeaderView* columns = files->header();
  columns->setStretchLastSection(false);
  columns->setResizeContentsPrecision(100);
  columns->setSectionResizeMode(QHeaderView::ResizeToContents);
  columns->setSectionResizeMode(0, QHeaderView::Stretch);
  dialog->setOption(QFileDialog::HideNameFilterDetails);
}

// Buttons that lie in the dialog itself, not in a frame that the skin can pad, keep off its edges.
void KeepOffTheEdges(const QDialogButtonBox* buttons) {
  if (buttons->orientation() == Qt::Vertical) return;  // those stand beside fields, in line with them
  const auto* dialog = qobject_cast<VBaseDialog*>(buttons->window());
  const QWidget* ground = dialog ? dialog->getContentWidget() : buttons->window();
  if (buttons->parentWidget() != ground || !ground->layout()) return;
  const QMargins there = ground->layout()->contentsMargins();
  buttons->layout()->setContentsMargins(qMax(0, 16 - there.left()), 12, qMax(0, 16 - there.right()),
                                        qMax(0, 16 - there.bottom()));
}

}  // namespace

SkinStyle::SkinStyle() : QProxyStyle("Fusion") {}

int SkinStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const {
  switch (metric) {
    case PM_LayoutLeftMargin:
    case PM_LayoutTopMargin:
    case PM_LayoutRightMargin:
    case PM_LayoutBottomMargin:
      return 12;
    case PM_LayoutHorizontalSpacing:
    case PM_LayoutVerticalSpacing:
      return 8;
    default:
      return QProxyStyle::pixelMetric(metric, option, widget);
  }
}

int SkinStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                         QStyleHintReturn* result) const {
  switch (hint) {
    case SH_DialogButtonLayout:
      return QDialogButtonBox::GnomeLayout;  // The main button stands at the right.
    case SH_DialogButtonBox_ButtonsHaveIcons:
    case SH_UnderlineShortcut:
      return false;
    default:
      return QProxyStyle::styleHint(hint, option, widget, result);
  }
}

// Every tool bar asks for the sign that there is more of it. Ours never has more, and reading that one
// picture would load the plug-ins of all formats at every start.
QIcon SkinStyle::standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const {
  const bool more = icon == SP_ToolBarHorizontalExtensionButton || icon == SP_ToolBarVerticalExtensionButton;
  return more ? QIcon() : QProxyStyle::standardIcon(icon, option, widget);
}

void SkinStyle::polish(QWidget* widget) {
  QProxyStyle::polish(widget);
  if (qobject_cast<QFileDialog*>(widget)) widget->installEventFilter(this);
  if (const auto* buttons = qobject_cast<QDialogButtonBox*>(widget)) KeepOffTheEdges(buttons);
}

// Only when it is shown has the dialog taken back the columns that it had the last time.
bool SkinStyle::eventFilter(QObject* watched, QEvent* event) {
  if (auto* dialog = qobject_cast<QFileDialog*>(watched); dialog && event->type() == QEvent::Show)
    Tidy(dialog);
  return false;
}
