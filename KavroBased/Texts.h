#pragma once

#include <string>
#include <vector>

// Small operations on texts. Positions count bytes.
namespace KavroBased {

std::string IntToStr(int value);
int StrToInt(const std::string& text);  // the number that the text begins with; 0 when it holds none

int StrPos(const std::string& text, unsigned start, const std::string& part);  // -1: not found
std::vector<std::string> StrSplit(const std::string& text,
                                  const std::string& delimiters);  // without empty pieces
std::string SubStr(const std::string& text, unsigned start, unsigned count = 0xFFFFFFFF);
std::string TrimRight(const std::string& text, const std::string& characters);
std::string LowerCase(const std::string& text);  // A to Z only

// File names are UTF-8 here, so both are plain copies.
std::string utf8_to_local(const std::string& text);
std::string local_to_utf8(const std::string& text);

// Spaces separate arguments, double quotes group, a backslash escapes a quote or a backslash.
// Returns the number of arguments.
int parse_cmd_line(const std::string& line, std::vector<std::string>& arguments);

}  // namespace KavroBased
