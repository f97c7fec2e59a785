#include "SourceDataWidget/VImportDialog.h"

#include <QLabel>

#include "QtBased/windows/VFloatingDialog.h"

VImportDialog::VImportDialog(QWidget* parent)
    : QProgressDialog(parent, Qt::Dialog | Qt::FramelessWindowHint | Qt::WindowCloseButtonHint),
      m_ground(new QFrame(this)) {
  reset();  // or it would open by itself after some seconds
  setAutoClose(false);
  setAutoReset(false);
  setWindowModality(Qt::WindowModal);
  setWindowOpacity(0.8);
  setAttribute(Qt::WA_TranslucentBackground);
  m_ground->setObjectName("wWindow");
  m_ground->lower();

  auto* path = new QLabel;
  path->setTextFormat(Qt::PlainText);
  path->setWordWrap(true);
  setLabel(path);
}

void VImportDialog::resizeEvent(QResizeEvent* event) {
  QProgressDialog::resizeEvent(event);
  m_ground->setGeometry(rect());
  CutCorners(this, 12);
}
