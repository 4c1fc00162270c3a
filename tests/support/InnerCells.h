#pragma once

#include <vector>

class ZEOBody;
class ZEOEdge;
class ZEOFace;
class ZEOGeoFactory;
class ZEOMathPoint;
class ZEOPolyMeshPointDef;
class ZEOVertex;

namespace support {

// One domain each.
ZEOBody* MakeLoneVertices(ZEOGeoFactory& factory, const std::vector<ZEOMathPoint>& points);

// A cube of size 10 around the origin with a wire of two edges, a wall and a lone vertex in its matter.
ZEOBody* MakeFilledCube(ZEOGeoFactory& factory);

// Alone inside the face, at a place on its mesh.
ZEOVertex* AddLoneVertex(ZEOGeoFactory& factory, ZEOFace& face, const ZEOPolyMeshPointDef& place);

// An edge inside the face, along bars of its mesh.
ZEOEdge* AddSlit(ZEOGeoFactory& factory, ZEOFace& face, const std::vector<int>& meshVertices);

// One face, a square from (0, 0, 0) to (4, 4, 0), and in it an edge from (1, 1, 0) to (3, 1, 0) and a lone vertex at
// (2, 3, 0).
struct FilledFace {
  explicit FilledFace(ZEOGeoFactory& factory);

  ZEOBody* body;
  ZEOEdge* slit;
  ZEOVertex* lone;
};

}  // namespace support
