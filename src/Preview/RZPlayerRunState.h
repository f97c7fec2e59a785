#pragma once

#include <QMetaType>

// What a preview player is doing.
enum RZPlayerRunState { e_RunPlaying = 0, e_RunPaused = 1, e_RunStopped = 2, e_RunClosed = 3 };
Q_DECLARE_METATYPE(RZPlayerRunState)
