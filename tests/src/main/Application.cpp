#include <gtest/gtest.h>

#include <QApplication>
#include <QTemporaryDir>
#include <optional>

#include "QtBased/AppConfigure/CAppFixedInfo.h"

namespace {

// As main() begins, but with settings that nobody has touched yet.
class Application : public testing::Environment {
 public:
  void SetUp() override {
    for (const char* name : {"HOME", "XDG_DATA_HOME"}) qputenv(name, home_.path().toUtf8());
    // A folder without drives: where there is a real one, the Burn button would write the disc that is in it.
    qputenv("KAVRO_SIM_DRIVES", drives_.path().toUtf8());
    app_.emplace(argc_, argv_);
    ASSERT_TRUE(CAppFixedInfo::GetInstance()->ReadInfos());
  }
  void TearDown() override { app_.reset(); }

 private:
  QTemporaryDir home_, drives_;
  int argc_ = 1;
  char name_[8] = "test";
  char* argv_[2] = {name_, nullptr};
  std::optional<QApplication> app_;
};

const testing::Environment* const application = testing::AddGlobalTestEnvironment(new Application);

}  // namespace
