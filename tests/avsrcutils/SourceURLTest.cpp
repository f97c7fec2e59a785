/*
 * Checks how a source address is split into protocol, path and stream numbers, and put together
 * again.
 */
#include "avsrcutils/CSourceURL.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

using AVBased::CSourceURL;

TEST(CSourceURL, SplitsProtocolPathAndPairs) {
  struct Case {
    const char *url, *protocol, *path;
    int video;
  };
  // -2 stands for a stream that the address doesn't name, while -1 is a value it can give. A
  // question mark without a pair after it stays in the path.
  const Case cases[] = {
      {"/a/film.mp4", "", "/a/film.mp4", -2},
      {"/a/film.mp4?vstreamid=3&astreamid=-1", "", "/a/film.mp4", 3},
      {"FFImporter:///a/film.mp4?vstreamid=-1", "FFImporter", "/a/film.mp4", -1},
      {"/a/why?.mp4?vstreamid=1", "", "/a/why?.mp4", 1},
      {"/a/why?.mp4", "", "/a/why?.mp4", -2},
      {"/a/x=1?vstreamid=", "", "/a/x=1", -2},
      {"SimpleHTMLTextImporter://", "SimpleHTMLTextImporter", "", -2},
  };
  for (const Case& c : cases) {
    const CSourceURL url(c.url);
    EXPECT_EQ(url.GetProtocol(), c.protocol) << c.url;
    EXPECT_EQ(url.GetFilePath(), c.path) << c.url;
    EXPECT_EQ(url.GetVideoStreamID(), c.video) << c.url;
  }
}

TEST(CSourceURL, AnExistingFileIsAPathWhateverItsNameHolds) {
  const std::string path = testing::TempDir() + "what?vstreamid=1.mp4";
  std::ofstream(path) << "film";
  // The file must exist by now, since that makes the whole string a path. The stream above was
  // closed at the end of its statement.
  CSourceURL url(path);
  EXPECT_EQ(url.GetFilePath(), path);
  url.SetVideoStreamID(-1);
  url.SetAudioStreamID(-2);
  EXPECT_EQ(url.GetURL(), path + "?vstreamid=-1");
  EXPECT_EQ(CSourceURL(url.GetURL()).GetFilePath(), path);
  std::filesystem::remove(path);
}
