/*
 * Builds a message box from an icon, a caption, rich text, a check box and a row of buttons, and
 * sizes it to what it shows. The setters for texts, parts and size end in fit(), which does
 * nothing while the box is hidden; the Show event calls it again, so they can be used before
 * exec(). exec() fills in a missing title, gives the main button the focus, plays the sound and
 * runs the dialog. A clicked button sets answered_ and closes the box with Accepted or Rejected.
 */
#include "QtBased/windows/VRichMessageBox.h"

#include <QCoreApplication>
#include <QDesktopServices>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QPushButton>
#include <QRegularExpression>
#include <QStyle>
#include <algorithm>
#include <cmath>
#include <memory>

#include "QtBased/windows/NotificationSound.h"

namespace {

constexpr int kMinWidth = 480, kMaxWidth = 560, kMaxTextHeight = 320;

// Ok and Yes thus end in Accepted, while No, Cancel and buttons of other roles, such as Apply, end
// in Rejected.
bool accepts(QDialogButtonBox::ButtonRole role) {
  return role == QDialogButtonBox::AcceptRole || role == QDialogButtonBox::YesRole;
}

// As high as its text, up to a limit; then it scrolls.
class RichText : public QTextBrowser {
 public:
  RichText() {
    document()->setDocumentMargin(0);
    // The browser would otherwise load a clicked link in place of the message; anchorClicked is
    // emitted all the same.
    setOpenLinks(false);
    QSizePolicy policy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
  }
  QSize sizeHint() const override { return {kMinWidth, heightForWidth(kMinWidth)}; }
  // A scroll area asks for room for its scroll bars, which would hold a one-line text open too
  // high.
  QSize minimumSizeHint() const override { return {0, 0}; }
  int heightForWidth(int width) const override {
    // Measured on a copy, since setting a width on the shown document would lay that out anew. A
    // height of 41.2 gives 42, and 500 gives 320 with scrolling.
    const std::unique_ptr<QTextDocument> text(document()->clone());
    text->setTextWidth(width);
    return std::min(int(std::ceil(text->size().height())), kMaxTextHeight);
  }
};

}  // namespace

VRichMessageBox::VRichMessageBox(QWidget* parent, QDialogButtonBox::StandardButtons buttons,
                                 QMessageBox::Icon icon, ControlElements elements)
    : VBaseDialog(parent),
      icon_(new QLabel),
      caption_(new QLabel),
      richText_(new RichText),
      checkBox_(new QCheckBox),
      buttons_(new QDialogButtonBox) {
  icon_->setObjectName("lblIcon");
  caption_->setObjectName("lblCaption");
  richText_->setObjectName("edtRichText");
  checkBox_->setObjectName("cbxNotShowAgain");
  buttons_->setObjectName("btnBox");
  caption_->setTextFormat(Qt::PlainText);
  caption_->setWordWrap(true);
  connect(richText_, &QTextBrowser::anchorClicked, &QDesktopServices::openUrl);
  setOnlyCloseButton(true);

  auto* body = new QFrame;
  body->setObjectName("frmMessage");
  auto* texts = new QVBoxLayout;
  texts->addWidget(caption_);
  texts->addWidget(richText_);
  texts->addWidget(checkBox_);
  texts->addStretch();
  auto* beside = new QHBoxLayout(body);
  beside->setContentsMargins(0, 0, 0, 0);
  beside->addWidget(icon_, 0, Qt::AlignTop);
  beside->addLayout(texts, 1);

  auto* foot = new QFrame;
  foot->setObjectName("frmDlgBtnBoxBG");
  auto* below = new QHBoxLayout(foot);
  below->setContentsMargins(0, 0, 0, 0);
  below->addWidget(buttons_);

  auto* layout = new QVBoxLayout(getContentWidget());
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(0);
  layout->addWidget(body, 1);
  layout->addWidget(foot);

  // clicked comes for buttons of each role, unlike accepted and rejected, so whichever button is
  // pressed closes the box.
  connect(buttons_, &QDialogButtonBox::clicked, this, [this](QAbstractButton* button) {
    answered_ = true;
    done(accepts(buttons_->buttonRole(button)) ? Accepted : Rejected);
  });
  SetStandardButtons(buttons);
  setIcon(icon);
  setControlElements(elements);
  checkBox_->setText(tr("Do not show this message again.", "不要再提示"));
}

void VRichMessageBox::setControlElements(ControlElements elements) {
  caption_->setVisible(elements & e_Caption);
  richText_->setVisible(elements & e_RichText);
  checkBox_->setVisible(elements & e_CheckBox);
  fit();
}

void VRichMessageBox::setIcon(QMessageBox::Icon icon) {
  // A style sheet takes effect only on polishing, and the size and the icon asked for below may
  // depend on it.
  ensurePolished();
  const int size = style()->pixelMetric(QStyle::PM_MessageBoxIconSize, nullptr, this);
  QStyle::StandardPixmap sign;
  switch (icon) {
    case QMessageBox::Information:
      sign = QStyle::SP_MessageBoxInformation;
      break;
    case QMessageBox::Warning:
      sign = QStyle::SP_MessageBoxWarning;
      break;
    case QMessageBox::Critical:
      sign = QStyle::SP_MessageBoxCritical;
      break;
    case QMessageBox::Question:
      sign = QStyle::SP_MessageBoxQuestion;
      break;
    default:
      icon_->setPixmap({});
      icon_->setFixedSize(0, 0);
      return;
  }
  icon_->setPixmap(style()->standardIcon(sign, nullptr, this).pixmap({size, size}, devicePixelRatio()));
  icon_->setFixedSize(size + 10, size + 10);
}

