/*
 * Turns a design's XML description into template.xml or buttons.xml, and fills the target folder
 * with the files that these name. WriteTemplate goes from groups to layouts to elements,
 * WriteButtonStyles straight to the elements. Pictures are drawn and media copied while the XML is
 * being written, at the moment their names are needed. The group being written decides, through
 * chapters_, which wording and which sign an element gets.
 */
#include "Design.h"

#include <QDir>
#include <QFileInfo>
#include <QFontInfo>
#include <QSaveFile>

#include "KavroBased/service/Exception.h"
#include "PagePainter.h"

namespace {

// Photo-like pictures are drawn twice as fine as a page, for large screens. Shapes are hard-edged: finer
// still, so that their edges lie right after being stretched to a disc's lines.
constexpr int kFine = 2, kFinest = 4;

// Gives edges, the right and bottom ones exclusive; QRect's own right() and bottom() would be one
// less. A box at 10,20 that is 100 wide and 50 high becomes "10,20,110,70".
QString Numbers(const QRect& r) {
  return QString("%1,%2,%3,%4")
      .arg(r.left())
      .arg(r.top())
      .arg(r.left() + r.width())
      .arg(r.top() + r.height());
}

QRect Box(const XmlElement& e, const QString& numbers) {
  // Ints reads an attribute, so one box out of a longer list is put into a copy of the element as
  // its "at". The four numbers are left, top, width and height.
  XmlElement place = e;
  place.attributes.clear();
  place.attributes.append("at", numbers);
  const std::vector<int> n = place.Ints("at", 4, -2000, 2000);
  return {n[0], n[1], n[2], n[3]};
}

}  // namespace

// The icons' path is built from design_ and source_, so both must be declared before icons_.
CDesign::CDesign(const QString& file, const QString& target)
    : design_(XmlElement::Read(file)),
      source_(QFileInfo(file).path() + '/'),
      target_(target + '/'),
      icons_(XmlElement::Read(source_ + design_.Text("icons"))) {
  xml_.setAutoFormatting(true);
  xml_.setAutoFormattingIndent(1);
}

QColor CDesign::Fill() const {
  const std::vector<int> c = design_.Ints("fill", 4, 0, 255);
  return {c[0], c[1], c[2], c[3]};
}

QString CDesign::Sample(bool wide) const { return source_ + design_.Text(wide ? "sample169" : "sample43"); }

void CDesign::WriteTemplate(bool withPreviews) {
  output_.clear();
  xml_.writeStartElement("Template");
  for (const char* attribute : {"name", "hasIntro", "fill"})
    if (design_.attributes.hasAttribute(QLatin1String(attribute))) Write(attribute, design_.Text(attribute));
  if (withPreviews) {
    Write("preview43", "preview-43.png");
    Write("preview169", "preview-169.png");
  }
  // Titles and chapters share the "scenes" pages; only they have a layout for the pages after the
  // first.
  const QStringList alone = {"first"}, list = {"first", "next"};
  Group("main", "main", alone);
  Group("title", "scenes", list);
  Group("chapter", "scenes", list);
  Group("remark", "remark", alone);
  xml_.writeEndElement();

  Save("template.xml");
}

void CDesign::WriteButtonStyles() {
  xml_.writeStartElement("Buttons");
  for (const XmlElement& e : design_.children) Element(e);
  xml_.writeEndElement();
  Save("buttons.xml");
}

void CDesign::Save(const QString& name) {
  // The file appears under its name only on commit, so a failed write leaves an earlier one whole.
  QSaveFile file(target_ + name);
  if (!file.open(QFile::WriteOnly) || file.write(output_.toUtf8()) < 0 || !file.commit())
    Throw(e_FileOperation, "Can't write " + file.fileName().toStdString());
}

const XmlElement& CDesign::Page(const char* name, const QString& ratio) const {
  for (const XmlElement& page : design_.children)
    if (page.name == QLatin1String(name) && page.Text("ratio") == ratio) return page;
  design_.Refuse(QString("no <%1 ratio=\"%2\">").arg(name, ratio));
}

