#pragma once

#include <QString>
#include <iterator>

#include "ProjectData/CRZTitleItem.h"

// Putting items into lists, finding them there and ending them.

template <class T>
void func_delete_item(T* item) {
  delete item;
}

template <class T>
void func_free_item(T* item) {  // not null
  item->Free();
}

// Below 0: at the end. False: the item is null or the index beyond the end, and it stays the caller's.
template <class T, class List>
bool insert_a_to_b_by_index(int index, T* item, List& list) {
  if (!item || index > std::ssize(list)) return false;
  list.emplace(index < 0 ? list.end() : list.begin() + index, item);
  return true;
}

struct source_item_equal_by_path {
  bool operator()(const IRZSourceMetaItem* item, const QString& path) const {
    return item->GetSrcFileFullPath() == path;
  }
};

struct title_item_equal_by_name {
  bool operator()(const CRZTitleItem* title, const QString& name) const { return title->Name() == name; }
};

// For a walk over a list: the last item that matches is left in `found`, which is untouched if none does.
template <class T, class Key, class Matches>
struct find_tilte_by_name_func {
  void operator()(T* item) const {
    if (matches(item, key)) *found = item;
  }

  T** found;
  Key key;
  Matches matches;
};
