#pragma once

#include <algorithm>
#include <memory>
#include <vector>

// Lists of owned objects, seen from outside.

template <class T, class End>
std::vector<T*> Pointers(const std::vector<std::unique_ptr<T, End>>& owned) {
  std::vector<T*> pointers;
  for (const auto& one : owned) pointers.push_back(one.get());
  return pointers;
}

// Below 0: the last one. Null: there is none.
template <class T, class End>
T* EntryOrLast(const std::vector<std::unique_ptr<T, End>>& list, int index) {
  const int count = static_cast<int>(list.size());
  if (index < 0) index = count - 1;
  return index >= 0 && index < count ? list[static_cast<size_t>(index)].get() : nullptr;
}

// -1: it isn't there.
template <class List, class T>
int IndexOf(const List& list, const T* item) {
  const auto found = std::find_if(list.begin(), list.end(), [&](const auto& one) { return &*one == item; });
  return found == list.end() ? -1 : static_cast<int>(found - list.begin());
}
