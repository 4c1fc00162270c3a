/*
 * Pins down what callers may expect of the hash tables: the order of entries, the results for
 * known, unknown and null keys, the equality of keys, and changes during an iteration. GetEntries
 * reads a whole table through its iterator, so the tests that use it check the iterator too.
 */
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

#include <gmock/gmock.h>

#include <map>
#include <random>

using testing::ElementsAre;
using testing::Pair;

namespace {

template <class Table>
auto GetEntries(const Table& table) {
  std::vector<std::pair<int, int>> entries;
  for (typename Table::Iterator it(table); !it.End(); ++it) entries.emplace_back(it.GetKey(), it.GetData());
  return entries;
}

}  // namespace

// A table returns its entries in the order in which they were inserted, whatever happened in between.
TEST(KernelConventions, InsertionOrder) {
  ZEOMapOfIntToInt table;
  for (const int key : {30, 10, 20, 0}) EXPECT_EQ(table.Insert(key, key + 1), S_OK);
  EXPECT_EQ(table.Insert(10, 99), S_FALSE);  // the first data stays
  // Setting a known key changes its data but keeps its place, whereas removing and inserting it
  // again moves it to the end.
  table.Set(20, 5);
  EXPECT_THAT(GetEntries(table), ElementsAre(Pair(30, 31), Pair(10, 11), Pair(20, 5), Pair(0, 1)));

  table.Remove(10);
  table.Insert(10, 12);
  EXPECT_THAT(GetEntries(table), ElementsAre(Pair(30, 31), Pair(20, 5), Pair(0, 1), Pair(10, 12)));
}

TEST(ZEOHTable, NullDataIsFoundAndNullKeysAreRefused) {
  int object = 0;
  ZEOMapOfPtrToPtr table;
  EXPECT_EQ(table.Insert(nullptr, &object), E_FAIL);
  EXPECT_EQ(table.Insert(&object, nullptr), S_OK);
  int* data = &object;
  // A failed search leaves data as it was. As null is valid data, only the return value tells
  // whether the key was found.
  EXPECT_FALSE(table.Locate(&data, data));
  EXPECT_EQ(data, &object);
  EXPECT_TRUE(table.Locate(&object, data));
  EXPECT_EQ(data, nullptr);
}

TEST(ZEOHTable, PairsAreOrderedAndBothZerosAreOne) {
  ZEOMapOfIntIntToInt pairs;
  pairs.Insert(1, 2, 12);
  ZEOHTable_KK_D& untyped = pairs;  // has the same entries
  untyped.Insert(2, 1, 21);
  EXPECT_EQ(pairs.Get(1, 2), 12);
  EXPECT_EQ(pairs.Get(2, 1), 21);

  ZEOMapOf3DoublesToInt points;
  points.Insert(0.0, 1.0, 2.0, 7);
  // The two zeros are equal but differ in their bits, so they must also hash alike. Otherwise
  // there is no tolerance: 1e-300 is another key.
  EXPECT_EQ(points.Get(-0.0, 1.0, 2.0), 7);
  EXPECT_FALSE(points.Contains(1e-300, 1.0, 2.0));
}

// Entries may be changed and removed during an iteration, even if the next insertion will make the table grow.
TEST(ZEOHTable, ChangesWhileAnIteratorStands) {
  ZEOMapOfIntToInt table;
  for (int key = 0; key < 512; ++key) table.Insert(key, key);
  int expected = 0;
  for (ZEOMapOfIntToInt::Iterator it(table); !it.End(); ++it, ++expected) {
    const int key = it.GetKey();
    ASSERT_EQ(it.GetData(), expected);
    if (key % 3 == 0) {
      // The iterator stands on the entry that is removed here and must still find the next one.
      // The key was copied before.
      table.Remove(key);
    } else {
      table.Set(key, -key);
    }
  }
  EXPECT_EQ(expected, 512);
  // The multiples of 3 from 0 to 510 are gone, which are 171 of the 512 keys.
  EXPECT_EQ(table.Size(), 341);
  EXPECT_EQ(table.Get(511), -511);
}

// Many random operations give the same result as with std::map.
TEST(ZEOHTable, AgreesWithAMap) {
  std::mt19937 random(1);
  ZEOMapOfIntToInt table;
  std::map<int, int> expected;
  for (int step = 0; step < 100000; ++step) {
    // With few keys and many steps, each key is inserted and removed again many times.
    const int key = static_cast<int>(random() % 500);
    switch (random() % 3) {
      case 0:
        ASSERT_EQ(table.Insert(key, step), expected.emplace(key, step).second ? S_OK : S_FALSE);
        break;
      case 1:
        table.Set(key, step);
        expected[key] = step;
        break;
      default:
        ASSERT_EQ(table.Remove(key), expected.erase(key) ? S_OK : S_FALSE);
    }
  }
  auto entries = GetEntries(table);
  EXPECT_EQ(table.Size(), static_cast<int>(entries.size()));
  // The map is sorted by key and the table by insertion, so the order can't be compared.
  EXPECT_THAT(entries, testing::UnorderedElementsAreArray(expected.begin(), expected.end()));
  for (const auto& [key, data] : expected) ASSERT_EQ(table.Get(key), data);
}
