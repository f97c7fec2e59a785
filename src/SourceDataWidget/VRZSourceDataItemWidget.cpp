#include "SourceDataWidget/VRZSourceDataItemWidget.h"

#include <QApplication>
#include <QFileInfo>
#include <QMouseEvent>
#include <QPainter>
#include <QStyleOption>
#include <utility>

#include "QtBased/DevUtils/Pictures.h"
#include "QtBased/windows/Skin.h"
#include "ui_VRZSourceDataItemWidget.h"

VRZSourceDataItemWidget::VRZSourceDataItemWidget(QWidget* parent)
    : QWidget(parent), m_ui(new Ui_VRZSourceDataItemWidget) {
  setAttribute(Qt::WA_StyledBackground);
  m_ui->setupUi(this);
  m_thumbnail = new QLabel(m_ui->lblThumbnailBG);
  m_thumbnail->setObjectName("lblThumbnail");
  m_thumbnail->setScaledContents(true);

  // A press on the name chooses the row or drags it, like one beside it.
  m_ui->edtName->setAttribute(Qt::WA_TransparentForMouseEvents);
  m_ui->edtName->installEventFilter(this);
  connect(m_ui->edtName, &QLineEdit::returnPressed, this, [this] { parentWidget()->setFocus(); });

  connect(m_ui->btnExpand, &QToolButton::clicked, this, &VRZSourceDataItemWidget::signal_btnExpand_clicked);
  connect(m_ui->btnImport, &QToolButton::clicked, this, &VRZSourceDataItemWidget::signal_btnImport_clicked);
  connect(m_ui->btnEdit, &QToolButton::clicked, this, &VRZSourceDataItemWidget::signal_btnEdit_clicked);
  connect(&m_hoverCheck, &QTimer::timeout, this, &VRZSourceDataItemWidget::updateEdtBtnShowState);
}

VRZSourceDataItemWidget::~VRZSourceDataItemWidget() = default;

// ---- What it shows

void VRZSourceDataItemWidget::setType(Type type) {
  constexpr const char* kinds[] = {"title", "video", "photos"};
  if (property("kind") == kinds[type]) return;
  m_type = type;
  setProperty("kind", kinds[type]);
  if (testAttribute(Qt::WA_WState_Polished))
    for (QWidget* part : std::initializer_list<QWidget*>{this, m_thumbnail, m_ui->edtName}) Repolish(part);
  m_ui->lblThumbnailBG->setPixmap(m_grounds[type]);
  m_ui->btnExpand->setVisible(type == e_Title);
  m_ui->btnImport->setVisible(type == e_Title);
  m_ui->lblPicCount->setVisible(type == e_PicGroup);
  m_thumbnail->setVisible(type != e_Title);
  updateEdtBtnShowState();
}

void VRZSourceDataItemWidget::setSourceName(const QString& name) {
  m_name = name;
  if (m_ui->edtName->hasFocus()) return;  // the user is typing another one
  m_ui->edtName->setText(name);
  m_ui->edtName->setCursorPosition(0);
}

void VRZSourceDataItemWidget::setSourceDuration(const QString& duration) {
  m_ui->lblDuration->setText(duration);
}

void VRZSourceDataItemWidget::setPicGroupCount(int count) {
  m_count = count;
  m_ui->lblPicCount->setText(tr("%1Pictures", "%1张图片").arg(count));
}

