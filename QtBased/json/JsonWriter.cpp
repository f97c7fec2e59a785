/*
 * Turns a QVariant tree into JSON text by recursion: stringify() chooses by type, and the list and
 * map writers call it again for their children, one level deeper. All of them append to the same
 * result_, which only the one-argument stringify() clears, together with the errors. When
 * formatting is on, attrWrap_ decides whether each member gets a line or simple members share one.
 */
#include "QtBased/json/JsonWriter.h"

#include <QDebug>
#include <QtNumeric>
#include <cstdlib>

namespace {

QString escape(const QVariant& value) {
  const QString text = value.toString();
  QString escaped;
  escaped.reserve(text.size());
  for (const QChar c : text) {
    switch (c.unicode()) {
      case u'\b':
        escaped += "\\b";
        break;
      case u'\f':
        escaped += "\\f";
        break;
      case u'\n':
        escaped += "\\n";
        break;
      case u'\r':
        escaped += "\\r";
        break;
      case u'\t':
        escaped += "\\t";
        break;
      case u'"':
        escaped += "\\\"";
        break;
      case u'\\':
        escaped += "\\\\";
        break;
      // JSON allows a bare slash too; escaped, it keeps sequences such as </script> out of the
      // text.
      case u'/':
        escaped += "\\/";
        break;
      default:
        if (c >= u' ' && c < QChar(0x80))
          escaped += c;
        else
          escaped += QString("\\u%1").arg(int{c.unicode()}, 4, 16, QChar(u'0'));
    }
  }
  return escaped;
}

QString quoted(const QVariant& value) { return '"' + escape(value) + '"'; }

}  // namespace

bool isNotEmptyVariant(const QVariant& value) {
  switch (value.typeId()) {
    case QMetaType::UnknownType:
      return false;
    case QMetaType::QVariantList:
    case QMetaType::QVariantMap:
      return true;
    // Only a list of one text converts to text.
    case QMetaType::QStringList:
      return value.toStringList() != QStringList{QString()};
    case QMetaType::QString:
    // Texts must come before the test for whole numbers below: a QString converts to qlonglong as
    // well, and "abc" would count as 0.
    case QMetaType::QByteArray:
      return !value.toString().isEmpty();
    case QMetaType::Double:
    case QMetaType::Float:
      // Compared as a double, because 0.25 would become 0 as a whole number.
      return value.toDouble() != 0;
    case QMetaType::Bool:
      return value.toBool();
  }
  if (value.canConvert<qlonglong>()) return value.toLongLong() != 0;
  if (value.canConvert<QString>()) return !value.toString().isEmpty();
  return true;
}

bool isSimpleType(const QVariant& value) {
  return value.typeId() != QMetaType::QVariantList && value.typeId() != QMetaType::QVariantMap;
}

void JsonWriter::setAutoFormattingIndent(int spacesOrTabs) {
  // The sign picks the character, the size the count: -1 is one tab, 4 is four spaces.
  indent_ = QString(std::abs(spacesOrTabs), spacesOrTabs < 0 ? u'\t' : u' ');
}

// indent_ holds one kind of character, so the difference restores the signed number: two tabs give
// 0 - 2 = -2.
int JsonWriter::autoFormattingIndent() const { return int(indent_.count(u' ') - indent_.count(u'\t')); }

bool JsonWriter::stringify(const QVariant& value) {
  error_.clear();
  result_.clear();
  stringify(value, 0);
  return error_.isEmpty();
}

