/*
 * Fits boxes, cylinders and spheres around bodies and compares their size and position with values
 * worked out by hand. The fixture creates the operator, lets a test adjust it, runs it and keeps
 * its outputs, which the tests read afterwards together with the solid. Bodies of flat faces must
 * give exact values. Exact bodies with round sides are tessellated, so their results are checked
 * against bounds that depend on the reported sag.
 */
#include "public/ZEOQDPolyBodyEnclosureTopOper.h"

#include <cmath>
#include <numbers>

#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"

namespace {

constexpr double Pi = std::numbers::pi;
using Oper = ZEOQDPolyBodyEnclosureTopOper;

class ZEOQDPolyBodyEnclosureTopOperTest : public support::OperatorTest {
 protected:
  // The function prepare sets what a test needs beyond the type, and may be empty. The outputs are
  // read in the function given to Run, while the operator still exists, and stay in the fixture
  // until the next call.
  ZEOBody* Enclose(const ZEOListPtrZEOBody& bodies, ZEOPrimitiveType type, const std::function<void(Oper&)>& prepare) {
    Oper* oper = ZEOCreatePolyBodyEnclosureTopOper(factory.Get(), NewTopData(), bodies);
    oper->SetPrimitiveType(type);
    if (prepare) prepare(*oper);
    return Run(oper, [&] {
      outputType = oper->GetOutputPrimitiveType();
      nbAxes = oper->GetOutputAxisDirections(axes);
      oper->GetOutputCenterPoint(centre);
      radius = oper->GetOutputRadius();
      volume = oper->GetOutputVolume();
      sag = oper->GetMaxChordalDeviation();
    });
  }

  ZEOPrimitiveType outputType = 0;
  int nbAxes = 0;
  ZEOMathDirection axes[3];
  ZEOMathPoint centre;
  double radius = 0, volume = 0, sag = 0;
};

// The axis number counts from 1 and picks the axis of the cylinder from the list; 0 names none.
void SetAxes(Oper& oper, const ZEOListValZEOMathVector& axes, int cylinderAxis = 0) {
  EXPECT_EQ(oper.SetOrthonormalAxisSystem(axes, cylinderAxis), S_OK);
}

}  // namespace

