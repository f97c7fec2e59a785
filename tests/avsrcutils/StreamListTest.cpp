/*
 * Checks how the query of a URL becomes an array of streams, by writing each one as type:id, with
 * a c if it is compressed.
 */
#include <gtest/gtest.h>

#include <memory>

#include "KavroBased/service/Exception.h"
#include "avsrcutils/MultiUtils.h"

using namespace AVBased;

TEST(StreamList, IsReadFromTheQuery) {
  // An entry needs an ID and another pair after it: vstreamid=4 at the very end gives none. Only
  // compress=1 marks it, while compress=2 and copy=1 merely complete it.
  const std::pair<const char*, const char*> cases[] = {
      {"x://a.mkv?movieid=0&vstreamid=1&compress=0&astreamid=2&compress=1&subtitleid=5&compress=1",
       "1:1 2:2c 3:5c "},
      {"a.mkv?movieid=3", ""},
      {"a.mkv?movieid=3&vstreamid=4", ""},
      {"a.mkv?movieid=&&vstreamid=1=2&compress=2", "1:1 "},
      {"a.mkv?movieid=0&video=7&compress=1&astreamid=1&copy=1", "0:7c 2:1 "},
      {"a.mkv?vstreamid=1&compress=0&movieid=3", "movieID is null"},
      {"a.mkv?&&", "bad Params"},
      {"a.mkv", "bad Params"},
  };
  for (const auto& [url, expected] : cases) {
    SMItemInfo* items = nullptr;
    const int count = ParserUrlToSMItemInfo(url, &items);
    const std::unique_ptr<SMItemInfo[]> owned(items);
    std::string got = count < 0 ? GetKavroException()->GetExceptionMsg() : "";
    for (int i = 0; i < count; ++i)
      got += std::to_string(items[i].type) + ":" + std::to_string(items[i].id) +
             (items[i].compress ? "c " : " ");
    EXPECT_EQ(got, expected) << url;
  }
}
