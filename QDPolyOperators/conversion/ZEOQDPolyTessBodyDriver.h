#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOBody;
class ZEOCloneManager;
class ZEOIKVXObject;
class ZEOKVXOutput;
class ZEOQDPolyMultiBodyTessExt;
class ZEOQDPolyRecord;

// Accompanies one tessellation. It carries options. If several bodies are tessellated together, it also gives access to
// the common map of images, so that shared cells are converted once. The images of the current body are added to that
// map when its result is final.
class ZEO_OPERATORS_API ZEOQDPolyTessBodyDriver {
 public:
  // If `owner` is set, the destructor empties the common map.
  explicit ZEOQDPolyTessBodyDriver(ZEOQDPolyMultiBodyTessExt* bodies = nullptr, unsigned char owner = 0);
  ~ZEOQDPolyTessBodyDriver();
  ZEOQDPolyTessBodyDriver(const ZEOQDPolyTessBodyDriver&) = default;
  ZEOQDPolyTessBodyDriver& operator=(const ZEOQDPolyTessBodyDriver&) = default;

  // Returns the image of a body, domain or cell, or null. Images from earlier bodies are preferred.
  ZEOIKVXObject* ReadImage(const ZEOIKVXObject* source) const;
  // Does nothing if the source has an image already.
  void WriteImage(ZEOIKVXObject* source, ZEOIKVXObject* image);
  // Removes images that aren't in the result.
  void KeepImagesIn(const ZEOBody& result);
  // Adds the images to the common map. With `areRefined`, the next tessellation doesn't reuse them, since it would
  // create other points for the same cells.
  void Finalize(bool areRefined = false);
  void CleanLocalMap() { _LocalMap.RemoveAll(); }

  // Allow the tessellation to keep a result that fails its checks. Then the result is checked only if that is forced.
  void DoAllowInvalidResult() { _AllowInvalidResults = 1; }
  void DoForceBodyChecker() { _ForceBodyChecker = 1; }
  unsigned char YaAllowInvalidResult() const { return _AllowInvalidResults; }
  unsigned char YaForceBodyChecker() const { return _ForceBodyChecker; }

  // Sets the manager that copies exact geometry into another factory. The caller still owns it.
  void SetCloneManager(ZEOCloneManager* manager) { _CloneManager = manager; }
  ZEOCloneManager* GetCloneManager() const { return _CloneManager; }

  void DescribeRecord(ZEOQDPolyRecord& record);
  unsigned char WasUnstreamed() const { return _unstreamed; }
  void DumpExt(ZEOKVXOutput& out) const;

 private:
  ZEOQDPolyMultiBodyTessExt* _Bodies;
  ZEOMapOfPtrToPtr _LocalMap;
  unsigned char _AllowInvalidResults = 0;
  unsigned char _ForceBodyChecker = 0;
  unsigned char _Owner;
  ZEOCloneManager* _CloneManager = nullptr;
  unsigned char _unstreamed = 0;
};
