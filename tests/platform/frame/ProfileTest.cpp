/*
 * Loads, clones, edits and saves profiles as XML and reads the result back through the typed
 * sections, options and raw nodes. Loaded writes a test's text to one temporary file that Save and
 * Load then share, so each call replaces what was there before.
 */
#include "platform/IProfile.h"

#include <gtest/gtest.h>

#include <fstream>
#include <string>

#include "KavroBased/CTmpFile.h"
#include "platform/Owned.h"

class Profile : public testing::Test {
 protected:
  void SetUp() override { file_.SetOwned(true); }

  const char* Path() const { return file_.GetFilePathName().c_str(); }
  // The stream is a temporary that closes at the end of its statement, so the text is written
  // before Load reads it. A refused profile comes back as null, which the last test relies on.
  Owned<IProfile> Loaded(const std::string& text) {
    std::ofstream(Path()) << text;
    Owned<IProfile> profile(CreateProfile());
    return profile->Load(Path()) ? std::move(profile) : nullptr;
  }

  KavroBased::CTmpFile file_{"", ".xml"};
};

TEST_F(Profile, TheShippedOnesMakeDiscs) {
  const std::string folder = PROGRAM_DIR "/Profile/";
  const Owned<IProfile> job(CreateProfile()), pal(CreateProfile()), ntsc(CreateProfile());
  ASSERT_TRUE(job->Load((folder + "Profile.xml").c_str()));
  ASSERT_TRUE(pal->Load((folder + "PAL.xml").c_str()));
  ASSERT_TRUE(ntsc->Load((folder + "NTSC.xml").c_str()));
  EXPECT_EQ(job->GetCustomParam()->GetInteger("remux"), 4);
  EXPECT_EQ(job->GetCustomParam()->GetInteger("DiscType"), 1);
  EXPECT_EQ(pal->GetVideoParam()->GetHeight(), 576);
  EXPECT_EQ(pal->GetVideoParam()->GetFrameRate(), 25);
  EXPECT_EQ(ntsc->GetVideoParam()->GetHeight(), 480);
  // Compared exactly: the parsed number must be the same double as the literal.
  EXPECT_EQ(ntsc->GetVideoParam()->GetFrameRate(), 29.97);
  EXPECT_STREQ(pal->GetOption("AudioBitrate")->GetValue(), "128000,192000,256000");
  EXPECT_EQ(pal->GetOption("Subtitles"), nullptr);
}

TEST_F(Profile, ACloneIsChangedAndSavedWithAllItsContent) {
  const Owned<IProfile> profile =
      Loaded("<Profile><Format Exporter='X'/><Video BitRate='5000'/><Mine><a b='&lt;'/></Mine></Profile>");
  ASSERT_TRUE(profile);
  // A section or attribute that isn't there is null, not an empty object or string.
  EXPECT_EQ(profile->GetAudioParam(), nullptr);
  EXPECT_EQ(profile->GetFormatParam()->GetContainer(), nullptr);
  const Owned<IProfile> clone(profile->Clone());
  clone->GetVideoParam()->SetBitRate(1808);
  clone->GetVideoParam()->SetFrameRate(23.976);
  clone->GetVideoParam()->SetAspect("16:9");
  // Overwrites the file the original was read from; the original in memory must still keep its
  // 5000.
  ASSERT_TRUE(clone->Save(Path()));
  EXPECT_EQ(profile->GetVideoParam()->GetBitRate(), 5000);

  const Owned<IProfile> read(CreateProfile());
  ASSERT_TRUE(read->Load(Path()));
  EXPECT_EQ(read->GetVideoParam()->GetBitRate(), 1808);
  EXPECT_EQ(read->GetVideoParam()->GetFrameRate(), 23.976);
  EXPECT_STREQ(read->GetVideoParam()->GetAspect(), "16:9");
  std::stringstream text;
  text << std::ifstream(Path()).rdbuf();
  // Elements without a typed section must be kept too. The input has single quotes, but the search
  // expects double ones in the saved text, with the entity escaped again.
  EXPECT_NE(text.str().find("<a b=\"&lt;\""), std::string::npos) << text.str();
}

TEST_F(Profile, CustomElementsAreWalkedAddedAndRemoved) {
  const Owned<IProfile> profile =
      Loaded("<Profile><Format/><Custom><Streams><V Rate='29.97'/><A/><V/></Streams></Custom></Profile>");
  ASSERT_TRUE(profile);
  auto* custom = static_cast<ITixmlNode*>(profile->GetCustomParam()->GetInterface("ITixmlNode"));
  ASSERT_TRUE(custom);
  ITixmlNode* streams = custom->FirstChild("Streams");
  ITixmlNode* first = streams->FirstChild();
  EXPECT_EQ(first->GetDoubleAttribute("Rate"), 29.97);
  EXPECT_EQ(first->GetAttribute("Aspect"), nullptr);
  EXPECT_STREQ(first->NextSibling()->GetName(), "A");
  EXPECT_EQ(first->NextSibling("V")->NextSibling(), nullptr);
  streams->AddChild("S")->SetAttribute("Remux", "1");
  custom->RemoveChild(first);  // not its child
  // From here on first is not touched any more; the new first child is asked for afresh.
  streams->RemoveChild(first);
  EXPECT_STREQ(streams->FirstChild()->GetName(), "A");
  EXPECT_EQ(streams->FirstChild("S")->GetIntAttribute("Remux"), 1);
}

TEST_F(Profile, WhatIsNoProfileIsRefused) {
  // The cases are a profile without a Format element, XML that breaks off, an empty file and a
  // missing one.
  EXPECT_FALSE(Loaded("<Profile><Video/></Profile>"));
  EXPECT_FALSE(Loaded("<Profile><Format/>"));
  EXPECT_FALSE(Loaded(""));
  EXPECT_FALSE(Owned<IProfile>(CreateProfile())->Load("/nowhere/PAL.xml"));
}
