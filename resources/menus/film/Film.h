#pragma once

#include <QImage>
#include <functional>

constexpr int kFramesASecond = 25;
constexpr int kLoop = 30 * kFramesASecond;  // a menu's background; frame 750 is frame 0 again
constexpr int kOpening = 3 * kFramesASecond;

// Paints frame after frame on all processors and has the ffmpeg program encode them.
void WriteFilm(const QString& path, int frames, const std::function<QImage(int frame)>& paint,
               const QString& sound = {});

// A repeating phase: how often something comes round within the loop, and where it is at a frame, 0 to 1.
inline double Phase(int frame, int rounds, double offset = 0) {
  const double phase = double(frame) * rounds / kLoop + offset;
  return phase - long(phase);
}

// The three films. `ground` is the still picture that they set in motion.
std::function<QImage(int)> StillwaterLoop(const QImage& ground);
std::function<QImage(int)> KiteDayLoop(const QImage& ground, bool scenes);  // with room for thumbnails
std::function<QImage(int)> MatineeOpening(const QImage& ground);            // 3 seconds, once
