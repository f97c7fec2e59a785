/*
 * Checks what an AVManager remembers and how it explains a refusal. Settings go in as text or one
 * at a time and come out through GetProperty, while the reason for a null result is fetched from
 * the exception object that GetKavroException returns.
 */
#include <gtest/gtest.h>

#include "KavroBased/service/Exception.h"
#include "platform/IAVManager.h"
#include "platform/Owned.h"

using namespace AVBased;

TEST(AVManager, KeepsPropertiesButNeverTheAccessKey) {
  const Owned<IAVManager> manager(CreateAVManager(PROGRAM_DIR, nullptr));
  ASSERT_TRUE(manager);
  manager->SetWorkerText("FFmpegVersion=1;ReadSubtitleOnly=TRUE");
  char text[100] = {};
  // Goes in as the size of the buffer and comes out as the length of the text without its closing
  // zero, 4 for TRUE. It is set again before the later call because a failed lookup leaves 0 in
  // it.
  unsigned length = sizeof text;
  EXPECT_TRUE(manager->GetProperty("ReadSubtitleOnly", text, &length));
  EXPECT_STREQ(text, "TRUE");
  EXPECT_EQ(length, 4u);
  EXPECT_FALSE(manager->GetProperty("drmErrorCode", nullptr, &length));
  EXPECT_EQ(length, 0u);
  EXPECT_TRUE(manager->SetProperty(optNameTiVoMediaAccessKey, "1234567890"));
  length = sizeof text;
  EXPECT_FALSE(manager->GetProperty(optNameTiVoMediaAccessKey, text, &length));
  EXPECT_EQ(length, 0u);
}

TEST(AVManager, SaysWhyItHasNoSuchThing) {
  const Owned<IAVManager> manager(CreateAVManager(PROGRAM_DIR, nullptr));
  ASSERT_TRUE(manager);
  EXPECT_EQ(manager->CreateVideoFilter("no such filter"), nullptr);
  EXPECT_STREQ(GetKavroException()->GetExceptionMsg(), "There is no \"no such filter\"");
  EXPECT_EQ(manager->CreateSource("/nowhere/film.mp4", nullptr, nullptr, nullptr, nullptr, nullptr), nullptr);
  EXPECT_NE(GetKavroException()->GetExceptionCode(), 0);
}
