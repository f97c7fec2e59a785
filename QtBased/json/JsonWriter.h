#pragma once

#include <QString>
#include <QVariant>

// Writes the trees that JsonReader reads, and what converts to them. At first it writes compactly and leaves
// out members that say nothing: 0, false, "", null and empty containers.
class JsonWriter {
 public:
  // False when a value has no JSON form: the text is complete all the same, with null in its place.
  bool stringify(const QVariant& value);

  // Appends the value as it stands at a nesting level. Clears nothing.
  void stringify(const QVariant& value, int level);

  QString result() const { return result_; }
  QString errorString() const { return error_; }  // a line for each value without a form

  void setAutoFormatting(bool enable) { autoFormatting_ = enable; }  // line breaks and indentation
  bool autoFormatting() const { return autoFormatting_; }
  void setAutoFormattingIndent(int spacesOrTabs);  // below 0: tabs
  int autoFormattingIndent() const;
  void setSkipEmptyListObject(bool enable) { skipEmptyListObject_ = enable; }
  bool skipEmptyListObject() const { return skipEmptyListObject_; }
  void setSkipEmptyValue(bool enable) { skipEmptyValue_ = enable; }
  bool skipEmptyValue() const { return skipEmptyValue_; }
  void setAttrWrap(bool enable) { attrWrap_ = enable; }  // simple members share a line
  bool attrWrap() const { return attrWrap_; }

 private:
  void writeList(const QVariantList& list, int level);
  void writeMap(const QVariantMap& map, int level);
  bool isSkipped(const QVariant& member) const;

  QString result_, error_;
  bool autoFormatting_ = false;
  QString indent_ = QString(4, u' ');
  bool skipEmptyListObject_ = true;
  bool skipEmptyValue_ = true;
  bool attrWrap_ = true;
};

// False for what says nothing: 0, false, "", an invalid value. Containers always count as saying something.
bool isNotEmptyVariant(const QVariant& value);

bool isSimpleType(const QVariant& value);  // neither QVariantList nor QVariantMap
