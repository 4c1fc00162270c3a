#pragma once

#include "ZEOMathematics/ZEOClassPool.h"

// The name of an operator class, and its parent.
class ZEO_KERNEL_API ZEOKVXVirtualMetaClass {
 public:
  ZEOKVXVirtualMetaClass(const char* className, const ZEOKVXVirtualMetaClass* parent)
      : _name(className), _parent(parent) {}

  const char* GetName() const { return _name; }
  const ZEOKVXVirtualMetaClass* GetParent() const { return _parent; }
  // Returns whether this is the other class, or derived from it. Classes are compared by their names.
  unsigned char IsAKindOf(const ZEOKVXVirtualMetaClass& other) const;

 private:
  const char* _name;
  const ZEOKVXVirtualMetaClass* _parent;
};

// Base of all operators. `new` returns null if there is no memory.
class ZEO_KERNEL_API ZEOKVXVirtual {
  ZEO_CLASS_POOL(ZEOKVXVirtual)

  virtual ~ZEOKVXVirtual();

  static const ZEOKVXVirtualMetaClass& StaticMetaClass();
  virtual const ZEOKVXVirtualMetaClass& GetMetaClass() const;

  virtual int GetDynamicMemoryBytes() const;
  virtual int GetStaticMemoryBytes() const;
};

// One line in the body of a class derived from ZEOKVXVirtual. Defines both queries for its meta class, which is created
// on first use. `Parent` is the parent of the meta class; it need not be the base class. What follows in the body is
// public.
#define ZEO_META_CLASS(Class, Parent)                                                  \
 public:                                                                               \
  static const ZEOKVXVirtualMetaClass& StaticMetaClass() {                             \
    static const ZEOKVXVirtualMetaClass metaClass(#Class, &Parent::StaticMetaClass()); \
    return metaClass;                                                                  \
  }                                                                                    \
  const ZEOKVXVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
