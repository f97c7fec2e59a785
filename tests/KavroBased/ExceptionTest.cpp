/*
 * Checks that Guard swallows whatever is thrown, returns its fallback and leaves code and text in
 * the calling thread's last error.
 */
#include "KavroBased/service/Guard.h"

#include <gtest/gtest.h>

#include <thread>

TEST(Guard, MakesWhateverIsThrownTheLastError) {
  struct Case {
    void (*raise)();
    int code;
    const char* msg;
  };
  const Case cases[] = {
      {[] { Throw(e_BadIndex, "Bad item index"); }, 10021000, "Bad item index"},
      {[] { throw std::runtime_error("no such title"); }, 10021015, "no such title"},
      {[] { throw 7; }, 10021008, "Unknown exception"},
  };
  for (const Case& c : cases) {
    // The comma makes the lambda's value true, so false can only be Guard's fallback.
    EXPECT_FALSE(Guard(false, [&] { return c.raise(), true; }));
    EXPECT_EQ(GetKavroException()->GetExceptionCode(), c.code);
    EXPECT_STREQ(GetKavroException()->GetExceptionMsg(), c.msg);
  }
}

TEST(Guard, KeepsErrorsApartByThread) {
  GetKavroException()->Clear();
  // Joined first, so that the other error is already recorded when ours is read.
  std::thread([] { Guard([] { Throw(e_General, "elsewhere"); }); }).join();
  EXPECT_EQ(GetKavroException()->GetExceptionCode(), 0);
}
