/*
 * Decodes bytes to text where needed, runs a new lexer and parser over it, and keeps either the
 * tree or the error message.
 */
#include "QtBased/json/JsonReader.h"

#include <QStringConverter>

#include "QtBased/json/JsonLexer.h"
#include "QtBased/json/JsonParser.h"

namespace {

// The first two characters of a JSON text are ASCII, so its zero bytes tell the encoding.
QStringConverter::Encoding encodingOf(const QByteArray& bytes) {
  if (const auto marked = QStringConverter::encodingForData(bytes)) return *marked;
  // The tests below look at up to three bytes; shorter input is taken as UTF-8.
  if (bytes.size() < 4) return QStringConverter::Utf8;
  if (bytes[0] == 0) return bytes[1] == 0 ? QStringConverter::Utf32BE : QStringConverter::Utf16BE;
  if (bytes[1] != 0) return QStringConverter::Utf8;
  // The start {" is 7B 00 22 00 in UTF-16LE, but 7B 00 00 00 in UTF-32LE.
  return bytes[2] == 0 ? QStringConverter::Utf32LE : QStringConverter::Utf16LE;
}

}  // namespace

bool JsonReader::parse(const QString& text) {
  JsonLexer lexer(text);
  JsonParser parser;
  const bool parsed = parser.parse(&lexer);
  result_ = parsed ? parser.result() : QVariant();
  error_ = parsed ? QString() : parser.errorMessage();
  return parsed;
}

bool JsonReader::parse(const QByteArray& bytes) {
  QStringDecoder decode(encodingOf(bytes));
  return parse(QString(decode(bytes)));
}
