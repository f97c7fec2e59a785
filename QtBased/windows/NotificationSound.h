#pragma once

#include <QString>

// Plays a short WAV file and returns at once. Without the file or a sound device nothing happens. GUI thread
// only.
void PlayNotificationSound(const QString& path);
