/*
 * Cuts bodies of dimension 3 down to 0 by volumes, shells or planes and measures what stays. Each
 * case runs for side 1 and side -1 with the same inputs. Side 1 keeps what lies inside a volume,
 * or where the normal of a plane points, and the two expected numbers add up to the measure of the
 * whole body. The helpers make walls, faces and planes that agree in direction unless turned, so
 * cuts at the same x share their numbers. Results are also traced back to the inputs, and removed
 * before the next run.
 */
#include "public/ZEOQDPolyRelimitBodyTopOper.h"

#include <numbers>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "TrackerTest.h"
#include "public/ZEOConverterToPolyhedralBody.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"
#include "support/Origins.h"
#include "support/Walls.h"

namespace {

using namespace support;

class RelimitBody : public TrackerTest {
 protected:
  // Makes a wall that faces lower x.
  static Triangles MakeWall(double x, double size, double y = 2) {
    // The square is centred on the origin before it is turned about y, so that x, y and 2 give the
    // position of the wall's centre. A wall of size 20 thus reaches beyond the cube from 0 to 4 in
    // y and z, while one of size 1 ends inside it.
    Triangles wall = MakeSquare(size).Move(-size / 2, -size / 2, 0).Turn(ZEOMathVector(0, 1, 0), std::numbers::pi / 2);
    return wall.Move(x, y, 2);
  }
  // Makes a wall whose mesh has its plane as support. With `isTurned`, it faces higher x.
  ZEOBody* MakeFace(double x, double size, bool isTurned = false, double y = 2) {
    ZEOBody* face = MakeExactBody(factory, MakeWall(x, size, y), Kind::Skin);
    face = Run(ZEOCreateConverterToPolyhedralBody(factory.Get(), NewTopData(), face));
    if (!isTurned) return face;
    ZEOBody* turned = factory->CreateBody();
    // A shell with reversed orientation exchanges the sides: the wall at x = 1 then keeps 48 of
    // the cube for side 1 instead of 16.
    turned->AddDomain(*kit.CreateShellWithReverseOrientation(static_cast<ZEOShell&>(*face->GetDomain(1))));
    return turned;
  }
  ZEOBody* MakePlane(double x) { return MakeInfinitePlane(ZEOMathPlane({x, 0, 0}, ZEOMathDirection(-1, 0, 0))); }
  // Returns the volume, the area, the length or the number of vertices.
  double Measure(ZEOBody* body) {
    // Where nothing stays, there may be no body, which counts as 0.
    if (!body) return 0;
    if (body->GetDimension() == 0) return body->GetCells(0).Size();
    // Only the first edge is measured, which is enough as long as each piece of a wire here is a
    // single edge. A case that leaves two edges would need a sum.
    if (body->GetDimension() == 1) return static_cast<ZEOEdge*>(body->GetCells(1)[1])->GetLength();
    const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> mass(
        ZEOCreatePolyMassProperties3DGeoOper(factory.Get(), nullptr, body));
    return body->GetDimension() == 3 ? mass->GetVolume() : mass->GetWetArea();
  }

