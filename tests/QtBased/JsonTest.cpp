/*
 * Checks the JSON reader and writer against tables of texts and values. On the reader's side, one
 * object parses case after case, so leftovers of an earlier text would show. On the writer's side,
 * written() makes a fresh writer, lets a small function such as formatted or everything set its
 * options, and returns the text. The expected texts are exact, down to blanks and positions.
 */
#include <gtest/gtest.h>

#include <QDate>
#include <QStringEncoder>
#include <QVariantHash>
#include <limits>

#include "QtBased/json/JsonReader.h"
#include "QtBased/json/JsonWriter.h"

namespace {

using Map = QVariantMap;
using List = QVariantList;

TEST(JsonReader, BuildsTheValueOfAText) {
  const QVariant null;
  // Whole numbers come as qlonglong while they fit; 9223372036854775808 is one too large and comes
  // as a double. The reader takes more than strict JSON: a plus sign, leading zeros and an unknown
  // escape, of which the letter stays. Two escapes that form a surrogate pair give one character,
  // and of a repeated key the last value counts.
  const std::pair<const char*, QVariant> cases[] = {
      {"{}", Map()},
      {"[]", List()},
      {" null ", null},
      {"true", true},
      {"15", 15ll},
      {"-7", -7ll},
      {"+5", 5ll},
      {"007", 7ll},
      {"1.5", 1.5},
      {"1e2", 100.0},
      {"9223372036854775807", std::numeric_limits<qlonglong>::max()},
      {"9223372036854775808", 9223372036854775808.0},
      {R"("plain / text")", "plain / text"},
      {R"("\"\\\/\b\f\n\r\t\q")", "\"\\/\b\f\n\r\tq"},
      {R"("\u00e9 \uD83D\uDE00 \u4X41")", QString::fromUtf8("\u00e9 \U0001F600 A")},
      {"\"\\u00e9\"", QString::fromUtf8("\u00e9")},
      {R"({"a":1,"b":[true,{"c":null}],"a":2})", Map{{"a", 2ll}, {"b", List{true, Map{{"c", null}}}}}},
  };
  JsonReader reader;
  for (const auto& [text, value] : cases) {
    EXPECT_TRUE(reader.parse(QString::fromUtf8(text))) << text << ": " << reader.errorString().toStdString();
    EXPECT_EQ(reader.result(), value) << text;
    // Variants of different number types can compare equal, as 15 and 15.0 do, so the type needs a
    // check of its own.
    EXPECT_EQ(reader.result().typeId(), value.typeId()) << text;
    EXPECT_EQ(reader.errorString(), "") << text;
  }
}

TEST(JsonReader, SaysWhatWasExpectedAndWhere) {
  const std::pair<const char*, const char*> cases[] = {
      {"", " at line 1 pos 0"},
      {"  ", " at line 1 pos 2"},
      {"[1 2]", "Expected ']', ',' at line 1 pos 4"},
      {"{\"a\" 1}", "Expected ':' at line 1 pos 6"},
      {"{1}", "Expected 'string', '}' at line 1 pos 2"},
      {"{,}", "Expected 'string', '}' at line 1 pos 2"},
      {"1 2", "Expected 'end of file' at line 1 pos 3"},
      {"[1,]", " at line 1 pos 4"},
      {"tru", " at line 1 pos 3"},
      {"trux", " at line 1 pos 4"},
      {"[\n1,\n2\n3]", "Expected ']', ',' at line 4 pos 8"},
      {"[#", " at line 1 pos 1"},
      {"\"open", " at line 1 pos 5"},
      {"\"open\\", " at line 1 pos 6"},
      {"1.2.3", " at line 1 pos 5"},
      {"1-2", " at line 1 pos 3"},
      {"-", " at line 1 pos 1"},
  };
  JsonReader reader;
  for (const auto& [text, error] : cases) {
    EXPECT_FALSE(reader.parse(QString(text))) << text;
    EXPECT_EQ(reader.errorString().toStdString(), error) << text;
    // After an error there is no value, neither the part read so far nor the one of the parse
    // before.
    EXPECT_FALSE(reader.result().isValid()) << text;
  }
}

TEST(JsonReader, RefusesToNestTooDeeply) {
  JsonReader reader;
  EXPECT_TRUE(reader.parse(QString(10000, '[') + QString(10000, ']')));
  // Reading stops at the 10001st bracket, the first level too many, so the text can't decide how
  // deep the reader goes.
  EXPECT_FALSE(reader.parse(QString(1000000, '[')));
  EXPECT_EQ(reader.errorString(), "Nested too deeply at line 1 pos 10001");
}

TEST(JsonReader, FindsTheEncodingOfBytes) {
  const QString text = QString::fromUtf8("{\"a\":\"\u00e9\"}");
  // The same text goes in as ten different byte strings, with and without a byte order mark.
  // Without one, only the zero bytes tell: "{" is 7B 00 in UTF-16LE and 00 7B in UTF-16BE.
  for (const auto encoding : {QStringConverter::Utf8, QStringConverter::Utf16LE, QStringConverter::Utf16BE,
                              QStringConverter::Utf32LE, QStringConverter::Utf32BE})
    for (const auto mark : {QStringConverter::Flag::Default, QStringConverter::Flag::WriteBom}) {
      QStringEncoder encode(encoding, mark);
      JsonReader reader;
      EXPECT_TRUE(reader.parse(QByteArray(encode(text)))) << encode.name() << int(mark);
      EXPECT_EQ(reader.result(), QVariant(Map{{"a", QString::fromUtf8("\u00e9")}}));
    }
}

