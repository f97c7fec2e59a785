#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/System.h"
#include "KavroBased/service/Guard.h"
#include "KavroBased/service/Logger.h"

using namespace KavroBased;

TEST(PluginError, IsReadableInTheProgramAndOnceInTheLog) {
  void* plugin = load_dll(FAILING_PLUGIN);
  ASSERT_TRUE(plugin);
  const auto openFilm = reinterpret_cast<bool (*)()>(get_proc_addr(plugin, "OpenFilm"));
  ASSERT_TRUE(openFilm);

  // As it goes through the program: reported, raised again, caught on the next floor and by another thread.
  EXPECT_FALSE(Guard(false, [&] {
    if (!openFilm()) ThrowPending("no reason");
    return true;
  }));
  EXPECT_STREQ(GetKavroException()->GetExceptionMsg(), "The film\nis damaged");
  const CBaseException pending(GetKavroException());
  std::thread([&] { Guard([&] { throw pending; }); }).join();
  free_dll(plugin);
  EXPECT_STREQ(GetKavroException()->GetExceptionMsg(), "The film\nis damaged");

  // The log is opened late: what came before is in it all the same.
  CTmpFile log("", ".log");
  log.SetOwned(true);
  ASSERT_TRUE(GetKavroLogger()->Open(log.GetFilePathName().c_str(), 0));
  Guard([] { Throw(e_EndOfTimeline, "End of timeline"); });
  int lines = 0;
  std::ifstream file(log.GetFilePathName());
  for (std::string line; std::getline(file, line);) {
    if (line.find("10021013: The film\\nis damaged (tests/") != std::string::npos) ++lines;
    EXPECT_EQ(line.find("End of timeline"), std::string::npos) << "no failure";
  }
  EXPECT_EQ(lines, 1);
}
