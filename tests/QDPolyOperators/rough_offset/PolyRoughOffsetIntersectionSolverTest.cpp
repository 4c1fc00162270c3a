/*
 * Draws curves on a flat triangle mesh, lets the solver heal their crossings and compares what is
 * left with areas worked out by hand. A drawing builds the mesh, then makes the curves object from
 * it, and splits an outline wherever it meets a bar, so that neighbouring points of a curve share
 * a triangle. The solver changes the curves in place, so area and number of curves are read from
 * the same drawing afterwards.
 */
#include "rough_offset/src/border_smoother/PolyRoughOffsetIntersectionSolver.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"

namespace {

using Outline = std::vector<ZEOMathPoint2D>;

// A flat square mesh of irregular triangles, from (0, 0) to (size, size), on which curves are drawn by their corners.
// The input lies below it, from x = 0 to `inputWidth`.
class Drawing {
 public:
  Drawing(int size, unsigned seed, double inputWidth = 1) : _Mesh(ZEOPolyMeshImpl::New(1, 0, 0)) {
    std::mt19937 random(seed);
    std::uniform_real_distribution<> shift(-0.2, 0.2);
    for (int y = 0; y <= size; ++y) {
      for (int x = 0; x <= size; ++x) {
        // Seed 0 leaves the points on whole coordinates, so outlines with whole coordinates run
        // exactly along bars and through corners. Other seeds move inner points by up to 0.2 each
        // way; border points stay, which keeps the mesh a full square.
        const bool isInside = seed > 0 && x > 0 && y > 0 && x < size && y < size;
        _Mesh->AddVertex({x + (isInside ? shift(random) : 0), y + (isInside ? shift(random) : 0), 0});
      }
    }
    for (int y = 0; y < size; ++y) {
      for (int x = 0; x < size; ++x) {
        // Vertices are numbered from 1, row by row. For size 10 the first tile has a = 1, b = 2, c
        // = 13 and d = 12, counterclockwise, and both ways to split it keep that sense.
        const int a = y * (size + 1) + x + 1, b = a + 1, c = b + size + 1, d = a + size + 1;
        if (random() % 2) {
          _Mesh->AddTriangle(a, b, c);
          _Mesh->AddTriangle(a, c, d);
        } else {
          _Mesh->AddTriangle(a, b, d);
          _Mesh->AddTriangle(b, c, d);
        }
      }
    }
    const ZEORef<ZEOPolyMeshImpl> input(ZEOPolyMeshImpl::New(1, 0, 0));
    for (const auto& [x, y] : {std::pair(0.0, 0), {inputWidth, 0}, {inputWidth, size}, {0.0, size}}) {
      input->AddVertex({x, static_cast<double>(y), -1});
    }
    input->AddTriangle(1, 2, 3);
    input->AddTriangle(1, 3, 4);
    curves = std::make_unique<MeshCurves>(*input, *_Mesh, 1, ZEOTolerance());
    curves->voxelSize = 0.2;
    curves->ExtractBorderLoops();
  }

  void Draw(const Outline& outline, bool isClosed = true) {
    MeshCurve curve;
    // A closed outline has one more line, which leads back to the first corner. FindBars gives the
    // start of a line but not its end, so no corner is added twice.
    for (std::size_t k = 0; k + (isClosed ? 0 : 1) < outline.size(); ++k) {
      const ZEOMathPoint2D &from = outline[k], &to = outline[(k + 1) % outline.size()];
      for (const double part : FindBars(from, to)) curve.push_back(AddPoint(from + part * (to - from)));
    }
    // A closed curve ends with the index of its first point, not with a second point in the same
    // place. An open one still lacks its last corner.
    curve.push_back(isClosed ? curve.front() : AddPoint(outline.back()));
    curves->curves.push_back(std::move(curve));
  }

  // Returns the area between the curves and the lines from their ends to (0, 0).
  double GetArea() const {
    // Counterclockwise curves count positive and clockwise ones negative, so a hole is subtracted.
    // An open curve from (6, 0) to (6, 10) gives 0.5 * (6 * 10 - 0 * 6) = 30.
    double area = 0;
    for (const MeshCurve& curve : curves->curves) {
      for (std::size_t k = 1; k < curve.size(); ++k) {
        const ZEOMathPoint &a = curves->points[curve[k - 1]].position, &b = curves->points[curve[k]].position;
        area += 0.5 * (a.GetX() * b.GetY() - a.GetY() * b.GetX());
      }
    }
    return area;
  }

  std::unique_ptr<MeshCurves> curves;

 private:
  static constexpr double Near = 1e-9;

