/*
 * Tells callers the name of this library and the ids of the operators it offers, and describes its
 * own class by a meta object.
 */
#include "framework/ZEOQDPolyTopOpFactory.h"

#include <algorithm>

namespace {
constexpr char LibraryName[] = "ZEOQDPolyOperators";
}

ZEOQDPolyTopOpFactory::~ZEOQDPolyTopOpFactory() = default;

const ZEOOMMetaClass& ZEOQDPolyTopOpFactory::StaticMetaObject() {
  // Created on the first call, so code that runs while the library is being loaded can use it
  // whatever the order of initialisation.
  static const ZEOOMMetaClass metaClass("ZEOQDPolyTopOpFactory", &ZEOExtKVXReplay::StaticMetaObject(), "ZEONull");
  return metaClass;
}

const ZEOOMMetaClass& ZEOQDPolyTopOpFactory::GetMetaObject() const { return StaticMetaObject(); }

char* ZEOQDPolyTopOpFactory::GetLibraryName(const char*, int, char*& name) {
  // Each call allocates a new array, with room for the final null. The factory keeps no pointer to
  // it, so it belongs to the caller.
  name = new char[sizeof(LibraryName)];
  std::copy_n(LibraryName, sizeof(LibraryName), name);
  return name;
}

// Appends to the ids already in the list and ignores the level.
int ZEOQDPolyTopOpFactory::AppendOperatorIds(int, ZEOListValZEOString& ids) {
  for (const char* id : {"PolyTessBody", "PolyWireOptimizer", "PolyMassProperties3D", "PolyMultiBodyTessOper"}) {
    ids.Append(id);
  }
  return 0;
}
