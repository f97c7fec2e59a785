/*
 * Checks the thread class, the mutex and the byte queue. CWork runs a plain function as its
 * thread's body, so each test can choose whether it returns or throws.
 */
#include <gtest/gtest.h>

#include "KavroBased/CDataBuffer2.h"
#include "KavroBased/CKavroBasedThread.h"
#include "KavroBased/CXMutex.h"

using namespace KavroBased;

namespace {
class CWork : public CKavroBasedThread {
 public:
  explicit CWork(int (*work)()) : work_(work) {}

 private:
  int Execute() override { return work_(); }
  int (*work_)();
};
}  // namespace

TEST(Thread, StartsWhenToldAndHandsOverItsResult) {
  CWork good([] { return 5; });
  unsigned code = 99;
  EXPECT_TRUE(good.Wait()) << "nothing runs yet";
  EXPECT_FALSE(good.GetExitCode(code));
  good.Resume();
  ASSERT_TRUE(good.Wait());
  EXPECT_TRUE(good.GetExitCode(code));
  EXPECT_EQ(code, 5u);
  EXPECT_EQ(good.GetThreadException().GetCode(), 0);
}

TEST(Thread, HandsOverItsLastError) {
  // The lambda returns nothing, so without "-> int" it would not convert to the function pointer.
  CWork bad([]() -> int { Throw(e_MissingStream, "no picture"); });
  bad.Resume();
  ASSERT_TRUE(bad.Wait());
  unsigned code = 0;
  bad.GetExitCode(code);
  EXPECT_EQ(code, 0xFFFFFFFF);
  EXPECT_STREQ(bad.GetThreadException().GetExceptionMsg(), "no picture");
}

TEST(Mutex, GivesUpAfterTheTimeGiven) {
  CXMutex mutex;
  ASSERT_TRUE(mutex.Lock());
  // The owner may lock again, but then has to unlock twice. The failing attempt needs another
  // thread, as this one would get in.
  ASSERT_TRUE(mutex.Lock(0));
  std::thread([&] { EXPECT_FALSE(mutex.Lock(20)); }).join();
  mutex.Unlock();
  mutex.Unlock();
  std::thread([&] {
    EXPECT_TRUE(mutex.Lock(20));
    mutex.Unlock();
  }).join();
}

TEST(DataBuffer, ReturnsTheBytesInOrderAcrossPushes) {
  CDataBuffer2 queue(false);
  queue.Push("abc", 3);
  queue.Push("defg", 4);
  char bytes[8] = {};
  EXPECT_EQ(queue.Pop(bytes, 2), 2u);
  // A null target drops bytes: after "ab" this skips "cd", across both pushes, and 3 of 7 remain.
  EXPECT_EQ(queue.Pop(nullptr, 2), 2u);
  EXPECT_EQ(queue.GetDataSize(), 3u);
  EXPECT_EQ(queue.Pop(bytes, 8), 3u);
  EXPECT_STREQ(bytes, "efg");
  EXPECT_EQ(queue.Pop(bytes, 1), 0u);
}