  // Returns where a line begins or meets bars of the mesh, as parts of its length.
  std::vector<double> FindBars(const ZEOMathPoint2D& from, const ZEOMathPoint2D& to) const {
    std::vector<double> parts = {0};
    const ZEOMathLine2D way(from, to);
    for (int triangle = 1; triangle <= _Mesh->GetNbTriangles(); ++triangle) {
      const auto corners = curves->offset.GetTrianglePoints(triangle);
      for (int k = 0; k < 3; ++k) {
        const ZEOMathPoint &a = corners[k], &b = corners[(k + 1) % 3];
        const ZEOMathLine2D bar(ZEOMathPoint2D(a.GetX(), a.GetY()), ZEOMathPoint2D(b.GetX(), b.GetY()));
        double along = 0, alongBar = 0;
        const int meeting = way.Intersect(bar, along, alongBar, Near);
        // The margin at both ends of a bar keeps a line through a corner from slipping between two
        // bars. Bars shared by two triangles are met twice; the repetitions are removed below.
        if (meeting == 1 && alongBar > -Near && alongBar < 1 + Near) parts.push_back(along);
        // A line along a bar takes only the bar's start here. The other end is the start of the
        // triangle's next bar, which the line meets in the ordinary way.
        if (meeting == 2) parts.push_back(way.Project(ZEOMathPoint2D(a.GetX(), a.GetY())));
      }
    }
    // Nothing above checks the position along the line, so meetings outside it are dropped here.
    // The end of the line goes, too, because Draw adds it as the start of the next line or as the
    // last point.
    std::erase_if(parts, [](double part) { return part < 0 || part > 1 - Near; });
    std::ranges::sort(parts);
    const auto repeated = std::ranges::unique(parts, [](double a, double b) { return b - a < Near; });
    parts.erase(repeated.begin(), repeated.end());
    return parts;
  }

  int AddPoint(const ZEOMathPoint2D& place) {
    MCPoint point;
    point.position = {place.GetX(), place.GetY(), 0};
    // Type 0 means that no triangle has been found yet, so the first one that holds the point is
    // taken, even if the point lies on a bar of two.
    for (int triangle = 1; triangle <= _Mesh->GetNbTriangles() && point.place.GetType() == 0; ++triangle) {
      const auto corners = curves->offset.GetTrianglePoints(triangle);
      double weights[3];
      ZEOMathGetBarycentricWeights(point.position, corners.data(), 3, weights);
      // Rounding can give a point on a bar a weight such as -1e-17, which would fail the test
      // below.
      for (double& weight : weights) weight = std::abs(weight) < Near ? 0 : weight;
      if (*std::ranges::min_element(weights) < 0) continue;
      point.place = ZEOPolyMeshPointDef::InTriangle(triangle, curves->offset.GetVertices(triangle).data(), weights);
    }
    curves->points.push_back(point);
    return static_cast<int>(curves->points.size()) - 1;
  }

