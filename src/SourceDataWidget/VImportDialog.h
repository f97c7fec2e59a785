#pragma once

#include <QProgressDialog>

class QFrame;

// Shows how far an import is. Only its owner opens and closes it; the user can cancel.
class VImportDialog final : public QProgressDialog {
  Q_OBJECT

 public:
  explicit VImportDialog(QWidget* parent);

  void setVisible(bool visible) override;

 protected:
  void resizeEvent(QResizeEvent* event) override;

 private:
  QFrame* const m_ground;  // the dialog itself is transparent, for the sake of its corners
};
