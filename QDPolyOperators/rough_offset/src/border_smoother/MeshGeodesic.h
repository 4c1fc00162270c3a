#pragma once

#include <vector>

#include "ZEOQDPolyRoughOffsetUtils.h"

// Finds a way over the mesh from one place to another that is at most a few percent longer than the shortest: the
// places between them, on the bars and vertices that it passes. E_FAIL when the mesh doesn't connect them. It looks at
// the triangles near the way alone; ZEOQDPolyWayOverFaces is exact, but has to know all bars first.
ZEO_OPERATORS_API HRESULT FindGeodesic(const ZEOQDPolyRoughOffsetUtils& mesh, const ZEOPolyMeshPointDef& from,
                                       const ZEOPolyMeshPointDef& to, std::vector<ZEOPolyMeshPointDef>& way);
