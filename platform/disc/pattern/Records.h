#pragma once

#include <deque>
#include <memory>
#include <string>
#include <vector>

#include <QString>

#include "platform/IDVDPattern.h"

// Owns what the records of one file point to.
class CRecordMemory {
 public:
  const char* Keep(const std::string& text) { return texts_.emplace_back(text).c_str(); }

  template <class T>
  DiscPattern::List<T> Keep(std::vector<T> items) {
    const auto kept = std::make_shared<std::vector<T>>(std::move(items));
    lists_.push_back(kept);
    return {static_cast<int>(kept->size()), kept->data()};
  }

 private:
  std::deque<std::string> texts_;
  std::vector<std::shared_ptr<void>> lists_;
};

struct TemplateRecords {
  CRecordMemory memory;
  SinglePatternID id;
  PatternInfo info;
};

struct StyleRecords {
  CRecordMemory memory;
  DiscPattern::Buttons styles;
};

// Both throw when the file or anything it names is missing, cut off, outside its folder or unfit for a menu.
std::unique_ptr<TemplateRecords> ReadTemplate(const QString& folder);
std::unique_ptr<StyleRecords> ReadButtonStyles(const QString& folder);
