/*
 * Tests how operands are overlaid and space is divided into regions, from which bodies are built.
 * Operands are added first, then the regions are made once, and after that they can be queried or
 * turned into bodies by any number of rules. A rule decides from the winding numbers of a region
 * whether it holds matter. Many tests need no reference result, as they rely on sums that must
 * hold for any input: volumes covered once, twice and so on, or the areas around a closed region.
 * The others use shapes with near corners, thin layers or many sheets around one line.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "Random.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyDiagnosisPrinter.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "support/Bodies.h"

using support::Triangles;

namespace {

// Keeps the space that at least `times` operands cover.
class CoverRule : public ZEOPolyArrangementRule {
 public:
  explicit CoverRule(int times) : _times(times) {}
  int GetMatter(const ZEOPolyArrangement& arrangement, int region) const override {
    int times = 0;
    // Adds 1 for each operand that has a positive winding number in the region. An operand that
    // winds twice around it still counts once, and the void of a shell, with 1 - 1 = 0, doesn't
    // count.
    for (int i = 0; i < arrangement.GetNbOperands(); ++i) times += arrangement.GetWindingNumber(region, i) > 0;
    return times >= _times;
  }

 private:
  int _times;
};

// Returns the volumes that are covered at least once, twice and so on. Checks that each is a closed body that is ready
// for use.
std::vector<double> GetCoveredVolumes(const std::vector<Triangles>& operands, double tolerance) {
  ZEOPolyBodyOverlayOptions options;
  options.SetOverlayTolerance(tolerance);
  ZEOPolyArrangement arrangement(options);
  // Keeps the bodies alive while the arrangement is in use.
  std::vector<ZEORef<ZEOPolyBody>> bodies;
  for (const Triangles& operand : operands) {
    bodies.push_back(support::MakePolyBody(operand));
    arrangement.AddOperand(*bodies.back());
  }
  EXPECT_EQ(arrangement.MakeRegions(), S_OK);
  std::vector<double> volumes;
  // The regions are made only once, and each pass applies another rule to them.
  for (int times = 1; times <= static_cast<int>(operands.size()); ++times) {
    ZEORef<ZEOPolyBody> body;
    // The zero stays if no body is built, for instance because no space is covered that often. So
    // the volume for `times` is always at index times - 1.
    volumes.push_back(0);
    if (arrangement.BuildBody(CoverRule(times), body.Out(), nullptr) != S_OK) continue;
    const Triangles mesh = support::GetTriangles(*body);
    volumes.back() = mesh.GetVolume();
    EXPECT_TRUE(mesh.IsClosed());
    const HRESULT ready = ZEOPolyIsZEOBodyReady(body.Get(), ZEOTolerance(), 1, nullptr, nullptr);
    EXPECT_EQ(ready, S_OK);
    if (ready != S_OK) ZEOPolyBodyDiagnosisPrinter::PrintAllErrors(body.Get());
  }
  return volumes;
}

// Checks that the volumes covered once, twice and so on add up to those of the operands.
void CheckSum(const std::vector<Triangles>& operands, double tolerance = 0.001) {
  double sum = 0, wanted = 0, area = 0;
  // A point in m operands is counted in m of the volumes. Two cubes of edge 10 that are 0.1 apart
  // along x cover 1010 once and 990 twice, together 2000, which is the sum of their own volumes.
  for (double volume : GetCoveredVolumes(operands, tolerance)) sum += volume;
  for (const Triangles& operand : operands) {
    wanted += operand.GetVolume();
    area += operand.GetArea();
  }
  // Merging may move the surfaces by about the tolerance, and the volume by that times the area.
  // For two cubes of edge 10 and a tolerance of 0.001, a difference of 2.4 is allowed.
  EXPECT_NEAR(sum, wanted, 2 * tolerance * area);
}

// Boxes on whole numbers touch and overlap in every way there is, and their cells can be counted.
TEST(ZEOPolyArrangement, CountsTheCellsOfBoxes) {
  // One generator serves all sets, so a set that fails can only be repeated after drawing those
  // before it.
  Random random(7);
  for (int i = 0; i < GetNbCases(60, 3000) && !HasFailure(); ++i) {
    SCOPED_TRACE("set " + std::to_string(i));
    const int count = 2 + random.Int(6), size = 2 + random.Int(4);
    const ZEOMathVector axis = random.Direction();
    // In about a third of the sets the boxes stay parallel to the axes, where coordinates are
    // exact. Otherwise all boxes of a set are turned alike, which adds rounding but leaves the
    // volumes as they are.
    const double angle = random.Int(3) ? random.Real(0, 6) : 0;
    std::vector<Triangles> boxes;
    // Counts for each unit cell how many boxes cover it. With size 3, the cell at (1, 2, 0) has
    // the index (1 * 3 + 2) * 3 + 0 = 15.
    std::vector<int> covered(size * size * size);
    for (int k = 0; k < count; ++k) {
      int low[3], high[3];
      for (int j = 0; j < 3; ++j) {
        low[j] = random.Int(size);
        // The box is at least 1 wide and ends within the grid: with size 3 and low 1, high is 2 or
        // 3.
        high[j] = low[j] + 1 + random.Int(size - low[j]);
      }
      for (int x = low[0]; x < high[0]; ++x)
        for (int y = low[1]; y < high[1]; ++y)
          for (int z = low[2]; z < high[2]; ++z) ++covered[(x * size + y) * size + z];
      boxes.push_back(support::MakeBox(ZEOMathPoint(low[0], low[1], low[2]), ZEOMathPoint(high[0], high[1], high[2])));
      boxes.back().Turn(axis, angle);
    }
    const std::vector<double> volumes = GetCoveredVolumes(boxes, 0.001);
    for (int times = 1; times <= count; ++times) {
      int cells = 0;
      // The cells have volume 1, so their number is the volume that is wanted.
      for (int c : covered) cells += c >= times;
      EXPECT_NEAR(volumes[times - 1], cells, 1e-6);
    }
  }
}

// A body and a copy that is turned or moved a little. Within the tolerance everything coincides, and just above it all
// layers are thin.
TEST(ZEOPolyArrangement, TakesNearCopies) {
  const Triangles shapes[] = {support::MakeCube(10), support::MakeSphere(10, 8, 12), support::MakeTorus(10, 3, 16, 10),
                              support::MakeBox({0, 0, 0}, {100, 10, 0.05})};
  for (const Triangles& shape : shapes)
    for (int exponent = -9; exponent < 0; exponent += GetNbCases(2, 1))
      for (int kind = 0; kind < 3; ++kind) {
        SCOPED_TRACE(std::to_string(shape.corners.size()) + " triangles, 1e" + std::to_string(exponent) + ", kind " +
                     std::to_string(kind));
        // The same step is an angle or a distance. An angle of 1e-5 about z moves the corners of
        // the cube by about 7e-5, far less than the tolerance of 0.001, and one of 1e-3 by about
        // 7e-3, which is more. The flat box is turned about its end, so its far end moves by 100
        // times the angle.
        const double step = std::pow(10, exponent);
        Triangles copy = shape;
        if (kind == 0) copy.Turn(ZEOMathVector(0, 0, 1), step);
        if (kind == 1) copy.Turn(ZEOMathVector(0.3, 0.7, 1), step);
        if (kind == 2) copy.Move(step, 0.3 * step, -0.7 * step);
        CheckSum({shape, copy});
      }
}

TEST(ZEOPolyArrangement, KeepsTheSumOfRandomPairs) {
  Random random(3);
  for (int i = 0; i < GetNbCases(100, 2000) && !HasFailure(); ++i) {
    SCOPED_TRACE("pair " + std::to_string(i));
    const Triangles one = random.Shape();
    CheckSum({one, random.Shape()});
  }
}

// Makes a cone with its tip at the origin. `segments` triangles meet there, and as many in the middle of its flat end.
Triangles MakeCone(int segments) {
  Triangles cone;
  const int tip = cone.AddPoint({0, 0, 0}), top = cone.AddPoint({0, 0, 10});
  for (int i = 0; i < segments; ++i) {
    const double angle = 2 * std::numbers::pi * i / segments;
    cone.AddPoint({5 * std::cos(angle), 5 * std::sin(angle), 10});
  }
  for (int i = 0; i < segments; ++i) {
    // The rim starts at index 2, after the tip and the middle of the flat end. The last segment
    // wraps around, so with 300 segments it joins points 301 and 2.
    const int a = 2 + i, b = 2 + (i + 1) % segments;
    // The side is seen from below and the flat end from above, so their triangles run around the
    // axis in opposite directions. This way both face outwards.
    cone.AddTriangle(tip, b, a, 0);
    cone.AddTriangle(top, a, b, 1);
  }
  return cone;
}

TEST(ZEOPolyArrangement, TakesHardInput) {
  const Triangles cone = MakeCone(300);
  Triangles posts;  // all pass through one face of a plate
  const int side = GetNbCases(20, 50);
  for (int i = 0; i < side * side; ++i) {
    // The posts are 1 wide and start every 3 units. With 20 in a row the last one ends at 59, and
    // the plate at 61, so no post reaches the rim. In height they pass the plate by 2 on both
    // sides.
    const double x = 1 + 3 * (i % side), y = 1 + 3 * (i / side);
    posts.Append(support::MakeBox({x, y, -3}, {x + 1, y + 1, 3}));
  }
  Triangles plate = support::MakeBox({0, 0, -1}, {3.0 * side + 1, 3.0 * side + 1, 1});
  const ZEOMathVector axis(0.3, 0.7, 0.2);
  const struct {
    const char* name;
    std::vector<Triangles> operands;
  } cases[] = {
      {"cones with a common tip", {cone, Triangles(cone).Turn(axis, 0.4)}},
      {"a tip on a face", {cone, support::MakeBox({-3, -3, -3}, {3, 3, 0})}},
      {"many posts through a plate", {plate.Turn(axis, 1), posts.Turn(axis, 1)}},
      {"far away", {support::MakeSphere(5, 20, 30).Move(9e5, -9e5, 9e5), support::MakeCube(8).Move(9e5, -9e5, 9e5)}},
      {"a shell with a void",
       {support::MakeCube(10).Append(support::MakeCube(6).Invert()), support::MakeSphere(4, 12, 20)}},
  };
  // The cases are only checked by the sum of their volumes, as there is no simple formula for most
  // of the results.
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    CheckSum(test.operands);
  }
}

// Adds a corner, and divides the triangle in which it lies.
void AddCorner(Triangles& mesh, const ZEOMathPoint& corner) {
  const int added = mesh.AddPoint(corner);
  for (std::size_t i = 0; i < mesh.corners.size(); ++i) {
    // Copies the indices, since the triangle is overwritten below while they are still needed.
    const auto [a, b, c] = mesh.corners[i];
    const ZEOMathVector normal = (mesh.points[b] - mesh.points[a]) ^ (mesh.points[c] - mesh.points[a]);
    // Measured against the normal of the triangle, so it works for faces that look in any
    // direction.
    const auto isLeft = [&](int from, int to) {
      return ((mesh.points[to] - mesh.points[from]) ^ (corner - mesh.points[from])) * normal > 0;
    };
    // The plane is tested without tolerance, which works for faces parallel to the axes. Corners
    // therefore have to be added before a mesh is turned. A corner on a side, or outside all
    // triangles, is added as a point but divides nothing.
    if ((corner - mesh.points[a]) * normal != 0 || !isLeft(a, b) || !isLeft(b, c) || !isLeft(c, a)) continue;
    // The triangle keeps its place as one of the three parts, and the other two are appended with
    // the same group. The direction of a, b and c is kept in each.
    mesh.corners[i] = {a, b, added};
    mesh.AddTriangle(b, c, added, mesh.groups[i]);
    mesh.AddTriangle(c, a, added, mesh.groups[i]);
    break;
  }
}

// Where near corners are merged, triangles may be reversed, and would be folded onto their neighbours.
TEST(ZEOPolyArrangement, FlatFacesHaveNoFolds) {
  const struct {
    ZEOMathPoint corner, low, high;  // of the plate, and of the block on it
  } cases[] = {{{21, 19, 20}, {24, 21, 20}, {32, 31, 40}},
               {{16, 17, 20}, {21, 24, 20}, {31, 31, 40}},
               {{16, 14, 20}, {19, 16, 20}, {26, 26, 40}}};
  for (const auto& test : cases) {
    ZEOPolyBodyOverlayOptions options;
    options.SetOverlayTolerance(2);
    ZEOPolyArrangement arrangement(options);
    const ZEORef<ZEOPolyBody> block(support::MakePolyBody(support::MakeBox(test.low, test.high)));
    Triangles box = support::MakeBox({0, 0, 0}, {40, 40, 20});
    AddCorner(box, test.corner);
    const ZEORef<ZEOPolyBody> plate(support::MakePolyBody(box));
    arrangement.AddOperand(*block);
    arrangement.AddOperand(*plate);
    ASSERT_EQ(arrangement.MakeRegions(), S_OK);
    ZEORef<ZEOPolyBody> body;
    ASSERT_EQ(arrangement.BuildBody(CoverRule(1), body.Out(), nullptr), S_OK);
    const Triangles mesh = support::GetTriangles(*body);
    EXPECT_TRUE(mesh.IsClosed());
    int nbOnTop = 0;
    for (const auto& [a, b, c] : mesh.corners) {
      const ZEOMathPoint &p = mesh.points[a], &q = mesh.points[b], &r = mesh.points[c];
      // Only the top of the plate is left at z = 20, as the underside of the block vanishes in the
      // union. All triangles there must look up, and one that looks down is a fold.
      if (p.GetZ() != 20 || q.GetZ() != 20 || r.GetZ() != 20) continue;
      ++nbOnTop;
      EXPECT_GT(((q - p) ^ (r - p)).GetZ(), 0);
    }
    // Makes sure that the loop has checked something.
    EXPECT_GT(nbOnTop, 0);
  }
}

// A bar is only flipped if the operand doesn't contain one of the new triangles already.
TEST(ZEOPolyArrangement, TurnsNothingOntoOtherTriangles) {
  Triangles plate = support::MakeBox({1, 1, 1}, {3, 4, 2}), cube = support::MakeBox({2, 2, 2}, {6, 6, 6});
  AddCorner(plate, {1.9, 2.05, 2});
  // Both corners lie close to the line y = z in the side at x = 2, off by 0.02 and 0.01 in height,
  // while the tolerance is 0.1. This gives very flat triangles, for which flipping a bar is
  // tempting.
  AddCorner(cube, {2, 3.9, 3.92});
  AddCorner(cube, {2, 3.3, 3.31});
  Triangles tilted = support::MakeBox({0, 0, 0}, {1, 1, 2}), floor = support::MakeBox({-1, 0, -2}, {1, 1, 0});
  // Three of these corners lie close to the diagonal z = 2x of the side: at x = 0.57 it has the
  // height 1.14, and the corner 1.12. They are added before the turn, because AddCorner needs an
  // exact plane.
  for (const auto& [x, z] : {std::pair(0.5, 0.25), {0.1, 0.1}, {0.57, 1.12}, {0.52, 1.03}, {0.83, 1.65}})
    AddCorner(tilted, {x, 1, z});
  tilted.Turn({-2, -1, 2}, 0.25).Move(0.1, -0.1, 0);
  for (const auto& [first, second] : {std::pair(plate, cube), {tilted, floor}}) {
    const ZEORef<ZEOPolyBody> one(support::MakePolyBody(first)), two(support::MakePolyBody(second));
    ZEOPolyBodyOverlayOptions options;
    options.SetQDTolerance(ZEOTolerance(0.1));
    ZEOPolyArrangement arrangement(options);
    arrangement.AddOperand(*one);
    arrangement.AddOperand(*two);
    ASSERT_EQ(arrangement.MakeRegions(), S_OK);
    ZEORef<ZEOPolyBody> body;
    ASSERT_EQ(arrangement.BuildBody(CoverRule(1), body.Out(), nullptr), S_OK);
    EXPECT_EQ(ZEOPolyIsZEOBodyReady(body.Get(), ZEOTolerance(), 1, nullptr, nullptr), S_OK);
  }
}

// Around the ends of an open surface, both sides are in the same region, even if the surface has no edge there.
TEST(ZEOPolyArrangement, OpenSurfacesWithoutEdgesEncloseNothing) {
  const ZEORef<ZEOPolyBody> cube(support::MakePolyBody(support::MakeCube(4)));
  const ZEOMathPoint points[] = {{-1, 0, 2}, {1, 0, 2}, {0, -1, 3}, {0, 1, 3}, {5, 0, 0}, {6, 0, 0}, {5, 1, 0}};
  const ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  for (const ZEOMathPoint& point : points) mesh->AddVertex(point);
  // Both stand on the top of the cube along the segment from vertex 1 to vertex 2, and rise to
  // either side of it.
  mesh->AddTriangle(1, 2, 3);  // two triangles that lean over the cube,
  mesh->AddTriangle(2, 1, 4);
  mesh->AddTriangle(5, 6, 7);                 // and one beside it
  for (const bool hasEdge : {false, true}) {  // on one of the borders
    const ZEORef<ZEOPolyBody> flaps(ZEOPolyBody::NewNative(0));
    ZEOPolyFace* face = flaps->MakeFace(mesh.Get());
    if (hasEdge) {
      const int line[] = {2, 3};
      flaps->MakeFaceEdge(face, ZEORef(ZEOPolySurfaceVertexLine::NewThrough(mesh.Get(), line)).Get(),
                          flaps->MakeVertex(), flaps->MakeVertex());
    } else {
      // Without an edge the face still gets a vertex of the body, at the free tip of the second
      // triangle.
      flaps->FaceAddVertex(face, flaps->MakeVertex(), ZEORef(ZEOPolySurfaceVertex::New(mesh.Get(), 4)).Get());
    }

    ZEOPolyArrangement arrangement((ZEOPolyBodyOverlayOptions()));
    arrangement.AddOperand(*cube);
    arrangement.AddOperand(*flaps, nullptr, ZEOPolyArrangement::Skin);
    EXPECT_EQ(arrangement.MakeRegions(), S_OK);
    // There is the space around everything and the inside of the cube, of volume 4 * 4 * 4. A
    // third region would mean that the flaps had closed off some space.
    ASSERT_EQ(arrangement.GetNbRegions(), 2);
    EXPECT_NEAR(arrangement.GetVolume(1), 64, 1e-9);
  }
}

// A box on a long bar. Near an edge or corner of the bar lies a diagonal of the box, or the point where it crosses a
// diagonal of the bar.
TEST(ZEOPolyArrangement, DiagonalsOfFlatFacesBendNoEdges) {
  // Replaces a coordinate by `sum` minus itself. With the sum of its lowest and highest value a
  // box lands on its own place, and only the diagonals of its sides change. A mirror turns the
  // skin inside out, so the mesh is inverted again.
  const auto mirror = [](Triangles mesh, int axis, double sum) {
    for (ZEOMathPoint& point : mesh.points) {
      double at[] = {point.GetX(), point.GetY(), point.GetZ()};
      at[axis] = sum - at[axis];
      point = {at[0], at[1], at[2]};
    }
    return mesh.Invert();
  };
  const auto check = [&](const Triangles& bar, const Triangles& box, int axis, double sumOfBar, double sumOfBox) {
    // Tries both diagonals of each operand and both orders of the operands. The operands only
    // touch, so the space covered at least once has the sum of their volumes; an edge that is bent
    // towards a near diagonal would change it.
    for (const Triangles& one : {bar, mirror(bar, axis, sumOfBar)}) {
      for (const Triangles& two : {box, mirror(box, axis, sumOfBox)}) {
        const double volume = one.GetVolume() + two.GetVolume();
        EXPECT_NEAR(GetCoveredVolumes({one, two}, 0.01)[0], volume, 1e-9);
        EXPECT_NEAR(GetCoveredVolumes({two, one}, 0.01)[0], volume, 1e-9);
      }
    }
  };
  // With length 2.95, the line from (-1, -1) to (3, 2.95) passes the corner of the bar at (0, 0)
  // at a distance of about 0.009, just below the tolerance of 0.01.
  for (const double length : {1.03, 2.95, 3.7, 3.85}) {
    SCOPED_TRACE(length);
    check(support::MakeBox({0, 0, 0}, {18, 0.5, 1}), support::MakeBox({-1, -1, 1}, {3, length, 2}), 0, 18, 2);
  }
  // Below an edge the bar is bevelled.
  Triangles bevelled = support::MakeBox({0, 0, -1}, {3, 6, 0});
  // Moves the lower edge from x = 3 to x = 2. The side below the upper edge then slopes, and the
  // volume falls from 18 to 15.
  for (ZEOMathPoint& point : bevelled.points) {
    if (point.GetX() == 3 && point.GetZ() == -1) point = {2, point.GetY(), -1};
  }
  for (const double length : {1.02, 1.04, 1.06, 12.86, 12.9, 12.96}) {
    SCOPED_TRACE(length);
    check(bevelled, support::MakeBox({-1, -1, 0}, {7, length, 1}), 1, 6, length - 1);
  }
}

// Both sides of a solid that is thinner than the tolerance are merged with the surface on which it lies, wherever their
// bars cross.
TEST(ZEOPolyArrangement, ThinSolidsLieFlatOnSurfaces) {
  const ZEOMathPoint outline[] = {{1, 2, 0}, {2, 2, 0}, {4, 2, 0}, {4, 3, 0}, {3, 3, 0}, {2, 3, 0}, {1, 3, 0}};
  Triangles plate;
  for (const ZEOMathPoint& point : outline) plate.AddPoint(point);
  // The upper side has only the four corners of the outline, at indices 7 to 10, while the lower
  // side has three more points. So the bars of both sides cross when they are merged.
  for (const int corner : {0, 2, 3, 6}) plate.AddPoint(outline[corner] + ZEOMathVector(0, 0, 0.001));
  const std::array<int, 3> corners[] = {{5, 1, 0}, {6, 5, 0},  {4, 1, 5},  {4, 2, 1},  {4, 3, 2},  // below
                                        {7, 8, 9}, {7, 9, 10},                                     // above
                                        {0, 1, 7}, {1, 8, 7},  {1, 2, 8},  {2, 3, 9},  {2, 9, 8},  // and around
                                        {3, 4, 9}, {4, 5, 9},  {5, 10, 9}, {5, 6, 10}, {6, 0, 7}, {6, 7, 10}};
  for (const auto& [a, b, c] : corners) plate.AddTriangle(a, b, c, 0);
  const ZEOMathVector axis(1, 2, 3);
  const ZEORef<ZEOPolyBody> skin(support::MakePolyBody(support::MakeSquare(5, 5).Turn(axis, 0.7), support::Kind::Skin)),
      solid(support::MakePolyBody(plate.Turn(axis, 0.7)));
  ZEOPolyBodyOverlayOptions options;
  options.SetOverlayTolerance(0.01);
  ZEOPolyArrangement arrangement(options);
  arrangement.AddOperand(*skin);
  arrangement.AddOperand(*solid);
  // Accepts any code of success, not only S_OK.
  ASSERT_GE(arrangement.MakeRegions(), 0);
  double area = 0;
  for (int patch = 0; patch < arrangement.GetNbPatches(); ++patch) area += arrangement.GetArea(patch);
  // The solid covers 3 of the 25 units of the square. Merged, both of its sides and the square
  // count once there. If one side stayed separate, the area would be about 28.
  EXPECT_NEAR(area, 25, 0.01);
}

// Next to the line that they share, sheets and a wall through it lie nearer to each other than the tolerance.
TEST(ZEOPolyArrangement, SheetsAroundALineKeepFewTriangles) {
  constexpr int NbSheets = 16;
  Random random(1);
  Triangles sheets, wall;
  const auto add = [](Triangles& mesh, const ZEOMathPoint& low, const ZEOMathVector& along, const ZEOMathVector& up) {
    const int first = mesh.AddPoint(low);
    for (const ZEOMathPoint& corner : {low + along, low + along + up, low + up}) mesh.AddPoint(corner);
    mesh.AddQuad(first, first + 1, first + 2, first + 3, 0);
  };
  for (int i = 0; i < NbSheets; ++i) {
    const double angle = 2 * std::numbers::pi * i / NbSheets;
    // Neighbouring sheets are about 0.39 * r apart at the distance r from the line, so they are
    // nearer than the tolerance of 0.05 up to r = 0.128.
    add(sheets, {0, 0, random.Real(-3, -1)}, {3 * std::cos(angle), 3 * std::sin(angle), 0}, {0, 0, 4});
  }
  // The wall passes the line at a distance of 0.005, and lies as near to the two sheets that are
  // parallel to it along their whole length.
  add(wall, {-4, 0.005, -2.4}, {8, 0, 0}, {0, 0, 5});
  const ZEOMathVector axis(1, 2, 3);
  const ZEORef<ZEOPolyBody> one(support::MakePolyBody(sheets.Turn(axis, 1), support::Kind::Skin)),
      two(support::MakePolyBody(wall.Turn(axis, 1), support::Kind::Skin));
  ZEOPolyBodyOverlayOptions options;
  options.SetOverlayTolerance(0.05);
  ZEOPolyArrangement arrangement(options);
  arrangement.AddOperand(*one);
  arrangement.AddOperand(*two);
  ASSERT_EQ(arrangement.MakeRegions(), S_OK);
  int nbTriangles = 0;
  arrangement.VisitTriangles([&](int, const ZEOPolyArrangement::Triangle&) { ++nbTriangles; });
  // The operands have 34 triangles in all. The bound leaves room for the cuts, but not for a
  // number that grows out of hand around the line.
  EXPECT_LT(nbTriangles, 1000);
}

// Sheets of many heights meet in a line, which a bar of the other operand crosses. The sheets stay separate there, and
// each is cut in two.
TEST(ZEOPolyArrangement, SheetsOfManyHeightsAreCutInTwo) {
  constexpr int NbSheets = 150;
  Random random(1);
  Triangles sheets;
  for (int i = 0; i < NbSheets; ++i) {
    // All sheets reach from below z = 0 to above it, so the square at z = 0 cuts each of them.
    const double angle = 2 * std::numbers::pi * (i + 0.13) / NbSheets, x = 9 * std::cos(angle), y = 9 * std::sin(angle),
                 low = random.Real(-3, -1), high = random.Real(1, 3);
    const int first = sheets.AddPoint({0, 0, low});
    for (const ZEOMathPoint& corner : {ZEOMathPoint(x, y, low), {x, y, high}, {0, 0, high}}) sheets.AddPoint(corner);
    sheets.AddQuad(first, first + 1, first + 2, first + 3, i);
  }
  // The middle of the square lies on the common line of the sheets, and so does its diagonal,
  // whichever it is.
  Triangles square = support::MakeSquare(20, 1).Move(-10, -10, 0);
  const ZEOMathVector axis(1, 2, 3);
  const ZEORef<ZEOPolyBody> one(support::MakePolyBody(sheets.Turn(axis, 1), support::Kind::Skin)),
      two(support::MakePolyBody(square.Turn(axis, 1), support::Kind::Skin));
  ZEOPolyArrangement arrangement{ZEOPolyBodyOverlayOptions()};
  arrangement.AddOperand(*one);
  arrangement.AddOperand(*two);
  ASSERT_EQ(arrangement.MakeRegions(), S_OK);
  int nbPieces = 0;
  for (int patch = 0; patch < arrangement.GetNbPatches(); ++patch)
    nbPieces += arrangement.GetPatchSources(patch)[0].operand == 0;
  EXPECT_EQ(nbPieces, 2 * NbSheets);
}

// Keeps all regions, and the surfaces that bound none.
class SpaceRule : public ZEOPolyArrangementRule {
 public:
  // The number of a region serves as its matter. So no two regions are alike, and only region 0
  // gets the 0 that stands for empty space.
  int GetMatter(const ZEOPolyArrangement&, int region) const override { return region; }
  short KeepPatch(const ZEOPolyArrangement&, int) const override { return 1; }
  unsigned char HasVolumes(const ZEOPolyArrangement&) const override { return 1; }
};

// The sheets nearly coincide. The space between them is either removed or stays closed.
TEST(ZEOPolyArrangement, SlitsBetweenSheetsCloseOrVanish) {
  Random random(3);
  for (int run = 0; run < GetNbCases(100, 2000); ++run) {
    ZEOPolyBodyOverlayOptions options;
    options.SetOverlayTolerance(0.1);
    ZEOPolyArrangement arrangement(options);
    std::vector<ZEORef<ZEOPolyBody>> sheets;
    for (int k = 0; k < 3; ++k) {
      Triangles sheet = support::MakeSquare(4, 1 + random.Int(4)).Turn(ZEOMathVector(0, 0, 1), random.Real(0, 3));
      sheet.Turn(ZEOMathVector(0, 1, 0), random.Real(-0.05, 0.05)).Move(random.Real(-1, 1), 0, random.Real(0, 0.1));
      sheets.push_back(support::MakePolyBody(sheet, support::Kind::Skin));
      arrangement.AddOperand(*sheets.back(), nullptr, ZEOPolyArrangement::Skin);
    }
    ASSERT_EQ(arrangement.MakeRegions(), S_OK);
    std::vector<ZEOMathVector> sum(arrangement.GetNbRegions());
    arrangement.VisitTriangles([&](int patch, const ZEOPolyArrangement::Triangle& corners) {
      const ZEOMathVector area = (corners[1] - corners[0]) ^ (corners[2] - corners[0]);
      const int front = arrangement.GetRegionInFront(patch), behind = arrangement.GetRegionBehind(patch);
      // The areas around a closed region, taken as vectors, add up to zero. A triangle adds its
      // area to the region in front and takes it from the one behind, so it cancels out if both
      // are the same. The cross product is twice the area, which doesn't matter for a sum of zero.
      sum[front] = sum[front] + area;
      sum[behind] = sum[behind] - area;
    });
    for (const ZEOMathVector& rest : sum) EXPECT_NEAR(rest.Norm(), 0, 1e-9) << "run " << run;
    ZEORef<ZEOPolyBody> body;
    ASSERT_EQ(arrangement.BuildBody(SpaceRule(), body.Out(), nullptr), S_OK);
    // The rule asks for volumes, but if all slits have vanished there are none, and the body must
    // not be in volume mode.
    EXPECT_EQ(body->IsInVolumeMode() != 0, body->GetNbVolumes() > 0) << "run " << run;
  }
}

// Two wedges of one body with a common edge, and an extremely narrow slit between them.
TEST(ZEOPolyArrangement, NeighboursAroundABarSeeOneRegion) {
  Random random(0);
  const double slits[] = {1e-12, 1e-11, 1e-10};
  for (int run = 0; run < GetNbCases(100, 2000); ++run) {
    Triangles wedges;
    const int low = wedges.AddPoint({0, 0, 0}), high = wedges.AddPoint({0, 0, 1});
    // The first wedge covers the angles from 0 to 1. The second begins at 1 plus the slit, so at
    // the radius 1 the gap is as narrow as 1e-12.
    for (const double start : {0.0, 1 + slits[run % 3]}) {
      const int from = wedges.AddPoint({std::cos(start), std::sin(start), 0.5});
      const int to = wedges.AddPoint({std::cos(start + 1), std::sin(start + 1), 0.5});
      for (const auto& [a, b, c] : {std::array{low, from, to}, {high, to, from}, {low, high, from}, {high, low, to}})
        wedges.AddTriangle(a, b, c, static_cast<int>(wedges.corners.size()));
    }
    const ZEORef<ZEOPolyBody> body = support::MakePolyBody(wedges.Turn(random.Direction(), random.Real(0, 6))),
                              cube = support::MakePolyBody(support::MakeCube(1));
    ZEOPolyBodyOverlayOptions options;
    options.SetOverlayTolerance(0.001);
    ZEOPolyArrangement arrangement(options);
    arrangement.AddOperand(*body);
    arrangement.AddOperand(*cube);
    ASSERT_EQ(arrangement.MakeRegions(), S_OK);
    int nbWrong = 0;
    for (int bar = 0; bar < arrangement.GetNbBars(); ++bar) {
      const auto patches = arrangement.GetPatchesAtBar(bar);
      // The patches come in their order around the bar, and the last one is followed by the first.
      // With four patches the pairs are 0-1, 1-2, 2-3 and 3-0. Bars with one or two patches are
      // passed over.
      for (std::size_t k = 0; patches.size() > 2 && k < patches.size(); ++k) {
        const auto [one, isOneLeft] = patches[k];
        const auto [two, isTwoLeft] = patches[(k + 1) % patches.size()];
        // Between two neighbours there is nothing else, so the side of the first that looks to the
        // second must be in the same region as the side of the second that looks back. Which side
        // that is depends on whether the patch lies to the left of the bar.
        nbWrong += (isOneLeft ? arrangement.GetRegionInFront(one) : arrangement.GetRegionBehind(one)) !=
                   (isTwoLeft ? arrangement.GetRegionBehind(two) : arrangement.GetRegionInFront(two));
      }
    }
    EXPECT_EQ(nbWrong, 0) << "run " << run;
  }
}

}  // namespace
