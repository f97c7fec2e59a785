/*
 * Checks the small helpers for lists of items: inserting at an index, finding by name and freeing.
 */
#include "ProjectData/ItemHelpers.h"

#include <gmock/gmock.h>

namespace {

TEST(ItemHelpers, InsertUpToTheEndAndNoFurther) {
  int a, b, c;
  std::vector<int*> list;
  EXPECT_TRUE(insert_a_to_b_by_index(0, &a, list));
  EXPECT_FALSE(insert_a_to_b_by_index(2, &b, list));
  EXPECT_FALSE(insert_a_to_b_by_index<int>(0, nullptr, list));
  // Minus one appends, giving a, b; index 1 then puts c between them.
  EXPECT_TRUE(insert_a_to_b_by_index(-1, &b, list));
  EXPECT_TRUE(insert_a_to_b_by_index(1, &c, list));
  EXPECT_THAT(list, testing::ElementsAre(&a, &c, &b));
}

TEST(ItemHelpers, FindTheLastThatMatches) {
  std::vector<CRZTitleItem*> titles;
  for (const char* name : {"a", "b", "b", "B"}) titles.emplace_back(new CRZTitleItem)->setName(name);
  CRZTitleItem* found = nullptr;
  // The search runs through the whole list, so a later match replaces an earlier one. Capital B
  // does not match.
  std::ranges::for_each(titles, find_tilte_by_name_func{&found, QString("b"), title_item_equal_by_name()});
  EXPECT_EQ(found, titles[2]);
  // The null left behind keeps the next pass from deleting this title twice.
  func_free_item(std::exchange(titles[0], nullptr));
  std::ranges::for_each(titles, func_delete_item<CRZTitleItem>);
}

}  // namespace