  ZEOQDPolyExpertToolKit kit{*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr};
};

TEST_F(RelimitBody, KeepsASide) {
  ZEOBody *cube = MakeBody(factory, MakeBox({0, 0, 0}, {4, 4, 4})),
          *sheet = MakeBody(factory, MakeSquare(4).Move(0, 0, 2), Kind::Skin);
  // The areas are 4, 16 and 16. From x = 1 and z = -1 on, the relimiter holds 2 of the small
  // sheet, 12 of the large one and 3 * 4 = 12 of the wall, together 26, and leaves 2 + 4 + 4 = 10.
  Triangles sheets = MakeSquare(2).Append(MakeSquare(4)).Append(MakeWall(3, 4).Move(0, 0, -2));
  ZEOBody* crossed = MakeBody(factory, sheets, Kind::Skin);
  ZEOBody *larger = MakeBody(factory, MakeBox({1, -1, -1}, {9, 9, 9})),
          *beside = MakeBody(factory, MakeBox({7, 0, 0}, {8, 1, 1}));
  ZEOBody *exactCube = MakeExactBody(factory, MakeBox({0, 0, 0}, {4, 4, 4})),
          *exactLarger = MakeExactBody(factory, MakeBox({1, -1, -1}, {9, 9, 9}));
  ZEOBody* exactPair = MakeExactBody(factory, MakeBox({0, 0, 0}, {4, 4, 4}));
  exactPair->AddDomain(*MakeExactBody(factory, MakeBox({6, 0, 0}, {7, 4, 4}))->GetDomain(1));
  // The second vertex lies on the plane x = 1 and on the skin of the larger box. It counts for
  // side 1 alone, so the plane gives 2 and 2, the box 3 and 1.
  ZEOBody* vertices = MakeLoneVertices(factory, {{0, 2, 2}, {1, 2, 2}, {2, 2, 2}, {3, 3, 3}});
  // Replace cuts by the whole plane of the relimiter, so a wall of size 1 still divides the cube
  // into 16 and 48. Try has to reach the same numbers with faces that end inside the cube or miss
  // it.
  enum { Keep, Replace, Try };
  const struct {
    const char* name;
    ZEOBody *body, *relimiter;
    int mode;
    double inside, outside;
  } cases[] = {
      {"volume by volume", cube, larger, Keep, 48, 16},
      {"volume by one beside", cube, beside, Keep, 0, 64},
      {"volume by shell", cube, MakeBody(factory, MakeWall(1, 20), Kind::Skin), Keep, 16, 48},
      {"volume before a shell", cube, MakeBody(factory, MakeWall(4, 20), Kind::Skin), Keep, 64, 0},
      {"volume far behind a shell", cube, MakeBody(factory, MakeWall(-9, 20), Kind::Skin), Keep, 0, 64},
      {"volume before a shell that ends at a skin", MakeBody(factory, MakeBox({0, 1, 1}, {2, 2, 2})),
       MakeBody(factory, MakeBox({20, 0, 1}, {21, 1, 2}).Append(MakeWalls({{20, 1}, {20, 2}}, 0, 2)), Kind::Skin), Keep,
       2, 0},
      {"volume that fills a channel", MakeBody(factory, MakeBox({0, 0, 0}, {2, 1, 3})),
       MakeBody(factory, MakeWalls({{0, 0}, {0, 1}, {2, 1}, {2, 0}}, 0, 3), Kind::Skin), Keep, 0, 6},
      {"volume that fills a shell which faces outwards", cube,
       MakeBody(factory, MakeBox({0, 0, 0}, {4, 4, 4}).Invert(), Kind::Skin), Keep, 0, 64},
      {"two volumes, of which a shell cuts one",
       MakeBody(factory, MakeBox({0, 0, 0}, {4, 4, 4}).Append(MakeBox({6, 0, 0}, {7, 4, 4}))),
       MakeBody(factory, MakeWall(1, 20), Kind::Skin), Keep, 16, 64},
      {"volume by the plane of triangles", cube, MakeBody(factory, MakeWall(1, 1), Kind::Skin), Replace, 16, 48},
      {"volume by the plane of an exact face", cube, MakeExactBody(factory, MakeWall(1, 1), Kind::Skin), Try, 16, 48},
      {"volume by a face", cube, MakeFace(1, 20), Replace, 16, 48},
      {"volume by the plane of a face", cube, MakeFace(1, 1), Replace, 16, 48},
      {"volume by the plane of a turned face", cube, MakeFace(1, 1, true), Replace, 48, 16},
      {"volume by the plane of a face, as the face fails", cube, MakeFace(1, 1), Try, 16, 48},
      {"volume by the plane of a face, as the face ends inside", cube, MakeFace(1, 1, false, 4), Try, 16, 48},
      {"volume by the plane of a face, as the face misses", cube, MakeFace(1, 1, false, 9), Try, 16, 48},
      {"volume by plane", cube, MakePlane(1), Keep, 16, 48},
      {"volume by a plane that touches", cube, MakePlane(4), Keep, 64, 0},
      {"volume by a plane that misses", cube, MakePlane(5), Keep, 64, 0},
      {"shell by volume", sheet, larger, Keep, 12, 4},
      {"shell by plane", sheet, MakePlane(1), Keep, 4, 12},
      {"shell by a plane that misses", sheet, MakePlane(-1), Keep, 0, 16},
      {"skin by the plane of a side", MakeBody(factory, MakeBox({0, 0, 0}, {4, 4, 4}), Kind::Skin), MakePlane(4), Keep,
       96, 0},
      {"sheets that lie on each other, and one that crosses them, by volume", crossed, larger, Keep, 26, 10},
      {"walls that cross by two resolutions, by volume",
       MakeBody(factory, MakeWalls({{2, 0}, {2, 4}}, 0, 2.002).Append(MakeWalls({{0, 2}, {4, 2}}, 2, 4)), Kind::Skin),
       larger, Keep, 14.008, 2},
      {"wire by volume", MakeWire(factory, {{0, 2, 2}, {3, 2, 2}}), larger, Keep, 2, 1},
      {"wire by plane", MakeWire(factory, {{0, 2, 2}, {3, 2, 2}}), MakePlane(1), Keep, 1, 2},
      {"wire by a plane that misses", MakeWire(factory, {{0, 2, 2}, {3, 2, 2}}), MakePlane(-1), Keep, 0, 3},
      {"exact wire by plane at a vertex", MakeExactWire(factory, {{0, 2, 2}, {1, 2, 2}, {3, 2, 2}}), MakePlane(1), Keep,
       1, 2},
      {"vertices by plane, one on it", vertices, MakePlane(1), Keep, 2, 2},
      {"vertices by volume, one on its skin", vertices, larger, Keep, 3, 1},
      {"exact volume by exact one", exactCube, exactLarger, Keep, 48, 16},
      {"exact volumes, of which a shell cuts one", exactPair, MakeBody(factory, MakeWall(1, 20), Kind::Skin), Keep, 16,
       64},
      {"exact volume by plane", exactCube, MakePlane(1), Keep, 16, 48},
      {"exact shell by plane", MakeExactBody(factory, MakeSquare(4), Kind::Skin), MakePlane(1), Keep, 4, 12},
      {"exact wire by exact volume", MakeExactWire(factory, {{0, 2, 2}, {3, 2, 2}}), exactLarger, Keep, 2, 1},
  };
  for (const auto& test : cases) {
    // The same bodies serve for both sides and some of them for several cases, so a run must leave
    // its inputs as they were.
    for (const short side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << test.name << ", side " << side);
      const int nbObjects = factory->GetNbObjects();
      auto* oper = ZEOCreatePolyRelimitBodyTopOper(factory.Get(), NewTopData(), test.body, test.relimiter, side);
      ASSERT_TRUE(oper);
      oper->SetRelimitVolByShellMode(test.mode);
      ZEOBody* result = RunWithTracker(oper);
      EXPECT_FALSE(error);
      // In the other modes, the plane of a face may cut, which extends beyond the face.
      if (result && result->GetDimension() > 0 && test.mode == Keep) {
        ExpectOrigins(*journal, {test.body, test.relimiter}, *result);
      }
      // Volumes are checked by their faces, bodies of lower dimension by their own cells, so this
      // also covers vertices and the modes left out above. Without a result, the loop has nothing
      // to do.
      for (ZEOCell* cell :
           result ? result->GetCells(std::min<short>(result->GetDimension(), 2)) : ZEOListPtrZEOCell()) {
        EXPECT_TRUE(HasOrigin(cell, test.body, result) || HasOrigin(cell, test.relimiter, result));
      }
      EXPECT_NEAR(Measure(result), side == 1 ? test.inside : test.outside, 1e-9);
      factory->Remove(result);
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
  }
}

}  // namespace
