/*
 * Moves the user's choices between the settings, small structs and the objects that act on them.
 * Read functions check what is stored and repair it through Corrected, Store writes a struct back
 * as it is, and Apply hands it to the project data or the converter. Store checks nothing, so a
 * bad value is only caught at the next read.
 */
#include "Components/StoredChoices.h"

#include <algorithm>

#include "KavroBased/System.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"

namespace {

// Writes the replacement to the settings and returns it, so that a caller can correct and use it
// in one expression.
int Corrected(const char* key, int value) {
  CAppVariableInfo::GetInstance()->SetInfoValue(key, value);
  return value;
}

}  // namespace

int ReadNumber(const char* key, int lowest, int highest, int otherwise) {
  const int value = CAppVariableInfo::GetInstance()->GetInfoValue(key, otherwise).toInt();
  // A bad value becomes the default, not the nearest limit: with 1 to 6 and a default of 3, a
  // stored 9 gives 3.
  return value < lowest || value > highest ? Corrected(key, otherwise) : value;
}

int ReadOneOf(const char* key, std::initializer_list<int> valid, int otherwise) {
  const int value = CAppVariableInfo::GetInstance()->GetInfoValue(key, otherwise).toInt();
  return std::find(valid.begin(), valid.end(), value) == valid.end() ? Corrected(key, otherwise) : value;
}

ChapterChoice ReadChapterChoice() {
  // Not e_ChapterPerInterval: nobody can choose an interval.
  const int policy = ReadOneOf(STR_APPVARINFO_CHAPTER_GENERATION_POLICY,
                               {e_ChapterPerChild, e_ChaptersEvenly}, e_ChapterPerChild);
  return {static_cast<RZChapterGenerationPolicy>(policy),
          ReadNumber(STR_APPVARINFO_CHAPTER_GENERATION_COUNT, 1, 6, 3)};
}

void Store(const ChapterChoice& choice) {
  CAppVariableInfo* settings = CAppVariableInfo::GetInstance();
  settings->SetInfoValue(STR_APPVARINFO_CHAPTER_GENERATION_POLICY, static_cast<int>(choice.policy));
  settings->SetInfoValue(STR_APPVARINFO_CHAPTER_GENERATION_COUNT, choice.count);
}

void Apply(const ChapterChoice& choice, CRZSourceData& data) {
  data.SetGenerateChapterPolicy(choice.policy);
  data.SetGenerateChapterCount(choice.count);
}

ConvertChoice ReadConvertChoice() {
  const char* key = STR_APPVARINFO_NAME_USE_CPU_CORE;
  const int all = KavroBased::get_cpu_count();
  int cores = CAppVariableInfo::GetInstance()->GetInfoValue(key, 0).toInt();
  // 0 and -1 have meanings of their own and pass. With 8 processors, a stored -3 becomes 0 and a
  // stored 12 becomes 8, as when the settings come from a larger machine.
  if (cores < -1) cores = Corrected(key, 0);
  if (cores > all) cores = Corrected(key, all);
  return {ReadNumber(STR_APPVARINFO_NAME_MAX_RUN_PROGRESS_COUNT, 1, 4, 4), cores};
}

void Store(const ConvertChoice& choice) {
  CAppVariableInfo* settings = CAppVariableInfo::GetInstance();
  settings->SetInfoValue(STR_APPVARINFO_NAME_MAX_RUN_PROGRESS_COUNT, choice.tasks);
  settings->SetInfoValue(STR_APPVARINFO_NAME_USE_CPU_CORE, choice.cores);
}

void Apply(const ConvertChoice& choice, AVBased::IAVConverter& converter) {
  converter.SetMaxTasks(choice.tasks);
  // The special values are resolved only here, so a stored 0 follows the number of processors of
  // the machine it runs on.
  converter.SetCoreCount(choice.cores == 0    ? KavroBased::get_cpu_count()
                         : choice.cores == -1 ? 1
                                              : choice.cores);
}
