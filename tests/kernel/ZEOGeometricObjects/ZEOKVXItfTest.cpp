/*
 * Checks how several reference-counted adapters share one wrapped operator. A meta class binds an
 * interface name to an operator class and holds two creators, one for the first adapter and one
 * for a further adapter linked to an existing one. Queries go through the shared internal data,
 * which finds or makes the adapter, and the last release decides about the operator.
 */
#include "ZEOGeometricObjects/ZEOKVXItf.h"

#include <gmock/gmock.h>

#include "ZEOMathematics/ZEOKVXVirtual.h"

namespace {

// Tells the tests whether an operator was really deleted, so each test must leave it at 0.
int nbLivingOperators = 0;

class Operator : public ZEOKVXVirtual {
  ZEO_META_CLASS(Operator, ZEOKVXVirtual)
  Operator() { ++nbLivingOperators; }
  ~Operator() override { --nbLivingOperators; }
};

class DerivedOperator : public Operator {
  ZEO_META_CLASS(DerivedOperator, Operator)
};

// Two interfaces of the same operator, told apart by a number.
template <int Number>
class Adapter : public ZEOKVXVirtualItf {
 public:
  Adapter(ZEOKVXVirtual& wrapped, ZEOKVXItfDestrBehavior behaviour) : _data(wrapped, behaviour, *this) {}
  explicit Adapter(ZEOKVXVirtualItf& other) : _data(other, *this) {}
  // Remove hands back the operator only when this adapter must delete it. Otherwise it gives null,
  // and the delete does nothing.
  ~Adapter() override { delete _data.Remove(*this); }

  static ZEOKVXVirtualItf* MakeRoot(ZEOKVXVirtual& wrapped, ZEOKVXItfDestrBehavior behaviour) {
    return new Adapter(wrapped, behaviour);
  }
  static ZEOKVXVirtualItf* MakeLinked(ZEOKVXVirtualItf& other) { return new Adapter(other); }
  static const ZEOKVXItfMetaClass MetaClass;

  unsigned int AddRef() override { return ++_count; }
  unsigned int Release() override {
    const unsigned int left = --_count;
    if (left == 0) delete this;
    return left;
  }
  ZEOKVXVirtualItf* QueryInterface(const char* name) override { return _data.OwnerQueryInterface(name); }
  const ZEOKVXItfMetaClass* GetItfMetaClass() const override { return &MetaClass; }
  ZEOKVXItfInternalData* GetInternalData() override { return &_data; }

 private:
  ZEOKVXItfInternalData _data;
  // The creator owns the first reference, so no AddRef is needed after MakeRoot.
  unsigned int _count = 1;
};

template <>
const ZEOKVXItfMetaClass Adapter<1>::MetaClass("First", nullptr, Operator::StaticMetaClass(), &MakeRoot, &MakeLinked);
template <>
const ZEOKVXItfMetaClass Adapter<2>::MetaClass("Second", nullptr, Operator::StaticMetaClass(), &MakeRoot, &MakeLinked);

}  // namespace

// An interface that is bound to a class also serves the classes derived from it. Each interface has one adapter, and
// the operator is deleted with the last adapter.
TEST(ZEOKVXItf, AdaptersOfOneOperator) {
  const ZEOKVXItfMetaClass* binding = ZEOKVXItfMetaClass::Find("First", DerivedOperator::StaticMetaClass());
  ASSERT_EQ(binding, &Adapter<1>::MetaClass);
  ZEOKVXVirtualItf* first = binding->MakeRoot(*new DerivedOperator, 1);

  ZEOKVXVirtualItf* second = first->QueryInterface("Second");
  ASSERT_NE(second, nullptr);
  EXPECT_NE(second, first);
  EXPECT_EQ(second->GetInternalData()->GetOperator(), first->GetInternalData()->GetOperator());
  // A repeated query gives the same adapter with one more reference. Both adapters now stand at 2
  // and need two releases each.
  EXPECT_EQ(first->QueryInterface("Second"), second);
  EXPECT_EQ(second->QueryInterface("First"), first);
  EXPECT_EQ(first->QueryInterface("Third"), nullptr);

  EXPECT_EQ(first->Release(), 1u);
  EXPECT_EQ(first->Release(), 0u);
  EXPECT_EQ(nbLivingOperators, 1);
  EXPECT_EQ(second->Release(), 1u);
  EXPECT_EQ(second->Release(), 0u);
  EXPECT_EQ(nbLivingOperators, 0);
}

TEST(ZEOKVXItf, OperatorThatOutlivesItsAdapter) {
  DerivedOperator wrapped;
  // The operator lives on the stack, so behaviour 0 must keep the adapter from deleting it.
  EXPECT_EQ(Adapter<1>::MetaClass.MakeRoot(wrapped, 0)->Release(), 0u);
  EXPECT_EQ(nbLivingOperators, 1);
}
