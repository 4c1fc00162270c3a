#pragma once

#include <array>
#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyLazy.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOFace;
class ZEOMathBox;

// The part of a large face near some region, for runs that need no more of it. Edges that reach the region are included
// whole, with all triangles around them. At the ends of the excerpt the face continues, and so does what a run makes of
// the excerpt.
class ZEO_OPERATORS_API ZEOQDPolyFaceExcerpt {
 public:
  static bool IsLarge(const ZEOFace& face);
  // Returns null if the face isn't large, if too much of it is near, or if there is more in it than its border.
  static std::unique_ptr<const ZEOQDPolyFaceExcerpt> New(const ZEOFace& face, const ZEOMathBox& place);

  // Numbers in the face's mesh, ascending. Empty if the face doesn't reach the region.
  const ZEORawCollint& GetTriangles() const { return _Triangles; }
  // Returns all other triangles, also ascending.
  std::vector<int> GetTrianglesBeyond() const;
  bool HasEdge(const ZEOIKVXObject& edge) const { return _Numbers.Get(edge) == Near; }
  // The bars at which the face continues, by their mesh vertices.
  const std::vector<std::array<int, 2>>& GetEnds() const { return _Ends; }
  // Returns for each mesh vertex the number of its part: the triangles outside the excerpt are grouped into connected
  // parts.
  const std::vector<int>& GetPartsBeyond() const;

 private:
  explicit ZEOQDPolyFaceExcerpt(ZEOIPolyMesh& mesh) : _Mesh(ZEORef<ZEOIPolyMesh>::Share(&mesh)) {}
  enum : int { Far = 1, Near = 2 };
  class Finder;

  const ZEORef<ZEOIPolyMesh> _Mesh;
  ZEORawCollint _Triangles;
  ZEOObjectNumbers _Numbers;  // of the face's edges
  std::vector<std::array<int, 2>> _Ends;
  ZEOPolyLazy<std::vector<int>> _PartsBeyond;
};
