#pragma once

#include <vector>

#include "ZEOQDPolyRoughOffsetUtils.h"

// Finds a path over the mesh between two points that is at most a few percent longer than the shortest one. `path` gets
// the points between them, on the bars and vertices that the path passes. Returns E_FAIL if the mesh doesn't connect
// the two. Only triangles near the path are visited. ZEOQDPolyWayOverFaces is exact, but has to read all bars first.
ZEO_OPERATORS_API HRESULT FindGeodesic(const ZEOQDPolyRoughOffsetUtils& mesh, const ZEOPolyMeshPointDef& from,
                                       const ZEOPolyMeshPointDef& to, std::vector<ZEOPolyMeshPointDef>& path);
