#pragma once

#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

class ZEOPolyMeshBars;

// A view of some triangles of a parent mesh. All numbers are those of the parent; counts and box only refer to these
// triangles. The parent must keep them.
class ZEO_KERNEL_API ZEOPolySubMesh : public ZEOIPolyMesh {
 public:
  // Returns null if a number isn't a triangle of the parent. Order and repetitions don't matter.
  static ZEOPolySubMesh* New(ZEOIPolyMesh* parent, const ZEORawCollint& triangles);
  // `triangles` must be triangles of the parent, in ascending order and each once.
  static ZEOPolySubMesh* New(ZEOIPolyMesh& parent, std::vector<int> triangles);

  unsigned char IsParentTriangleIn(int triangle) const { return HasTriangle(triangle); }
  ZEOIPolyMesh* GetParent() const { return _parent.Get(); }

  // Bars that were computed for this mesh can be stored here for later use. Null if none were stored. The parent must
  // not be flipped afterwards.
  const ZEOPolyMeshBars* GetBars() const { return _bars.get(); }
  void KeepBars(std::unique_ptr<const ZEOPolyMeshBars> bars);

 private:
  ZEOPolySubMesh(ZEOIPolyMesh* parent, ZEORef<const ZEOPolyMeshPart> part);
  ~ZEOPolySubMesh() override;

  ZEORef<ZEOIPolyMesh> _parent;
  std::unique_ptr<const ZEOPolyMeshBars> _bars;
};
