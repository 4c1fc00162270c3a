#pragma once

#include <algorithm>
#include <cmath>
#include <map>
#include <sstream>
#include <tuple>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "support/OperatorTest.h"

// For operators on planar wires and faces.
class PlanarTest : public support::OperatorTest {
 protected:
  using Points = std::vector<ZEOMathPoint>;

  static Points Rectangle(double x, double y, double width, double height, double z = 0) {
    return {{x, y, z}, {x + width, y, z}, {x + width, y + height, z}, {x, y + height, z}, {x, y, z}};
  }
  static Points Reversed(Points points) {
    std::ranges::reverse(points);
    return points;
  }

  // Makes one edge for each leg. Legs that end at the same point share a vertex.
  ZEOBody* MakeWires(const std::vector<Points>& lines) {
    std::map<std::tuple<double, double, double>, ZEOVertex*> vertexAt;
    ZEOListPtrZEOCell edges;
    const auto getVertex = [&](const ZEOMathPoint& at) {
      ZEOVertex*& vertex = vertexAt[{at.GetX(), at.GetY(), at.GetZ()}];
      return vertex ? vertex : vertex = kit.BuildPolyVertexInSpace(at);
    };
    for (const Points& line : lines) {
      for (std::size_t i = 1; i < line.size(); ++i) {
        ZEOVertex* const ends[] = {getVertex(line[i - 1]), getVertex(line[i])};
        edges.Append(kit.BuildLinearEdgeBetweenPolyVertices(ends));
      }
    }
    return kit.CreateBodyFromListOfCells(edges);
  }

  // Makes one edge through all points. If no vertices are given, it gets new ones.
  ZEOEdge* Connect(const Points& points, ZEOVertex* start = nullptr, ZEOVertex* end = nullptr) {
    ZEOListValZEOMathPoint list;
    for (const ZEOMathPoint& point : points) list.Append(point);
    ZEOGeoPolyCurve* curve = polyFactory.CreateCurve(*ZEORef<ZEOPolyLine>(ZEOPolyCreatePolyLine(list)));
    if (!start) start = kit.BuildPolyVertexInSpace(points.front());
    if (!end) end = kit.BuildPolyVertexInSpace(points.back());
    return kit.CreateEdge(*start, *end, *curve, 1);
  }

  // Returns the areas of the faces, the largest first, each with the number of its inner edges if it has any.
  std::string DescribeFaces(const ZEOBody* body) {
    if (!body) return "nothing";
    EXPECT_TRUE(kit.IsZEOBodyReady(const_cast<ZEOBody&>(*body)));
    std::vector<std::pair<double, std::string>> faces;
    for (ZEOCell* face : body->GetCells(2)) {
      int nbInnerEdges = 0;
      for (const auto& [loop, location] : face->GetLocatedDomains()) {
        if (location == ZEOLocationInside) nbInnerEdges += loop->GetNbCells();
      }
      const support::Triangles mesh = support::GetTriangles(*kit.CreateBodyFromListOfCells({face}));
      std::ostringstream text;
      text << std::round(1e4 * mesh.GetArea()) / 1e4;
      if (nbInnerEdges > 0) text << "(" << nbInnerEdges << ")";
      faces.emplace_back(-mesh.GetArea(), text.str());
    }
    std::ranges::sort(faces);
    std::string all;
    for (const auto& [area, text] : faces) all += (all.empty() ? "" : " ") + text;
    return all;
  }

  // Returns 1 if all faces face the given direction, -1 if all face the other way, and 0 otherwise.
  static int GetSense(const ZEOBody& body, const ZEOMathVector& direction) {
    const support::Triangles mesh = support::GetTriangles(body);  // wound against the oriented normals
    int nbAlong = 0;
    for (const auto& [a, b, c] : mesh.corners) {
      nbAlong += ((mesh.points[b] - mesh.points[a]) ^ (mesh.points[c] - mesh.points[a])) * direction < 0;
    }
    return nbAlong == std::ssize(mesh.corners) ? 1 : nbAlong == 0 ? -1 : 0;
  }

  // Returns whether the journal leads from the cell back to one of the sources.
  bool ComesFrom(const ZEOCell& cell, const ZEOListPtrZEOCell& sources) const {
    const ZEOListPtrZEOGeometry origins = journal->GetFirsts(cell);
    return std::ranges::any_of(sources, [&](ZEOCell* source) { return origins.Locate(source) > 0; });
  }

  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
  ZEOQDPolyExpertToolKit kit{polyFactory, nullptr};
};