  ZEORef<ZEOPolyMeshImpl> _Mesh;
};

Outline MakeRectangle(double x0, double y0, double x1, double y1) { return {{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}}; }
Outline MakeDisc(double x, double y, double radius) {
  Outline outline;
  for (int k = 0; k < 60; ++k) {
    const double angle = k * std::numbers::pi / 30;
    outline.emplace_back(x + radius * std::cos(angle), y + radius * std::sin(angle));
  }
  return outline;
}
Outline Invert(Outline outline) {
  std::ranges::reverse(outline);
  return outline;
}

struct Case {
  const char* name;
  std::vector<Outline> outlines;
  double area;
  std::size_t nbCurves;
};

TEST(PolyRoughOffsetIntersectionSolver, UnitesWhatCurvesEnclose) {
  // The disc is a polygon of 60 corners, so its area is 60 / 2 * sin(2 * pi / 60), about 3.136
  // instead of 3.142.
  const double disc = 30 * std::sin(std::numbers::pi / 30);  // of radius 1
  // Overlaps count once: "crossing" has 25 + 20 - 4 = 41. Clockwise loops with nothing around them
  // vanish: "hole over the border" loses 5 * 1 and not 5.5, and "eight" keeps only its
  // counterclockwise triangle, 0.5 * 5 * 3.5 = 8.75. The last two cases must lose even the
  // counterclockwise triangles of their knots, which measure 0.0375 and 2.25.
  const Case cases[] = {
      {"one rectangle", {MakeRectangle(1.5, 1.5, 6.5, 5.5)}, 20, 1},
      {"rectangle along bars", {MakeRectangle(1, 2, 8, 5)}, 21, 1},
      {"inside a triangle", {MakeDisc(4.5, 4.6, 0.02)}, 0.0004 * disc, 1},
      {"crossing", {MakeRectangle(1, 1, 6, 6), MakeRectangle(4, 4, 9, 8)}, 41, 1},
      {"apart", {MakeRectangle(1, 1, 3, 3), MakeRectangle(4, 4, 6, 6)}, 8, 2},
      {"cross", {MakeRectangle(1, 4, 9, 6), MakeRectangle(4, 1, 6, 9)}, 28, 1},
      {"in each other", {MakeRectangle(1, 1, 9, 9), MakeRectangle(3, 3, 6, 6)}, 64, 1},
      {"hole", {MakeRectangle(1, 1, 9, 9), Invert(MakeDisc(5, 5, 2))}, 64 - 4 * disc, 2},
      {"hole over the border", {MakeRectangle(1, 1, 9, 9), Invert(MakeRectangle(4, 4, 9.5, 5))}, 59, 1},
      {"the same twice", {MakeRectangle(1.2, 1.3, 8, 7), MakeRectangle(1.2, 1.3, 8, 7)}, 6.8 * 5.7, 1},
      {"both senses", {MakeRectangle(1.2, 1.3, 8, 7), Invert(MakeRectangle(1.2, 1.3, 8, 7))}, 0, 0},
      {"common side", {MakeRectangle(1, 1, 4.5, 5), MakeRectangle(4.5, 2, 8, 6)}, 28, 1},
      {"side of a hole", {MakeRectangle(1, 1, 6, 6), Invert(MakeRectangle(4.3, 2, 6, 3))}, 25 - 1.7, 1},
      {"common corner", {MakeRectangle(1, 1, 4.5, 4.5), MakeRectangle(4.5, 4.5, 8, 8)}, 24.5, 2},
      {"eight", {{{1, 1}, {8, 6}, {8, 1}, {1, 6}}}, 8.75, 1},
      {"there and back", {{{1, 1}, {5.5, 1}, {9, 1}, {5.5, 1}, {5.5, 5}, {1, 5}}}, 18, 1},
      {"loop in a corner", {{{1, 1}, {8, 1}, {8, 7}, {7, 7}, {7, 5}, {9, 5}, {9, 8}, {1, 8}}}, 52, 1},
      {"knot thinner than a voxel", {{{1, 1}, {8, 1}, {8, 3.1}, {9.5, 3}, {9.5, 3.1}, {8, 3}, {8, 7}, {1, 7}}}, 42, 1},
      {"knot above no part of the border", {{{1, 1}, {6, 1}, {6, 6}, {9, 3}, {9, 6}, {6, 3}, {6, 7}, {1, 7}}}, 30, 1},
  };
  for (const unsigned seed : {0, 1, 2}) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.name);
      Drawing drawing(10, seed);
      for (const Outline& outline : c.outlines) drawing.Draw(outline);
      EXPECT_EQ(PolyRoughOffsetIntersectionSolver(*drawing.curves).HealIntersectionsInMC(), S_OK);
      EXPECT_NEAR(drawing.GetArea(), c.area, 1e-3);
      EXPECT_EQ(drawing.curves->curves.size(), c.nbCurves);
    }
  }
}

// The offset mesh may end before the border of the input.
TEST(PolyRoughOffsetIntersectionSolver, KnowsTheSidesOfCurvesThatReachTheBorder) {
  // This line keeps what lies on its left, above the input. Alone it counts as 30, and the other
  // cases change that by their area on the far side: the hole across takes 1 * 2 from the kept
  // part, and the part across adds 2 * 2 beyond the line.
  const Outline upwards = {{6, 0}, {6, 10}};
  const Case cases[] = {
      {"alone", {}, 30, 1},
      {"a hole in the kept part", {Invert(MakeRectangle(2, 2, 4, 4))}, 26, 2},
      {"a hole across", {Invert(MakeRectangle(5, 4, 8, 6))}, 28, 1},
      {"a part across", {MakeRectangle(5, 4, 8, 6)}, 34, 1},
      {"a part up to the border", {MakeRectangle(5, 4, 10, 6)}, 38, 1},
      {"what is kept already", {MakeRectangle(1, 2, 4, 4)}, 30, 1},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    Drawing drawing(10, 1, 6);
    drawing.Draw(upwards, false);
    for (const Outline& outline : c.outlines) drawing.Draw(outline);
    EXPECT_EQ(PolyRoughOffsetIntersectionSolver(*drawing.curves).HealIntersectionsInMC(), S_OK);
    EXPECT_NEAR(drawing.GetArea(), c.area, 1e-3);
    EXPECT_EQ(drawing.curves->curves.size(), c.nbCurves);
  }
}

}  // namespace