void CDesign::Group(const char* name, const char* pages, const QStringList& layouts) {
  // Must be set before any element is written, since Text and SignOf read it.
  chapters_ = QLatin1String(name) == QLatin1String("chapter");
  xml_.writeStartElement(QLatin1String(name));
  Write("effect", design_.Text("effect"));
  Write("music", Copied(design_.Text("music")));
  for (const QString ratio : {"43", "169"}) {
    const XmlElement& page = Page(pages, ratio);
    // Thumbnails belong to the group and are written once for each ratio, with that ratio as an
    // attribute. Layout leaves them out.
    for (const XmlElement& e : page.children)
      if (e.name == "MainThumbnail") Element(e, &page);
    for (const QString& layout : layouts) Layout(layout + ratio, page);
  }
  xml_.writeEndElement();
}

void CDesign::Layout(const QString& name, const XmlElement& page) {
  xml_.writeStartElement(name);
  // The still picture is copied even when there is a film, because bgView names it in both cases.
  const QString ground = Copied(page.Text("ground")), film = Copied(page.Text("film"));
  Write("bgMode", film.isEmpty() ? "4" : "1");
  Write("bg", film.isEmpty() ? ground : film);
  Write("bgView", ground);
  if (!film.isEmpty()) Write("bgMs", "30000");
  if (name.startsWith("first") && !page.Text("intro").isEmpty()) {
    Write("introMode", "1");
    Write("intro", Copied(page.Text("intro")));
  }
  for (const XmlElement& e : page.children)
    if (e.name != "MainThumbnail") Element(e);
  // A page without its own addedText takes the design's, which then has to exist.
  if (!page.Child("addedText")) Element(design_.RequiredChild("addedText"));
  xml_.writeEndElement();
}

void CDesign::Element(const XmlElement& e, const XmlElement* page) {
  if (e.name == "CharacterText" || e.name == "addedText") {
    xml_.writeStartElement(e.name);
    Text(e, e);
    return xml_.writeEndElement();
  }
  // These attributes steer the code here and are not passed on. The rest are written as they
  // stand, except drawings, which are replaced by the name of a finished picture.
  static const QSet<QString> own = {"at", "frame", "fade", "size", "face", "color", "bold", "sign", "later"};
  static const QSet<QString> shapes = {"mask", "hover", "down", "normal"};
  const int frame = e.Int("frame", 0, 0, 100);
  int later = 0;
  // Each box listed in "at" becomes an element of its own with the same attributes.
  for (const QString& at : e.Text("at").split(' ', Qt::SkipEmptyParts)) {
    // The frame lies outside the window. With a frame of 4, a window at 100,50 of 200 by 120 gets
    // a box at 96,46 of 208 by 128, and the window is written relative to that box as
    // "4,4,204,124".
    const QRect window = Box(e, at), box = window.adjusted(-frame, -frame, frame, frame);
    xml_.writeStartElement(e.name);
    if (page) Write("ratio", page->Text("ratio"));
    for (const QXmlStreamAttribute& a : e.attributes) {
      const QString name = a.name().toString(), value = a.value().toString();
      if (own.contains(name)) continue;
      if (!value.endsWith(".svg")) {
        Write(qPrintable(name), value);
        continue;
      }
      const QSize size = name == "mask" ? window.size() : box.size();
      const QString sign = name == "bg" ? SignOf(e) : "";
      Write(qPrintable(name), Drawn(value, shapes.contains(name), size, frame, sign));
    }
    if (frame) Write("window", Numbers(window.translated(-box.topLeft())));
    if (e.name == "TextPic") Text(e, e);
    Place(e, box, later);
    // Staggers the fades of the boxes: with 5, the third one starts and ends 10 later than the
    // first.
    later += e.Int("later", 0, 0, 75);
    if (const XmlElement* label = e.Child("text")) {
      xml_.writeStartElement("text");
      Text(*label, e);
      xml_.writeEndElement();
    }
    xml_.writeEndElement();
  }
}

void CDesign::Place(const XmlElement& e, const QRect& box, int later) {
  if (e.Text("fade").isEmpty()) {
    Write("how", "3");
    return Write("position", Numbers(box));
  }
  // Both times move by the same amount, so the fade keeps its length. Without a fade, later has no
  // effect.
  const std::vector<int> times = e.Ints("fade", 2, 0, 75);
  Write("how", "2");
  Write("start", QString::number(times[0] + later));
  Write("end", QString::number(times[1] + later));
  xml_.writeStartElement("show");
  Write("at", Numbers(box));
  Write("begin", "0");
  Write("end", "255");
  xml_.writeEndElement();
}

