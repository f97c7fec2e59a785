#pragma once

#include "platform/IDVDPattern.h"

// The part "DiscPatternTemplate": the menu templates and button styles of one folder.
//
//   <folder>/<id>/template.xml   a template, with its pictures, videos and music beside it
//   <folder>/buttons.xml         styles for thumbnail and page buttons, for every template
//
// What it hands out outlives the store and every later scan. For the GUI thread.
class CPatternStore final : public AVBased::IDVDPattern {
 public:
  const PatternInfo* Load(const char* id) override;
  void SetFolder(const char* path) override;  // why a template is left out stands in the log
  const PatternIDList* GetList() override;    // by name
  const DiscPattern::Buttons* GetButtonStyles() override;

 private:
  const struct FolderScan* scan_ = nullptr;  // the last one
};
