/*
 * Builds the argument list for making a DVD-Video image, with a label cut to fit and the folder
 * last.
 */
#include "disc/image/IsoImage.h"

namespace {

std::string VolumeLabel(std::string label) {
  constexpr size_t longest = 32;
  if (label.size() <= longest) return label.empty() ? "DVD" : label;
  // Looks at the first byte cut off: 31 ASCII letters and a two-byte character make 33 bytes, and
  // `end` goes from 32 to 31.
  size_t end = longest;
  while (end > 0 && (static_cast<unsigned char>(label[end]) & 0xC0) == 0x80) --end;  // not inside a character
  label.resize(end);
  return label;
}

}  // namespace

std::vector<std::string> IsoArguments(const std::string& label, const std::string& folder,
                                      const std::vector<std::string>& more) {
  std::vector<std::string> arguments{"-quiet", "-dvd-video", "-input-charset",
                                     "utf-8",  "-V",         VolumeLabel(label)};
  arguments.insert(arguments.end(), more.begin(), more.end());
  arguments.push_back(folder);
  return arguments;
}
