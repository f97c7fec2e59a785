/*
 * Keeps a combo box whose rows hold their colour as item data, except the last one, which opens a
 * dialog. A pick of that row runs through on_currentIndexChanged to the dialog and on to setColor,
 * which finds or adds the row for the result. Every insertion has to leave the dialog's row at the
 * end, since it is known by its place alone.
 */
#include "QtBased/widgets/ColorListEditor.h"

#include <QColorDialog>
#include <QDebug>
#include <QEvent>
#include <QPixmap>
#include <QSignalBlocker>

ColorListEditor::ColorListEditor(QWidget* parent) : QComboBox(parent) {
  populateList();
  // The first row became current while the list was filled, so a dialog cancelled before any other
  // choice goes back to white. The slot is connected afterwards and doesn't see the filling.
  lastColor_ = color();
  connect(this, &QComboBox::currentIndexChanged, this, &ColorListEditor::on_currentIndexChanged);
}

void ColorListEditor::populateList() {
  const std::pair<const char*, Qt::GlobalColor> named[] = {{"White", Qt::white},
                                                           {"Black", Qt::black},
                                                           {"Red", Qt::red},
                                                           {"Dark red", Qt::darkRed},
                                                           {"Green", Qt::green},
                                                           {"Dark green", Qt::darkGreen},
                                                           {"Blue", Qt::blue},
                                                           {"Dark blue", Qt::darkBlue},
                                                           {"Cyan", Qt::cyan},
                                                           {"Dark cyan", Qt::darkCyan},
                                                           {"Magenta", Qt::magenta},
                                                           {"Dark magenta", Qt::darkMagenta},
                                                           {"Yellow", Qt::yellow},
                                                           {"Dark yellow", Qt::darkYellow},
                                                           {"Gray", Qt::gray},
                                                           {"Dark gray", Qt::darkGray},
                                                           {"Light gray", Qt::lightGray}};
  for (const auto& [name, color] : named) insertColor(count(), name, color);
  // This row gets no colour data, so color() is invalid while it is current. Its text comes from
  // Retranslate, at the start and with each change of language.
  addItem("");
  Retranslate();
}

void ColorListEditor::Retranslate() { setItemText(count() - 1, tr("More ...", "更多 ...")); }

void ColorListEditor::changeEvent(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) Retranslate();
  QComboBox::changeEvent(event);
}

void ColorListEditor::insertColor(int index, const QString& text, const QColor& color) {
  QPixmap swatch(16, 16);
  swatch.fill(color);
  QIcon icon(swatch);
  icon.addPixmap(swatch, QIcon::Selected);  // or the chosen row's would be tinted
  insertItem(index, icon, text, color);
}

void ColorListEditor::insertCustomColor(const QColor& color) {
  const QString text = tr("Custom color", "自定义颜色") + QString::number(++customColorCount_);
  const QSignalBlocker silence(this);  // While "More ..." is current, it moves on by one: no change to tell.
  // The index of the last row, so the new one goes in before it: with 18 rows it becomes row 17
  // and "More ..." row 18.
  insertColor(count() - 1, text, color);
}

int ColorListEditor::indexOf(const QColor& color) const {
  // The last row is left out: its missing data reads as an invalid colour and would match an
  // invalid one that is looked for.
  for (int i = 0; i < count() - 1; ++i)
    if (itemData(i).value<QColor>() == color) return i;
  return -1;
}

QColor ColorListEditor::color() const { return currentData().value<QColor>(); }

void ColorListEditor::setColor(QColor color) {
  // A colour set again is found here, so it gets no second row.
  if (indexOf(color) < 0) insertCustomColor(color);
  setCurrentIndex(indexOf(color));
}

void ColorListEditor::on_currentIndexChanged(int index) {
  if (choosing_) return;
  qDebug() << Q_FUNC_INFO << __LINE__ << "index = " << index;
  if (index != count() - 1) {
    lastColor_ = color();
    return;
  }
  const QColor chosen = QColorDialog::getColor(Qt::green, this);
  // setColor leaves the last row and so calls this slot again; the nested call returns at once,
  // and lastColor_ is brought up to date below. An invalid colour means that the dialog was
  // cancelled.
  choosing_ = true;
  setColor(chosen.isValid() ? chosen : lastColor_);
  lastColor_ = color();
  choosing_ = false;
}
