#pragma once

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "support/OperatorTest.h"

// Base for tests of operators that make strips of faces from wires.
class StripTest : public support::OperatorTest {
 protected:
  using Points = std::vector<ZEOMathPoint>;

  StripTest() { replaysInLargerUnit = true; }

  // Makes one edge for each line; each begins where the previous one ends. The wire is closed if the last line ends at
  // the start.
  ZEOBody* MakeWire(const std::vector<Points>& lines) {
    ZEOBody* body = polyFactory.CreateBody();
    ZEOWire* wire = polyFactory.CreateWire();
    ZEOVertex* const first = kit.BuildPolyVertexInSpace(lines.front().front());
    ZEOVertex* before = first;
    for (const Points& line : lines) {
      const bool isClosing = &line == &lines.back() && line.back().DistanceTo(lines.front().front()) < 1e-9;
      ZEOVertex* behind = isClosing ? first : kit.BuildPolyVertexInSpace(line.back());
      ZEOListValZEOMathPoint points;
      for (const ZEOMathPoint& point : line) points.Append(point);
      const ZEORef polyline(ZEOPolyCreatePolyLine(points));
      wire->AddCell(*kit.CreateEdge(*before, *behind, *polyFactory.CreateCurve(*polyline), 1), 1);
      before = behind;
    }
    body->AddDomain(*wire);
    return body;
  }
  // Makes one edge for each leg.
  ZEOBody* MakeLegs(const Points& points) {
    std::vector<Points> lines;
    for (std::size_t k = 1; k < points.size(); ++k) lines.push_back({points[k - 1], points[k]});
    return MakeWire(lines);
  }

  static Points Arc(double radius, double from, double to, int nbBars, double z = 0) {
    Points points;
    for (int k = 0; k <= nbBars; ++k) {
      const double angle = from + (to - from) * k / nbBars;
      points.push_back({radius * std::cos(angle), radius * std::sin(angle), z});
    }
    return points;
  }

  static ZEOWire& GetWire(const ZEOBody& body) { return static_cast<ZEOWire&>(*body.GetDomain(1)); }
  static ZEOVertex& GetVertex(const ZEOBody& body, int rank) { return *GetWire(body).GetVertex(rank); }
  static double GetLength(const ZEOListPtrZEOCell& edges) {
    double length = 0;
    for (const ZEOCell* edge : edges) length += static_cast<const ZEOEdge*>(edge)->GetLength();
    return length;
  }

  // Returns 0 if there is no result. Fails if the result is folded.
  double GetArea(ZEOBody* result) {
    if (!result) return 0;
    EXPECT_TRUE(kit.IsZEOBodyReady(*result));
    EXPECT_FALSE(kit.IsSelfIntersecting(*result, 1));
    return support::GetTriangles(*result).GetArea();
  }
  // Returns the edges with one face.
  static ZEOListPtrZEOCell GetBorder(const ZEOBody& body) {
    ZEOListPtrZEOCell border;
    for (ZEOCell* edge : body.GetCells(1)) {
      if (edge->GetBoundedTopObjects(&body, nullptr, nullptr, 0) == 1) border.Append(edge);
    }
    return border;
  }

  // Returns whether the journal marks cells of the result as deleted, or contains new cells that aren't in the result.
  bool IsJournalWrong(const ZEOBody& result) const {
    return std::ranges::any_of(GetItems(), [&](const Item& item) {
      const auto isInResult = [&](ZEOGeometry* cell) { return result.IsHolding(static_cast<ZEOCell&>(*cell)) != 0; };
      return (item.type == ZEOKVXJournal::Deletion && std::ranges::any_of(item.firsts, isInResult)) ||
             !std::ranges::all_of(item.lasts, isInResult);
    });
  }

  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
  ZEOQDPolyExpertToolKit kit{polyFactory, nullptr};
};