void CDesign::Text(const XmlElement& e, const XmlElement& owner) {
  const auto inherited = [&](const char* attribute) {
    return e.attributes.hasAttribute(QLatin1String(attribute)) ? e.Text(attribute) : design_.Text(attribute);
  };
  const QByteArray face = inherited("face").toUtf8();
  DiscPattern::TextFont font;
  font.face = face;
  font.size = e.Int("size", 0, 20, 100);
  font.bold = inherited("bold") == "1";
  // Qt silently substitutes a missing font, and the text would then be measured with the wrong
  // one. QFontInfo tells which family was really found.
  if (QFontInfo(QFont(inherited("face"))).family() != inherited("face"))
    e.Refuse("the font " + inherited("face") + " isn't installed");

  Write("size", QString::number(font.size));
  Write("face", inherited("face"));
  Write("color", inherited("color"));
  Write("bold", font.bold ? "1" : "0");
  // Without a base line only the style is written, and placing is left to the caller.
  if (e.Text("base").isEmpty()) return;

  // Callers pass the same element twice unless the text is a button's label. A label's wording
  // follows from the button's function and is used only to measure it.
  const bool isLabel = &e != &owner;
  const char* wording = chapters_ && !e.Text("chapters").isEmpty() ? "chapters" : "text";
  const QString text =
      isLabel ? LabelOf(static_cast<e_ButtonFunction>(owner.Int("function", 0, 0, 10))) : e.Text(wording);
  if (!isLabel) Write("text", text);
  const TextPlace place = Measure(text, font);
  // The top is the base line less the text's own baseline: 300 with a baseline of 40 gives 260.
  const QPoint corner(e.Int("left", 0, 0, 720) - 4, e.Int("base", 0, 0, 540) - place.baseline);
  // The owner's fade is used, so a label appears together with its button.
  Place(owner, QRect(corner, place.size));
}

QString CDesign::Copied(const QString& name) {
  // A file already in the target is kept, even if the source has changed since.
  if (name.isEmpty() || QFile::exists(target_ + name)) return name;
  if (!QFile::copy(source_ + name, target_ + name))
    Throw(e_FileOperation, "Can't copy " + (source_ + name).toStdString());
  return name;
}

QString CDesign::SignOf(const XmlElement& button) const {
  const int function = button.Int("function", 0, 0, 10);
  static const QMap<int, QString> signs = {
      {e_PreviousPage, "previous"}, {e_NextPage, "next"}, {e_FirstPage, "first"}};
  const QString sign = button.Text("sign");
  // A sign named in the design wins over the one for the button's function. Functions without an
  // entry get an empty sign, and so no icon.
  if (!sign.isEmpty()) return sign;
  if (function == e_UpOneLevel) return chapters_ ? "up" : "house";
  return signs.value(function);
}

QString CDesign::Drawn(const QString& name, bool hardEdged, QSize size, int frame, const QString& sign) {
  // Sign and size are part of the name because one drawing serves several buttons. "a/b.svg" with
  // the sign "next" at 40 by 30 becomes "a-b-next-40x30.png", under styles/ when this is no
  // template.
  const QString drawn = (IsTemplate() ? "" : "styles/") +
                        QString(name).replace('/', '-').replace(".svg", sign.isEmpty() ? "" : '-' + sign) +
                        QString("-%1x%2.png").arg(size.width()).arg(size.height());
  const QString path = target_ + drawn;
  if (QFile::exists(path)) return drawn;

  Words words;
  if (!sign.isEmpty()) words["icon"] = icons_.RequiredChild(qPrintable(sign)).Text("d");
  QImage picture = Draw(source_ + name, size, frame, hardEdged ? kFinest : kFine, words);
  if (hardEdged) picture = HardEdged(picture, Fill());
  // Saving a picture doesn't create folders, and styles/ may not exist yet.
  QDir().mkpath(QFileInfo(path).path());
  if (!picture.save(path)) Throw(e_FileOperation, "Can't write " + path.toStdString());
  return drawn;
}
