#pragma once

#include <gmock/gmock.h>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

// A factory with a tool kit, and short functions that make small bodies.
template <class ToolKit>
class ToolKitTest : public testing::Test {
 protected:
  support::Factory factory;
  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
  ToolKit kit{polyFactory, nullptr};

  ZEOVertex* At(const ZEOMathPoint& position) { return kit.BuildPolyVertexInSpace(position); }
  // With `orientation` -1, the curve runs through the points against the edge.
  ZEOEdge* MakeEdge(ZEOListValZEOMathPoint points, ZEOVertex* start, ZEOVertex* end, short orientation = 1) {
    if (orientation == -1) points.Reverse();
    ZEOEdge* edge = polyFactory.CreateEdge();
    edge->SetVertex(*start, 1);
    edge->SetVertex(*end, -1);
    edge->SetGeometry(polyFactory.CreateCurve(*ZEORef<ZEOPolyLine>(ZEOPolyCreatePolyLine(points))), orientation);
    return edge;
  }
  ZEOEdge* MakeEdge(const ZEOListValZEOMathPoint& points, short orientation = 1) {
    return MakeEdge(points, At(points[1]), At(points[points.Size()]), orientation);
  }
};

// Compares points and directions by their coordinates.
MATCHER_P3(IsNear, x, y, z, "") {
  return std::fabs(arg.GetX() - x) < 1e-9 && std::fabs(arg.GetY() - y) < 1e-9 && std::fabs(arg.GetZ() - z) < 1e-9;
}
