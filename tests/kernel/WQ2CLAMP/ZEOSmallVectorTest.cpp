/*
 * Takes a list with room for two entries through growth, insertion and removal, with shared
 * pointers whose use counts reveal lost or doubled entries.
 */
#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOSmallVector.h"

namespace {

using List = ZEOSmallVector<std::shared_ptr<int>, 2>;

std::vector<int> GetValues(const List& list) {
  std::vector<int> values;
  for (const auto& entry : list) values.push_back(*entry);
  return values;
}

TEST(ZEOSmallVector, KeepsOrderAndOwnershipWhenItOutgrowsItsRoom) {
  const auto one = std::make_shared<int>(1);
  {
    List list;
    list.push_back(one);
    list.push_back(std::make_shared<int>(2));
    list.push_back(list[0]);  // an entry of the list itself, while the list moves its entries
    list.insert(list.begin() + 1, std::make_shared<int>(3));
    list.insert(list.end(), std::make_shared<int>(4));
    EXPECT_EQ(GetValues(list), (std::vector{1, 3, 2, 1, 4}));
    EXPECT_EQ(one.use_count(), 3);

    // The argument refers into the list itself, yet both entries equal to it must go: 1 3 2 1 4
    // becomes 3 2 4, and the count of `one` falls from 3 to 1.
    list.Remove(list[0]);
    EXPECT_EQ(GetValues(list), (std::vector{3, 2, 4}));
    EXPECT_EQ(one.use_count(), 1);

    list.Reset();
    list.push_back(one);
    EXPECT_EQ(GetValues(list), std::vector{1});
  }
  EXPECT_EQ(one.use_count(), 1);
}

}  // namespace