// The button box deletes its old standard buttons here, so SetDefaultButton() has to come after
// this, and pointers got from button() before it are no longer valid.
void VRichMessageBox::SetStandardButtons(QDialogButtonBox::StandardButtons buttons) {
  buttons_->setStandardButtons(buttons);
  // "No" stands at the right, where a hand finds the answer that does no harm, even if "Yes" is the main one.
  const bool asks = buttons & QDialogButtonBox::No;
  buttons_->ensurePolished();  // it asks for the order only when its style changes after that
  // WinLayout puts Yes before No; GnomeLayout, used when there is no No, puts Ok at the right of
  // Cancel.
  buttons_->setStyleSheet(
      QString("button-layout:%1").arg(asks ? QDialogButtonBox::WinLayout : QDialogButtonBox::GnomeLayout));
}

void VRichMessageBox::SetDefaultButton(QDialogButtonBox::StandardButton which) {
  if (QPushButton* chosen = button(which)) chosen->setDefault(true);
}

// Without a default button the first one found is taken; the result is null only for a box without
// buttons.
QPushButton* VRichMessageBox::defaultButton() const {
  const auto all = buttons_->findChildren<QPushButton*>();
  const auto it = std::find_if(all.begin(), all.end(), [](QPushButton* b) { return b->isDefault(); });
  return it != all.end() ? *it : all.value(0);
}

// A label breaks its lines between words only, and would cut off a file name that is longer than a line.
void VRichMessageBox::SetCaption(QString text) {
  // An accent may be a character of its own, which stays with its letter.
  static const QRegularExpression withinLongWord("(?<=[^\\s/-]{30})(?=[^\\s/\\p{M}-])");
  // A zero-width space goes in before each further character once 30 have passed without a space,
  // slash or hyphen: a word of 33 letters gets three, before its 31st, 32nd and 33rd. The label
  // may break the line there, and nothing is seen otherwise.
  caption_->setText(text.replace(withinLongWord, QChar(0x200B)));
  fit();
}

void VRichMessageBox::SetRichText(QString html) {
  ensurePolished();
  // The document applies this style sheet while it reads HTML, so it must be set before setHtml().
  if (linkColor_.isValid())
    richText_->document()->setDefaultStyleSheet(QString("a{color:%1}").arg(linkColor_.name()));
  richText_->setHtml(html);
  fit();
}

void VRichMessageBox::SetMsgBoxWidth(int width) {
  width_ = width;
  fit();
}

void VRichMessageBox::SetMsgBoxHeight(int height) {
  height_ = height;
  fit();
}

void VRichMessageBox::fit() {
  if (!isVisible()) return;  // showing it asks again
  // Layouts inside one another hear of a change only with the next event.
  const auto settle = [this] {
    // Each call makes the parent's layout forget its remembered sizes; the walk from the caption
    // up to the box reaches the layouts in between, whose hints are added up below.
    richText_->updateGeometry();
    for (QWidget* each = caption_; each != this; each = each->parentWidget()) each->updateGeometry();
  };
  // With wrapping off, the hint tells how wide the caption would be unbroken. A natural width of
  // 430 becomes 480, 520 stays, and 900 becomes 560, where the caption wraps.
  caption_->setWordWrap(false);
  settle();
  const int natural = layout()->totalSizeHint().width();
  caption_->setWordWrap(true);
  settle();
  setFixedWidth(width_ > 0 ? width_ : std::clamp(natural, kMinWidth, kMaxWidth));
  // Must follow the width, as the wrapped text's height depends on it.
  setFixedHeight(height_ > 0 ? height_ : layout()->totalHeightForWidth(width()));
}

int VRichMessageBox::exec() {
  if (windowTitle().isEmpty()) {
    const QString behind = parentWidget() ? parentWidget()->window()->windowTitle() : QString();
    // The title then stays, so a box that is run again keeps the one it found first.
    setWindowTitle(behind.isEmpty() ? QCoreApplication::applicationName() : behind);
  }
  // A box used again would otherwise report its earlier answer after Escape.
  answered_ = false;
  if (QPushButton* main = defaultButton()) {
    main->setDefault(true);
    main->setFocus();
  }
  // The sound is a property that a style sheet can set, which happens on polishing at the latest.
  ensurePolished();
  PlayNotificationSound(sound_);
  return VBaseDialog::exec();
}

bool VRichMessageBox::event(QEvent* event) {
  if (event->type() == QEvent::LanguageChange)
    checkBox_->setText(tr("Do not show this message again.", "不要再提示"));
  // Ahead of the base class, whose show handling centres the dialog by the size it has then.
  if (event->type() == QEvent::Show) fit();
  return VBaseDialog::event(event);
}

// Nothing is typed here: Enter gives the default answer, wherever the focus is.
void VRichMessageBox::keyPressEvent(QKeyEvent* event) { QDialog::keyPressEvent(event); }
