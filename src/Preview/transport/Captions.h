#pragma once

#include <QAbstractButton>
#include <QAbstractSlider>
#include <functional>

#include "QtBased/DevUtils/CBaseTime.h"

// What the controls of every player say.

QString TimeText(const CBaseTime& time);                                      // 00:01:05
QString PreciseTimeText(const CBaseTime& time);                               // 00:01:05.250
QString TimeText(const CBaseTime& position, const CBaseTime& length);         // 00:01:05/00:03:20
QString PreciseTimeText(const CBaseTime& position, const CBaseTime& length);  // the same with milliseconds

QString PlayOrPauseText(bool playing);
// From now on its tool tip is "Pause" while it is checked and "Play" while not, in every language.
void TellPlayOrPause(QAbstractButton* button);

// From now on the slider's volume, in percent, shows under the pointer while that is over the control.
void TellVolume(QWidget* control, const QAbstractSlider* slider);

// For an event filter: a press, a move or the wheel over the enabled control shows the text for that place.
void ShowTipAtPointer(QWidget* control, const QEvent* event, const std::function<QString(QPointF)>& text);