void VRZSourceDataItemWidget::setThumbnailPath(const QString& path) {
  if (m_type == e_Title) return;
  const QDateTime time = QFileInfo(path).lastModified();
  if (path == m_thumbnailPath && time == m_thumbnailTime) return;
  m_thumbnailPath = path;
  m_thumbnailTime = time;

  // Whole and in the middle of its place, in twice the size for dense screens.
  m_thumbnail->ensurePolished();
  QPixmap place(m_thumbnail->size() * 2);
  place.fill(Qt::transparent);
  const QPixmap picture(path);
  const QRect whole = FitIntoBox(picture.size(), place.size());
  QPainter(&place).drawPixmap(whole.topLeft(),
                              picture.scaled(whole.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
  m_thumbnail->setPixmap(place);
}

void VRZSourceDataItemWidget::setGround(Type type, const QPixmap& ground) {
  m_grounds[type] = ground;
  if (type == m_type) m_ui->lblThumbnailBG->setPixmap(ground);
}

void VRZSourceDataItemWidget::setExpandState(bool expanded) { m_ui->btnExpand->setChecked(expanded); }

void VRZSourceDataItemWidget::setSeleted(bool selected) {
  m_selected = selected;
  updateEdtBtnShowState();
}

// A menu or a dialog that opens under the pointer keeps the row from hearing that the pointer has left:
// so it keeps looking for itself.
void VRZSourceDataItemWidget::updateEdtBtnShowState() {
  const bool hovered = underMouse() && rect().contains(mapFromGlobal(QCursor::pos()));
  m_ui->btnEdit->setVisible(m_type != e_Title && (m_selected || hovered));
  if (hovered)
    m_hoverCheck.start(200);
  else
    m_hoverCheck.stop();
}

// A name that is too long ends in dots, until it is edited. False: the field draws itself.
bool VRZSourceDataItemWidget::drawCutName() {
  QLineEdit* name = m_ui->edtName;
  QStyleOptionFrame look;
  look.initFrom(name);
  // The field keeps two pixels free at each side.
  const QRect room =
      name->style()->subElementRect(QStyle::SE_LineEditContents, &look, name).adjusted(2, 0, -2, 0);
  const QString cut = name->fontMetrics().elidedText(name->text(), Qt::ElideRight, room.width());
  if (name->hasFocus() || cut == name->text()) return false;
  QPainter(name).drawText(room, Qt::AlignVCenter, cut);
  return true;
}

void VRZSourceDataItemWidget::Retranslate() {
  m_ui->retranslateUi(this);
  setPicGroupCount(m_count);
}

bool VRZSourceDataItemWidget::event(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) Retranslate();
  const bool handled = QWidget::event(event);
  if (event->type() == QEvent::Enter || event->type() == QEvent::Leave) updateEdtBtnShowState();
  return handled;
}

// ---- Renaming: a click on the name

void VRZSourceDataItemWidget::performRenameOption() { m_ui->edtName->setFocus(Qt::OtherFocusReason); }

void VRZSourceDataItemWidget::mousePressEvent(QMouseEvent* event) {
  m_namePressed = event->button() == Qt::LeftButton && event->modifiers() == Qt::NoModifier &&
                  m_ui->edtName->rect().contains(m_ui->edtName->mapFrom(this, event->pos()));
  event->ignore();  // the list's
}

void VRZSourceDataItemWidget::mouseReleaseEvent(QMouseEvent* event) {  // none comes after a drag
  if (std::exchange(m_namePressed, false)) {
    performRenameOption();
    m_nameClicked = event->timestamp();
  }
  event->ignore();
}

void VRZSourceDataItemWidget::mouseDoubleClickEvent(QMouseEvent* event) { event->ignore(); }

// Its first click only opened the field: it is meant for the row.
bool VRZSourceDataItemWidget::openedTheField(const QEvent& doubleClick) const {
  const quint64 time = static_cast<const QMouseEvent&>(doubleClick).timestamp();
  return time - m_nameClicked < static_cast<quint64>(QApplication::doubleClickInterval());
}

// The field has no use for the keys that lead through the list, and passes them on.
void VRZSourceDataItemWidget::endTypingAt(int key) {
  if (key == Qt::Key_Escape) m_ui->edtName->setText(m_name);
  if (key == Qt::Key_Escape || key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_PageUp ||
      key == Qt::Key_PageDown)
    parentWidget()->setFocus();
}

bool VRZSourceDataItemWidget::eventFilter(QObject* watched, QEvent* event) {
  QLineEdit* name = m_ui->edtName;
  if (event->type() == QEvent::Paint) return drawCutName();
  if (event->type() == QEvent::MouseButtonDblClick && openedTheField(*event)) {
    parentWidget()->setFocus();
    event->ignore();  // the row's
    return true;
  }
  if (event->type() == QEvent::FocusIn) {
    name->setAttribute(Qt::WA_TransparentForMouseEvents, false);
    QTimer::singleShot(0, name, [name] {  // after a click has set the cursor
      if (name->hasFocus()) name->selectAll();
    });
  } else if (event->type() == QEvent::KeyPress) {
    endTypingAt(static_cast<QKeyEvent*>(event)->key());
  } else if (event->type() == QEvent::FocusOut &&
             static_cast<QFocusEvent*>(event)->reason() != Qt::PopupFocusReason) {
    name->setAttribute(Qt::WA_TransparentForMouseEvents);
    name->deselect();
    if (name->text() != m_name) emit signal_aboutToChangeName(name->text());
  }
  return QWidget::eventFilter(watched, event);
}
