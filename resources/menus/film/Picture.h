/*
 * Turns a QImage into floating-point colours, lets callers mix and sample them, and turns the
 * result back into an image. In between, channels keep the scale of 0 to 255 but may leave that
 * range, even below 0, as differences do; ToImage() cuts them back. Alpha is dropped on the way
 * in.
 */
#pragma once

#include <QImage>
#include <algorithm>
#include <cmath>
#include <vector>

// A picture in floating point, read anywhere between its pixels. Beyond its edges the edge goes on.
struct Colour {
  float r = 0, g = 0, b = 0;

  Colour operator+(Colour o) const { return {r + o.r, g + o.g, b + o.b}; }
  Colour operator-(Colour o) const { return {r - o.r, g - o.g, b - o.b}; }
  Colour operator*(float f) const { return {r * f, g * f, b * f}; }
  float Brightness() const { return .3f * r + .59f * g + .11f * b; }
};

struct Picture {
  int w, h;
  std::vector<Colour> pixels;

  Picture(int width, int height) : w(width), h(height), pixels(size_t(width) * height) {}

  explicit Picture(const QImage& image) : Picture(image.width(), image.height()) {
    for (int y = 0; y < h; ++y)
      for (int x = 0; x < w; ++x) {
        const QRgb p = image.pixel(x, y);
        At(x, y) = {float(qRed(p)), float(qGreen(p)), float(qBlue(p))};
      }
  }

  Colour& At(int x, int y) { return pixels[size_t(y) * w + x]; }
  const Colour& At(int x, int y) const { return pixels[size_t(y) * w + x]; }

  Colour Sample(float x, float y) const {
    // Stopping 1.001 short of the size keeps left + 1 and top + 1 inside: with w = 720, x = 800
    // becomes 718.999, so columns 718 and 719 are mixed. This needs at least two pixels each way.
    x = std::clamp(x, 0.f, w - 1.001f);
    y = std::clamp(y, 0.f, h - 1.001f);
    const int left = int(x), top = int(y);
    const float u = x - left, v = y - top;
    return (At(left, top) * (1 - u) + At(left + 1, top) * u) * (1 - v) +
           (At(left, top + 1) * (1 - u) + At(left + 1, top + 1) * u) * v;
  }

  QImage ToImage() const {
    QImage image(w, h, QImage::Format_RGB32);
    // Half is added because int() cuts off: 99.6 gives 100, and 300 gives 255.
    const auto byte = [](float value) { return int(std::clamp(value + .5f, 0.f, 255.f)); };
    for (int y = 0; y < h; ++y) {
      const auto line = reinterpret_cast<QRgb*>(image.scanLine(y));
      for (int x = 0; x < w; ++x) line[x] = qRgb(byte(At(x, y).r), byte(At(x, y).g), byte(At(x, y).b));
    }
    return image;
  }
};
