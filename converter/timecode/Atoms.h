#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

// A QuickTime file is a row of atoms: a size, a type of four letters, and content that may be atoms again.
// Numbers have their high byte first. Whatever reads throws std::exception where the bytes end too soon.

using Bytes = std::string;

struct SAtom {
  std::string type;
  Bytes content;
};

uint64_t ReadNumber(std::string_view bytes, size_t at, size_t length);
Bytes Number(uint64_t value, size_t length);
Bytes Words(std::initializer_list<uint64_t> values);  // of 32 bits each

Bytes Atom(std::string_view type, const Bytes& content);
std::vector<SAtom> ReadAtoms(std::string_view bytes);
Bytes WriteAtoms(const std::vector<SAtom>& atoms);
Bytes ContentOf(std::string_view bytes,
                std::initializer_list<std::string_view> path);  // "" when there is none