// A bar of 2 x 4 x 12, turned by 0.5 around z.
TEST_F(ZEOQDPolyBodyEnclosureTopOperTest, FitsSolidsAroundABar) {
  const double turn = 0.5, c = std::cos(turn), s = std::sin(turn);
  const ZEOMathVector along(c, s, 0), across(-s, c, 0);
  // The turned section of 2 x 4 takes about 3.67 x 4.47 along x and y. The circle through its
  // corners has the radius sqrt(20) / 2 = sqrt(5), however it is turned.
  const double width = 2 * c + 4 * s, depth = 2 * s + 4 * c, diagonal = std::sqrt(20) / 2;
  // The upright box has a volume of about 197, the one along the bar 2 * 4 * 12 = 96. A thickness
  // of 0.5 on both sides adds 1 to each dimension. Without a type or axes the cylinder is the
  // smallest: 60 * Pi is about 188.5, less than the upright box and far less than the sphere.
  const struct {
    const char* name;
    ZEOPrimitiveType type;
    double volume, radius;
    std::function<void(Oper&)> prepare = nullptr;
  } cases[] = {
      {"box", ZEOPrimitiveCube, width * depth * 12, 0},
      {"thick", ZEOPrimitiveCube, (width + 1) * (depth + 1) * 13, 0, [](Oper& oper) { oper.SetThicknessValue(0.5); }},
      {"turned box", ZEOPrimitiveCube, 96, 0,
       [&](Oper& oper) {
         SetAxes(oper, {ZEOMathK, along});
       }},
      {"box around an axis", ZEOPrimitiveCube, 96, 0, [](Oper& oper) { SetAxes(oper, {ZEOMathVector(0, 0, 5)}); }},
      {"free box", ZEOPrimitiveCube, 96, 0, [](Oper& oper) { SetAxes(oper, {}); }},
      {"cylinder", ZEOPrimitiveCylinder, Pi * 5 * 12, diagonal},
      {"cylinder along an axis", ZEOPrimitiveCylinder, Pi * 40 * 2, std::sqrt(40.0),
       [&](Oper& oper) {
         // Axis 3 is the direction in which the bar measures 2, so the circle surrounds a section
         // of 4 x 12, with the radius sqrt(2 * 2 + 6 * 6) = sqrt(40).
         SetAxes(oper, {across, ZEOMathVector(ZEOMathK), along}, 3);
       }},
      {"free cylinder", ZEOPrimitiveCylinder, Pi * 5 * 12, diagonal, [](Oper& oper) { SetAxes(oper, {}); }},
      {"cylinder around a point", ZEOPrimitiveCylinder, Pi * 45 * 12, std::sqrt(45.0),
       [&](Oper& oper) {
         SetAxes(oper, {ZEOMathVector(ZEOMathK)});
         // The point is 2 and 4 off the middle of the bar, so the farthest corner is 1 + 2 and 2 +
         // 4 away, which gives sqrt(9 + 36) = sqrt(45).
         oper.SetCircleCenterPoint(ZEOMathPoint(10, 20, 30) + 2 * along + 4 * across);
       }},
      {"sphere", ZEOPrimitiveSphere, 4 * Pi / 3 * std::pow(41, 1.5), std::sqrt(41.0)},
      {"smallest", ZEOPrimitiveUnknown, Pi * 5 * 12, diagonal},
  };
  ZEOBody* bar =
      support::MakeBody(factory, support::MakeBox({-1, -2, -6}, {1, 2, 6}).Turn(ZEOMathK, turn).Move(10, 20, 30));
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZEOBody* solid = Enclose({bar}, each.type, each.prepare);
    ASSERT_TRUE(solid);
    EXPECT_NEAR(volume, each.volume, 1e-6);
    EXPECT_NEAR(radius, each.radius, 1e-6);
    // A squared radius above 44 occurs just for the cylinder around a given point, with 45. Its
    // centre is that point, sqrt(4 + 16) from the middle of the bar.
    EXPECT_NEAR(centre.DistanceTo({10, 20, 30}), radius * radius > 44 ? std::sqrt(20.0) : 0, 1e-6);
    // The type found decides here, as the last case doesn't ask for a certain one.
    EXPECT_EQ(nbAxes, outputType == ZEOPrimitiveCube ? 3 : outputType == ZEOPrimitiveCylinder ? 1 : 0);
    EXPECT_EQ(sag, 0);
    // This measures the solid itself, not the reported volume. The 2 percent leave room for flat
    // triangles on round sides.
    EXPECT_NEAR(support::Tessellate(*solid, 0.01).GetVolume(), each.volume, 0.02 * each.volume);
  }
}

// The middle of a triangular prism isn't the centre of the smallest circle around it.
TEST_F(ZEOQDPolyBodyEnclosureTopOperTest, FitsTheSmallestCylinderOnDemand) {
  // The triangle has three sides of 4. The middle of its extent is (0, sqrt(3)), which is sqrt(4 +
  // 3) = 2.65 from the lower corners, while the circle through its corners has a radius of 4 /
  // sqrt(3) = 2.31.
  ZEOBody* prism = support::MakeBody(factory, support::MakePrism({{-2, 0, 0}, {2, 0, 0}, {0, std::sqrt(12.0), 0}}, 5));
  for (const bool isSmallest : {false, true}) {
    ASSERT_TRUE(Enclose({prism}, ZEOPrimitiveCylinder, [&](Oper& oper) {
      SetAxes(oper, {ZEOMathVector(ZEOMathK)});
      oper.SetAdvancedFittingMode(isSmallest);
    }));
    EXPECT_NEAR(radius, isSmallest ? 4 / std::sqrt(3.0) : std::sqrt(7.0), 1e-6);
  }
}

