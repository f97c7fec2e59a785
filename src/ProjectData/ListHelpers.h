#pragma once

#include <vector>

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
