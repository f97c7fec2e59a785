/*
 * Turns numbers and QuickTime atoms into bytes and back, in memory. Reading cuts one level into
 * pairs of type and content, and a path of types is followed by cutting level after level. The
 * pairs are copies, so a change counts once the row is written again.
 */
#include "converter/timecode/Atoms.h"

#include <algorithm>
#include <stdexcept>

uint64_t ReadNumber(std::string_view bytes, size_t at, size_t length) {
  uint64_t value = 0;
  // The cast keeps bytes from 0x80 up from being sign-extended, and at() throws where the bytes
  // end.
  for (size_t i = 0; i < length; ++i) value = value << 8 | static_cast<uint8_t>(bytes.at(at + i));
  return value;
}

Bytes Number(uint64_t value, size_t length) {
  Bytes bytes;
  while (length-- > 0) bytes += static_cast<char>(value >> 8 * length);
  return bytes;
}

Bytes Words(std::initializer_list<uint64_t> values) {
  Bytes bytes;
  for (const uint64_t value : values) bytes += Number(value, 4);
  return bytes;
}

Bytes Atom(std::string_view type, const Bytes& content) {
  return Words({content.size() + 8}).append(type) + content;
}

std::vector<SAtom> ReadAtoms(std::string_view bytes) {
  std::vector<SAtom> atoms;
  // Up to seven bytes left at the end, such as a closing zero word, are ignored.
  while (bytes.size() >= 8) {
    const uint64_t size = ReadNumber(bytes, 0, 4);
    if (size < 8 || size > bytes.size()) throw std::runtime_error("The movie's description is damaged");
    atoms.push_back({std::string(bytes.substr(4, 4)), Bytes(bytes.substr(8, size - 8))});
    bytes.remove_prefix(size);
  }
  return atoms;
}

Bytes WriteAtoms(const std::vector<SAtom>& atoms) {
  Bytes bytes;
  for (const SAtom& atom : atoms) bytes += Atom(atom.type, atom.content);
  return bytes;
}

Bytes ContentOf(std::string_view bytes, std::initializer_list<std::string_view> path) {
  Bytes content(bytes);
  for (const std::string_view type : path) {
    std::vector<SAtom> atoms = ReadAtoms(content);
    const auto found = std::ranges::find(atoms, type, &SAtom::type);
    if (found == atoms.end()) return "";
    content = std::move(found->content);
  }
  return content;
}
