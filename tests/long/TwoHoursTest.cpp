/*
 * Joins cuts from two clips of different frame rate and sound format into a timeline of over two
 * hours, saves it, and plays the saved file to the end. The loop also adds up the length and the
 * flashes to expect, and the checks compare the playback with these sums.
 */
#include <gtest/gtest.h>

#include "platform/ISimpleEditTimeLine.h"
#include "plugin/FlashesAndClicks.h"

using namespace AVBased;
using namespace played;

TEST(TwoHours, FlashAndClickFallTogetherToTheEnd) {
  const std::string clips[] = {
      FlashesAndClicks("phone.mp4", "r=30", "s=44100:c=mono", "-c:v libx264 -c:a aac", 600),
      FlashesAndClicks("camera.mts", "r=25", "s=48000:c=stereo", "-c:v mpeg2video -c:a ac3", 600)};
  const Owned<IAVImporter> importer(Manager()->CreateImporterByName("Tesselin"));
  auto* line = static_cast<ISimpleEditTimeLine*>(importer->GetInterface(ISimpleEditTimeLineName));
  int length = 0;
  size_t seconds = 0;
  // The cuts shrink by 7043 ms each time, from 598193 ms, so 13 of them reach 7227155 ms.
  for (int i = 0; length < 7200000; ++i) {
    const int start = 307 + i * 43, end = 598500 - i * 7000;
    line->InsertItem(-1, clips[i % 2].c_str(), nullptr, start, end, 0, 0);
    length += end - start;
    // The starts lie between 307 and 823 ms, so second 0 is cut off and seconds 1 to end / 1000
    // remain: 598 in the first cut.
    seconds += static_cast<size_t>(end / 1000);
  }
  line->SetFrameRate(25);
  const std::string path = testing::TempDir() + "two-hours.qvl";
  ASSERT_TRUE(line->SaveToFile(path.c_str()));
  const Played all = Play(OpenSource(path).get(), Brightness);
  std::filesystem::remove(path);

  EXPECT_TRUE(all.finished) << all.error;
  ExpectConstantRate(all, 25);
  ExpectUnbroken(all);
  // Sound may end at most 1 ms off the sum, so rounding must not add up over the cuts.
  EXPECT_NEAR(all.GetSoundEnd(), length, 1);
  ExpectTogether(all, seconds);
}
