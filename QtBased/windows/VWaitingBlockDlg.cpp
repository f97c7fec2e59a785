#include "QtBased/windows/VWaitingBlockDlg.h"

#include <QHBoxLayout>

VWaitingBlockDlg::VWaitingBlockDlg(QWidget* parent, QString text)
    : QDialog(parent, Qt::FramelessWindowHint), sign_(new QLabel) {
  setWindowModality(Qt::ApplicationModal);
  setAttribute(Qt::WA_TranslucentBackground);
  setFocusPolicy(Qt::NoFocus);
  auto* frame = new QFrame(this);
  frame->setObjectName("frmWaiting");
  auto* notice = new QLabel(text);
  notice->setObjectName("lblNotice");
  notice->setWordWrap(true);
  sign_->setObjectName("lblWaitMovie");
  sign_->setMovie(&movie_);

  auto* outer = new QHBoxLayout(this);
  outer->setContentsMargins(0, 0, 0, 0);
  outer->addWidget(frame);
  auto* inner = new QHBoxLayout(frame);
  inner->setContentsMargins(0, 0, 0, 0);
  inner->addWidget(sign_);
  inner->addWidget(notice, 1);
}

void VWaitingBlockDlg::setWaitMovie(const QString& path) {
  movie_.setFileName(path);
  movie_.start();
}
