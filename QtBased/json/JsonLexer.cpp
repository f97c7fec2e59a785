/*
 * Yields one token for each call of lex(), moving a single position forward through the text. The
 * first character after white space chooses the helper, which passes over its token and leaves the
 * content of a string or number in value_. The next call clears that value, so it has to be
 * fetched before. Malformed input comes back as T_ERROR.
 */
#include "QtBased/json/JsonLexer.h"

#include <QRegularExpression>

#include "QtBased/json/jsongrammar_p.h"

namespace {

bool isDigit(QChar c) { return c >= u'0' && c <= u'9'; }

// Two hexadecimal digits; anything else counts as 0.
int hexPair(QStringView pair) {
  int value = 0;
  for (const QChar c : pair) {
    const int digit = isDigit(c)                                   ? c.unicode() - u'0'
                      : c.toLower() >= u'a' && c.toLower() <= u'f' ? c.toLower().unicode() - u'a' + 10
                                                                   : -1;
    if (digit < 0) return 0;
    value = value * 16 + digit;
  }
  return value;
}

}  // namespace

int JsonLexer::lex() {
  value_.clear();
  for (; position_ < text_.size(); ++position_) {
    const QChar c = text_[position_];
    if (c == u'\n') ++line_;
    if (c != u' ' && c != u'\t' && c != u'\r' && c != u'\n') break;
  }
  if (position_ == text_.size()) return JsonGrammar::EOF_SYMBOL;

  const QChar c = text_[position_];
  // Numbers and keywords begin with the position still on their first character, which belongs to
  // them; a string begins behind its opening quote.
  if (c == u'+' || c == u'-' || isDigit(c)) return parseNumber();
  if (c >= u'a' && c <= u'z') return parseKeyword();
  ++position_;
  switch (c.unicode()) {
    case u'{':
      return JsonGrammar::T_LBRACE;
    case u'}':
      return JsonGrammar::T_RBRACE;
    case u'[':
      return JsonGrammar::T_LBRACKET;
    case u']':
      return JsonGrammar::T_RBRACKET;
    case u':':
      return JsonGrammar::T_COLON;
    case u',':
      return JsonGrammar::T_COMMA;
    case u'"':
      return parseString();
  }
  // The unknown character is not consumed, so position() points at it when the error is reported.
  --position_;
  return JsonGrammar::T_ERROR;
}

int JsonLexer::parseKeyword() {
  // The whole run of small letters is one word, so "nullable" is an error and not null with a
  // rest.
  const int start = position_;
  while (position_ < text_.size() && text_[position_] >= u'a' && text_[position_] <= u'z') ++position_;
  const QStringView word = QStringView(text_).mid(start, position_ - start);
  if (word == u"true") return JsonGrammar::T_TRUE;
  if (word == u"false") return JsonGrammar::T_FALSE;
  if (word == u"null") return JsonGrammar::T_NULL;
  return JsonGrammar::T_ERROR;
}

int JsonLexer::parseNumber() {
  // Takes every character that a number may hold and checks the shape afterwards: "1-2" is one
  // malformed token, not two numbers.
  const int start = position_;
  while (position_ < text_.size() &&
         (isDigit(text_[position_]) || QStringView(u"+-.eE").contains(text_[position_])))
    ++position_;
  const QString number = text_.mid(start, position_ - start);
  static const QRegularExpression valid("^[+-]?[0-9]+(\\.[0-9]*)?([eE][+-]?[0-9]+)?$");
  const auto match = valid.match(number);
  if (!match.hasMatch()) return JsonGrammar::T_ERROR;

  bool fits = false;
  // Without a captured group there is neither fraction nor exponent, so a 64-bit integer is tried.
  // 9223372036854775808 is one too large and becomes a double, like 1.5.
  if (match.lastCapturedIndex() == 0) value_ = number.toLongLong(&fits);
  if (!fits) value_ = number.toDouble();
  return JsonGrammar::T_NUMBER;
}

int JsonLexer::parseString() {
  const int start = position_;
  while (position_ < text_.size() && text_[position_] != u'"' && text_[position_] != u'\\') ++position_;
  QString string = text_.mid(start, position_ - start);
  while (position_ < text_.size()) {
    const QChar c = text_[position_++];
    if (c == u'"') {
      value_ = string;
      return JsonGrammar::T_STRING;
    }
    // unescaped() reads a character without checking, so there must be one left.
    if (c != u'\\')
      string += c;
    else if (position_ < text_.size())
      string += unescaped();
  }
  return JsonGrammar::T_ERROR;
}

QChar JsonLexer::unescaped() {
  const QChar c = text_[position_++];
  switch (c.unicode()) {
    case u'b':
      return u'\b';
    case u'f':
      return u'\f';
    case u'n':
      return u'\n';
    case u'r':
      return u'\r';
    case u't':
      return u'\t';
    case u'u':
      if (position_ + 4 < text_.size()) {
        const QStringView digits = QStringView(text_).mid(position_, 4);
        position_ += 4;
        return QChar(hexPair(digits.left(2)) << 8 | hexPair(digits.right(2)));
      }
  }
  return c;
}
