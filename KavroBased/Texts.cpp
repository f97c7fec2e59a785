#include "KavroBased/Texts.h"

#include <charconv>

namespace KavroBased {

std::string IntToStr(int value) { return std::to_string(value); }

int StrToInt(const std::string& text) {
  size_t begin = text.find_first_not_of(" \t\r\n");
  if (begin == std::string::npos) return 0;
  if (text[begin] == '+') ++begin;
  int value = 0;
  std::from_chars(text.data() + begin, text.data() + text.size(), value);
  return value;
}

int StrPos(const std::string& text, unsigned start, const std::string& part) {
  if (part.empty() || start >= text.size()) return -1;
  const size_t found = text.find(part, start);
  return found == std::string::npos ? -1 : static_cast<int>(found);
}

std::vector<std::string> StrSplit(const std::string& text, const std::string& delimiters) {
  std::vector<std::string> pieces;
  size_t begin = text.find_first_not_of(delimiters);
  while (begin != std::string::npos) {
    const size_t end = text.find_first_of(delimiters, begin);
    pieces.push_back(text.substr(begin, end - begin));
    begin = text.find_first_not_of(delimiters, end);
  }
  return pieces;
}

std::string SubStr(const std::string& text, unsigned start, unsigned count) {
  return start < text.size() ? text.substr(start, count) : std::string();
}

std::string TrimRight(const std::string& text, const std::string& characters) {
  return text.substr(0, text.find_last_not_of(characters) + 1);
}

std::string LowerCase(const std::string& text) {
  std::string lower = text;
  for (char& c : lower)
    if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
  return lower;
}

std::string utf8_to_local(const std::string& text) { return text; }
std::string local_to_utf8(const std::string& text) { return text; }

int parse_cmd_line(const std::string& line, std::vector<std::string>& arguments) {
  arguments.clear();
  size_t i = 0;
  while ((i = line.find_first_not_of(' ', i)) != std::string::npos) {
    std::string argument;
    const bool quoted = line[i] == '"';
    if (quoted) ++i;
    for (; i < line.size(); ++i) {
      const bool lastOfWord = i + 1 == line.size() || line[i + 1] == ' ';
      if (line[i] == '\\' && i + 1 < line.size() && (line[i + 1] == '"' || line[i + 1] == '\\'))
        argument += line[++i];
      else if (quoted ? line[i] == '"' && lastOfWord : line[i] == ' ')
        break;
      else
        argument += line[i];
    }
    if (i < line.size()) ++i;
    arguments.push_back(std::move(argument));
  }
  return static_cast<int>(arguments.size());
}

}  // namespace KavroBased
