/*
 * Splits a text into protocol, path and key=value pairs, and joins them again. The constructor
 * asks the file system first and parses only what names no existing file. All getters and setters
 * then work on the one ordered list of pairs, where a number is kept as text and an empty value
 * counts as absent.
 */
#include "avsrcutils/CSourceURL.h"

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <string_view>

namespace AVBased {

namespace {

bool IsName(std::string_view text) {
  return !text.empty() && std::all_of(text.begin(), text.end(), [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '-';
  });
}

bool IsFile(const std::string& text) {
  // With an error code, exists returns false for a path the system can't look up, where the other
  // overload would throw.
  std::error_code ignored;
  return std::filesystem::exists(text, ignored);
}

// False when there is none, or when a piece between two "&" is no pair. A name alone is one without a value.
bool ParsePairs(std::string_view text, std::vector<std::pair<std::string, std::string>>& pairs) {
  pairs.clear();
  // The "<=" lets the last piece end the loop: its end is the text's size, and begin goes one
  // beyond. Empty pieces, as in "a=1&&b=2", are passed over.
  for (size_t begin = 0; begin <= text.size();) {
    const size_t end = std::min(text.find('&', begin), text.size());
    const std::string_view piece = text.substr(begin, end - begin);
    begin = end + 1;
    if (piece.empty()) continue;
    const size_t equals = std::min(piece.find('='), piece.size());
    if (!IsName(piece.substr(0, equals))) {
      pairs.clear();
      return false;
    }
    // Only the first "=" splits, so "a=b=c" gives "a" the value "b=c". Without one, equals is the
    // piece's size, and min keeps substr within the text.
    pairs.emplace_back(piece.substr(0, equals), piece.substr(std::min(equals + 1, piece.size())));
  }
  return !pairs.empty();
}

}  // namespace

CSourceURL::CSourceURL(const std::string& url) : path_(url) {
  if (IsFile(path_)) return;
  const size_t colon = path_.find("://");
  if (colon != std::string::npos && IsName(std::string_view(path_).substr(0, colon))) {
    protocol_ = path_.substr(0, colon);
    path_.erase(0, colon + 3);
    if (IsFile(path_)) return;
  }
  // Goes from the last "?" to the first. "a?b.avi?movieid=1" gives the path "a?b.avi". In
  // "x?t=what?" nothing follows the last one, so the earlier one counts and "t" becomes "what?".
  for (size_t mark = path_.rfind('?'); mark != std::string::npos; mark = path_.rfind('?', mark - 1)) {
    if (ParsePairs(std::string_view(path_).substr(mark + 1), params_)) {
      path_.erase(mark);
      return;
    }
    // Here mark - 1 would wrap round to npos and find the same "?" again, without end.
    if (mark == 0) return;
  }
}

std::string CSourceURL::GetURL() const {
  std::string url = protocol_.empty() ? path_ : protocol_ + "://" + path_;
  char joint = '?';
  for (const auto& [key, value] : params_) {
    if (key.empty() || value.empty()) continue;
    url += joint + key + "=" + value;
    joint = '&';
  }
  return url;
}

std::string CSourceURL::GetParam(const std::string& key) const {
  const auto found =
      std::find_if(params_.begin(), params_.end(), [&](const auto& pair) { return pair.first == key; });
  return found == params_.end() ? std::string() : found->second;
}

void CSourceURL::SetParam(const std::string& key, const std::string& value) {
  // The first pair with the key is changed in its place, the same one that GetParam finds, so the
  // order in the URL stays.
  const auto found =
      std::find_if(params_.begin(), params_.end(), [&](const auto& pair) { return pair.first == key; });
  if (found == params_.end())
    params_.emplace_back(key, value);
  else
    found->second = value;
}

int CSourceURL::GetNumber(const char* key) const {
  const std::string text = GetParam(key);
  // from_chars leaves the number alone when the text has no digits at its start or doesn't fit an
  // int, so such values read as -2, too.
  int number = -2;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

void CSourceURL::SetNumber(const char* key, int id) { SetParam(key, id == -2 ? "" : std::to_string(id)); }

int CSourceURL::GetMovieID() const { return GetNumber("movieid"); }
int CSourceURL::GetVideoStreamID() const { return GetNumber("vstreamid"); }
int CSourceURL::GetAudioStreamID() const { return GetNumber("astreamid"); }
int CSourceURL::GetSubtitleID() const { return GetNumber("subtitleid"); }
int CSourceURL::GetSubtitleIndex() const { return GetNumber("subtitle"); }
int CSourceURL::GetAngle() const { return GetNumber("angle"); }
void CSourceURL::SetVideoStreamID(int id) { SetNumber("vstreamid", id); }
void CSourceURL::SetAudioStreamID(int id) { SetNumber("astreamid", id); }

}  // namespace AVBased
