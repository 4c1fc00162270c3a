#pragma once

#include <optional>
#include <span>
#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathematics/ZEOMathPlane.h"

class ZEOPolyCompactMeshConst;

// Of two ways to cut four points: along the diagonal from the end of the first line, or from its start, unless that
// folds them; or the one with the smaller area.
enum class ZEOQDPolyRibbonCut { FromEnd, FromStart, SmallerArea };

// The mesh of one face of a ribbon.
struct ZEOQDPolyRibbonMesh {
  ZEORef<ZEOPolyCompactMeshConst> mesh;
  std::optional<ZEOMathPlane> plane;  // of a flat one, with its normal
  bool isPinched = false;             // Both lines meet somewhere.
};

// Between two polylines that run side by side, the second one on the left of the first. The mesh has the points of the
// first one, then those of the second. It is null when there is nothing between them.
ZEOQDPolyRibbonMesh ZEOQDPolyCreateRibbonMesh(std::span<const ZEOMathPoint> first, std::span<const ZEOMathPoint> second,
                                              ZEOQDPolyRibbonCut cut, double tolerance);
