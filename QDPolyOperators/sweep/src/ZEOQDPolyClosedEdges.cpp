/*
 * Walks the edges of a wire body and, for each one that starts and ends at the same vertex, builds
 * a vertex halfway along its longest straight bar. The new vertices are added to `made` and
 * returned in edge order.
 */
#include "ZEOQDPolyClosedEdges.h"

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOListPtrZEOVertex ZEOQDPolyMakeVerticesInClosedEdges(const ZEOBody& wires, const ZEOQDPolyBasicToolKit& toolKit,
                                                       ZEOQDPolyWorkingObjects& made) {
  ZEOListPtrZEOVertex vertices;
  for (const ZEOCell* cell : wires.GetCells(1)) {
    const auto& edge = static_cast<const ZEOEdge&>(*cell);
    if (edge.GetStartVertex() != edge.GetEndVertex()) continue;
    const ZEOListValZEOMathPoint points = edge.GetPolyPoints();
    // Bar k runs from point k to point k + 1; of equally long bars, the first wins.
    int longest = 1;
    const auto getLength = [&](int bar) { return points[bar].DistanceTo(points[bar + 1]); };
    for (int bar = 2; bar < points.Size(); ++bar) {
      if (getLength(bar) > getLength(longest)) longest = bar;
    }
    const ZEOMathPoint middle = points[longest] + 0.5 * (points[longest + 1] - points[longest]);
    vertices.Append(made.Add(toolKit.BuildPolyVertexInSpace(middle)));
  }
  return vertices;
}