// Fails the test if the writer reports an error, so it suits only values that can be written in
// full.
std::string written(
    const QVariant& value, std::function<void(JsonWriter&)> configure = [](JsonWriter&) {}) {
  JsonWriter writer;
  configure(writer);
  EXPECT_TRUE(writer.stringify(value)) << writer.errorString().toStdString();
  return writer.result().toStdString();
}

void formatted(JsonWriter& writer) { writer.setAutoFormatting(true); }
// With attribute wrapping off, each member of an inner object gets a line of its own, as "c" shows
// below.
void everyLine(JsonWriter& writer) {
  writer.setAutoFormatting(true);
  writer.setAttrWrap(false);
}
// By default the writer leaves out empty values; this makes it write them.
void everything(JsonWriter& writer) {
  writer.setSkipEmptyValue(false);
  writer.setSkipEmptyListObject(false);
}

TEST(JsonWriter, LaysOutObjectsAndArrays) {
  // A QVariantMap sorts its keys, so the order of the members in the text is fixed.
  const Map document{{"a", 1}, {"b", List{1, 2}}, {"c", Map{{"x", "y"}, {"z", 3}}}, {"d", "e"}};
  EXPECT_EQ(written(document), R"({"a":1,"b":[1,2],"c":{"x":"y","z":3},"d":"e"})");
  EXPECT_EQ(written(document, formatted), R"({"a":1,
 "b":[1, 2],
 "c":{"x":"y","z":3},
 "d":"e"
})");
  EXPECT_EQ(written(document, everyLine), R"({ "a":1,
 "b":[1, 2],
 "c":
    {
     "x":"y",
     "z":3
    },
 "d":"e"
})");
  // Inside an array, an object or array after the first element starts a new line, while a plain
  // value such as 3 stays on the line.
  EXPECT_EQ(written(List{Map{{"a", 1}}, Map{{"b", 2}}, 3, List{4}}, formatted),
            "[{\"a\":1}, \n        {\"b\":2}, 3, \n        [4]]");
  // A QStringList is written like a list.
  EXPECT_EQ(written(List{1, QStringList{"s"}, List{2}}, formatted), "[1, [\"s\"], \n        [2]]");
  EXPECT_EQ(written(Map(), everyLine), "{\n}");
  EXPECT_EQ(written(Map{{"a", Map{{"x", 1}}}, {"b", ""}, {"c", 1}}, formatted),
            "{\n \"a\":{\"x\":1},\"c\":1\n}");
}

TEST(JsonWriter, LeavesOutWhatSaysNothing) {
  const Map quiet{{"a", 0},          {"b", ""}, {"c", false},
                  {"d", QVariant()}, {"e", 1},  {"f", QStringList{"x", "y"}}};
  EXPECT_EQ(written(quiet), R"({"e":1,"f":["x","y"]})");
  EXPECT_EQ(written(quiet, everything), R"({"a":0,"b":"","c":false,"d":null,"e":1,"f":["x","y"]})");
  // Leaving out looks at the value before its members are written: "y" has a member and stays,
  // though that member, a 0, is then dropped and leaves {}. An empty list goes altogether.
  const Map hollow{{"x", List()}, {"y", Map{{"k", 0}}}, {"z", List{1}}};
  EXPECT_EQ(written(hollow), R"({"y":{},"z":[1]})");
  // With no key to leave out, an empty text is written as such.
  EXPECT_EQ(written(""), "\"\"");
}

TEST(JsonWriter, WritesEveryKindOfValue) {
  const std::pair<QVariant, const char*> cases[] = {
      {2.0, "2"},
      {0.5, "0.5"},
      {1e300, "1e+300"},
      {std::numeric_limits<double>::quiet_NaN(), "null"},
      {std::numeric_limits<quint64>::max(), "18446744073709551615"},
      {-5ll, "-5"},
      {QChar(0xe9), "\"\\u00e9\""},
      {QByteArray("a\"b"), "\"a\\\"b\""},
      {QDate(2025, 6, 14), "\"2025-06-14\""},
      {QString::fromUtf8("\b\f\n\r\t\"\\/\u00e9\u20ac\x01"), R"("\b\f\n\r\t\"\\\/\u00e9\u20ac\u0001")"},
  };
  for (const auto& [value, text] : cases) EXPECT_EQ(written(value), text);

  JsonWriter writer;
  // An unsupported value doesn't stop the writer: null takes its place, the rest follows, and each
  // such value adds a line to the error text. Only the return value tells that something was lost.
  EXPECT_FALSE(writer.stringify(List{QVariantHash(), 1, QVariantHash()}));
  EXPECT_EQ(writer.result(), "[null,1,null]");
  EXPECT_EQ(writer.errorString(),
            "Unsupported type QVariantHash (id: 28)\nUnsupported type QVariantHash (id: 28)");
  writer.setAutoFormattingIndent(-2);
  EXPECT_EQ(writer.autoFormattingIndent(), -2);
}

}  // namespace
