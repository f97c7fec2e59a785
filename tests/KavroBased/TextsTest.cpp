/*
 * Pins down the edge cases of the text and path helpers: empty input, positions at the end,
 * repeated separators and quoting.
 */
#include "KavroBased/Texts.h"

#include <gmock/gmock.h>

#include "KavroBased/Paths.h"

using namespace KavroBased;
using testing::ElementsAre;

TEST(Texts, ReadNumbersAndFindParts) {
  EXPECT_EQ(StrToInt(" 42 frames"), 42);
  EXPECT_EQ(StrToInt("-7"), -7);
  EXPECT_EQ(StrToInt("none"), 0);
  // The search begins at 2, past the dot at 1, but the result counts from the start of the text.
  EXPECT_EQ(StrPos("a.b.c", 2, "."), 3);
  EXPECT_EQ(StrPos("a.b", 3, "b"), -1);
  EXPECT_EQ(StrPos("abc", 0, ""), -1);
  EXPECT_THAT(StrSplit("&&a=1&b=2&", "&="), ElementsAre("a", "1", "b", "2"));
  EXPECT_EQ(SubStr("film", 4, 1), "");
  EXPECT_EQ(TrimRight("    ", " "), "");
}

TEST(Texts, SplitACommandLine) {
  std::vector<std::string> words;
  EXPECT_EQ(parse_cmd_line(R"(  run "my film.avi" a"b \"c\" "d"e" "" C:\\x )", words), 7);
  EXPECT_THAT(words, ElementsAre("run", "my film.avi", "a\"b", "\"c\"", "d\"e", "", "C:\\x"));
}

TEST(Paths, AreTakenApart) {
  EXPECT_EQ(extract_file_path("/skin/day/x.png"), "/skin/day/");
  EXPECT_EQ(extract_file_name("/skin/day//"), "day");
  EXPECT_EQ(extract_file_ext("/a.b/film"), "");
  EXPECT_EQ(change_file_ext("/a.b/film.tar.gz", ".vob"), "/a.b/film.tar.vob");
  EXPECT_EQ(change_file_ext("/a.b/film", ".vob"), "/a.b/film.vob");
  EXPECT_EQ(include_path_backslash("/a//"), "/a/");
  EXPECT_EQ(include_path_backslash(""), "/");
}
