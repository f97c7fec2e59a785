#pragma once

#include <string>

// Paths taken apart as texts: nothing here looks at the disk.
namespace KavroBased {

std::string extract_file_path(const std::string& path);  // the folder, with its "/"; "" when there is none
std::string extract_file_name(const std::string& path);  // after the last "/"; trailing ones don't count
std::string extract_file_ext(const std::string& path);   // with its dot, "" when there is none
std::string change_file_ext(const std::string& path,
                            const std::string& ext);          // ext brings its dot, "" removes
std::string include_path_backslash(const std::string& path);  // with exactly one trailing "/"

std::string get_executable_path();  // of the running program

}  // namespace KavroBased
