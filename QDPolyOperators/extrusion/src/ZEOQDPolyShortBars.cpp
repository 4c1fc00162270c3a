#include "extrusion/ZEOQDPolyShortBars.h"

#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOEdge* ZEOQDPolyDropShortBars(const ZEOEdge& edge, const ZEOQDPolyAdvancedToolKit& toolKit,
                                const ZEOTolerance& tolerance) {
  const double resolution = tolerance.ResolutionForLengthTest();
  const ZEOGeoPolyCurve* curve = edge.GetPolyCurve();
  ZEOListValZEOMathPoint points;
  if (!curve || curve->GetPoints(&points) < 3) return nullptr;
  const ZEOMathPoint& end = points[points.Size()];
  ZEOListValZEOMathPoint kept{points[1]};
  for (int k = 2; k < points.Size(); ++k) {
    const bool isNear = points[k].DistanceTo(kept[kept.Size()]) < resolution || points[k].DistanceTo(end) < resolution;
    if (!isNear) kept.Append(points[k]);
  }
  const bool isPoint = kept.Size() == 1 && kept[1].DistanceTo(end) < resolution;
  kept.Append(end);
  return isPoint || kept.Size() == points.Size() ? nullptr : toolKit.CreateEdgeThroughPoints(edge, kept);
}
