#pragma once

#include <QColor>
#include <QList>
#include <QObject>

class ColorListEditor;
class QAbstractButton;
class QComboBox;
class QFontComboBox;

struct RZTextStyle {
  QString face;
  int size = 0;  // pixels
  QColor color;
  bool bold = false, italic = false, underline = false, strikeout = false;
};

// The controls of a form that style a text. They tell what the user chooses, one thing at a time, and never
// what is shown from here: a face that isn't installed keeps its name, though the list shows a substitute.
class CTextStyleControls final : public QObject {
  Q_OBJECT

 public:
  struct Widgets {  // they must outlive it
    QFontComboBox* face;
    QComboBox* size;
    ColorListEditor* color;
    QAbstractButton *bold, *italic, *underline, *strikeout;
  };
  CTextStyleControls(const Widgets& widgets, const QList<int>& sizes);

  void Show(const RZTextStyle& style);  // a size or a colour that isn't listed is added at the end
  void SetEnabled(bool enabled);

 signals:
  void signal_FaceChosen(QString family);
  void signal_SizeChosen(int size);
  void signal_ColorChosen(QColor color);
  void signal_BoldChosen(bool on);
  void signal_ItalicChosen(bool on);
  void signal_UnderlineChosen(bool on);
  void signal_StrikeoutChosen(bool on);

 private:
  const Widgets m_widgets;
  QColor m_color;
};
