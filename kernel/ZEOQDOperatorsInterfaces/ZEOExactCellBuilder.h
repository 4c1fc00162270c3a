#pragma once

#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOCurve;
class ZEOGeoFactory;
class ZEOSurface;
struct ZEOSurLimits;

// Creates exact cells: edges on lines and arcs between vertices, and faces between edges.
class ZEO_KERNEL_API ZEOExactCellBuilder {
 public:
  explicit ZEOExactCellBuilder(ZEOGeoFactory& factory) : _Factory(factory) {}

  // The vertex gets its position from the first edge that is created with it.
  ZEOVertex* CreateVertex();

  // Creates an edge from one parameter of the curve to the other. It runs against the curve if the second one is lower.
  ZEOEdge* CreateEdge(ZEOCurve& curve, double startParam, double endParam, ZEOVertex& start, ZEOVertex& end);
  // Creates a straight edge from one point to the other. Returns null if they are the same.
  ZEOEdge* CreateEdge(const ZEOMathPoint& startPoint, const ZEOMathPoint& endPoint, ZEOVertex& start, ZEOVertex& end);

  // The edges of a loop in order, each with its orientation. The face lies to the left of its loops, seen from the tip
  // of the surface's normal. The first loop goes around the face, the others around holes.
  using Loop = std::vector<std::pair<ZEOEdge*, short>>;
  ZEOFace* CreateFace(ZEOSurface& surface, const ZEOSurLimits& limits, const std::vector<Loop>& loops);

 private:
  ZEOGeoFactory& _Factory;
};
