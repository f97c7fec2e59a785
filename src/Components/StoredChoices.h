#pragma once

#include <initializer_list>

#include "ProjectData/CRZSourceData.h"
#include "platform/IAVConverter.h"

// What the user chose in the preferences and the program applies from its start. A stored value that is out
// of range falls back to its default, also in the settings.

struct ChapterChoice {
  RZChapterGenerationPolicy policy;  // e_ChapterPerChild or e_ChaptersEvenly
  int count;                         // 1 to 6, of even chapters
};
ChapterChoice ReadChapterChoice();
void Store(const ChapterChoice& choice);
void Apply(const ChapterChoice& choice, CRZSourceData& data);

struct ConvertChoice {
  int tasks;  // 1 to 4, at once
  int cores;  // 0 all, -1 the fewest, otherwise so many
};
ConvertChoice ReadConvertChoice();
void Store(const ConvertChoice& choice);
void Apply(const ConvertChoice& choice, AVBased::IAVConverter& converter);

// A setting that is a number; what isn't valid is replaced by `otherwise`, in the settings as well.
int ReadNumber(const char* key, int lowest, int highest, int otherwise);
int ReadOneOf(const char* key, std::initializer_list<int> valid, int otherwise);
