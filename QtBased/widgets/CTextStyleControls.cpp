/*
 * Joins a form's face, size, colour and four on/off controls to one signal each, and fills them
 * from a style. A user's choice runs from the widget's own signal through a connection made in the
 * constructor to a signal of this object. Show sends values the other way through the same
 * widgets, and mutes this object rather than them.
 */
#include "QtBased/widgets/CTextStyleControls.h"

#include <QAbstractButton>
#include <QFontComboBox>
#include <QLineEdit>

#include "QtBased/widgets/ColorListEditor.h"

CTextStyleControls::CTextStyleControls(const Widgets& widgets, const QList<int>& sizes)
    : m_widgets(widgets), m_color(widgets.color->color()) {
  for (const int size : sizes) widgets.size->addItem(QString::number(size));
  connect(widgets.face, &QFontComboBox::currentFontChanged, this,
          [this](const QFont& font) { emit signal_FaceChosen(font.family()); });
  // A name that is typed chooses a face that there is, or none.
  widgets.face->setInsertPolicy(QComboBox::NoInsert);
  if (const QLineEdit* typed = widgets.face->lineEdit())
    connect(typed, &QLineEdit::editingFinished, this,
            [face = widgets.face] { face->setEditText(face->itemText(face->currentIndex())); });
  connect(widgets.size, &QComboBox::currentTextChanged, this, [this](const QString& text) {
    if (const int size = text.toInt(); size > 0) emit signal_SizeChosen(size);
  });
  // "More ..." moves the list twice, and back to where it was when its dialog is cancelled.
  connect(widgets.color, &QComboBox::currentIndexChanged, this, [this] {
    const QColor color = m_widgets.color->color();
    // The list's own slot was connected first, so after a dialog this runs twice with the chosen
    // colour: the nested change passes it on, the outer one finds it in m_color and stops.
    if (!color.isValid() || color == m_color) return;
    m_color = color;
    emit signal_ColorChosen(color);
  });
  connect(widgets.bold, &QAbstractButton::toggled, this, &CTextStyleControls::signal_BoldChosen);
  connect(widgets.italic, &QAbstractButton::toggled, this, &CTextStyleControls::signal_ItalicChosen);
  connect(widgets.underline, &QAbstractButton::toggled, this, &CTextStyleControls::signal_UnderlineChosen);
  connect(widgets.strikeout, &QAbstractButton::toggled, this, &CTextStyleControls::signal_StrikeoutChosen);
}

void CTextStyleControls::Show(const RZTextStyle& style) {
  // The widgets still signal and the connections still run, so m_color follows the colour shown.
  // With the widgets blocked instead, it would stay old and the next choice be compared with it.
  const QSignalBlocker silence(this);
  m_widgets.face->setCurrentFont(QFont(style.face));
  const QString size = QString::number(style.size);
  // In a list that can't be edited, setCurrentText finds existing entries and nothing else, so an
  // unlisted size has to be added first.
  if (m_widgets.size->findText(size) < 0) m_widgets.size->addItem(size);
  m_widgets.size->setCurrentText(size);
  m_widgets.color->setColor(style.color);
  m_widgets.bold->setChecked(style.bold);
  m_widgets.italic->setChecked(style.italic);
  m_widgets.underline->setChecked(style.underline);
  m_widgets.strikeout->setChecked(style.strikeout);
}

void CTextStyleControls::SetEnabled(bool enabled) {
  const Widgets& w = m_widgets;
  for (QWidget* widget : QWidgetList{w.face, w.size, w.color, w.bold, w.italic, w.underline, w.strikeout})
    widget->setEnabled(enabled);
}
