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
