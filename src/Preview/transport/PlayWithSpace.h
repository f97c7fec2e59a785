#pragma once

#include <QAbstractButton>
#include <QApplication>
#include <QShortcut>

// From now on Space presses it while it can be pressed, unless the user has gone to another button with the
// keyboard.
inline void PlayWithSpace(QAbstractButton* play) {
  QObject::connect(new QShortcut(Qt::Key_Space, play), &QShortcut::activated, play, [play] {
    auto* focused = qobject_cast<QAbstractButton*>(QApplication::focusWidget());
    (focused ? focused : play)->click();
  });
}

// Whoever pressed Stop with the keyboard finds Play next. Left to itself, the focus would go on to whatever
// follows, which Space would then press.
inline void EnableStop(QAbstractButton* stop, bool enable, QAbstractButton* play) {
  if (!enable && stop->hasFocus()) play->setFocus();
  stop->setEnabled(enable);
}
