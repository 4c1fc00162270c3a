#pragma once

#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

class ZEOEdge;
class ZEOFace;
class ZEOKVXTessellateParam;
class ZEOVertex;

// An edge in a loop of a face, with its polyline. `sense` is 1 if the polyline runs along the loop.
struct ZEOTessLoopEdge {
  ZEOEdge* edge;
  const ZEOIPolyCurve* curve;
  short curveOnEdge;
  short sense;
  bool isBorder;
};

// The mesh of a face, with the positions of the face's edges and vertices in it.
struct ZEOTessFaceMesh {
  ZEORef<ZEOIPolySurface> surface;
  std::vector<std::pair<const ZEOEdge*, ZEORef<ZEOPolySurfaceVertexLine>>> lines;
  std::vector<std::pair<const ZEOVertex*, ZEORef<ZEOPolySurfaceVertex>>> vertices;
};

// Meshes a planar face, or a rectangle on a cylinder, cone or sphere, between the polylines of the edges of all its
// loops. The surface is null for any other face.
ZEOTessFaceMesh ZEOTessellateFace(const ZEOFace& face, const std::vector<ZEOTessLoopEdge>& edges,
                                  const std::vector<const ZEOVertex*>& isolatedVertices,
                                  const ZEOKVXTessellateParam& parameters);
