#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNaryJoin.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "Reports.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "support/Bodies.h"

using support::Kind;
using support::MakePolyBody;
using support::Triangles;

namespace {

class JoinTest : public testing::Test {
 protected:
  void Add(const Triangles& mesh, Kind kind = Kind::Skin) { operands.push_back(MakePolyBody(mesh, kind)); }

  void Join(double tolerance = 0.001, bool internalEdges = false) {
    ZEOPolyBodyJoinOptions options;
    options.SetOverlayTolerance(tolerance);
    options.SetJoinInternalEdges(internalEdges);
    ZEOPolyBodyNaryJoin join;
    join.SetOptions(options);
    for (const auto& operand : operands) join.AddOperand(operand.Get());
    reports = {};
    join.SetObserver(&reports);
    ASSERT_EQ(join.Run(), S_OK);
    ASSERT_EQ(join.GetResult(result.Out()), S_OK);
  }
  bool IsReady() const { return ZEOPolyIsZEOBodyReady(result.Get(), ZEOTolerance(), 0, nullptr, nullptr) == S_OK; }
  void CheckSources() const {
    std::vector<const ZEOPolyBody*> bodies;
    for (const auto& operand : operands) bodies.push_back(operand.Get());
    ::CheckSources(*result, reports, bodies, 0.002);
  }
  // Returns the number of edges that have `nbFaces` faces.
  int CountEdgesOf(int nbFaces) const {
    int count = 0;
    for (int i = 1; i <= result->GetNbEdges(); ++i) {
      int faces = 0;
      for (ZEOPolyEdgeCurveIterator it(result->GetEdge(i)); !it.End(); ++it) ++faces;
      count += faces == nbFaces;
    }
    return count;
  }
  bool IsClosed() const {
    ZEORef<ZEOPolyBodyAttributes> attributes;
    return result->GetAttributes(attributes.Out()) == S_OK && attributes->GetOpenness() == 0;
  }

