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

// Each vertex gets its own domain.
ZEOBody* MakeLoneVertices(ZEOGeoFactory& factory, const std::vector<ZEOMathPoint>& points);

// Makes a cube of size 10 around the origin, with a wire of two edges, a wall and a lone vertex in its matter.
ZEOBody* MakeFilledCube(ZEOGeoFactory& factory);

// Adds a vertex inside the face, at a position on its mesh.
ZEOVertex* AddLoneVertex(ZEOGeoFactory& factory, ZEOFace& face, const ZEOPolyMeshPointDef& place);

// Adds an edge inside the face, along bars of its mesh.
ZEOEdge* AddSlit(ZEOGeoFactory& factory, ZEOFace& face, const std::vector<int>& meshVertices);

// A single face, a square from (0, 0, 0) to (4, 4, 0). Inside it are an edge from (1, 1, 0) to (3, 1, 0) and a lone
// vertex at (2, 3, 0).
struct FilledFace {
  explicit FilledFace(ZEOGeoFactory& factory);

  ZEOBody* body;
  ZEOEdge* slit;
  ZEOVertex* lone;
};

}  // namespace support
