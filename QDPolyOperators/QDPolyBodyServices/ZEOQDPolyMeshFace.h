#pragma once

#include <vector>

#include "ZEOSysTS/ZEOExport.h"

class ZEOEdge;
class ZEOFace;
class ZEOGeoPolyFactory;
class ZEOIPolyMesh;
class ZEOSurface;

// An edge on the border of a mesh.
struct ZEOQDPolyFaceSide {
  ZEOEdge* edge;
  short orientation;          // in the loop
  std::vector<int> vertices;  // of the mesh, along the loop
};

// A face that shows a mesh, with one loop, which keeps it on the left. The surface, if any, is the exact one for which
// the mesh stands, with the orientation of its normals.
ZEO_OPERATORS_API ZEOFace* ZEOQDPolyCreateMeshFace(ZEOGeoPolyFactory& factory, ZEOIPolyMesh& mesh,
                                                   const std::vector<ZEOQDPolyFaceSide>& loop,
                                                   ZEOSurface* surface = nullptr, short onSurface = 0);
// With several loops: the outer one and holes, in any order.
ZEO_OPERATORS_API ZEOFace* ZEOQDPolyCreateMeshFace(ZEOGeoPolyFactory& factory, ZEOIPolyMesh& mesh,
                                                   const std::vector<std::vector<ZEOQDPolyFaceSide>>& loops,
                                                   ZEOSurface* surface = nullptr, short onSurface = 0);
