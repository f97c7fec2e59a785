#pragma once

#include <functional>
#include <string>

namespace AVBased {

struct SNamedFile {
  std::string path;
  bool hasProtocol = false;  // then the path may be none: texts hold their content there
};

// The path of the first file that `matches`, among the one that a media URL names and, if that is a timeline,
// all that it plays, however deep. "" when there is none.
std::string FindFileOf(const std::string& url, const std::function<bool(const SNamedFile&)>& matches);

}  // namespace AVBased
