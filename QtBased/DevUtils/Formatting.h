#pragma once

#include <QColor>
#include <QString>
#include <string>

#include "QtBased/DevUtils/CBaseTime.h"

// Numbers as the user reads them, with a decimal point in every language.

struct CBaseTimeFormat {
  static std::string BaseTimeToStrHH_MM_SS(const CBaseTime& time);  // cut off, not rounded
  static std::string BaseTimeToStrHH_MM_SS_MS(const CBaseTime& time, bool colonMs = false);
};

QString FormatBytesToStr2(quint64 bytes);      // "4.70 GB"
std::string FormatAudioChannel(int channels);  // "5.1", "2"
std::string FormatDisplayAspectRatio(double);  // "16:9", "2.35:1"

// The shape of a picture as it is shown. pixelAspect: the numerator in its high 16 bits, the denominator in
// its low ones; below 0x10000 pixels are square.
double CalcDisPlayRatio(unsigned pixelAspect, int width, int height);

// Text as the text renderer takes it. The text itself stands between the tags as it is.
std::string makeRenderHTML(int size, int alpha, int red, int green, int blue, const std::string& face,
                           bool italic, bool bold, bool underline, bool strikeline, const std::string& text);
std::string makeRenderHTML(int size, const QColor& color, const QString& face, bool italic, bool bold,
                           bool underline, bool strikeline, const QString& text);
