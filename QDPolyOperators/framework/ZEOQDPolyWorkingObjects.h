#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

// Bodies and other objects that a step makes for its own use: at the end of the scope they are removed from their
// factory, whichever way it ends. What goes to the caller is released before. Never holds an object of the caller.
//
//   ZEOQDPolyWorkingObjects working;
//   ZEOBody* tool = working.Add(BuildTool());
//   …
//   SetResult(working.Release(result));
//
// An operator with nothing to do answers its input, and that may be what the step before holds. So releasing an object
// also takes it from everybody else who added it during the same run.
class ZEO_OPERATORS_API ZEOQDPolyWorkingObjects {
 public:
  ZEOQDPolyWorkingObjects() = default;
  ZEOQDPolyWorkingObjects(const ZEOQDPolyWorkingObjects&) = delete;
  ZEOQDPolyWorkingObjects& operator=(const ZEOQDPolyWorkingObjects&) = delete;
  ~ZEOQDPolyWorkingObjects();

  // Both answer the object, and take null.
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
  // Removes all now, the newest first.
  void RemoveAll();

  // Lives as long as the run of an operator: what an inner run releases stays held by the outer one.
  class ZEO_OPERATORS_API Run {
   public:
    Run();
    Run(const Run&) = delete;
    Run& operator=(const Run&) = delete;
    ~Run();

   private:
    friend class ZEOQDPolyWorkingObjects;
    Run* const _Outer;
    std::vector<ZEOQDPolyWorkingObjects*> _Holders;  // Those to which something was added during this run.
  };

 private:
  void Hold(ZEOIKVXObject& object);
  void Forget(ZEOIKVXObject& object);

  ZEOListPtrZEOIKVXObject _Objects;
};
