/*
 * Keeps a record of which source cells each vertex and bar of a polygon comes from, and how deep
 * they lie, while an overlay cuts and merges these elements. The sets are stored in deques, and
 * the elements point to them through their attributes. Each callback first updates the sets and
 * then passes the event on to the base class: a merge unites two sets, and a split copies the
 * bar's set and interpolates depths at the cutter.
 */
#include "ZEOQDPolyPlanarProjectObserver2D.h"

#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOEdge* ZEOQDPolyPlanarSources::GetEdge(int number) const { return ZEOKVXCast<ZEOEdge>(&GetCell(number)); }

ZEOQDPolyCompactIntDepthSet& ZEOQDPolyPlanarSources::AddSet(ZEOPolyVertex2D* vertex) {
  // Growing a deque at its end doesn't move its elements, so the pointers in the attributes stay
  // valid.
  ZEOQDPolyCompactIntDepthSet& set = _OfVertices.emplace_back();
  Poly::SetAttribute(vertex, &set);
  return set;
}
ZEOQDPolyCompactIntCountSet& ZEOQDPolyPlanarSources::AddSet(ZEOPolyBar2D* bar) {
  ZEOQDPolyCompactIntCountSet& set = _OfBars.emplace_back();
  Poly::SetAttribute(bar, &set);
  return set;
}
ZEOQDPolyCompactIntDepthSet* ZEOQDPolyPlanarSources::GetSet(const ZEOPolyVertex2D* vertex) {
  return static_cast<ZEOQDPolyCompactIntDepthSet*>(Poly::GetAttribute(vertex));
}
ZEOQDPolyCompactIntCountSet* ZEOQDPolyPlanarSources::GetSet(const ZEOPolyBar2D* bar) {
  return static_cast<ZEOQDPolyCompactIntCountSet*>(Poly::GetAttribute(bar));
}

bool ZEOQDPolyPlanarSources::GetDepth(int edge, const ZEOQDPolyCompactIntDepthSet& vertex, double& depth) const {
  bool isFound = vertex.GetDepth(edge, depth);
  const ZEOEdge& source = static_cast<ZEOEdge&>(GetCell(edge));
  // An end of the edge in the set stands for the edge too, and the smallest depth counts: 5 for
  // the edge and 3 for its start give 3.
  for (const auto& [number, depthThere] : vertex) {
    const ZEOCell* cell = &GetCell(number);
    if (cell != source.GetStartVertex() && cell != source.GetEndVertex()) continue;
    depth = isFound ? std::min(depth, depthThere) : depthThere;
    isFound = true;
  }
  return isFound;
}

HRESULT ZEOQDPolyPlanarProjectObserver2D::PrepareToMergeVertices(ZEOPolyVertex2D* kept, ZEOPolyVertex2D* merged) {
  const auto *set = _Sources.GetSet(kept), *added = _Sources.GetSet(merged);
  if (added) (set ? *_Sources.GetSet(kept) : _Sources.AddSet(kept)).Union(*added);
  return ZEOQDPolyPlanarEngineObserver2D::PrepareToMergeVertices(kept, merged);
}

// Both have the same ends.
HRESULT ZEOQDPolyPlanarProjectObserver2D::PrepareToMergeBars(ZEOPolyBar2D* kept, ZEOPolyBar2D* merged) {
  const bool isOpposite = kept->GetStart() != merged->GetStart();
  if (ZEOQDPolyCompactIntCountSet* added = _Sources.GetSet(merged)) {
    // Counts are relative to the direction of their bar, so they must be reversed before they join
    // those of a bar that runs the other way.
    if (isOpposite) added->Flip();
    ZEOQDPolyCompactIntCountSet* set = _Sources.GetSet(kept);
    (set ? *set : _Sources.AddSet(kept)).Union(*added);
  }
  return ZEOQDPolyPlanarEngineObserver2D::PrepareToMergeBars(kept, merged);
}

// Depths are interpolated linearly along a bar.
HRESULT ZEOQDPolyPlanarProjectObserver2D::ReactToSplitBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D* cutter,
                                                          ZEOPolyBar2D* newBar) {
  if (const ZEOQDPolyCompactIntCountSet* edges = _Sources.GetSet(bar)) {
    _Sources.AddSet(newBar).Union(*edges);
    // The bar already ends at the cutter here, so the far end has to come from the new bar.
    const ZEOPolyVertex2D *start = bar->GetStart(), *end = newBar->GetEnd();
    const double ratio = ZEOMathLine2D(start->position, end->position).Project(cutter->position);
    ZEOQDPolyCompactIntDepthSet* set = _Sources.GetSet(cutter);
    if (!set) set = &_Sources.AddSet(cutter);
    for (const auto& [edge, count] : *edges) {
      // With depths 2 and 6 at the ends, a cutter at ratio 0.25 gets 0.75 * 2 + 0.25 * 6 = 3.
      set->Insert(edge, (1 - ratio) * GetDepth(edge, start) + ratio * GetDepth(edge, end));
    }
  }
  return ZEOQDPolyPlanarEngineObserver2D::ReactToSplitBar(bar, cutter, newBar);
}

double ZEOQDPolyPlanarProjectObserver2D::GetDepth(int edge, const ZEOPolyVertex2D* end) const {
  double depth = 0;
  if (const ZEOQDPolyCompactIntDepthSet* set = _Sources.GetSet(end)) _Sources.GetDepth(edge, *set, depth);
  return depth;
}
