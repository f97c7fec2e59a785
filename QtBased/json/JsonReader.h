#pragma once

#include <QByteArray>
#include <QString>
#include <QVariant>

// Reads a JSON text into a tree: QVariantMap, QVariantList, QString, qlonglong (double when it has a
// fraction, an exponent or too many digits), bool, and an invalid QVariant for null. The first error ends it.
class JsonReader {
 public:
  bool parse(const QString& text);
  bool parse(const QByteArray& bytes);  // UTF-8, UTF-16 or UTF-32, with or without a byte-order mark

  QVariant result() const { return result_; }     // of the last parse; invalid after an error, and for null
  QString errorString() const { return error_; }  // of the last parse; empty after a success

 private:
  QVariant result_;
  QString error_;
};
