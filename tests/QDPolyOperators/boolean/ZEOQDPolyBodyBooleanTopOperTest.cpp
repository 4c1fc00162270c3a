#include "public/ZEOQDPolyBodyBooleanTopOper.h"

#include "ZEOMathematics/ZEOMathBox.h"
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

}  // namespace
