/*
 * Reads a small XML file into a tree of elements and answers questions about it. Parsing checks
 * size, depth and syntax only; numbers are checked by Ints when they are asked for, also on behalf
 * of Int and Flag. Faults inside the file end in Refuse, which puts file and line before the
 * reason.
 */
#include "XmlElement.h"

#include <QFileInfo>
#include <QXmlStreamReader>

#include "KavroBased/service/Exception.h"

namespace {

constexpr qint64 kMostBytes = 4 << 20;
constexpr int kDeepest = 8;

XmlElement ReadElement(QXmlStreamReader& xml, const QString& file, int depth) {
  // Everything about this element is copied before the loop, which moves the reader on to the
  // children. The root has depth 1, so a ninth level is refused.
  XmlElement element{file, xml.name().toString(), xml.lineNumber(), xml.attributes(), {}};
  if (depth > kDeepest) element.Refuse("too many elements inside each other");
  while (xml.readNextStartElement()) element.children.push_back(ReadElement(xml, file, depth + 1));
  return element;
}

}  // namespace

XmlElement XmlElement::Read(const QString& path) {
  const QFileInfo info(path);
  QFile file(path);
  if (!info.isFile() || info.size() > kMostBytes || !file.open(QFile::ReadOnly))
    Throw(e_FileOperation, "Can't read " + path.toStdString());
  QXmlStreamReader xml(&file);
  XmlElement root;
  if (xml.readNextStartElement()) root = ReadElement(xml, path, 1);
  // A syntax error ends the loops in ReadElement just as a closing tag does. Without this test, a
  // file that was cut off would pass as a smaller tree.
  if (xml.hasError()) XmlElement{path, {}, xml.lineNumber(), {}, {}}.Refuse(xml.errorString());
  return root;
}

const XmlElement* XmlElement::Child(const char* childName) const {
  for (const XmlElement& child : children)
    if (child.name == QLatin1String(childName)) return &child;
  return nullptr;
}

const XmlElement& XmlElement::RequiredChild(const char* childName) const {
  const XmlElement* child = Child(childName);
  if (!child) Refuse(QString("no <%1> in <%2>").arg(childName, name));
  return *child;
}

QString XmlElement::Text(const char* attribute) const {
  return attributes.value(QLatin1String(attribute)).toString();
}

int XmlElement::Int(const char* attribute, int missing, int min, int max) const {
  return attributes.hasAttribute(QLatin1String(attribute)) ? Ints(attribute, 1, min, max)[0] : missing;
}

bool XmlElement::Flag(const char* attribute, bool missing) const { return Int(attribute, missing, 0, 1); }

std::vector<int> XmlElement::Ints(const char* attribute, size_t count, int min, int max) const {
  std::vector<int> numbers;
  for (const QString& piece : Text(attribute).split(',')) {
    bool isNumber = false;
    const int number = piece.trimmed().toInt(&isNumber);
    if (isNumber && number >= min && number <= max) numbers.push_back(number);
  }
  // Both counts are needed: "1,2,x,3,4" yields four good numbers, but its four commas show five
  // pieces, so it is refused where four are expected.
  if (numbers.size() != count || Text(attribute).count(',') + 1 != qsizetype(count))
    Refuse(QString("%1=\"%2\": expected %3 number(s) from %4 to %5")
               .arg(attribute, Text(attribute))
               .arg(count)
               .arg(min)
               .arg(max));
  return numbers;
}

void XmlElement::Refuse(const QString& why) const {
  Throw(e_MissingStream, QString("%1, line %2: %3").arg(file).arg(line).arg(why).toStdString());
}
