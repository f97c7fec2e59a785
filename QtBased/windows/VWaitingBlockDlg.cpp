/*
 * Puts an animated sign beside a wrapped notice, in a dialog that blocks the program's other
 * windows.
 */
#include "QtBased/windows/VWaitingBlockDlg.h"

#include <QHBoxLayout>

VWaitingBlockDlg::VWaitingBlockDlg(QWidget* parent, QString text)
    : VFloatingDialog(parent), sign_(new QLabel) {
  // Set before showing, since a change of modality has no effect on a visible window.
  setWindowModality(Qt::ApplicationModal);
  setFocusPolicy(Qt::NoFocus);
  sign_->setObjectName("lblWaitMovie");
  sign_->setMovie(&movie_);
  auto* notice = new QLabel(text);
  notice->setObjectName("lblNotice");
  notice->setWordWrap(true);
  auto* layout = new QHBoxLayout(frame());
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(sign_);
  layout->addWidget(notice, 1);
}

void VWaitingBlockDlg::setWaitMovie(const QString& path) {
  movie_.setFileName(path);
  movie_.start();
}
