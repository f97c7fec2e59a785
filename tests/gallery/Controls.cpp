/*
 * Builds a sheet with one row for each kind of control and one column for each state, and larger
 * samples below it. The constructor hands addRow a list of states and a function that makes the
 * control, so every cell gets a widget of its own. Pressed, checked and disabled are set at once,
 * while controls to be hovered or focused are only noted in two lists. showStates works through
 * those lists, so it has to run once the window is shown and active.
 */
#include "gallery/Controls.h"

#include <QAbstractButton>
#include <QApplication>
#include <QCheckBox>
#include <QGroupBox>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QMouseEvent>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QTabBar>
#include <QTextEdit>
#include <QTimeEdit>
#include <QTreeWidget>

#include "QtBased/widgets/ColorListEditor.h"
#include "QtBased/widgets/VPlayerSlider.h"
#include "QtBased/widgets/VRZEstimateBar.h"
#include "QtBased/widgets/VRZLabelButton.h"
#include "QtBased/widgets/VRZVideoTrimBar.h"

namespace {

// Picture buttons get their picture from the window they stand in.
class VRZMainPlayer : public QFrame {
  Q_OBJECT
};
class RZMainWindow : public QFrame {
  Q_OBJECT
};

// Returns the frame and not the button, so the caller has to look inside for the control. addRow
// does that with findChild.
template <class Window, class Button>
QWidget* standingIn(Button* button, const char* name) {
  auto* window = new Window;
  window->setStyleSheet(QString(".%1 { background:transparent }").arg(window->metaObject()->className()));
  button->setObjectName(name);
  button->setCheckable(true);
  auto* layout = new QHBoxLayout(window);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(button);
  return window;
}

template <class Button>
QWidget* withText(const QString& text) {
  auto* button = new Button;
  button->setText(text);
  return button;
}

QLabel* heading(const QString& text) {
  auto* label = new QLabel(text);
  label->setStyleSheet("font-size:14px; font-weight:500; padding-top:12px");
  return label;
}

}  // namespace

Controls::Controls() : grid_(new QGridLayout), below_(new QVBoxLayout) {
  setWindowTitle("Controls");
  // A plain QWidget subclass doesn't paint the background of a style sheet without this attribute.
  setAttribute(Qt::WA_StyledBackground);
  setStyleSheet("Controls { background:#16181B }");
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(32, 24, 32, 24);
  layout->addWidget(heading("Controls and their states"));
  layout->addLayout(grid_);
  layout->addLayout(below_);
  grid_->setHorizontalSpacing(24);
  grid_->setVerticalSpacing(10);
  // Column 0 is left for the names of the rows. The texts must keep the order of the State enum,
  // because addRow places a cell at 1 + state: e_Focus is 4 and lands in column 5, under "focus".
  int column = 0;
  for (const char* state : {"normal", "hover", "pressed", "checked", "focus", "disabled"})
    grid_->addWidget(new QLabel(state), 0, ++column);

  // A state that is missing from a list leaves its cell empty. Pressed and checked belong only in
  // the lists of rows whose control is a QAbstractButton, since addRow calls button methods for
  // them.
  const QList<State> button = {e_Normal, e_Hover, e_Pressed, e_Focus, e_Disabled};
  const QList<State> toggle = {e_Normal, e_Hover, e_Pressed, e_Checked, e_Focus, e_Disabled};
  const QList<State> box = {e_Normal, e_Hover, e_Checked, e_Focus, e_Disabled};
  const QList<State> field = {e_Normal, e_Hover, e_Focus, e_Disabled};
  addRow("Main button", button, [] {
    auto* made = new QPushButton(tr("OK", "确定"));
    made->setAutoDefault(false);
    made->setDefault(true);
    return made;
  });
  addRow("Button", button, [] { return withText<QPushButton>(tr("Cancel", "取消")); });
  addRow("Tool button", button, [] { return withText<QToolButton>(tr("Reset", "重置")); });
  addRow("Icon button", toggle, [] { return standingIn<VRZMainPlayer>(new QToolButton, "btnPlay"); });
  addRow("Page tab", toggle, [] {
    auto* made = new VRZLabelButton;
    made->setLabelText(tr("Menu", "菜单"));
    return standingIn<RZMainWindow>(made, "btnMenuPage");
  });
  addRow("Text field", field, [] { return withText<QLineEdit>(tr("Cabins at Reine", "雷讷的小屋")); });
  addRow("Number", field, [] { return new QSpinBox; });
  addRow("Time", field, [] { return new QTimeEdit; });
  addRow("List box", field, [] {
    auto* made = new QComboBox;
    made->addItem(tr("High Quality", "高质量"));
    return made;
  });
  addRow("Colours", field, [] { return new ColorListEditor; });
  addRow("Check box", box, [] { return withText<QCheckBox>(tr("Loop", "循环")); });
  addRow("Radio button", box, [] { return withText<QRadioButton>(tr("Stereo", "立体声")); });
  addRow("Slider", field, [] {
    auto* made = new VPlayerSlider;
    made->setOrientation(Qt::Horizontal);
    made->setValue(4500);
    return made;
  });
  addRow("Trim bar", {e_Normal, e_Focus}, [] {
    auto* made = new VRZVideoTrimBar;
    made->setOrientation(Qt::Horizontal);
    made->setFixedWidth(160);
    made->SetTrimStartPercent(0.2);
    made->setSliderPosition(5000);
    return made;
  });
  addTrimBars();
  addSizeBars();
  addLists();
}