// A tilted exact cylinder, and a small cube inside it that changes nothing.
TEST_F(ZEOQDPolyBodyEnclosureTopOperTest, EnclosesExactBodiesWithTheirSag) {
  const ZEOMathDirection axis(1, 2, 3);
  const ZEOMathPlane base({5, 5, 5}, axis);
  ZEOBody* exact = support::GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, base.GetOrigin(),
                                                                     base.GetOrigin() + 20 * axis,
                                                                     base.GetOrigin() + 3 * base.GetFirstDirection()));
  ZEOBody* poly = support::MakeBody(factory, support::MakeCube(1).Move(5, 5, 7));
  for (const ZEOPrimitiveType type : {ZEOPrimitiveCube, ZEOPrimitiveCylinder, ZEOPrimitiveSphere}) {
    for (const bool ignoresSag : {false, true}) {
      SCOPED_TRACE(testing::Message() << type << ignoresSag);
      ASSERT_TRUE(Enclose({exact, poly}, type, [&](Oper& oper) {
        if (type != ZEOPrimitiveSphere) SetAxes(oper, {axis});
        oper.SetFineAccuracyMode(1, ignoresSag);
      }));
      EXPECT_GT(sag, 0);
      // Triangles with their corners on a round side cut inside it by up to the sag. If the sag is
      // taken into account, the solid may be too large by it but not too small; if it is ignored,
      // the other way round.
      const double room = ignoresSag ? 0 : sag, least = ignoresSag ? sag : 0;
      if (type == ZEOPrimitiveCube) {
        // The length of 20 isn't reduced, because the flat ends have no sag.
        EXPECT_GE(volume, (6 - 2 * least) * (6 - 2 * least) * 20);
        EXPECT_LE(volume, std::pow(6 + 2 * room, 2) * (20 + 2 * room) + 1e-6);
      } else {
        // Half the length and the radius of the cylinder give the sphere: sqrt(10 * 10 + 3 * 3) =
        // sqrt(109).
        const double expected = type == ZEOPrimitiveCylinder ? 3 : std::sqrt(109.0);
        EXPECT_GE(radius, expected - least);
        EXPECT_LE(radius, expected + room + 1e-6);
      }
    }
  }
}

TEST_F(ZEOQDPolyBodyEnclosureTopOperTest, RefusesWhatItCannotFit) {
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(2));
  // This operator isn't handed to Run, so the test owns and deletes it.
  const std::unique_ptr<Oper> oper(ZEOCreatePolyBodyEnclosureTopOper(factory.Get(), nullptr, {cube}));
  const ZEOMathVector i = ZEOMathI, j = ZEOMathJ, k = ZEOMathK;
  // Refused are a fourth vector, vectors that aren't at right angles, a left-handed set and an
  // axis number above 3.
  EXPECT_EQ(oper->SetOrthonormalAxisSystem({i, j, k, i}, 0), E_FAIL);
  EXPECT_EQ(oper->SetOrthonormalAxisSystem({i, {1, 1, 0}}, 0), E_FAIL);
  EXPECT_EQ(oper->SetOrthonormalAxisSystem({j, i, k}, 0), E_FAIL) << "left-handed";
  EXPECT_EQ(oper->SetOrthonormalAxisSystem({i}, 4), E_FAIL);
  EXPECT_FALSE(ZEOCreateTopBasicEnclosureOper(factory.Get(), nullptr, {}));

  EXPECT_FALSE(Enclose({cube}, ZEOPrimitiveTorus, nullptr));
  // The thickness is accepted when it is set; the run then fails, because the sphere would exceed
  // the size of the model.
  EXPECT_FALSE(Enclose({cube}, ZEOPrimitiveSphere, [](Oper& sphere) { sphere.SetThicknessValue(1e9); }));
  EXPECT_EQ(error->GetMsgId(), "QDPolyInEnclosure_OutOfModelSizeResult_ERR_9247");
}
