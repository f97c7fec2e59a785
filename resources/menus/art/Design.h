#pragma once

#include <QSet>
#include <QXmlStreamWriter>

#include "Drawing.h"
#include "pattern/XmlElement.h"

// Makes a template out of its design: template.xml with every picture and file that it names.
//
// A design is a template.xml in short. It has one <main>, <scenes> and <remark> for each ratio; <scenes>
// stands for the first and the following title and chapter pages. And it says
//   at="left,top,width,height"   the place, once for each copy of the element; in page pixels
//   frame="12"                   with at, on thumbnails: at is the window, the frame reaches 12 further
//   left and base                where a text begins, and its base line
//   fade="10,40"                 comes in from frame 10 to 40 of the intro, without it at once
//   later="8"                    with fade: each further copy comes 8 frames later
//   ….svg                        a picture to be drawn at the element's size
//   sign                         what a page button's {icon} is, where its function doesn't tell
//   chapters                     what a text of <scenes> says on chapter pages
//   face, color, bold            on the template: of all texts that don't say otherwise
//
// An <addedText> on a page holds there instead of the template's.
//
// The design of the button styles is written in the same way.
class CDesign {
 public:
  CDesign(const QString& file, const QString& target);

  bool IsTemplate() const { return design_.name == "Template"; }

  // The previews show the finished pages, so they come with the second call.
  void WriteTemplate(bool withPreviews);
  void WriteButtonStyles();
  QColor Fill() const;
  QString Sample(bool wide) const;  // a picture for the thumbnails in the previews

 private:
  void Group(const char* name, const char* pages, const QStringList& layouts);
  void Layout(const QString& name, const XmlElement& page);
  void Element(const XmlElement& e, const XmlElement* page = nullptr);  // with its page where it lies outside
  void Text(const XmlElement& e, const XmlElement& owner);  // the label's button, or the text itself
  void Place(const XmlElement& e, const QRect& box, int later = 0);
  QString Copied(const QString& name);
  QString Drawn(const QString& name, bool hardEdged, QSize size, int frame, const QString& sign);
  QString SignOf(const XmlElement& button) const;
  void Save(const QString& name);
  const XmlElement& Page(const char* name, const QString& ratio) const;
  void Write(const char* attribute, const QString& value) {
    xml_.writeAttribute(QLatin1String(attribute), value);
  }

  const XmlElement design_;
  const QString source_, target_;
  const XmlElement icons_;
  QString output_;
  QXmlStreamWriter xml_{&output_};
  bool chapters_ = false;  // chapter pages are being written
};
