#pragma once

#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOMathematics/ZEOClassPool.h"

// The replay object for all operators of this library. It returns the library that contains their loaders.
class ZEO_OPERATORS_API ZEOQDPolyTopOpFactory : public ZEOExtKVXReplay {
  ZEO_CLASS_POOL(ZEOQDPolyTopOpFactory)

  static const ZEOOMMetaClass& StaticMetaObject();
  const ZEOOMMetaClass& GetMetaObject() const override;

  char* GetLibraryName(const char* operatorId, int level, char*& name) override;
  int AppendOperatorIds(int level, ZEOListValZEOString& ids) override;

 protected:
  ~ZEOQDPolyTopOpFactory() override;
};
