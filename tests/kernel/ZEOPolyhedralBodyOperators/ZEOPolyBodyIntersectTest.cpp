/*
 * Intersects pairs of bodies and checks the lines and points in which their surfaces meet. Both go
 * into the operator as operands; after the run, the result is a body of edges and vertices, or
 * none if they don't meet. The first test compares length, cells and sources for simple pairs of
 * solids, skins and wires. The second moves bodies with touching faces to many places and checks
 * by the length that no line is missing or doubled.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyIntersect.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "Random.h"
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

// Takes the curve of each edge's first orbit only, so an edge counts once however many orbits it
// has. Cells and curve points are numbered from 1.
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
  // The first and the third leg rise by 0.0015 per unit of x in opposite directions and cross at x
  // = -1.5. Within the square, which ends at x = -2, they cover 3 + 1 units and the second leg,
  // with a slope of 0.00225, covers 2. This gives the two terms of the expected length.
  for (const auto& [x, y] : {std::pair(-3.0, -0.0015), {1.0, 0.0045}, {-1.0, 0.0}, {-3.0, 0.003}})
    for (const double z : {-1, 1}) folded.AddPoint({x, y, z});
  for (int i = 0; i < 6; i += 2) folded.AddQuad(i, i + 2, i + 3, i + 1, 0);
  // The turned cube shows how the numbers come about. Two upright lines of length 2 give 4. At the
  // top and at the bottom, the common area has sides of 2, 0.828, 0.828 and 2, which is 4 *
  // sqrt(2) each. That makes 2 + 8 = 10 edges and 8 vertices. Bodies that touch in a point still
  // have a result, with a vertex and no edges; equal ones and one inside the other have none.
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

// Two boxes touch in a part of a face, a strip ends on itself, and two rooms have a common wall. When they are rotated,
// positions are rounded, so that faces don't coincide exactly.
TEST(ZEOPolyBodyIntersect, FindsEachLineOnceWhereFacesTouch) {
  const Triangles boxes = MakeBox({0, 0, 0}, {1, 1, 1}).Append(MakeBox({1, 0.5, 0.2}, {2, 2, 1}));
  Triangles strip;
  for (const auto& [x, z] : {std::pair(0.0, 0.0), {4.0, 0.0}, {4.0, 2.0}, {1.0, 2.0}, {1.0, 0.0}})
    for (const double y : {0, 1}) strip.AddPoint({x, y, z});
  // The last points lie on the first quad, at x = 1, so the strip ends on itself.
  for (int i = 0; i < 8; i += 2) strip.AddQuad(i, i + 2, i + 3, i + 1, i);
  Triangles rooms;
  for (const double x : {0, 1, 3})
    for (const auto& [y, z] : {std::pair(0.0, 0.0), {2.0, 0.0}, {2.0, 2.0}, {0.0, 2.0}}) rooms.AddPoint({x, y, z});
  for (int i = 0; i < 12; i += 4) {
    rooms.AddQuad(i, i + 1, i + 2, i + 3, i);
    // Joins each wall with the next one. The last wall has none after it, hence the limit for i.
    for (int k = 0; k < 4 && i < 8; ++k)
      rooms.AddQuad(i + k, i + 4 + k, i + 4 + (k + 1) % 4, i + (k + 1) % 4, 20 + i + k);
  }
  const auto makeSheet = [](const ZEOMathPoint& start, const ZEOMathVector& u, const ZEOMathVector& v) {
    Triangles sheet;
    for (const ZEOMathPoint& corner : {start, start + u, start + u + v, start + v}) sheet.AddPoint(corner);
    sheet.AddQuad(0, 1, 2, 3, 0);
    return sheet;
  };
  const double slanted = std::hypot(1, 0.4);
  // Lines that coincide count once. Through both boxes along the edge, the four slanted lines are
  // joined by upright ones of 1, 1 and 0.8; the edge of the second box lies on a line of the
  // first, and counting it again would give 3.6 in place of 2.8. Where the sheet lies on faces of
  // both boxes, only the outline of their union counts: 2 * (2 + 1) = 6 between them. Under the
  // rooms, the common wall adds 2 to the outline of 10.
  const struct {
    const char* name;
    Triangles sheet;
    double length;
    Triangles skin{};  // in place of the boxes
  } cases[] = {
      {"between the boxes", makeSheet({1, -3, -3}, {0, 8, 0}, {0, 0, 8}), 6},
      {"through both, along an edge", makeSheet({-3, -1.1, -3}, {8, 3.2, 0}, {0, 0, 8}), 4 * slanted + 2.8},
      {"the same, up to the edge", makeSheet({1, 0.5, -3}, {4, 1.6, 0}, {0, 0, 8}), 2 * slanted + 1.8},
      {"through one, along the other's edge", makeSheet({-3, 2.1, -3}, {8, -3.2, 0}, {0, 0, 8}), 2 * slanted + 2},
      {"through one, along the other's face", makeSheet({-3, 0.5, -3}, {8, 0, 0}, {0, 0, 8}), 6.8},
      {"along faces of both", makeSheet({-3, -3, 1}, {8, 0, 0}, {0, 8, 0}), 8},
      {"along the strip's end", makeSheet({1, -3, -3}, {0, 8, 0}, {0, 0, 8}), 6, strip},
      {"under the rooms", makeSheet({-3, -3, 0}, {8, 0, 0}, {0, 8, 0}), 10 + 2, rooms},
  };
  for (const auto& test : cases)
    for (int place = 0; place < GetNbCases(6, 200); ++place)
      for (const Kind kind : {Kind::Solid, Kind::Skin}) {
        SCOPED_TRACE(testing::Message() << test.name << ", place " << place << (kind == Kind::Skin ? ", skin" : ""));
        // Seeded with the place, so solid and skin get the same motion and a failing place can be
        // repeated by itself.
        Random random(place);
        const bool areBoxes = test.skin.points.empty();
        if (!areBoxes && kind == Kind::Solid) continue;
        Triangles body = areBoxes ? boxes : test.skin, sheet = test.sheet;
        const ZEOMathVector axis = random.Direction();
        const double angle = random.Real(0, 6), far = place % 2 == 0 ? 1 : 1e5;
        // Body and sheet get the same motion, so the expected length stays valid. Every other
        // place is about 1e5 away, where rounding is much coarser.
        for (Triangles* mesh : {&body, &sheet}) mesh->Turn(axis, angle).Move(far, -far, 0.3 * far);
        const ZEORef<ZEOPolyBody> one = MakePolyBody(body, kind), two = MakePolyBody(sheet, Kind::Skin);
        // The result must not depend on which operand comes first.
        for (const auto& [first, second] : {std::pair(one.Get(), two.Get()), {two.Get(), one.Get()}}) {
          ZEOPolyBodyIntersect intersect(0.001);
          intersect.AddOperand(first);
          intersect.AddOperand(second);
          ASSERT_EQ(intersect.Run(), S_OK);
          ZEORef<ZEOPolyBody> result;
          ASSERT_EQ(intersect.GetResult(result.Out(), nullptr), S_OK);
          EXPECT_NEAR(GetLength(*result), test.length, 1e-3);
        }
      }
}

}  // namespace
