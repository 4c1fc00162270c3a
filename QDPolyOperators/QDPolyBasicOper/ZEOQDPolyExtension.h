#pragma once

#include "ZEOMathematics/ZEOClassPool.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

// One line in the body of an implementation class: its memory pool and the operator's id. What follows is public.
#define ZEO_POLY_EXTENSION(Class, Id)              \
  ZEO_CLASS_POOL(Class)                            \
  static const ZEOString* GetDefaultOperatorId() { \
    static const ZEOString id(Id);                 \
    return &id;                                    \
  }                                                \
  const ZEOString* GetOperatorId() override { return GetDefaultOperatorId(); }
