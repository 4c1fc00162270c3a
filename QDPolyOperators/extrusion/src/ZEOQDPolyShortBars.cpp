/*
 * Rebuilds wires without bars shorter than the length resolution. The first function thins the
 * points of one edge and returns null if the edge can stay. The second collects the replaced
 * edges, then builds a new body with the same wires and orientations around them.
 */
#include "extrusion/ZEOQDPolyShortBars.h"

#include <unordered_map>

#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

ZEOEdge* ZEOQDPolyDropShortBars(const ZEOEdge& edge, const ZEOQDPolyAdvancedToolKit& toolKit,
                                const ZEOTolerance& tolerance) {
  const double resolution = tolerance.ResolutionForLengthTest();
  const ZEOGeoPolyCurve* curve = edge.GetPolyCurve();
  ZEOListValZEOMathPoint points;
  if (!curve || curve->GetPoints(&points) < 3) return nullptr;
  const ZEOMathPoint& end = points[points.Size()];
  ZEOListValZEOMathPoint kept{points[1]};
  for (int k = 2; k < points.Size(); ++k) {
    // Measuring from the last kept point lets tiny steps add up: with resolution 1 and points at
    // 0, 0.6, 1.2 and 5, only 0.6 goes. The end always stays, so points near it give way.
    const bool isNear = points[k].DistanceTo(kept[kept.Size()]) < resolution || points[k].DistanceTo(end) < resolution;
    if (!isNear) kept.Append(points[k]);
  }
  // An edge that would shrink to a point is left unchanged.
  const bool isPoint = kept.Size() == 1 && kept[1].DistanceTo(end) < resolution;
  kept.Append(end);
  return isPoint || kept.Size() == points.Size() ? nullptr : toolKit.CreateEdgeThroughPoints(edge, kept);
}

ZEOBody* ZEOQDPolyDropShortBars(ZEOBody& wires, ZEOGeoPolyFactory& factory, const ZEOQDPolyAdvancedToolKit& toolKit,
                                ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& made) {
  std::unordered_map<const ZEOCell*, ZEOEdge*> images;
  for (ZEOCell* cell : wires.GetCells(1)) {
    ZEOEdge* image = ZEOQDPolyDropShortBars(static_cast<ZEOEdge&>(*cell), toolKit, factory.GetTolerance());
    if (!image) continue;
    images[cell] = image;
    if (journal) journal->Report(ZEOKVXJournal::Modification, {cell}, {image});
  }
  // Without replacements, the caller gets the input body itself, not a copy.
  if (images.empty()) return &wires;
  ZEOBody* cleaned = made.Add(factory.CreateBody());
  for (const ZEODomain* domain : wires.GetDomains()) {
    ZEOWire* wire = factory.CreateWire();
    cleaned->AddDomain(*wire);
    for (const auto& [cell, orientation] : domain->GetOrientedCells()) {
      // Looking up by cell gives wires that share an edge the same replacement.
      const auto image = images.find(cell);
      wire->AddCell(image == images.end() ? *cell : *image->second, orientation);
    }
  }
  return cleaned;
}
