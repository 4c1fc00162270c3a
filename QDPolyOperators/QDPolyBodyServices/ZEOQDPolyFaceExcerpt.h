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

// What a large face has near some place, for runs that need no more of it. Edges that come there are in it whole, with
// all triangles around them. Where the excerpt ends the face goes on, and so does what a run makes of it.
class ZEO_OPERATORS_API ZEOQDPolyFaceExcerpt {
 public:
  static bool IsLarge(const ZEOFace& face);
  // Null when the face is not large, or near as a whole, or when its border isn't all that bounds it.
  static std::unique_ptr<const ZEOQDPolyFaceExcerpt> New(const ZEOFace& face, const ZEOMathBox& place);

  // Numbers in the face's mesh, rising. None: the face passes the place.
  const ZEORawCollint& GetTriangles() const { return _Triangles; }
  // The others, rising too.
  std::vector<int> GetTrianglesBeyond() const;
  bool HasEdge(const ZEOIKVXObject& edge) const { return _Numbers.Get(edge) == Near; }
  // The bars at which the face goes on, by their mesh vertices.
  const std::vector<std::array<int, 2>>& GetEnds() const { return _Ends; }
  // How the triangles beyond hang together: a number for each mesh vertex, the same throughout a part.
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
