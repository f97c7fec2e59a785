/*
 * Shows the look of one text in a small frameless panel and passes on what the user chooses there.
 * The controls are bundled in m_controls, whose signals are forwarded one to one; the two buttons
 * are connected straight to the panel's own signals. Values come in through setCurrentFont and
 * setColor, and the panel can be dragged with the left mouse button.
 */
#include "MenuEditWidget/VRZFontDlg.h"

#include <QAbstractItemView>
#include <QMouseEvent>

#include "QtBased/widgets/Form.h"
#include "ui_VRZFontDlg.h"

namespace {

const QList<int> ARRAY_NUM_FONTSIZES = {8,  9,  10, 11, 12, 13, 14, 16, 18, 20, 24, 26,
                                        28, 30, 32, 36, 40, 44, 48, 54, 60, 66, 72};

}  // namespace

VRZFontDlg::VRZFontDlg(QWidget* parent)
    : QDialog(parent),
      m_ui(SetUpForm<Ui_VRZFontDlg>(this)),
      m_controls({m_ui->fontComboBox, m_ui->cbxSize, m_ui->cbxColor, m_ui->btnBold, m_ui->btnItalic,
                  m_ui->btnUnderline, m_ui->btnStrikeout},
                 ARRAY_NUM_FONTSIZES) {
  // Replaces the dialog's window type, which makes the panel a child widget placed in its parent's
  // coordinates.
  setWindowFlags(Qt::FramelessWindowHint);
  setFocusPolicy(Qt::NoFocus);
  setFixedWidth(300);
  setAttribute(Qt::WA_TranslucentBackground);
  // A list that has no focus widget yet takes the keyboard twice when it opens, and the text doesn't get it
  // back.
  for (QComboBox* list : findChildren<QComboBox*>()) list->view()->setFocus();

  using Controls = CTextStyleControls;
  connect(&m_controls, &Controls::signal_FaceChosen, this, &VRZFontDlg::signal_font_changed);
  connect(&m_controls, &Controls::signal_SizeChosen, this, &VRZFontDlg::signal_FontSizeChanged);
  connect(&m_controls, &Controls::signal_ColorChosen, this, &VRZFontDlg::signal_TextColorChanged);
  connect(&m_controls, &Controls::signal_BoldChosen, this, &VRZFontDlg::signal_bold_changed);
  connect(&m_controls, &Controls::signal_ItalicChosen, this, &VRZFontDlg::signal_Italic_changed);
  connect(&m_controls, &Controls::signal_UnderlineChosen, this, &VRZFontDlg::signal_Underline_changed);
  connect(&m_controls, &Controls::signal_StrikeoutChosen, this, &VRZFontDlg::signal_Strikeout_changed);
  connect(m_ui->btnDefault, &QPushButton::clicked, this, &VRZFontDlg::signal_resetDefaultFont);
  connect(m_ui->btnApply, &QPushButton::clicked, this, &VRZFontDlg::signal_applyFontToAll);
}

VRZFontDlg::~VRZFontDlg() = default;

void VRZFontDlg::setCurrentFont(const QFont& font) {
  // The colour isn't part of a QFont, so the one already shown is passed back in. Weights above
  // Normal count as bold, Medium included.
  m_controls.Show({font.family(), font.pixelSize(), m_ui->cbxColor->color(), font.weight() > QFont::Normal,
                   font.italic(), font.underline(), font.strikeOut()});
}

void VRZFontDlg::setColor(QColor color) {
  // The box may still report to m_controls, but nothing gets out from there.
  const QSignalBlocker silence(m_controls);
  m_ui->cbxColor->setColor(color);
}

void VRZFontDlg::Retranslate() { m_ui->retranslateUi(this); }

void VRZFontDlg::changeEvent(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) Retranslate();
  QDialog::changeEvent(event);
}

void VRZFontDlg::mousePressEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton) m_heldAt = event->pos();
}

void VRZFontDlg::mouseMoveEvent(QMouseEvent* event) {
  // The point taken hold of stays under the mouse: held at (10, 5) with the mouse now at (14, 5),
  // a panel at (200, 100) moves to (204, 100). Without a left press m_heldAt is empty and nothing
  // moves.
  if (m_heldAt) move(mapToParent(event->pos() - *m_heldAt));
}

void VRZFontDlg::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton) m_heldAt.reset();
}
