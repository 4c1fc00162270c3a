#include "WQ2CLAMP/ZEOColl.h"

#include <gmock/gmock.h>

#include <cmath>

#include "WQ2CLAMP/ZEOError.h"

using testing::ElementsAre;

namespace {

// Returns the id of the error that the call throws, or "" if it throws none.
template <class F>
ZEOString ThrownId(F call) {
  try {
    call();
  } catch (ZEOError* error) {
    const ZEOString id = error->GetMsgId();
    ZEOError::Flush(error);
    return id;
  }
  return "";
}

}  // namespace

TEST(ZEOColl, PositionsRunFromOne) {
  ZEORawCollint list{10, 20, 30};
  struct Case {
    int position, value;
    bool valid;
  };
  for (const Case& c : {Case{0, 0, false}, {1, 10, true}, {3, 30, true}, {4, 0, false}, {-2147483647 - 1, 0, false}}) {
    SCOPED_TRACE(c.position);
    EXPECT_EQ(list.Get(c.position), c.value);
    int value = 0;
    EXPECT_EQ(ThrownId([&] { value = list[c.position]; }), c.valid ? "" : "KVXOutOfRange");
    EXPECT_EQ(value, c.value);
    EXPECT_EQ(ThrownId([&] { list[c.position] = c.value; }), c.valid ? "" : "KVXOutOfRange");
    EXPECT_EQ(list.RemoveAt(c.position), c.valid ? S_OK : E_FAIL);
    if (c.valid) {
      EXPECT_EQ(list.Insert(c.position, c.value), S_OK);
    }
    EXPECT_THAT(list, ElementsAre(10, 20, 30));
  }
  EXPECT_EQ(list.Insert(5, 1), E_FAIL);
  EXPECT_EQ(list.Insert(0, 1), E_FAIL);
  EXPECT_EQ(list.Insert(4, 40), S_OK);
  EXPECT_EQ(list.Last(), 40);
  EXPECT_EQ(ThrownId([] { ZEORawCollint().Last() = 1; }), "KVXOutOfRange");
}

TEST(ZEOColl, EntriesOfTheListItselfAsArguments) {
  ZEORawCollint list{1, 2, 1, 3};
  list.Append(list);
  EXPECT_THAT(list, ElementsAre(1, 2, 1, 3, 1, 2, 1, 3));
  EXPECT_EQ(list.Remove(list[1]), 4);
  EXPECT_THAT(list, ElementsAre(2, 3, 2, 3));
  list.Insert(1, list[4]);
  EXPECT_THAT(list, ElementsAre(3, 2, 3, 2, 3));
}

TEST(ZEOColl, DuplicatesAndNulls) {
  int a, b;
  ZEORawCollPV pointers{&b, nullptr, &a, &b, nullptr, &a};
  EXPECT_EQ(pointers.AppendOnce(&a), 0);
  pointers.RemoveDuplicates();
  EXPECT_THAT(pointers, ElementsAre(&b, nullptr, &a));
  pointers.RemoveNulls();
  EXPECT_THAT(pointers, ElementsAre(&b, &a));

  ZEORawColldouble numbers{2, NAN, 1, 2, NAN, 1, -0.0, 0.0};
  numbers.RemoveDuplicates();
  EXPECT_EQ(numbers.Size(), 5);  // NaN equals nothing

  ZEOListValZEOString texts{"b", "a", "b"};
  texts.RemoveDuplicates();
  EXPECT_THAT(texts, ElementsAre("b", "a"));
}

TEST(ZEOColl, PointersIntoTheListOfTheirBase) {
  struct Base {};
  struct Derived : Base {};
  Derived first, second;
  const ZEOColl<Derived*> derived{&first, nullptr, &second};
  ZEOColl<Base*> list(derived);
  list.Append(derived);
  EXPECT_THAT(list, ElementsAre(&first, nullptr, &second, &first, nullptr, &second));
}

TEST(ZEOColl, SortKeepsTheOrderOfEquals) {
  ZEORawCollint list;
  for (int k = 0; k < 1000; ++k) list.Append(k * 7919 % 1000);
  list.Sort([](int a, int b) { return a % 10 - b % 10; });
  for (int k = 1; k < 1000; ++k) {
    const int before = list[k], after = list[k + 1];
    ASSERT_LE(before % 10, after % 10);
    // 7919 * 679 is 1 modulo 1000, so this gives the positions in the original order.
    if (before % 10 == after % 10) {
      ASSERT_LT(before * 679 % 1000, after * 679 % 1000);
    }
  }
  list.Sort();
  for (int k = 1; k <= 1000; ++k) ASSERT_EQ(list[k], k - 1);
  list.Reverse();
  EXPECT_EQ(list[1], 999);
}

TEST(ZEOColl, SortWithAComparisonThatContradictsItself) {
  ZEORawCollint list;
  for (int k = 0; k < 1000; ++k) list.Append(k);
  unsigned int state = 1;
  list.Sort([&state](int, int) { return static_cast<int>((state = state * 1664525u + 1013904223u) >> 16) % 3 - 1; });
  list.Sort([](int, int) { return 1; });
  list.Sort();
  for (int k = 1; k <= 1000; ++k) ASSERT_EQ(list[k], k - 1);
}

TEST(ZEOColl, SetSize) {
  ZEORawCollint list{1, 2};
  list.SetSize(3);
  EXPECT_THAT(list, ElementsAre(1, 2, 0));
  list.SetSize(-5);
  EXPECT_THAT(list, ElementsAre());
}
