#pragma once

#include <QString>
#include <QVariant>

// Splits a JSON text into tokens, which are JsonGrammar's terminals.
class JsonLexer {
 public:
  explicit JsonLexer(const QString& text) : text_(text) {}

  int lex();

  const QVariant& value() const { return value_; }  // of the last token: a string or a number
  int line() const { return line_; }                // from 1
  int position() const { return position_; }        // of the next character, counted from the text's start

 private:
  int parseKeyword();
  int parseNumber();
  int parseString();
  QChar unescaped();

  const QString text_;
  int line_ = 1;
  int position_ = 0;
  QVariant value_;
};
