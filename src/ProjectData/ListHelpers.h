#pragma once

#include <memory>
#include <vector>

template <class T>
std::vector<T*> Pointers(const std::vector<std::unique_ptr<T>>& owned) {
  std::vector<T*> pointers;
  for (const auto& one : owned) pointers.push_back(one.get());
  return pointers;
}

// Below 0: the last one. Null: there is none.
template <class T>
T* EntryOrLast(const std::vector<std::unique_ptr<T>>& list, int index) {
  const int count = static_cast<int>(list.size());
  if (index < 0) index = count - 1;
  return index >= 0 && index < count ? list[static_cast<size_t>(index)].get() : nullptr;
}

// For std::for_each over lists of owned pointers.

template <class T>
void func_delete_item(T* item) {
  delete item;
}

template <class T>
void func_free_item(T* item) {  // never null
  item->Free();
}

// Below 0 appends. Beyond the end, nothing is inserted and the item stays the caller's.
template <class T, class List>
void insert_a_to_b_by_index(int index, T item, List& list) {
  const int count = static_cast<int>(list.size());
  if (item && index <= count) list.insert(list.begin() + (index < 0 ? count : index), item);
}
