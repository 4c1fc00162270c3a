#include "public/ZEOQDPolyBodyBooleanTopOper.h"

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "support/OperatorTest.h"

namespace {

constexpr double Pi = 3.14159265358979323846;

class Boolean : public support::OperatorTest {
 protected:
  ZEOBody* Combine(ZEODynBooleanType type, ZEOBody* first, ZEOBody* second) {
    return Run(ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), type, first, second));
  }

  static double GetVolume(const ZEOBody* body) { return body ? support::GetTriangles(*body).GetVolume() : 0.0; }

  // Every face of the result comes from faces of the operands, and lies where they are.
  void ExpectFacesLeadToOperands(const ZEOBody& result, const ZEOBody& first, const ZEOBody& second) const {
    for (const ZEOCell* face : CellsOf(result, 2)) {
      ZEOListPtrZEOGeometry sources;
      journal->FindFirsts(face, sources, 2);
      EXPECT_GT(sources.Size(), 0);
      ZEOMathBox box;
      face->GetBoundingBox(box);
      for (const ZEOGeometry* source : sources) {
        const auto* cell = ZEOKVXCast<ZEOFace>(source);
        ASSERT_TRUE(cell && (first.IsHolding(*cell) || second.IsHolding(*cell)));
        ZEOMathBox boxOfSource;
        cell->GetBoundingBox(boxOfSource);
        EXPECT_TRUE(boxOfSource.IsContaining(box, 0.002));
      }
    }
  }
};

TEST_F(Boolean, OfTwoVolumes) {
  const support::Triangles cube = support::MakeCube(2.0);
  const auto moved = [&](double x, double y, double z) { return support::Triangles(cube).Move(x, y, z); };
  const struct {
    const char* name;
    support::Triangles second;
    double common;  // volume
  } cases[] = {
      {"crossing", moved(1, 1, 1), 1.0},
      {"apart", moved(5, 0, 0), 0.0},
      {"touching in a vertex", moved(2, 2, 2), 0.0},
      {"touching in an edge", moved(2, 2, 0), 0.0},
      {"touching in a face", moved(2, 0, 0), 0.0},
      {"touching in a part of a face", moved(2, 1, 1), 0.0},
      {"with common sides", moved(1, 0, 0), 4.0},
      {"one inside the other", support::MakeCube(1.0), 1.0},
      {"equal", cube, 8.0},
      {"turned about the middle", support::Triangles(cube).Turn(ZEOMathVector(0, 0, 1), Pi / 4),
       16 * (std::sqrt(2.0) - 1)},
  };
  for (const auto& [name, second, common] : cases) {
    ZEOBody* bodies[] = {support::MakeBody(factory, cube), support::MakeBody(factory, second)};
    const double volumes[] = {GetVolume(bodies[0]), GetVolume(bodies[1])};
    const struct {
      ZEODynBooleanType type;
      double volume;
    } runs[] = {{ZEOBoolUnion, volumes[0] + volumes[1] - common},
                {ZEOBoolIntersection, common},
                {ZEOBoolRemoval, volumes[0] - common}};
    for (const auto& [type, volume] : runs) {
      SCOPED_TRACE(testing::Message() << name << ", operation " << type);
      const ZEOBody* result = Combine(type, bodies[0], bodies[1]);
      ASSERT_EQ(code, volume > 0.0 ? S_OK : S_FALSE);
      EXPECT_NEAR(GetVolume(result), volume, 1e-9);
      if (!result) continue;
      EXPECT_TRUE(support::GetTriangles(*result).IsClosed());
      ExpectFacesLeadToOperands(*result, *bodies[0], *bodies[1]);
    }
  }
}

TEST_F(Boolean, Clipping) {
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(2.0));
  ZEOBody* sheet = support::MakeBody(factory, support::MakeSquare(4.0, 4).Move(-2, -2, 0), support::Kind::Skin);
  ZEOBody* tiles = support::MakeBody(factory, support::MakeSquare(4.0, 4, 2).Move(-2, -2, 0), support::Kind::Skin);
  const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
  ZEOBody* plane = nullptr;
  kit.BuildPlanarBody(*factory->CreatePlane(ZEOMathPlane(ZEOMathPoint(0, 0, 0.5), ZEOMathDirection(0, 0, 1))), plane);
  ZEOBody* across = nullptr;
  kit.BuildPlanarBody(*factory->CreatePlane(ZEOMathPlane(ZEOMathPoint(1, 0, 0), ZEOMathDirection(1, 0, 0))), across);
  const struct {
    const char* name;
    ZEOBody *body, *clipping;
    double area, inside;  // or volume
  } cases[] = {
      {"sheet in cube", sheet, cube, 16.0, 4.0},  {"tiles in cube", tiles, cube, 16.0, 4.0},
      {"cube by plane", cube, plane, 8.0, 2.0},   {"sheet by plane", sheet, across, 16.0, 4.0},
      {"cube by cube", cube, support::MakeBody(factory, support::MakeCube(2.0).Move(1, 1, 1)), 8.0, 1.0},
  };
  for (const auto& [name, body, clipping, area, inside] : cases) {
    for (const short side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << name << ", side " << side);
      const ZEOBody* result = Run(ZEOCreatePolyClippingTopOper(factory.Get(), NewTopData(), side, body, clipping));
      ASSERT_TRUE(result);
      const support::Triangles triangles = support::GetTriangles(*result);
      const double expected = side == 1 ? inside : area - inside;
      EXPECT_NEAR(body->GetDimension() == 3 ? triangles.GetVolume() : triangles.GetArea(), expected, 1e-9);
    }
  }
}

}  // namespace
