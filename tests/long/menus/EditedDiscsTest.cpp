/*
 * Runs CEditedDisc for four looks in both shapes, without and with Words; the third argument
 * equals wide for looks that sort before "p" and its opposite for the others.
 */
#include "src/MenuEditWidget/EditedDisc.h"

namespace {

class EditedDiscs : public testing::TestWithParam<std::tuple<std::string, bool>> {};

TEST_P(EditedDiscs, ShowWhatTheEditorShowed) {
  const auto& [look, wide] = GetParam();
  CEditedDisc(look, wide, wide == (look < "p"));  // each shape in both standards
}

TEST_P(EditedDiscs, ShowPeoplesOwnWords) {
  const auto& [look, wide] = GetParam();
  CEditedDisc(look, wide, wide == (look < "p"), CEditedDisc::Words);
}

INSTANTIATE_TEST_SUITE_P(
    All, EditedDiscs,
    testing::Combine(testing::Values("kite-day", "matinee", "paper-garden", "stillwater"), testing::Bool()));

}  // namespace
