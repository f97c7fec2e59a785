/*
 * Joins a frame player to four edit processors, so that a test can grab the picture with the
 * effects and watermarks applied. Near then compares colours loosely, and PlainFilm makes a
 * one-coloured film with a sine tone to feed in.
 */
#pragma once

#include <QTest>

#include "Preview/VRZFramePlayer.h"
#include "ProjectData/effects/CAudioEffectProc.h"
#include "ProjectData/effects/CEffectsProc.h"
#include "ProjectData/effects/CRZImageWatermarkProc.h"
#include "ProjectData/effects/CRZTextWatermarkProc.h"
#include "src/Project.h"

// A frame view that shows all edits.
struct PlayerView {
  explicit PlayerView(QSize size) {
    view.SetEffectProc(&effects);
    view.SetImageWatermarkProc(&image);
    view.SetTextWatermarkProc(&text);
    view.SetAudioEffectProc(&sound);
    view.SetSelfEffect(true);
    view.InitPlayer();
    view.resize(size);
    view.show();
  }

  QImage Picture() { return view.grab().toImage().convertToFormat(QImage::Format_RGB32); }

  // The processors stand before the view, which is given their addresses, so they are built first
  // and destroyed last.
  CEffectsProc effects{Manager()};
  CRZImageWatermarkProc image{Manager()};
  CRZTextWatermarkProc text{Manager()};
  CAudioEffectProc sound{Manager()};
  VRZFramePlayer view;
};

// The differences of the three channels are added up: 20 off in each makes 60 and already fails.
inline bool Near(const QColor& a, const QColor& b) {
  return std::abs(a.red() - b.red()) + std::abs(a.green() - b.green()) + std::abs(a.blue() - b.blue()) < 60;
}

inline QString PlainFilm(const char* name, const char* color, const char* size, int seconds = 1) {
  const std::string arguments = std::string("-f lavfi -i color=") + color + ":size=" + size +
                                ":rate=25 -f lavfi -i sine -t " + std::to_string(seconds) +
                                " -c:v libx264 -preset ultrafast -pix_fmt yuv420p -c:a aac";
  return Clip(name, arguments.c_str());
}
