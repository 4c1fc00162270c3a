/*
 * Lays wires onto meshes and checks which cells are reported under each piece. A listener records
 * the pieces and the ends of the wire as the operator calls it, and turns them into a line of text
 * that a table of small cases on a plate can be compared with. A second test lays random wires
 * over hilly meshes and checks that the pieces join without gaps and stay within the tolerance.
 * Lay brings wire, mesh and listener together for both.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyEdgeOverlaying.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <sstream>
#include <string>

#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "support/Bodies.h"

using support::Kind;
using support::Triangles;
using Points = std::vector<ZEOMathPoint>;

namespace {

// Serves for the pieces of a wire and for its ends. An end has a single point, and its atEnd is
// not used.
struct Piece {
  int support;  // dimension of the cell; the cell itself is deleted with its body
  Points points;
  int atEnd;
};

double GetLength(const Points& points) {
  double length = 0;
  for (std::size_t i = 1; i < points.size(); ++i) length += points[i].DistanceTo(points[i - 1]);
  return length;
}

class Listener : public ZEOPolyBodyEdgeOverlaying::Observer {
 public:
  HRESULT OverlayVertex(ZEOPolyCell&, const Point& point) override {
    vertices.push_back({point.support.GetDimension(), {GetPosition(point)}, 0});
    return S_OK;
  }
  // Copies the positions while the curve is at hand; its vertices count from 1. The ends of the
  // curve must agree with the two points passed along with it, since the tests rely on the curve
  // alone afterwards.
  HRESULT OverlayEdge(ZEOPolyCell&, ZEOIPolyCurve& onMesh, ZEOPolyCell& support, const Point& start,
                      const Point& end) override {
    pieces.push_back({support.GetDimension(), Points(onMesh.GetNbVertices()), end.support.GetDimension()});
    Points& points = pieces.back().points;
    for (int i = 0; i < onMesh.GetNbVertices(); ++i) onMesh.GetVertexPosition(i + 1, points[i]);
    EXPECT_LT(GetPosition(start).DistanceTo(points.front()), 1e-9);
    EXPECT_LT(GetPosition(end).DistanceTo(points.back()), 1e-9);
    return S_OK;
  }

  // Returns what is under each piece, its length and what is under its end, then what is under the ends of the wire.
  std::string Describe() const {
    std::ostringstream text;
    // Indexed by the dimension of a cell. Lengths are rounded to three decimals, so a piece from
    // (0.3, 0.2) to (1.3, 3.7) with its length of 3.6401 reads as 3.64.
    const char* const names[] = {"vertex", "edge", "face"};
    for (const Piece& piece : pieces)
      text << names[piece.support] << " " << std::round(1000 * GetLength(piece.points)) / 1000 << " to "
           << names[piece.atEnd] << ", ";
    text << "ends:";
    for (const Piece& vertex : vertices) text << " " << names[vertex.support];
    return text.str();
  }

  std::vector<Piece> vertices, pieces;

 private:
  static ZEOMathPoint GetPosition(const Point& point) {
    ZEOMathPoint position;
    point.onMesh.GetPosition(position);
    return position;
  }
};

// Makes a wire of a single edge.
ZEORef<ZEOPolyBody> MakeEdge(const Points& points) {
  ZEORef body(ZEOPolyBody::NewNative(0));
  ZEORef line(ZEOPolyLine::New(1, 0, 0));
  for (const ZEOMathPoint& point : points) line->AppendVertex(point);
  // The vertices are made from the first and the last point, so the wire must not be empty.
  body->MakeEdge(line.Get(), Poly::MakeVertex(body.Get(), points.front()), Poly::MakeVertex(body.Get(), points.back()));
  return body;
}

// Both bodies are temporary and gone when this returns. That is why the listener keeps dimensions
// and positions and no references to cells.
HRESULT Lay(const Points& wire, const Triangles& support, double tolerance, Listener& listener) {
  ZEOPolyBodyOverlayOptions options;
  options.SetOverlayTolerance(tolerance);
  return ZEOPolyBodyEdgeOverlaying(options).Run(support::MakePolyBody(support, Kind::Skin).Get(), nullptr,
                                                MakeEdge(wire).Get(), nullptr, listener);
}

// Makes a plate of 4 x 4 in two faces that meet at x = 2, with bars along whole x, y and x - y.
Triangles MakePlate() {
  // Each triangle goes to the face on its side of x = 2. The sum of its three x is at most 1 + 2 +
  // 2 = 5 on the left of that line and at least 2 + 2 + 3 = 7 on the right, so 6 separates them
  // without rounding trouble.
  Triangles plate = support::MakeSquare(4, 4);
  for (std::size_t i = 0; i < plate.corners.size(); ++i) {
    double sum = 0;
    for (int corner : plate.corners[i]) sum += plate.points[corner].GetX();
    plate.groups[i] = sum > 6;
  }
  return plate;
}

}  // namespace

TEST(ZEOPolyBodyEdgeOverlaying, NamesTheLowestCellUnderEachPiece) {
  // The expected texts follow from the lengths over the plate. A wire from (1, 1) over (2, 1.5)
  // and (2, 2.5) to (3, 3.3) has pieces of 1.118, 1 and 1.281. An end beside the plate isn't
  // reported, so a wire that crosses the whole plate has no ends. One that only pierces a face
  // yields nothing at all and S_FALSE, while one that touches with its end yields that end and
  // S_OK.
  const struct {
    const char* name;
    Points wire;
    double tolerance;
    const char* pieces;
  } cases[] = {
      {"inside a face", {{0.3, 0.2, 0}, {1.3, 3.7, 0}}, 0.001, "face 3.64 to face, ends: face face"},
      {"across the edge", {{1, 0.5, 0}, {4, 0.5, 0}}, 0.001, "face 1 to edge, face 2 to edge, ends: face edge"},
      {"across the edge with points on both sides",
       {{1, 0.5, 0}, {1.9996, 0.5, 0}, {2.0004, 0.5, 0}, {3, 0.5, 0}},
       0.001,
       "face 1 to edge, face 1 to face, ends: face face"},
      {"along the edge", {{2, 0.5, 0}, {2, 4, 0}}, 0.001, "edge 3.5 to vertex, ends: edge vertex"},
      {"to the edge, along it and away",
       {{1, 1, 0}, {2, 1.5, 0}, {2, 2.5, 0}, {3, 3.3, 0}},
       0.001,
       "face 1.118 to edge, edge 1 to edge, face 1.281 to face, ends: face face"},
      {"partly beside the plate", {{3, 1, 0}, {9, 1, 0}}, 0.001, "face 1 to edge, ends: face"},
      {"over the whole plate", {{-1, 0.6, 0}, {5, 0.6, 0}}, 0.001, "face 2 to edge, face 2 to edge, ends:"},
      {"away and back again",
       {{3, 1, 0}, {5, 1, 0}, {5, 2, 0}, {3, 2, 0}},
       0.001,
       "face 1 to edge, face 1 to face, ends: face face"},
      {"beside the border by less than the tolerance",
       {{0.5, -0.04, 0}, {3, -0.04, 0}},
       0.05,
       "edge 1.5 to vertex, edge 1 to edge, ends: edge edge"},
      {"inside the border by less than the tolerance",
       {{0.5, 0.04, 0}, {3, 0.04, 0}},
       0.05,
       "edge 1.5 to vertex, edge 1 to edge, ends: edge edge"},
      {"above by less than the tolerance",
       {{0.3, 0.2, 0.04}, {1.3, 3.7, -0.04}},
       0.05,
       "face 3.64 to face, ends: face face"},
      {"rises", {{3.3, 1.2, 0}, {3.4, 1.3, 0}, {3.6, 1.5, 1}}, 0.001, "face 0.141 to face, ends: face"},
      {"pierces", {{3.3, 1.2, -1}, {3.3, 1.2, 1}}, 0.001, "ends:"},
      {"touches with its end", {{3.3, 1.2, 0}, {3.3, 1.2, 1}}, 0.001, "ends: face"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    Listener there, back;
    const HRESULT result = Lay(each.wire, MakePlate(), each.tolerance, there);
    EXPECT_EQ(there.Describe(), each.pieces);
    EXPECT_EQ(result, there.pieces.empty() && there.vertices.empty() ? S_FALSE : S_OK);

    // For the reversed wire, the same pieces come reversed and in the opposite order.
    EXPECT_GE(Lay(Points(each.wire.rbegin(), each.wire.rend()), MakePlate(), each.tolerance, back), 0);
    ASSERT_EQ(back.pieces.size(), there.pieces.size());
    for (std::size_t i = 0; i < back.pieces.size(); ++i)
      EXPECT_LT(back.pieces[i].points.front().DistanceTo(there.pieces.rbegin()[i].points.back()), 1e-9);
  }
}

namespace {

// Hills over a plate of 10 x 10 with many faces.
class Hills {
 public:
  // The square has its points at whole x and y, where GetPlace gives just the height of the grid
  // point. Mesh and wires thus come from the same function.
  explicit Hills(double height) : _mesh(support::MakeSquare(Size, Size, 3)), _height(height) {
    for (ZEOMathPoint& point : _mesh.points) point = GetPlace(point.GetX(), point.GetY());
  }
  const Triangles& GetMesh() const { return _mesh; }

  // Returns the polyline over the mesh between two positions, with a point on each bar that it crosses.
  Points Cross(double x0, double y0, double x1, double y1) const {
    // Collects where the line crosses the bars, as shares of its length: at whole x, whole y and
    // whole x - y. From (0.5, 0.2) to (2.5, 0.2), x gives 0.25 and 0.75, and x - y gives 0.35 and
    // 0.85. If a value doesn't change along the line, the division gives an infinity or NaN, which
    // the condition drops. Sorting puts the points in order along the line. A line through a grid
    // point can get the same point more than once.
    std::vector<double> shares{0, 1};
    for (const auto& [from, to] : {std::pair(x0, x1), std::pair(y0, y1), std::pair(x0 - y0, x1 - y1)})
      for (int k = -Size; k <= Size; ++k)
        if (const double share = (k - from) / (to - from); share > 0 && share < 1) shares.push_back(share);
    std::sort(shares.begin(), shares.end());
    Points points;
    for (double share : shares) points.push_back(GetPlace(x0 + share * (x1 - x0), y0 + share * (y1 - y0)));
    return points;
  }

 private:
  static constexpr int Size = 10;

  ZEOMathPoint GetPlace(double x, double y) const {
    // Interpolates within the triangle that holds the position; the diagonal from (i, j) to (i +
    // 1, j + 1) divides each square of the grid. With u = 0.75 and v = 0.25, the corner at (i + 1,
    // j) is the middle one, and the weights of start, middle and end are 0.25, 0.5 and 0.25. On
    // the diagonal the middle one has no weight, so both triangles agree there. The diagonal must
    // run the same way as in the mesh, or the wires would leave it.
    const double i = std::floor(x), j = std::floor(y), u = x - i, v = y - j;
    const double start = GetHeight(i, j), end = GetHeight(i + 1, j + 1),
                 middle = u > v ? GetHeight(i + 1, j) : GetHeight(i, j + 1);
    const double more = std::max(u, v), less = std::min(u, v);
    return {x, y, start + more * (middle - start) + less * (end - middle)};
  }
  double GetHeight(double i, double j) const { return _height * std::sin(6.3 * i + 1) * std::cos(3.8 * j); }

  Triangles _mesh;
  double _height;
};

// Compares squares and takes a single root at the end. A wire with fewer than two points has no
// segment and is infinitely far away.
double GetDistance(const ZEOMathPoint& point, const Points& wire) {
  double square = HUGE_VAL;
  for (std::size_t i = 1; i < wire.size(); ++i)
    square = std::min(square, ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(point, wire[i - 1], wire[i], 0));
  return std::sqrt(square);
}

}  // namespace

// There is no gap even with tolerances of half the length of the mesh's bars.
TEST(ZEOPolyBodyEdgeOverlaying, LaysWiresOverHillsWithoutGap) {
  std::mt19937 engine(1);
  // The engine gives 32 bits, so dividing by 2^32 yields a share from 0 up to, but not including,
  // 1.
  const auto random = [&](double from, double to) { return from + (to - from) * (engine() / 4294967296.0); };
  for (const double height : {0.0, 0.3, 1.0})
    for (const double tolerance : {0.001, 0.01, 0.1, 0.5})
      for (const double noise : {0.0, 0.8}) {
        SCOPED_TRACE(testing::Message() << "height " << height << ", tolerance " << tolerance << ", noise " << noise);
        const Hills hills(height);
        for (int i = 0; i < 20; ++i) {
          Points wire = hills.Cross(random(0, 10), random(0, 10), random(0, 10), random(0, 10));
          // Lifts or lowers the point by at most 0.8 of the tolerance, so that the wire stays
          // close enough to be laid down.
          for (ZEOMathPoint& point : wire) point = point + ZEOMathVector(0, 0, noise * tolerance * random(-1, 1));
          Listener listener;
          ASSERT_EQ(Lay(wire, hills.GetMesh(), tolerance, listener), S_OK);
          ASSERT_EQ(listener.vertices.size(), 2u);
          // Follows the pieces from the first end of the wire to the second. Each must start where
          // the one before it ended, so a gap, a missing piece or a wrong order shows up.
          ZEOMathPoint last = listener.vertices[0].points[0];
          for (const Piece& piece : listener.pieces) {
            EXPECT_LT(piece.points.front().DistanceTo(last), 1e-9);
            last = piece.points.back();
            for (const ZEOMathPoint& point : piece.points) EXPECT_LE(GetDistance(point, wire), tolerance);
          }
          EXPECT_LT(listener.vertices[1].points[0].DistanceTo(last), 1e-9);
        }
      }
}
