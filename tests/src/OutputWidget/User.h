/*
 * Stands in for the person at the screen: a window gets the show event that the window system
 * would send, and message boxes get their answers from a timer, which also runs in the event loop
 * of a modal box.
 */
#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QLabel>
#include <QPushButton>
#include <QShowEvent>
#include <QTest>
#include <QTextBrowser>
#include <QTimer>

#include "QtBased/windows/VRichMessageBox.h"

inline void ComesBackFromTheTaskBar(QWidget* window) {
  QShowEvent event;
  QSpontaneKeyEvent::setSpontaneous(&event);
  qApp->notify(window, &event);  // sending it would take that back
}

// Answers every message box as told, and remembers what it said. A box too many is closed.
class User : public QObject {
 public:
  using Buttons = QDialogButtonBox;

  explicit User(QList<Buttons::StandardButton> answers = {}) : answers_(std::move(answers)) {
    connect(&timer_, &QTimer::timeout, this, &User::Look);
    timer_.start(5);
  }
  ~User() { EXPECT_TRUE(answers_.isEmpty()) << answers_.size() << " questions were never asked"; }

  QStringList said;

 private:
  // Takes at most one box per tick, so boxes that follow each other use up the answers in order.
  void Look() {
    auto* box = qobject_cast<VRichMessageBox*>(QApplication::activeModalWidget());
    if (!box) return;
    const auto* caption = box->findChild<QLabel*>("lblCaption");
    said.append(caption->isHidden() ? box->findChild<QTextBrowser*>()->toPlainText() : caption->text());
    // An answer whose button the box lacks is used up too, and the box is rejected.
    QPushButton* button = answers_.isEmpty() ? nullptr : box->button(answers_.takeFirst());
    if (button)
      button->click();
    else
      box->reject();
  }

  QList<Buttons::StandardButton> answers_;
  QTimer timer_;
};
