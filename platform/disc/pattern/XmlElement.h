#pragma once

#include <QString>
#include <QXmlStreamAttributes>
#include <vector>

// An element of a small XML file, read whole. Values are checked where they are asked for: what is wrong
// is thrown with the file and the line.
struct XmlElement {
  QString file, name;
  long long line = 0;
  QXmlStreamAttributes attributes;
  std::vector<XmlElement> children;

  static XmlElement Read(const QString& path);

  const XmlElement* Child(const char* name) const;  // null when there is none
  const XmlElement& RequiredChild(const char* name) const;
  QString Text(const char* attribute) const;  // "" when missing
  int Int(const char* attribute, int missing, int min, int max) const;
  bool Flag(const char* attribute, bool missing) const;                                // 0 or 1
  std::vector<int> Ints(const char* attribute, size_t count, int min, int max) const;  // "1,2,3,4"

  [[noreturn]] void Refuse(const QString& why) const;
};
