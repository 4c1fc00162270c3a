/*
 * Cuts bodies by a horizontal plane and checks the polygon that comes out. Cut builds the body,
 * runs the operator and sums up the weighted bars as area, length and balance at the vertices. The
 * tests then compare these sums with exact values, mostly for shapes with faces, walls or gaps
 * near the tolerance of 0.001. The last test looks at the cells that the bars name, and at open
 * and touching shells.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyPlanarSectionOper.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numbers>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "support/Bodies.h"
#include "support/Walls.h"

using namespace support;

namespace {

// The area to the left of the bars, the length of the bars, and how many of them have a face or an edge as lowest cell.
struct Section {
  double area = 0, length = 0;
  int nbOnFaces = 0, nbOnEdges = 0;
  bool isClosed = true;
};

// The plane is z = `height`. The thin parts in the tests measure 0.0005 so that they stay below
// the tolerance set here.
Section Cut(const Triangles& mesh, double height, Kind kind = Kind::Solid) {
  const ZEORef<ZEOPolyBody> body = MakePolyBody(mesh, kind);
  ZEOPolyBodyPlanarSectionOper oper(*body);
  oper.SetTolerance(0.001);
  ZEOPolyPolygon2D polygon;
  const HRESULT result = oper.Run(ZEOMathPlane({0, 0, height}, ZEOMathK), polygon);
  Section section;
  // Indexed by the rank of a vertex. A bar adds its weight at its start and takes it off at its
  // end, so closed outlines leave zero everywhere.
  std::vector<int> balance(polygon.GetVertices().GetNbRanks());
  for (const ZEOPolyBar2D& bar : polygon.GetBars()) {
    const ZEOMathPoint2D from = bar.GetStart()->position, to = bar.GetEnd()->position;
    // Half the cross product is the signed area between the bar and the origin. For a square from
    // -1 to 1, the bar from (-1, -1) to (1, -1) gives 1, and all four give 4. Outlines of voids
    // run the other way and are subtracted.
    section.area += bar.weight * (ZEOMathVector2D(from) ^ ZEOMathVector2D(to)) / 2;
    section.length += from.DistanceTo(to);
    (static_cast<ZEOPolyCell*>(bar.attribute)->GetDimension() == 2 ? section.nbOnFaces : section.nbOnEdges) += 1;
    balance[bar.GetStart()->rank] += bar.weight;
    balance[bar.GetEnd()->rank] -= bar.weight;
  }
  section.isClosed = std::ranges::all_of(balance, [](int sum) { return sum == 0; });
  // An empty section is a success too, but is told apart by S_FALSE.
  EXPECT_EQ(result, section.length > 0 ? S_OK : S_FALSE);
  return section;
}

}  // namespace

TEST(ZEOPolyBodyPlanarSectionOper, KeepsMatterOnTheLeft) {
  const Triangles cube = MakeCube(2);
  const Triangles shell = MakeCube(4).Append(MakeCube(2).Invert());
  // The void reaches to within 0.0005 of the side at x = 2, so that wall vanishes and the void
  // becomes a notch: area 16 - 3 * 2 = 10, length 16 - 2 + 8 = 22.
  const Triangles thin = MakeCube(4).Append(MakeBox({-1, -1, -1}, {1.9995, 1, 1}).Invert());
  const Triangles plate = MakeCube(4).Append(MakeBox({3, -2, -2}, {3.0005, 2, 2}));
  const Triangles roof = MakeCube(std::numbers::sqrt2).Turn(ZEOMathI, std::numbers::pi / 4);  // from z = -1 to z = 1
  const Triangles barrel = MakeCylinder(1, 3, 8).Turn(ZEOMathI, std::numbers::pi / 2);
  // Up to x = 1 the tip is at most 0.0005 wide and is dropped. A triangle with legs 9 and 5
  // remains, with area 22.5.
  const Triangles wedge = MakePrism({{10, 0, 0}, {10, 5, 0}, {1, 0.0005, 0}, {0, 0, 0}}, 2);
  // A rectangle of 10 by 5 with a slit from the right side to x = 4. The slit closes, so area 50
  // and length 30 are those of the full rectangle.
  const Triangles slit =
      MakePrism({{4, 2, 0}, {10, 2.0005, 0}, {10, 5, 0}, {0, 5, 0}, {0, 0, 0}, {10, 0, 0}, {10, 2, 0}}, 2);
  const struct {
    const char* name;
    Triangles mesh;
    double height, area, length;
  } cases[] = {
      {"across", cube, 0.3, 4, 8},
      {"within the tolerance of a face", cube, 0.9995, 4, 8},
      {"the top lies in the plane", cube, 1, 4, 8},
      {"the bottom lies in the plane", cube, -1, 4, 8},
      {"beside", cube, 1.1, 0, 0},
      {"with a void", shell, 0, 12, 24},
      {"in the top of the void", shell, 1, 12, 24},
      {"the wall of the void is thinner than the tolerance", thin, 0, 10, 22},
      {"beside a plate thinner than the tolerance", plate, 0, 16, 16},
      {"an edge touches from below", roof, 1, 0, std::numbers::sqrt2},
      {"a round side touches from below", barrel, 1, 0, 3},
      {"through edges", roof, 0, 2 * std::numbers::sqrt2, 4 + 2 * std::numbers::sqrt2},
      {"the tip is thinner than the tolerance", wedge, 1, 22.5, 14 + std::hypot(9, 5)},
      {"with a slit narrower than the tolerance", slit, 1, 50, 30},
      {"ball", MakeSphere(1, 40000), 0.5, 0.75 * std::numbers::pi, std::sqrt(3) * std::numbers::pi},
      {"ring", MakeTorus(3, 1, 200, 100), 0, 12 * std::numbers::pi, 12 * std::numbers::pi},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    const Section section = Cut(each.mesh, each.height);
    // The margin is relative, for round shapes made of flat triangles. Where 0 is expected, it is
    // 0 as well, so the area must vanish exactly.
    EXPECT_NEAR(section.area, each.area, 0.005 * each.area);
    EXPECT_NEAR(section.length, each.length, 0.005 * each.length);
    EXPECT_TRUE(section.isClosed);
  }
}

TEST(ZEOPolyBodyPlanarSectionOper, NamesTheLowestCells) {
  EXPECT_EQ(Cut(MakeCube(2), 0).nbOnEdges, 0);
  // With the top in the plane, the bars run along the four edges around it, and an edge is a lower
  // cell than a face.
  const Section top = Cut(MakeCube(2), 1);
  EXPECT_EQ(top.nbOnFaces, 0);
  EXPECT_EQ(top.nbOnEdges, 4);
  // A single sheet gives a line with two free ends, where the weights don't cancel.
  const Section open = Cut(MakeSquare(2).Turn(ZEOMathI, 1), 0.5, Kind::Skin);
  EXPECT_FALSE(open.isClosed);
  EXPECT_NEAR(open.length, 2, 1e-9);
  // Shells that touch: walls of two storeys that face opposite ways, and two sheets back to back.
  const std::vector<std::array<double, 2>> plan = {{0, 0}, {2, 0}, {2, 2}, {0, 2}, {0, 0}};
  const Triangles lower = MakeWalls(plan, -1, 0), upper = MakeWalls(plan, 0, 1).Invert();
  // Copies are appended to, as `lower` is const and needed again. Both storeys meet the plane in
  // the same four lines, which must appear once.
  EXPECT_EQ(Cut(Triangles(lower).Append(upper), 0, Kind::Skin).nbOnEdges, 4);
  // The length ignores weights, so 4 * 2 = 8 instead of 16 shows that coinciding sheets don't
  // yield their bars twice.
  EXPECT_NEAR(Cut(Triangles(lower).Append(Triangles(lower).Invert()), -0.5, Kind::Skin).length, 8, 1e-9);
}
