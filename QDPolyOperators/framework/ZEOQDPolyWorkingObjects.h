#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

// Bodies and other objects that a step creates for its own use. At the end of the scope, they are removed from their
// factory, however the scope ends. Objects for the caller are released before. Never add an object of the caller.
//
//   ZEOQDPolyWorkingObjects working;
//   ZEOBody* tool = working.Add(BuildTool());
//   …
//   SetResult(working.Release(result));
//
// An operator with nothing to do returns its input, which the previous step may hold. So releasing an object also
// removes it from all others to which it was added during the same run.
class ZEO_OPERATORS_API ZEOQDPolyWorkingObjects {
 public:
  ZEOQDPolyWorkingObjects() = default;
  ZEOQDPolyWorkingObjects(const ZEOQDPolyWorkingObjects&) = delete;
  ZEOQDPolyWorkingObjects& operator=(const ZEOQDPolyWorkingObjects&) = delete;
  ~ZEOQDPolyWorkingObjects();

  // Return the object, which may be null.
  template <class T>
  T* Add(T* object) {
    if (object) Hold(*object);
    return object;
  }
  template <class T>
  T* Release(T* object) {
    if (object) Forget(*object);
    return object;
  }
  // Removes all objects now, the newest first.
  void RemoveAll();

  // Exists during the run of an operator. What an inner run releases is still held by the outer one.
  class ZEO_OPERATORS_API Run {
   public:
    Run();
    Run(const Run&) = delete;
    Run& operator=(const Run&) = delete;
    ~Run();

   private:
    friend class ZEOQDPolyWorkingObjects;
    Run* const _Outer;
    std::vector<ZEOQDPolyWorkingObjects*> _Holders;  // objects to which something was added during this run
  };

 private:
  void Hold(ZEOIKVXObject& object);
  void Forget(ZEOIKVXObject& object);

  ZEOListPtrZEOIKVXObject _Objects;
};
