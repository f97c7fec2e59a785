#pragma once

#include <QList>
#include <QMap>
#include <QString>
#include <QVariant>

class JsonLexer;

// Builds the value of one text from its tokens, by JsonGrammar's tables.
class JsonParser {
 public:
  bool parse(JsonLexer* lexer);

  const QVariant& result() const { return result_; }
  QString errorMessage() const;  // what was expected and where the text broke off

 private:
  void reallocateStack();
  void reduce(int rule);
  bool fail(const JsonLexer& lexer, const QString& message);
  static QString expected(int state);

  // The stacks share their top. Each entry belongs to one symbol of the grammar: members keep their map,
  // values their list, everything else its value.
  int top_ = 0;
  QList<int> states_;
  QList<QVariant> values_;
  QList<QVariantMap> maps_;
  QList<QVariantList> lists_;

  QString message_;
  int line_ = 0, position_ = 0;
  QVariant result_;
};
