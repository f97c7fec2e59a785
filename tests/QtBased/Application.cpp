/*
 * Registers a global test environment that builds one QApplication before the first test and
 * destroys it after the last, before static objects go.
 */
#include <gtest/gtest.h>

#include <QApplication>
#include <optional>

namespace {

// Every test of this program may use widgets.
class Application : public testing::Environment {
 public:
  void SetUp() override { app_.emplace(argc_, argv_); }
  void TearDown() override { app_.reset(); }

 private:
  int argc_ = 1;
  char name_[8] = "test";
  char* argv_[2] = {name_, nullptr};
  std::optional<QApplication> app_;
};

const testing::Environment* const application = testing::AddGlobalTestEnvironment(new Application);

}  // namespace
