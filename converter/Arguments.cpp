#include "converter/Arguments.h"

#include "KavroBased/Texts.h"

using KavroBased::StrToInt;

bool SArguments::Parse(int count, const char* const* arguments) {
  constexpr int fewest = 15;  // with one word in every text but the importer's
  if (count < fewest) return false;
  task = StrToInt(arguments[1]);
  useAllCores = StrToInt(arguments[2]) != 0;
  encodingThread = StrToInt(arguments[3]) != 0;
  statistics = StrToInt(arguments[4]) != 0;

  int next = 5;
  const auto readText = [&](std::string& text) {
    if (next >= count) return false;
    const int length = StrToInt(arguments[next++]);
    std::string words;
    while (next < count && static_cast<int>(words.size()) < length) words.append(arguments[next++]) += ' ';
    text = KavroBased::TrimRight(words, " ");
    return true;
  };
  if (!readText(taskFile) || !readText(profile) || !readText(managerText) || !readText(importer))
    return false;
  if (next >= count) return false;
  taskFileSize = static_cast<unsigned>(StrToInt(arguments[next++]));
  return readText(log);
}