void Controls::addRow(const QString& name, const QList<State>& states, const Make& make) {
  // The state names fill row 0, so the first call gets row 1 and each later call the row after the
  // last.
  const int row = grid_->rowCount();
  grid_->addWidget(new QLabel(name), row, 0);
  for (const State state : states) {
    QWidget* cell = make();
    // A control that stands in a frame is found here as a QToolButton child and takes the state
    // itself. Otherwise the made widget is the control.
    auto* inner = cell->findChild<QToolButton*>();
    QWidget* control = inner ? inner : cell;
    auto* button = qobject_cast<QAbstractButton*>(control);
    if (state == e_Hover) hovered_ << control;
    if (state == e_Pressed) button->setDown(true);
    if (state == e_Checked) {
      // Qt ignores setChecked on a button that isn't checkable, so this has to come first.
      button->setCheckable(true);
      button->setChecked(true);
    }
    if (state == e_Focus) focused_ << control;
    if (state == e_Disabled) control->setEnabled(false);
    grid_->addWidget(cell, row, 1 + state, Qt::AlignLeft | Qt::AlignVCenter);
  }
}

void Controls::showStates() {
  // The exchange empties the list as it is read, so a second call finds nothing left to do. For
  // the focus column this matters, as its controls have by then been replaced and hidden.
  for (QWidget* control : std::exchange(hovered_, {})) {
    const QPointF centre = control->rect().center(), screen = control->mapToGlobal(centre);
    QHoverEvent hover(QEvent::HoverMove, centre, screen, QPointF());
    QMouseEvent move(QEvent::MouseMove, centre, screen, Qt::NoButton, Qt::NoButton, {});
    // The attribute makes style options report the mouse as over the widget. The two events are
    // for widgets that follow the pointer themselves.
    control->setAttribute(Qt::WA_UnderMouse);
    QApplication::sendEvent(control, &hover);
    QApplication::sendEvent(control, &move);
  }
  for (QWidget* control : std::exchange(focused_, {})) {
    control->setFocus();
    auto* picture = new QLabel;
    // Grabs that part of the sheet rather than the control alone, so the background behind it is
    // in the picture too.
    picture->setPixmap(grab(QRect(control->mapTo(this, QPoint()), control->size())));
    // The grid holds the direct child of the sheet. For a text field that is the control, for the
    // icon button it is the frame around it.
    QWidget* cell = control->parentWidget() == this ? control : control->parentWidget();
    // replaceWidget hands back the old layout item, which the caller must delete. The widget in it
    // isn't deleted and remains a child of the sheet, hence the hide.
    delete grid_->replaceWidget(cell, picture);
    cell->hide();
    // Without this the label would be shown only by a queued call, too late for a grab made right
    // after showStates.
    picture->show();
  }
  // Hiding a focused control passes the focus on to another one. The sheet takes it, so that no
  // live control is drawn with it.
  setFocus();
}

