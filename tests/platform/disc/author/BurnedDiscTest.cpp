/*
 * Burns discs to a simulated drive, which is a folder holding settings and the disc's content as
 * files. SetUp puts a rewritable disc with old content into it and has the program look at it;
 * each test then changes the drive, the tools or the disc and checks what became of the disc and
 * of the folder on the hard disk.
 */
#include <gmock/gmock.h>

#include <fstream>

#include "DiscMaker.h"
#include "platform/IBurnnerMgr.h"

using namespace AVBased;
namespace fs = std::filesystem;

class BurnedDisc : public CDiscMaker {
 protected:
  // The variable is set before the base class creates the manager, so that it is there from the
  // manager's start.
  static void SetUpTestSuite() {
    ::setenv("KAVRO_SIM_DRIVES", drives_.c_str(), 1);
    CDiscMaker::SetUpTestSuite();
  }
  static void TearDownTestSuite() {
    KavroBased::delete_dir(drives_.c_str());
    CDiscMaker::TearDownTestSuite();
  }

  // Insert a used disc, have the program look at it and agree to erase it.
  void SetUp() override {
    CDiscMaker::SetUp();
    SetProfile("PAL", "4:3");
    AddTitle(Timeline(Film(100, 1)));
    burner_ = drives_ + "/writer";
    fs::create_directories(burner_);
    std::ofstream(burner_ + "/drive.ini") << "capabilities=258048\nspeeds=4\n";
    std::ofstream(burner_ + "/disc.ini") << "type=" << dtDVDRW << "\ncapacity=4707319808\n";
    std::ofstream(burner_ + "/disc.img") << "last year's film";
    auto* burnners = static_cast<IBurnnerMgr*>(creator_->GetInterface("DiscBurn"));
    // The refresh must come after the disc's files are written, as what the program sees now is
    // what it will later compare the disc with.
    ASSERT_TRUE(burnners->RefreshDevice(burner_.c_str()));
  }

  // Gives the first line only, which is enough for the short texts the tests put there.
  std::string OnDisc() const {
    std::string content;
    std::getline(std::ifstream(burner_ + "/disc.img"), content);
    return content;
  }
  bool HasFolder() const { return fs::exists(Output() + "/Summer/VIDEO_TS/VTS_01_1.VOB"); }

  // One folder for the whole suite; SetUp writes the drive's files anew for each test.
  static inline const std::string drives_ = KavroBased::CTmpFile("", ".drives").GetFilePathName();
};

TEST_F(BurnedDisc, HoldsWhatTheImageHolds) {
  const DiscStatus status = Build("Summer", 4);
  ASSERT_EQ(status.state, tsFinished) << GetKavroException()->GetExceptionMsg();
  // Byte for byte, and Run fails the test if the two differ in content or length.
  Run("cmp '" + burner_ + "/disc.img' '" + Output() + "/Summer.iso'");
  EXPECT_FALSE(HasFolder());
}

TEST_F(BurnedDisc, ThatFailsCostsNobodyTheFolder) {
  // Appended, so the drive keeps the abilities and speed that SetUp gave it.
  std::ofstream(burner_ + "/drive.ini", std::ios::app) << "fail=burn\nfail_at=60\n";
  const DiscStatus status = Build("Summer", 5);
  EXPECT_EQ(status.state, tsFailed);
  EXPECT_EQ(status.error, deBurn);
  EXPECT_THAT(GetKavroException()->GetExceptionMsg(), testing::HasSubstr("Writing failed"));
  EXPECT_TRUE(HasFolder());
}

TEST_F(BurnedDisc, IsNeverMadeFromAnImageThatFailed) {
  // The real tool runs and may leave a whole image, but the script reports failure. Dropping the
  // first entry of PATH keeps the script from calling itself.
  Replace("genisoimage", R"(PATH="${PATH#*:}" genisoimage "$@"; exit 1)");
  EXPECT_EQ(Build("Summer", 6).error, deIso);
  EXPECT_TRUE(OnDisc() == "last year's film");
  EXPECT_TRUE(HasFolder());
}

TEST_F(BurnedDisc, IsNotTheOneThatTookTheAgreedOnesPlace) {
  Start("Summer", 3);
  // The disc is exchanged after the job has started, so the consent given in SetUp no longer fits
  // what lies in the drive. The new content must survive.
  std::ofstream(burner_ + "/disc.img") << "wedding photos";
  const DiscStatus status = Finish();
  EXPECT_EQ(status.error, deErase);
  EXPECT_EQ(OnDisc(), "wedding photos");
  EXPECT_FALSE(HasFolder());
}
