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

// Creates a face with this mesh and one loop, which has the face on its left. `surface`, which may be null, is the
// exact surface that the mesh represents; `onSurface` is the orientation of the mesh's normals on it.
ZEO_OPERATORS_API ZEOFace* ZEOQDPolyCreateMeshFace(ZEOGeoPolyFactory& factory, ZEOIPolyMesh& mesh,
                                                   const std::vector<ZEOQDPolyFaceSide>& loop,
                                                   ZEOSurface* surface = nullptr, short onSurface = 0);
// Creates a face with several loops: the outer one and holes, in any order.
ZEO_OPERATORS_API ZEOFace* ZEOQDPolyCreateMeshFace(ZEOGeoPolyFactory& factory, ZEOIPolyMesh& mesh,
                                                   const std::vector<std::vector<ZEOQDPolyFaceSide>>& loops,
                                                   ZEOSurface* surface = nullptr, short onSurface = 0);
