#pragma once

#include <optional>
#include <span>
#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathematics/ZEOMathPlane.h"

class ZEOPolyCompactMeshConst;

// How a quadrilateral is divided: along the diagonal from the end of the first line, or from its start, unless this
// folds the quadrilateral; or so that the area is smaller.
enum class ZEOQDPolyRibbonCut { FromEnd, FromStart, SmallerArea };

// The mesh of one face of a ribbon.
struct ZEOQDPolyRibbonMesh {
  ZEORef<ZEOPolyCompactMeshConst> mesh;
  std::optional<ZEOMathPlane> plane;  // of a flat mesh, with its normal
  bool isPinched = false;             // both lines meet somewhere
};

// Makes the mesh between two polylines that run side by side, the second one on the left of the first. It has the
// points of the first line, followed by those of the second one. It is null if there is nothing between them.
ZEOQDPolyRibbonMesh ZEOQDPolyCreateRibbonMesh(std::span<const ZEOMathPoint> first, std::span<const ZEOMathPoint> second,
                                              ZEOQDPolyRibbonCut cut, double tolerance);
