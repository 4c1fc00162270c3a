/*
 * Builds a face on a polyhedral mesh from loops of sides, each with an edge and the mesh vertices
 * along it. All sides share one surface object made from the mesh, and each gets its own vertex
 * line and curve on that surface. The loops must be closed and not empty.
 */
#include "QDPolyBodyServices/ZEOQDPolyMeshFace.h"

#include <algorithm>
#include <cassert>
#include <utility>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

// Returns whether each side begins where the previous one ends, and the first one where the last one ends.
[[maybe_unused]] static bool IsClosed(const std::vector<ZEOQDPolyFaceSide>& loop) {
  // Starting with the last side also checks the closing joint: for 1-2, 2-3 and 3-1, the first
  // comparison is between the final 1 and the initial 1.
  const ZEOQDPolyFaceSide* before = &loop.back();
  return std::ranges::all_of(loop, [&](const ZEOQDPolyFaceSide& side) {
    return std::exchange(before, &side)->vertices.back() == side.vertices.front();
  });
}

ZEOFace* ZEOQDPolyCreateMeshFace(ZEOGeoPolyFactory& factory, ZEOIPolyMesh& mesh,
                                 const std::vector<ZEOQDPolyFaceSide>& loop, ZEOSurface* surface, short onSurface) {
  return ZEOQDPolyCreateMeshFace(factory, mesh, std::vector<std::vector<ZEOQDPolyFaceSide>>{loop}, surface, onSurface);
}

ZEOFace* ZEOQDPolyCreateMeshFace(ZEOGeoPolyFactory& factory, ZEOIPolyMesh& mesh,
                                 const std::vector<std::vector<ZEOQDPolyFaceSide>>& loops, ZEOSurface* surface,
                                 short onSurface) {
  constexpr int OuterOrHole = 4;
  ZEOGeoPolySurface* polySurface = factory.CreateSurface(mesh, surface, surface ? onSurface : 0);
  ZEOFace* face = factory.CreateFace();
  face->SetGeometry(polySurface);
  for (const std::vector<ZEOQDPolyFaceSide>& loop : loops) {
    assert(IsClosed(loop));
    ZEOLoop* border = factory.CreateLoop();
    for (const ZEOQDPolyFaceSide& side : loop) {
      const ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(&mesh));
      for (const int vertex : side.vertices) line->Append(vertex);
      face->AddEdge(*side.edge, side.orientation, *border, factory.CreateCurveOnSurface(*line, *polySurface));
    }
    // A single loop must be the outer one. Among several, this function doesn't determine which is
    // outer, so all get the same undecided location.
    face->AddDomain(*border, loops.size() == 1 ? ZEOLocationOuter : OuterOrHole);
  }
  return face;
}
