/*
 * Checks what happens when an object can't be allocated, and that IsAKindOf follows the parents
 * named in the meta class macros and not the C++ base classes.
 */
#include "ZEOMathematics/ZEOKVXVirtual.h"

#include <gtest/gtest.h>

namespace {

class Operator : public ZEOKVXVirtual {
  ZEO_CLASS_POOL(Operator)
  ZEO_META_CLASS(Operator, ZEOKVXVirtual)
};

// Derives from Operator, but its meta class does not.
class Loner : public Operator {
  ZEO_META_CLASS(Loner, ZEOKVXVirtual)
  double more[100];
};

class Starved : public ZEOKVXVirtual {
 public:
  static inline bool constructed = false;
  Starved() { constructed = true; }
  // Only because this is noexcept does a null make the new expression skip the constructor and
  // yield null.
  static void* operator new(std::size_t size) noexcept { return zeokvxnew(nullptr, size); }
  static void operator delete(void* object) noexcept { zeokvxdel(nullptr, object); }
};

}  // namespace

TEST(ZEOKVXVirtual, NewAnswersNullWithoutMemory) {
  ZEOKVXVirtual* object = new Starved;
  EXPECT_EQ(object, nullptr);
  EXPECT_FALSE(Starved::constructed);
  delete object;
}

TEST(ZEOKVXVirtual, MetaClassesClimbTheirOwnParents) {
  const ZEOKVXVirtual* object = new Loner;
  ASSERT_NE(object, nullptr);
  EXPECT_STREQ(object->GetMetaClass().GetName(), "Loner");
  EXPECT_TRUE(object->GetMetaClass().IsAKindOf(ZEOKVXVirtual::StaticMetaClass()));
  EXPECT_TRUE(object->GetMetaClass().IsAKindOf(Loner::StaticMetaClass()));
  // The chain runs from Loner straight to ZEOKVXVirtual, so Operator isn't on it.
  EXPECT_FALSE(object->GetMetaClass().IsAKindOf(Operator::StaticMetaClass()));
  EXPECT_FALSE(Operator::StaticMetaClass().IsAKindOf(Loner::StaticMetaClass()));
  delete object;
}
