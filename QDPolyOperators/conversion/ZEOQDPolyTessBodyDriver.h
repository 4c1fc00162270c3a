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

// Goes with one tessellation. It carries options, and for several bodies tessellated under one map it tells the images
// that earlier ones made: what they share is made once. The images of the current body join the common map when its
// result stands. Without a tessellation of several bodies it only carries the options.
class ZEO_OPERATORS_API ZEOQDPolyTessBodyDriver {
 public:
  // The owner empties the common map at its end.
  explicit ZEOQDPolyTessBodyDriver(ZEOQDPolyMultiBodyTessExt* bodies = nullptr, unsigned char owner = 0);
  ~ZEOQDPolyTessBodyDriver();
  ZEOQDPolyTessBodyDriver(const ZEOQDPolyTessBodyDriver&) = default;
  ZEOQDPolyTessBodyDriver& operator=(const ZEOQDPolyTessBodyDriver&) = default;

  // Bodies, domains and cells. Images from earlier bodies go first. Null when there is none.
  ZEOIKVXObject* ReadImage(const ZEOIKVXObject* source) const;
  // The first image of a source stays.
  void WriteImage(ZEOIKVXObject* source, ZEOIKVXObject* image);
  // Drops images that did not get into the result.
  void KeepImagesIn(const ZEOBody& result);
  // Refined images have other points than the next tessellation gives the same cells: it makes its own.
  void Finalize(bool areRefined = false);
  void CleanLocalMap() { _LocalMap.RemoveAll(); }

  // The tessellation may keep a result that fails its checks, and then checks it only when that is forced.
  void DoAllowInvalidResult() { _AllowInvalidResults = 1; }
  void DoForceBodyChecker() { _ForceBodyChecker = 1; }
  unsigned char YaAllowInvalidResult() const { return _AllowInvalidResults; }
  unsigned char YaForceBodyChecker() const { return _ForceBodyChecker; }

  // Copies exact geometry into another factory; remains the caller's.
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
