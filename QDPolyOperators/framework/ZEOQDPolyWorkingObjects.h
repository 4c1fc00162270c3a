#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

// Bodies and other objects that a step makes for its own use: at the end of the scope they are removed from their
// factory, whichever way it ends. What goes to the caller is released before. Never holds an object of the caller.
//
//   ZEOQDPolyWorkingObjects working;
//   ZEOBody* tool = working.Add(BuildTool());
//   …
//   SetResult(working.Release(result));
class ZEO_OPERATORS_API ZEOQDPolyWorkingObjects {
 public:
  ZEOQDPolyWorkingObjects() = default;
  ZEOQDPolyWorkingObjects(const ZEOQDPolyWorkingObjects&) = delete;
  ZEOQDPolyWorkingObjects& operator=(const ZEOQDPolyWorkingObjects&) = delete;
  ~ZEOQDPolyWorkingObjects() { RemoveAll(); }

  // All of them answer the object, and take null.
  template <class T>
  T* Add(T* object) {
    if (object) _Objects.AppendOnce(object);
    return object;
  }
  template <class T>
  T* Release(T* object) {
    _Objects.Remove(object);
    return object;
  }
  // Removes all now, the newest first.
  void RemoveAll();

 private:
  ZEOListPtrZEOIKVXObject _Objects;
};
