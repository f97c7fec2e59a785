#pragma once

#include <QDialog>
#include <memory>
#include <optional>

#include "QtBased/widgets/CTextStyleControls.h"

class Ui_VRZFontDlg;

// The panel that floats in the page editor while a text is edited. It is no window, and never takes the
// keyboard away from the text.
class VRZFontDlg final : public QDialog {
  Q_OBJECT

 public:
  explicit VRZFontDlg(QWidget* parent);
  ~VRZFontDlg();

 public slots:
  // What these two show is not told again.
  void setCurrentFont(const QFont& font);
  void setColor(QColor color);
  void Retranslate();

 signals:
  void signal_font_changed(QString face);
  void signal_FontSizeChanged(int pixels);
  void signal_TextColorChanged(QColor color);
  void signal_bold_changed(bool on);
  void signal_Italic_changed(bool on);
  void signal_Underline_changed(bool on);
  void signal_Strikeout_changed(bool on);
  void signal_resetDefaultFont();
  void signal_applyFontToAll();

 protected:
  void changeEvent(QEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;

 private:
  const std::unique_ptr<Ui_VRZFontDlg> m_ui;
  CTextStyleControls m_controls;
  std::optional<QPoint> m_heldAt;  // while it is dragged
};
