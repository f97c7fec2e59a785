/*
 * Checks the file helpers and CFileStream on a real disk. Each test gets a fixture of its own,
 * whose folder is made before it and deleted with its contents after it, so no test sees the files
 * of another.
 */
#include "KavroBased/Files.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "KavroBased/CFileStream.h"
#include "KavroBased/CTmpFile.h"
#include "KavroBased/service/Exception.h"

namespace fs = std::filesystem;
using namespace KavroBased;

class Files : public testing::Test {
 protected:
  void SetUp() override { make_dir(folder.c_str()); }
  void TearDown() override { delete_dir(folder.c_str()); }

  // Only the name is taken from the temporary object; SetUp makes the folder.
  const std::string folder = CTmpFile("", "").GetFilePathName();
};

TEST_F(Files, DeletingAFolderNeverFollowsALink) {
  make_dir((folder + "/kept/deep/").c_str());
  make_dir((folder + "/gone").c_str());
  fs::create_directory_symlink(folder + "/kept", folder + "/gone/inside");
  fs::create_directory_symlink(folder + "/kept", folder + "/link");
  delete_dir((folder + "/gone").c_str());
  // With the slash at its end the path leads to the link's target, yet just the link may go.
  delete_dir((folder + "/link/").c_str());
  // symlink_status looks at the link itself. A plain exists would follow it and take a dangling
  // link for a deleted one.
  EXPECT_FALSE(fs::exists(fs::symlink_status(folder + "/gone")));
  EXPECT_FALSE(fs::exists(fs::symlink_status(folder + "/link")));
  EXPECT_TRUE(dir_exists((folder + "/kept/deep").c_str()));
}

TEST_F(Files, AFolderCannotStandWhereAFileIs) {
  std::ofstream(folder + "/film") << "x";
  EXPECT_THROW(make_dir((folder + "/film").c_str()), CBaseException);
  EXPECT_THROW(make_dir((folder + "/film/disc").c_str()), CBaseException);
  EXPECT_FALSE(dir_exists((folder + "/film").c_str()));
  EXPECT_EQ(GetKavroException()->GetExceptionCode(), e_General);
}

TEST_F(Files, ReservedNamesDifferBeforeTheirFilesExist) {
  CTmpFile first(folder, ".qvl"), second(folder, ".qvl");
  EXPECT_NE(first.GetFilePathName(), second.GetFilePathName());
  EXPECT_FALSE(fs::exists(first.GetFilePathName()));
}

TEST_F(Files, AReplacedFileIsWholeAndAFailedOneLeavesNothing) {
  replace_file(folder + "/disc.xml", "old");
  replace_file(folder + "/disc.xml", "newer");
  std::string text;
  std::ifstream(folder + "/disc.xml") >> text;
  EXPECT_EQ(text, "newer");
  // The folder inside keeps "taken" from being empty, so a file cannot take its place.
  make_dir((folder + "/taken/by").c_str());
  EXPECT_THROW(replace_file(folder + "/taken", "x"), CBaseException);
  // The two entries are disc.xml and taken; a leftover of the failed attempt would be a third.
  EXPECT_EQ(std::distance(fs::directory_iterator(folder), fs::directory_iterator()), 2);
}

TEST_F(Files, AFullDiskIsToldByTheStream) {
  // Linux lets this device be opened but fails each write to it for want of space.
  CFileStream full("/dev/full", 1);
  EXPECT_LT(full.Write("film", 4), 0);
  EXPECT_EQ(GetKavroException()->GetExceptionCode(), e_FileOperation);
}

TEST_F(Files, AStreamReadsBackWhatItWrote) {
  const std::string path = folder + "/film";
  CFileStream stream(path, CFileStream::Create);
  EXPECT_EQ(stream.Write("picture", 7), 7);
  EXPECT_TRUE(stream.Eof());
  // Counted from the end: 7 - 4 = 3, so "ture" is left to read.
  EXPECT_EQ(stream.Seek(-4, 2), 3);
  char rest[8] = {};
  EXPECT_EQ(stream.Read(rest, sizeof rest), 4);
  EXPECT_STREQ(rest, "ture");
  EXPECT_EQ(stream.GetSize(), 7);
}
