/*
 * Tells at run time whether a class derives from another: IsAKindOf climbs the parent links,
 * starting at its own metaclass, until a root's null parent.
 */
#include "ZEOMathematics/ZEOKVXVirtual.h"

#include <cstring>

unsigned char ZEOKVXVirtualMetaClass::IsAKindOf(const ZEOKVXVirtualMetaClass& other) const {
  for (const ZEOKVXVirtualMetaClass* metaClass = this; metaClass; metaClass = metaClass->_parent) {
    // Equal names count as the same class, even in distinct metaclass objects.
    if (std::strcmp(metaClass->_name, other._name) == 0) return 1;
  }
  return 0;
}

ZEOKVXVirtual::~ZEOKVXVirtual() = default;

const ZEOKVXVirtualMetaClass& ZEOKVXVirtual::StaticMetaClass() {
  static const ZEOKVXVirtualMetaClass metaClass("ZEOKVXVirtual", nullptr);
  return metaClass;
}

const ZEOKVXVirtualMetaClass& ZEOKVXVirtual::GetMetaClass() const { return StaticMetaClass(); }

int ZEOKVXVirtual::GetDynamicMemoryBytes() const { return 0; }

int ZEOKVXVirtual::GetStaticMemoryBytes() const { return 0; }
