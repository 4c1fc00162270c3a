#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyIntersect.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "Reports.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "support/Bodies.h"

using support::Kind;
using support::MakeBox;
using support::MakePolyBody;
using support::Triangles;

namespace {

double GetLength(const ZEOPolyBody& body) {
  double length = 0;
  for (int i = 1; i <= body.GetNbEdges(); ++i) {
    const ZEOIPolyCurve& curve = *ZEOPolyEdgeOrbitCurveIterator(body.GetEdge(i)->GetFirstOrbit()).GetCurve();
    ZEOMathPoint last, next;
    curve.GetVertexPosition(1, last);
    for (int k = 2; k <= curve.GetNbVertices(); ++k, last = next) {
      curve.GetVertexPosition(k, next);
      length += last.DistanceTo(next);
    }
  }
  return length;
}

TEST(ZEOPolyBodyIntersect, FindsWhereBodiesMeet) {
  const ZEORef<ZEOPolyBody> cube = MakePolyBody(MakeBox({0, 0, 0}, {2, 2, 2}));
  Triangles square = support::MakeSquare(4), turned = MakeBox({0, 0, 0}, {2, 2, 2});
  square.Move(-2, -2, 0);
  Triangles standing = square;
  standing.Turn(ZEOMathVector(1, 0, 0), std::numbers::pi / 2);
  turned.Turn(ZEOMathVector(0, 0, 1), std::numbers::pi / 4);
  // Its three legs stand a few resolutions apart, and the last one crosses the first.
  Triangles folded;
  for (const auto& [x, y] : {std::pair(-3.0, -0.0015), {1.0, 0.0045}, {-1.0, 0.0}, {-3.0, 0.003}})
    for (const double z : {-1, 1}) folded.AddPoint({x, y, z});
  for (int i = 0; i < 6; i += 2) folded.AddQuad(i, i + 2, i + 3, i + 1, 0);
  const struct {
    const char* name;
    ZEORef<ZEOPolyBody> one, two;
    double length;
    int edges, vertices;
  } cases[] = {
      {"cubes apart", cube, MakePolyBody(MakeBox({3, 0, 0}, {4, 1, 1})), 0, 0, 0},
      {"cubes touching in a vertex", cube, MakePolyBody(MakeBox({2, 2, 2}, {3, 3, 3})), 0, 0, 1},
      {"cubes touching along an edge", cube, MakePolyBody(MakeBox({2, 2, 0}, {3, 3, 2})), 2, 1, 2},
      {"cubes touching in a face", cube, MakePolyBody(MakeBox({2, 0, 0}, {3, 2, 2})), 8, 4, 4},
      {"cubes touching in a part of a face", cube, MakePolyBody(MakeBox({2, 0.5, 0.5}, {3, 1.5, 1.5})), 4, 4, 4},
      {"cubes crossing", cube, MakePolyBody(MakeBox({1, 1, 1}, {3, 3, 3})), 6, 6, 6},
      {"one inside the other", cube, MakePolyBody(MakeBox({0.5, 0.5, 0.5}, {1.5, 1.5, 1.5})), 0, 0, 0},
      {"equal", cube, MakePolyBody(MakeBox({0, 0, 0}, {2, 2, 2})), 0, 0, 0},
      {"turned about a common edge", cube, MakePolyBody(turned), 4 + 8 * std::numbers::sqrt2, 10, 8},
      {"square through a cube", MakePolyBody(square, Kind::Skin), MakePolyBody(MakeBox({-1, -1, -1}, {1, 1, 1})), 8, 4,
       4},
      {"crossing squares", MakePolyBody(square, Kind::Skin), MakePolyBody(standing, Kind::Skin), 4, 1, 2},
      {"square through a folded wall", MakePolyBody(square, Kind::Skin), MakePolyBody(folded, Kind::Skin),
       4 * std::hypot(1, 0.0015) + 2 * std::hypot(1, 0.00225), 3, 3},
      {"wire on a square", MakePolyBody(square, Kind::Skin), support::MakePolyWire({{-1, 0, 0}, {1, 0, 0}, {1, 5, 0}}),
       4, 2, 3},
      {"wire through a square", MakePolyBody(square, Kind::Skin),
       support::MakePolyWire({{0.1, 0.7, -1}, {0.1, 0.7, 1}}), 0, 0, 1},
      {"crossing wires", support::MakePolyWire({{-1, 0, 0}, {1, 0, 0}}), support::MakePolyWire({{0, -1, 0}, {0, 1, 0}}),
       0, 0, 1},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    ZEOPolyBodyIntersect intersect(0.001);
    intersect.AddOperand(test.one.Get());
    intersect.AddOperand(test.two.Get());
    ASSERT_EQ(intersect.Run(), S_OK);
    ZEORef<ZEOPolyBody> result;
    Reports reports;
    const HRESULT code = intersect.GetResult(result.Out(), &reports);
    EXPECT_EQ(code, test.vertices > 0 ? S_OK : S_FALSE);
    ASSERT_EQ(bool(result), code == S_OK);
    if (!result) continue;
    EXPECT_NEAR(GetLength(*result), test.length, 1e-9);
    EXPECT_EQ(result->GetNbEdges(), test.edges);
    EXPECT_EQ(result->GetNbVertices(), test.vertices);
    CheckSources(*result, reports, {test.one.Get(), test.two.Get()});
  }
}

}  // namespace
