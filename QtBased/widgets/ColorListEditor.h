#pragma once

#include <QColor>
#include <QComboBox>

// A list of colours with swatches. "More ..." at its end opens the colour dialog; what is chosen there, or
// set from outside, becomes an entry of its own. While that dialog is open, color() is invalid, and listeners
// of currentIndexChanged are told twice.
class ColorListEditor : public QComboBox {
  Q_OBJECT
  Q_PROPERTY(QColor color READ color WRITE setColor USER true)

 public:
  explicit ColorListEditor(QWidget* parent = nullptr);

  QColor color() const;
  void setColor(QColor color);

 protected:
  void changeEvent(QEvent* event) override;

 private slots:
  void on_currentIndexChanged(int index);

 private:
  void populateList();
  void Retranslate();
  void insertColor(int index, const QString& text, const QColor& color);
  void insertCustomColor(const QColor& color);
  int indexOf(const QColor& color) const;  // -1: no entry holds it

  int customColorCount_ = 0;
  QColor lastColor_;  // what a cancelled dialog goes back to
  bool choosing_ = false;
};