void JsonWriter::stringify(const QVariant& value, int level) {
  switch (value.typeId()) {
    case QMetaType::QVariantList:
    case QMetaType::QStringList:
      return writeList(value.toList(), level);
    case QMetaType::QVariantMap:
      return writeMap(value.toMap(), level);
    case QMetaType::QString:
    case QMetaType::QByteArray:
    case QMetaType::QChar:
      result_ += quoted(value);
      return;
    case QMetaType::Double:
    case QMetaType::Float:
      // JSON knows neither infinity nor NaN. A whole double loses its point: 3.0 is written as 3
      // and read back as an integer.
      result_ += qIsFinite(value.toDouble()) ? QString::number(value.toDouble(), 'g', 15) : "null";
      return;
    case QMetaType::Bool:
      result_ += value.toBool() ? "true" : "false";
      return;
    case QMetaType::UnknownType:
      result_ += "null";
      return;
    // Has its own case because the signed branch below can't hold values above
    // 9223372036854775807.
    case QMetaType::ULongLong:
      result_ += QString::number(value.toULongLong());
      return;
  }
  if (value.canConvert<qlonglong>()) {
    result_ += QString::number(value.toLongLong());
  } else if (value.canConvert<QString>()) {
    result_ += quoted(value);
  } else {
    const QString message =
        QString("Unsupported type %1 (id: %2)").arg(value.typeName()).arg(value.userType());
    if (!error_.isEmpty()) error_ += '\n';
    error_ += message;
    qWarning() << "JsonWriter::stringify -" << message;
    result_ += "null";
  }
}

void JsonWriter::writeList(const QVariantList& list, int level) {
  result_ += '[';
  // Elements are never left out, not even empty ones, as that would move the later ones to other
  // indexes.
  for (qsizetype i = 0; i < list.size(); ++i) {
    if (i > 0) {
      result_ += ',';
      if (autoFormatting_) result_ += ' ';
      if (autoFormatting_ && attrWrap_ && !isSimpleType(list[i]))
        result_ += '\n' + indent_.repeated(level + 2);
    }
    stringify(list[i], level + 1);
  }
  result_ += ']';
}

bool JsonWriter::isSkipped(const QVariant& member) const {
  const int type = member.typeId();
  const bool container =
      type == QMetaType::QVariantList || type == QMetaType::QStringList || type == QMetaType::QVariantMap;
  // Only a container that is itself empty is skipped: in {"a":{"b":0}}, b is left out by its value
  // but a is still written, as {}.
  return skipEmptyListObject_ && container &&
         (type == QMetaType::QVariantMap ? member.toMap().isEmpty() : member.toList().isEmpty());
}

void JsonWriter::writeMap(const QVariantMap& map, int level) {
  const QString margin = indent_.repeated(level);
  const bool everyLine = autoFormatting_ && !attrWrap_;
  const bool shared = autoFormatting_ && attrWrap_;  // simple members follow one another on a line
  if (everyLine && level > 0)
    result_ += '\n' + margin + "{\n";
  else
    result_ += '{';

  // Commas go by what has been written, not by the place in the map, since leading members may be
  // left out.
  bool first = true, hadContainer = false;
  QVariant previous;
  for (auto member = map.begin(); member != map.end(); ++member) {
    const QVariant& value = *member;
    if (isSkipped(value)) continue;
    if (skipEmptyValue_ && !isNotEmptyVariant(value)) {
      previous = value;
      continue;
    }
    // A QStringList counts as simple here, although it is written as a list. The invalid variant
    // in previous at the start is simple too, so the first member never seems to follow a
    // container.
    const bool container = !isSimpleType(value), afterContainer = !isSimpleType(previous);
    if (!first) {
      result_ += ',';
      // With shared lines, {"a":1,"b":2,"c":[3],"d":4} puts a and b on the first line, and c and d
      // on one line each.
      if (everyLine || (shared && (container || afterContainer))) result_ += '\n';
    }
    if (everyLine) {
      result_ += margin + ' ';
    } else if (shared && container) {
      // Later containers got their line break along with the comma.
      if (first) result_ += '\n';
      result_ += margin + ' ';
      hadContainer = true;
    } else if (shared && !first && afterContainer) {
      result_ += margin + ' ';
    }
    result_ += quoted(member.key()) + ':';
    stringify(value, level + 1);
    first = false;
    previous = value;
  }
  // With shared lines and no container written, the brace closes on the same line: {"a":1,"b":2}.
  if (everyLine || hadContainer) result_ += '\n' + margin;
  result_ += '}';
}
