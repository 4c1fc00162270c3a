#pragma once

#include "ZEOMathematics/ZEOClassPool.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

// Declares the memory pool and the operator id of an implementation class, in one line of its body. What follows is
// public.
#define ZEO_POLY_EXTENSION(Class, Id)              \
  ZEO_CLASS_POOL(Class)                            \
  static const ZEOString* GetDefaultOperatorId() { \
    static const ZEOString id(Id);                 \
    return &id;                                    \
  }                                                \
  const ZEOString* GetOperatorId() override { return GetDefaultOperatorId(); }
