#pragma once

#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

class ZEOPolyMeshBars;

// A view on some triangles of a parent mesh. All numbers are the parent's; counts and box are those of its own
// triangles. The parent must keep these triangles.
class ZEO_KERNEL_API ZEOPolySubMesh : public ZEOIPolyMesh {
 public:
  // Null when a number is no triangle of the parent. Order and repetitions don't matter.
  static ZEOPolySubMesh* New(ZEOIPolyMesh* parent, const ZEORawCollint& triangles);
  // Of triangles of the parent, in ascending order and each once.
  static ZEOPolySubMesh* New(ZEOIPolyMesh& parent, std::vector<int> triangles);

  unsigned char IsParentTriangleIn(int triangle) const { return HasTriangle(triangle); }
  ZEOIPolyMesh* GetParent() const { return _parent.Get(); }

  // Whoever has linked the bars can leave them for others. Null when nobody has. The parent must not be flipped.
  const ZEOPolyMeshBars* GetBars() const { return _bars.get(); }
  void KeepBars(std::unique_ptr<const ZEOPolyMeshBars> bars);

 private:
  ZEOPolySubMesh(ZEOIPolyMesh* parent, ZEORef<const ZEOPolyMeshPart> part);
  ~ZEOPolySubMesh() override;

  ZEORef<ZEOIPolyMesh> _parent;
  std::unique_ptr<const ZEOPolyMeshBars> _bars;
};