void Controls::addTrimBars() {
  below_->addWidget(heading("Trim bar"));
  auto* row = new QHBoxLayout;
  below_->addLayout(row);
  // The first entry fixes the type and the braced ones are converted to it. The bars show the
  // whole range, a cut from 15 to 75 percent, and the whole range with setDrawClip off.
  for (const auto& [start, end, handles] :
       {std::tuple(0.0, 1.0, true), {0.15, 0.75, true}, {0.0, 1.0, false}}) {
    auto* bar = new VRZVideoTrimBar;
    bar->setOrientation(Qt::Horizontal);
    bar->SetTrimStartPercent(start);
    bar->SetTrimEndPercent(end);
    bar->setDrawClip(handles);
    bar->setSliderPosition(4000);
    row->addWidget(bar);
  }
}

void Controls::addSizeBars() {
  below_->addWidget(heading("Size bar"));
  // The suffix makes the second member a long long; 2,390,000,000 is already more than a 32-bit
  // int can hold.
  for (const auto& [ratio, bytes] : {std::pair(0.5, 2'390'000'000ll), {1.0, 9'800'000'000ll}}) {
    auto* bar = new VRZEstimateBar;
    bar->setFixedWidth(721);
    bar->SetPixInterval(14);
    bar->setRatio(ratio);
    bar->updateEstimateSize(bytes);
    below_->addWidget(bar);
  }
}

void Controls::addLists() {
  below_->addWidget(heading("Lists, groups, tabs, menus"));
  auto* row = new QHBoxLayout;
  row->setSpacing(24);
  below_->addLayout(row);

  auto* list = new QListWidget;
  for (int i = 1; i < 12; ++i) list->addItem(tr("Chapter %1", "章节 %1").arg(i));
  // Rows count from 0, so this selects "Chapter 2".
  list->setCurrentRow(1);
  auto* tree = new QTreeWidget;
  tree->setHeaderHidden(true);
  auto* title = new QTreeWidgetItem(tree, {tr("Title Page %1", "标题页 %1").arg(1)});
  for (int i = 1; i < 4; ++i) new QTreeWidgetItem(title, {tr("Chapter %1", "章节 %1").arg(i)});
  // Comes after the children are added, since it expands the items that exist at the time.
  tree->expandAll();
  tree->setCurrentItem(title->child(0));

  auto* group = new QGroupBox(tr("Video settings", "视频设置"));
  auto* inside = new QVBoxLayout(group);
  auto* tabs = new QTabBar;
  tabs->addTab(tr("Trim", "修剪"));
  tabs->addTab(tr("Effect", "特效"));
  auto* progress = new QProgressBar;
  progress->setValue(62);
  auto* text = new QTextEdit(tr("Nine days on the islands", "岛上九日"));
  text->setMaximumHeight(60);
  inside->addWidget(tabs);
  inside->addWidget(text);
  inside->addWidget(progress);

  // A menu is a popup window of its own and can't stand in the row, so it is drawn into a label
  // and never shown.
  QMenu menu;
  menu.addAction(tr("Play", "播放"));
  menu.setActiveAction(menu.addAction(tr("Edit", "编辑")));
  menu.addSeparator();
  menu.addAction(tr("Delete", "删除"))->setEnabled(false);
  auto* picture = new QLabel;
  // Applies the style first, so that adjustSize measures with the fonts and padding of the skin.
  menu.ensurePolished();
  menu.adjustSize();
  picture->setPixmap(menu.grab());

  // The four pointers have different types, so the list must name the common base.
  for (QWidget* each : std::initializer_list<QWidget*>{list, tree, group, picture}) {
    each->setFixedHeight(150);
    row->addWidget(each);
  }
}

#include "Controls.moc"
