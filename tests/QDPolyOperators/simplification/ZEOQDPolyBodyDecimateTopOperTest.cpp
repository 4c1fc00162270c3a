#include "public/ZEOQDPolyBodyDecimateTopOper.h"

#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"
#include "support/Row.h"

namespace {

using namespace support;

struct ZEOQDPolyBodyDecimateTopOperTest : OperatorTest {
  ZEOBody* Decimate(ZEOBody* body, double deviation, bool isFrozen = false) {
    auto* oper = ZEOCreatePolyBodyDecimateTopOper(factory.Get(), NewTopData(), body);
    oper->SetChordalDeviation(deviation);
    oper->DoFreezeBoundaryBars(isFrozen);
    return Run(oper);
  }
};

TEST_F(ZEOQDPolyBodyDecimateTopOperTest, KeepsCellsAndTracesThem) {
  const struct {
    const char* name;
    ZEOBody* body;
    int mostTriangles;
  } cases[] = {
      {"cylinder", MakeBody(factory, MakeCylinder(3, 5, 500)), 500},
      {"skin", MakeBody(factory, MakeSquare(10, 20, 10), Kind::Skin), 8},
      {"common walls", Row(factory).body, 100},
      {"inner cells", MakeFilledCube(factory), 100},
      {"hollow", MakeBody(factory, MakeSphere(5, 5000).Append(MakeSphere(3, 5000).Invert())), 7500},
  };
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    const Triangles before = GetTriangles(*tried.body);
    ZEOBody* result = Decimate(tried.body, 0.01);
    ASSERT_TRUE(result);
    EXPECT_NE(result, tried.body);
    const Triangles after = GetTriangles(*result);
    EXPECT_LE(std::ssize(after.corners), tried.mostTriangles);
    EXPECT_NEAR(after.GetArea(), before.GetArea(), 0.01 * before.GetArea());
    for (int dimension = 0; dimension <= 3; ++dimension) {
      EXPECT_EQ(result->GetCells(dimension).Size(), tried.body->GetCells(dimension).Size());
    }
    for (ZEOCell* face : result->GetCells(2)) {
      ZEOListPtrZEOGeometry sources;
      journal->FindFirsts(face, sources, 5);
      EXPECT_EQ(sources.Size(), 1);
    }
  }
}

TEST_F(ZEOQDPolyBodyDecimateTopOperTest, FreezesBorders) {
  ZEOBody* disc = MakeBody(factory, MakeSquare(10, 20), Kind::Skin);
  const auto countPoints = [](const ZEOBody& body) {
    int count = 0;
    for (const ZEOCell* edge : body.GetCells(1)) {
      count += static_cast<const ZEOEdge*>(edge)->GetPolyCurve()->GetNbPoints();
    }
    return count;
  };
  const int nbPoints = countPoints(*disc);
  EXPECT_LT(countPoints(*Decimate(disc, 0.01)), nbPoints);
  EXPECT_EQ(countPoints(*Decimate(disc, 0.01, true)), nbPoints);
}

// A body of wires always gives another body, if need be with the same wires.
TEST_F(ZEOQDPolyBodyDecimateTopOperTest, ThinsOutWires) {
  ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
  ZEOBody* result = Decimate(wire, 0.01);
  ASSERT_TRUE(result);
  EXPECT_NE(result, wire);
  EXPECT_EQ(result->GetDomain(1), wire->GetDomain(1));
}

TEST_F(ZEOQDPolyBodyDecimateTopOperTest, RefusesWhatItCannotThinOut) {
  EXPECT_FALSE(Decimate(MakeLoneVertices(factory, {{0, 0, 0}}), 0.01));
  EXPECT_TRUE(error);
  EXPECT_FALSE(Decimate(MakeBody(factory, MakeCube(1)), -1));
  EXPECT_TRUE(error);
  EXPECT_FALSE(ZEOCreatePolyhedralBodyDecimator(factory.Get(), nullptr, nullptr));
}

}  // namespace
