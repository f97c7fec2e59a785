/*
 * Turns times, sizes, channel counts and picture shapes into text, and wraps a text in a font tag.
 * Both time formats share Milliseconds and HoursMinutesSeconds, so they cut off rather than round
 * and agree on the seconds. CalcDisPlayRatio works out the kind of number that
 * FormatDisplayAspectRatio puts a name to.
 */
#include "QtBased/DevUtils/Formatting.h"

#include <cstdio>

namespace {

// Whole milliseconds. Subtracting times leaves 4.999999999 where 5 is meant: that is 5.
long long Milliseconds(const CBaseTime& time) {
  return static_cast<long long>((time.ToSeconds() + 1e-5) * 1000);
}

std::string HoursMinutesSeconds(long long seconds) {
  char text[40];
  // Hours aren't wrapped at 24 or cut to two digits: 360000 seconds give "100:00:00".
  std::snprintf(text, sizeof text, "%02lld:%02lld:%02lld", seconds / 3600, seconds / 60 % 60, seconds % 60);
  return text;
}

}  // namespace

std::string CBaseTimeFormat::BaseTimeToStrHH_MM_SS(const CBaseTime& time) {
  return HoursMinutesSeconds(Milliseconds(time) / 1000);
}

std::string CBaseTimeFormat::BaseTimeToStrHH_MM_SS_MS(const CBaseTime& time, bool colonMs) {
  const long long ms = Milliseconds(time);
  char text[24];
  // 3.25 seconds end in ".250", or in ":250" with colonMs.
  std::snprintf(text, sizeof text, "%c%03lld", colonMs ? ':' : '.', ms % 1000);
  return HoursMinutesSeconds(ms / 1000) + text;
}

QString FormatBytesToStr2(quint64 bytes) {
  // QString's numbers, unlike printf's, are the same in every language.
  if (bytes > 1000000000) return QString::number(bytes / 1e9, 'f', 2) + " GB";
  if (bytes > 1000000) return QString::number(bytes / 1e6, 'f', 2) + " MB";
  if (bytes > 1000) return QString::number(bytes / 1e3, 'f', 2) + " KB";
  return QString::number(bytes) + " B";
}

std::string FormatAudioChannel(int channels) {
  if (channels == 8) return "7.1";
  if (channels == 6) return "5.1";
  return std::to_string(channels);
}

std::string FormatDisplayAspectRatio(double ratio) {
  const struct {
    double ratio;
    const char* name;
  } known[] = {{1.778, "16:9"}, {1.333, "4:3"}, {1.25, "5:4"}};
  // The ranges around these ratios don't overlap, so their order doesn't matter. 1.76 gives
  // "16:9", 2.35 gives "2.35:1".
  for (const auto& shape : known)
    if (std::fabs(ratio - shape.ratio) < 0.03) return shape.name;
  return QString::number(ratio, 'f', 2).toStdString() + ":1";
}

double CalcDisPlayRatio(unsigned pixelAspect, int width, int height) {
  if (height == 0) return 0;
  const double pixels = static_cast<double>(width) / height;
  // The pixel shape is packed as two 16-bit halves: 0x00080009 is 8:9, which turns 720x480 from
  // 1.5 into 1.333. A zero in either half leaves the plain ratio.
  const unsigned numerator = pixelAspect >> 16, denominator = pixelAspect & 0xFFFF;
  return numerator && denominator ? pixels * numerator / denominator : pixels;
}

std::string makeRenderHTML(int size, int alpha, int red, int green, int blue, const std::string& face,
                           bool italic, bool bold, bool underline, bool strikeline, const std::string& text) {
  char color[16];
  // Alpha leads, and the mask keeps each channel at two digits: alpha 255 with 255, 128, 0 becomes
  // "#FFFF8000".
  std::snprintf(color, sizeof color, "#%02X%02X%02X%02X", alpha & 0xFF, red & 0xFF, green & 0xFF,
                blue & 0xFF);
  std::string style;
  if (italic) style += "italic ";
  if (bold) style += "bold ";
  if (underline) style += "underline ";
  if (strikeline) style += "strikeline ";
  return "<font size=\"" + std::to_string(size) + "\" color=\"" + color + "\" face=\"" + face +
         "\" fontstyle=\"" + style + "\">" + text + "</font>";
}

std::string makeRenderHTML(int size, const QColor& color, const QString& face, bool italic, bool bold,
                           bool underline, bool strikeline, const QString& text) {
  return makeRenderHTML(size, color.alpha(), color.red(), color.green(), color.blue(), face.toStdString(),
                        italic, bold, underline, strikeline, text.toStdString());
}
