#pragma once

#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOCurve;
class ZEOGeoFactory;
class ZEOSurface;
struct ZEOSurLimits;

// Makes exact cells: edges on lines and arcs between vertices, faces between edges.
class ZEO_KERNEL_API ZEOExactCellBuilder {
 public:
  explicit ZEOExactCellBuilder(ZEOGeoFactory& factory) : _Factory(factory) {}

  // It stands where the first edge ends that is made with it.
  ZEOVertex* CreateVertex();

  // From one parameter of the curve to the other; against the curve when the second one is lower.
  ZEOEdge* CreateEdge(ZEOCurve& curve, double startParam, double endParam, ZEOVertex& start, ZEOVertex& end);
  // Straight from one point to the other; null when they are the same.
  ZEOEdge* CreateEdge(const ZEOMathPoint& startPoint, const ZEOMathPoint& endPoint, ZEOVertex& start, ZEOVertex& end);

  // The edges of a loop in order, each with its orientation. The face lies on the left of its loops, seen from the tip
  // of the surface's normal: the first one goes around it, the others around holes.
  using Loop = std::vector<std::pair<ZEOEdge*, short>>;
  ZEOFace* CreateFace(ZEOSurface& surface, const ZEOSurLimits& limits, const std::vector<Loop>& loops);

 private:
  ZEOGeoFactory& _Factory;
};
