#pragma once

#include <QFont>
#include <QImage>
#include <QRect>
#include <functional>

#include "platform/IDVDPattern.h"

enum class MenuPage { Main, Titles, Chapters, Remark };

// A page of a template as the disc shows it at rest: what the previews are made with.
struct PageView {
  const PatternInfo& info;
  MenuPage kind;
  bool wide;
  std::function<QImage(int)> sample;         // what thumbnail i shows
  e_ButtonFunction selected = e_NoFunction;  // its highlight is drawn
  bool first = true, last = false;           // of a list of pages
  bool remark = false;                       // the disc has a remark page

  QSize Size() const { return {720, wide ? 404 : 540}; }
  const DiscPattern::PageLayout& Layout() const;
};

QImage Paint(const PageView& view, int pixelsPerUnit);

// Where an element rests after its entrance.
QRect RestOf(const DiscPattern::Entry& entry);

QFont FontOf(const DiscPattern::TextFont& font);

// Where a text lies on a page: its rectangle is the document's, with a margin of 4 around the letters.
struct TextPlace {
  QSize size;
  int baseline;  // below the rectangle's top
};
TextPlace Measure(const QString& text, const DiscPattern::TextFont& font);

// The label of a text button.
QString LabelOf(e_ButtonFunction function);
