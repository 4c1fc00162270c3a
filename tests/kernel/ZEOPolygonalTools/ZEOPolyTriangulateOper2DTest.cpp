/*
 * Cuts faces into triangles and checks that these fill the old face exactly, use its vertices and
 * keep its turning sense. Polygons are built from outlines and wires, and an observer collects the
 * triangles while the operator replaces the face. What is needed of the old face, such as its area
 * and vertices, is therefore read before the run. The last test uses the function that works on a
 * plain list of places and bars instead of a polygon.
 */
#include "ZEOPolygonalTools/ZEOPolyTriangulateOper2D.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <set>

#include "Polygons.h"
#include "ZEOPolygonalTools/ZEOPolyBooleanOper2D.h"
#include "ZEOPolygonalTools/ZEOPolyOutline2D.h"

namespace {

// Collects triangles and their corners. Checks that the old face is removed before they are added.
struct TriangleObserver : ZEOPolyPolygonObserver2D {
  std::vector<Points> triangles;
  std::set<ZEOPolyVertex2D*> corners;
  int nbRemovedFaces = 0;

  HRESULT PrepareToRemoveFace(ZEOPolyFace2D* face) override {
    // The face must still be whole at this moment, so that observers can measure it. Its area is
    // positive even if its loop runs clockwise.
    EXPECT_GT(ZEOPolyPolygonTools2D::GetArea(face), 0);
    return ++nbRemovedFaces, S_OK;
  }
  HRESULT ReactToAddFace(ZEOPolyFace2D* face) override {
    EXPECT_GT(nbRemovedFaces, 0);
    ZEOPolyVertex2D* v[3];
    EXPECT_EQ(ZEOPolyPolygonTools2D::GetTriangularFace(face, v[0], v[1], v[2]), S_OK);
    corners.insert(v, v + 3);
    triangles.push_back({v[0]->position, v[1]->position, v[2]->position});
    return S_OK;
  }
};

HRESULT Triangulate(ZEOPolyPolygon2D& polygon, TriangleObserver& observer, ZEOPolyFace2D* only = nullptr) {
  const ZEOPolyExactArithmetic exact(2);
  ZEOPolyTriangulateOper2D triangulate(exact, nullptr);
  polygon.RegisterObserver(&observer);
  const HRESULT result = triangulate.Run(polygon, nullptr, only);
  // The observer belongs to the caller and may be gone before the polygon, so it is registered for
  // this run only.
  polygon.UnregisterObserver(&observer);
  return result;
}

Points Turned(Points points) {
  // Turns by the angle with cosine 0.8 and sine 0.6, which keeps lengths and areas: (5, 0) becomes
  // (4, 3). Sides are then oblique to the axes, and the coordinates are rounded.
  for (ZEOMathPoint2D& p : points) p = {0.8 * p.GetX() - 0.6 * p.GetY(), 0.6 * p.GetX() + 0.8 * p.GetY()};
  return points;
}

// Returns a triangle with many points on each side. Rounding moves them slightly off the straight line.
Points MakeDividedTriangle(int nbParts) {
  const ZEOMathPoint2D corners[] = {{0, 0}, {7, 0.1}, {0.3, 5}};
  Points points;
  for (int k = 0; k < 3; ++k) {
    // Stops before the next corner, which the next side adds as its own first point. With 200
    // parts, this gives 600 different points.
    for (int i = 0; i < nbParts; ++i) {
      points.push_back(corners[k] + double(i) / nbParts * (corners[(k + 1) % 3] - corners[k]));
    }
  }
  return points;
}

TEST(ZEOPolyTriangulateOper2D, CutsFacesIntoTriangles) {
  const Points box = MakeBox(0, 0, 9, 9);
  struct Case {
    const char* name;
    std::vector<Points> outlines;
    std::vector<Points> wires;  // open ones
    int nbTriangles;
  };
  // A face without holes gives two triangles fewer than it has corners: 6 - 2 = 4 for the L, and
  // 600 - 2 = 598 for the points in a row. Each hole adds two more, thus 12 + 2 * 2 - 2 = 14. In
  // the fourth case, four vertices lie inside the box and count twice: 2 * 4 + 4 - 2 = 10.
  const Case cases[] = {
      {"L", {{{0, 0}, {4, 0}, {4, 1}, {1, 1}, {1, 4}, {0, 4}}}, {}, 4},
      {"two holes", {box, MakeBox(1, 1, 2, 2), MakeBox(3, 3, 8, 8)}, {}, 14},
      {"hole touches the side", {box, {{0, 3}, {2, 2}, {2, 4}}}, {}, 6},
      {"dangling and free bars", {box}, {{{0, 0}, {2, 3}, {1, 7}}, {{5, 5}, {6, 6}}}, 10},
      {"many points in a row", {MakeDividedTriangle(200)}, {}, 598},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    ZEOPolyPolygon2D polygon;
    for (const Points& outline : c.outlines) AddWire(polygon, Turned(outline));
    for (const Points& wire : c.wires) AddWire(polygon, Turned(wire), false);
    ZEOPolyBooleanOper2D boolean{ZEOPolyPolygonOverlayOptions2D()};
    boolean.Set(polygon, 0);
    ASSERT_EQ(boolean.Run(0), S_OK);
    // The largest face is the one around the others.
    std::vector<ZEOPolyFace2D*> faces = GetFaces(polygon);
    ZEOPolyFace2D* face = *std::max_element(faces.begin(), faces.end(), [](auto a, auto b) {
      return ZEOPolyPolygonTools2D::GetArea(a) < ZEOPolyPolygonTools2D::GetArea(b);
    });
    const double area = ZEOPolyPolygonTools2D::GetArea(face);
    // Collects the vertices of all loops, including those of holes and of bars inside. The corners
    // of the triangles have to be the same set, so the operator may neither add a vertex nor skip
    // one.
    std::set<ZEOPolyVertex2D*> vertices;
    ZEOPolyFaceLoopIter2D loops(face);
    while (const ZEOPolyLoop2D* loop = loops.Next()) {
      ZEOPolyLoopBarIter2D bars(loop);
      for (ZEOPolyVertex2D* start; bars.Next(start);) vertices.insert(start);
    }

    TriangleObserver observer;
    EXPECT_EQ(Triangulate(polygon, observer, face), S_OK);
    EXPECT_EQ(observer.nbRemovedFaces, 1);
    EXPECT_EQ(int(observer.triangles.size()), c.nbTriangles);
    EXPECT_EQ(observer.corners, vertices);
    double sum = 0;
    for (const Points& t : observer.triangles) {
      const double twice = (t[1] - t[0]) ^ (t[2] - t[0]);
      const double longest = std::max({t[0].DistanceTo(t[1]), t[1].DistanceTo(t[2]), t[2].DistanceTo(t[0])});
      // Twice the area divided by the longest side is the height of the triangle. The bound rules
      // out slivers between points that are in a row but for rounding, and also triangles that
      // turn clockwise.
      EXPECT_GT(twice / longest, 1e-4);
      sum += twice / 2;
    }
    EXPECT_NEAR(sum, area, 1e-9);
    // The old face goes and its triangles come, while the faces in the holes stay.
    EXPECT_EQ(GetFaces(polygon).size(), faces.size() - 1 + c.nbTriangles);
    EXPECT_EQ(CountMeetings(polygon), 0);
  }
}

TEST(ZEOPolyTriangulateOper2D, KeepsTheSenseOfTheLoopAndTriangles) {
  ZEOPolyPolygon2D polygon;
  AddOutline(polygon, {{0, 0}, {0, 1}, {1, 1}, {1, 0}});
  ZEOPolyFace2D* triangle = AddOutline(polygon, {{5, 0}, {6, 0}, {5, 1}});
  ZEOPolyFace2D* crossed = AddOutline(polygon, {{0, 5}, {1, 6}, {1, 5}, {0, 7}});
  TriangleObserver observer;
  // The crossed outline makes the run fail, but the box is still cut into two triangles. The
  // triangle and the crossed face stay as they are, which makes four faces in the end.
  EXPECT_EQ(Triangulate(polygon, observer), E_FAIL);
  EXPECT_EQ(observer.nbRemovedFaces, 1);
  ASSERT_EQ(observer.triangles.size(), 2u);
  for (const Points& t : observer.triangles) EXPECT_LT((t[1] - t[0]) ^ (t[2] - t[0]), 0);
  const std::vector<ZEOPolyFace2D*> faces = GetFaces(polygon);
  EXPECT_THAT(faces, testing::IsSupersetOf({triangle, crossed}));
  EXPECT_EQ(faces.size(), 4u);
}

// Bars inside the border divide the region, even if they enclose a part of it. Bars outside add nothing.
TEST(ZEOPolyTriangulateOutline, OtherBarsDivideTheRegion) {
  ZEOPolyOutline2D outline;
  for (const Points& box : {MakeBox(0, 0, 9, 9), MakeBox(3, 3, 6, 6), MakeBox(12, 3, 15, 6)}) {
    // Only the first box finds the list of places empty, so it alone becomes the border.
    const bool isBorder = outline.places.empty();
    // Has to be read before the places of this box are added, since its bars refer to them by
    // number: 4-5, 5-6, 6-7 and 7-4 for the second box.
    const int first = static_cast<int>(outline.places.size());
    for (int k = 0; k < 4; ++k) outline.bars.push_back({first + k, first + (k + 1) % 4, isBorder});
    outline.places.insert(outline.places.end(), box.begin(), box.end());
  }
  std::vector<std::array<int, 3>> triangles;
  ASSERT_TRUE(ZEOPolyTriangulateOutline(outline, triangles));
  double area = 0;
  for (const auto& [a, b, c] : triangles) {
    area += ((outline.places[b] - outline.places[a]) ^ (outline.places[c] - outline.places[a])) / 2;
  }
  // This is the whole border box, 9 * 9. The inner box is not cut out, and the box beside it adds
  // nothing.
  EXPECT_NEAR(area, 81, 1e-9);
}

}  // namespace