  std::vector<ZEORef<ZEOPolyBody>> operands;
  Reports reports;
  ZEORef<ZEOPolyBody> result;
};

// Each side of a cube has its own number of divisions and is moved by up to `shift`. Every second one is reversed.
struct Sides {
  double shift;
  int steps = 3;  // with more steps, bars are much shorter than the gaps
};
class CubeOfSides : public JoinTest, public testing::WithParamInterface<Sides> {};

TEST_P(CubeOfSides, IsClosed) {
  const auto [shift, steps] = GetParam();
  const double size = 10, quarter = std::numbers::pi / 2;
  for (int i = 0; i < 6; ++i) {
    Triangles side = support::MakeSquare(size, 1 + steps * i);
    side.Move(-size / 2, -size / 2, size / 2);
    if (i % 2) side.Invert();
    if (i < 4)
      side.Turn(ZEOMathVector(1, 0, 0), i * quarter);
    else
      side.Turn(ZEOMathVector(0, 1, 0), i == 4 ? quarter : -quarter);
    Add(side.Move(shift * std::sin(i), shift * std::sin(2 * i), shift * std::sin(3 * i)));
  }
  Join(std::max(0.001, 3 * shift));
  if (shift < 0.001) CheckSources();
  EXPECT_EQ(result->GetNbFaces(), 6);
  EXPECT_TRUE(IsReady());
  EXPECT_TRUE(IsClosed());
  const Triangles mesh = support::GetTriangles(*result);
  EXPECT_TRUE(mesh.IsClosed());
  EXPECT_NEAR(mesh.GetVolume(), 1000, 600 * shift + 1e-6);
}

INSTANTIATE_TEST_SUITE_P(ZEOPolyBodyNaryJoin, CubeOfSides,
                         testing::Values(Sides{0}, Sides{1e-4}, Sides{0.05}, Sides{0.2}, Sides{0.2, 20},
                                         Sides{0.4, 12}));

// The rims of tube and lids lie on the same circle, but have no common points. Both ends of a bar of one rim may lie
// beside a single bar of the other.
class Tube : public JoinTest, public testing::WithParamInterface<std::pair<int, int>> {};

TEST_P(Tube, IsClosedWithItsLids) {
  const Triangles tube = support::MakeCylinder(10, 5, GetParam().first);
  const Triangles lids = support::MakeCylinder(10, 5, GetParam().second);
  const auto isLid = [](const Triangles& mesh, std::size_t triangle) {
    const auto& [a, b, c] = mesh.corners[triangle];
    return mesh.points[a].GetZ() == mesh.points[b].GetZ() && mesh.points[a].GetZ() == mesh.points[c].GetZ();
  };
  for (const auto& [whole, part] : {std::pair(tube, false), std::pair(lids, true)}) {
    Triangles kept{whole.points, {}, {}};
    for (std::size_t i = 0; i < whole.corners.size(); ++i)
      if (isLid(whole, i) == part)
        kept.AddTriangle(whole.corners[i][0], whole.corners[i][1], whole.corners[i][2], whole.groups[i]);
    Add(kept);
  }
  Join(0.1);
  EXPECT_TRUE(IsReady());
  EXPECT_EQ(result->GetNbFaces(), 3);
  EXPECT_TRUE(IsClosed());
  const Triangles mesh = support::GetTriangles(*result);
  EXPECT_TRUE(mesh.IsClosed());
  EXPECT_NEAR(mesh.GetVolume(), 500 * std::numbers::pi, 20);
}

INSTANTIATE_TEST_SUITE_P(ZEOPolyBodyNaryJoin, Tube,
                         testing::Values(std::pair(40, 27), std::pair(25, 75), std::pair(35, 100)));

// The tiles of each operand only touch at corners. Its mesh also has the points at which it has no tile.
TEST_F(JoinTest, JoinsBordersThatTouchThemselves) {
  const Triangles tiles = support::MakeTiledCube(10, 4, 1);
  for (const int kept : {0, 1}) {
    Triangles half{tiles.points, {}, {}};
    for (std::size_t i = 0; i < tiles.corners.size(); ++i) {
      const auto& [a, b, c] = tiles.corners[i];
      if ((tiles.groups[i] + tiles.groups[i] / 4) % 2 == kept) half.AddTriangle(a, b, c, tiles.groups[i]);
    }
    Add(half.Move(0.05 * kept, 0, 0));
  }
  Join(0.2);
  EXPECT_TRUE(IsReady());
  EXPECT_TRUE(IsClosed());
  EXPECT_NEAR(support::GetTriangles(*result).GetVolume(), 1000, 10);
}

// The sheets meet in one line, except for small gaps, and half of them are moved along it. The first one only touches
// the line at the point where others begin.
TEST_F(JoinTest, JoinsHundredsOfSheetsAtOneLine) {
  constexpr int count = 240;
  Triangles tip;
  tip.points = {{5, 0, 0}, {4, 0, -9}, {6, 0, -9}};
  tip.AddTriangle(0, 1, 2, 0);
  Add(tip);
  for (int i = 0; i < count; ++i) {
    const double angle = 2 * std::numbers::pi * (i + 0.5) / count, gap = 1e-4 * (1 + std::sin(i));
    Add(support::MakeSquare(10, 1 + i % 3).Turn(ZEOMathVector(1, 0, 0), angle).Move(i % 2 * 5, gap, gap));
  }
  Join();
  EXPECT_TRUE(IsReady());
  EXPECT_EQ(CountEdgesOf(count / 2), 2);
  EXPECT_EQ(CountEdgesOf(count), 1);
  EXPECT_EQ(result->GetNbEdges() - CountEdgesOf(1), 3);
}

// Four squares around one edge. A fifth one passes through the first, so that the result isn't sound although all
// operands are.
TEST_F(JoinTest, JoinsOnlyBorders) {
  for (int i = 0; i < 4; ++i) Add(support::MakeSquare(2).Turn(ZEOMathVector(1, 0, 0), i * std::numbers::pi / 2));
  Add(support::MakeSquare(1).Turn(ZEOMathVector(0, 1, 0), std::numbers::pi / 2).Move(1, 0.5, 0.5));
  for (const auto& operand : operands) ZEOPolyIsZEOBodyReady(operand.Get(), ZEOTolerance(), 1, nullptr, nullptr);
  Join();
  CheckSources();
  EXPECT_FALSE(IsReady());
  EXPECT_EQ(result->GetNbFaces(), 5);
  EXPECT_GE(CountEdgesOf(4), 1);
  EXPECT_FALSE(IsClosed());
}

// A solid has no borders, so its edges are only joined if internal edges are requested.
TEST_F(JoinTest, LeavesSolidsAsTheyAre) {
  Add(support::MakeBox({0, 0, 0}, {2, 2, 2}), Kind::Solid);
  Add(support::MakeSquare(2).Move(2, 0, 2));
  Join();
  EXPECT_EQ(result->GetNbVolumes(), 1);
  EXPECT_EQ(result->GetNbEdges(), 12 + 2);
  Join(0.001, true);
  EXPECT_EQ(result->GetNbVolumes(), 1);
  EXPECT_LE(result->GetNbEdges(), 12 + 3);
  EXPECT_EQ(support::GetTriangles(*result).points.size(), 8u + 2);
  CheckSources();
}

}  // namespace
