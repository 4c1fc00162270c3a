/*
 * Checks the volume, wet area, length, centre of gravity and inertia matrix computed for
 * polyhedral bodies and cells. Create wraps the operator in a unique_ptr, and the tests then
 * either run it or call a getter straight away. Bodies with flat faces are compared with exact
 * numbers, and tessellated solids with formulas, within bounds that shrink with the sag. The last
 * test covers refusals: at creation, at the run and when loading from a stream.
 */
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"

#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "public/ZEOQDPolyTessBodyTopOper.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"
#include "support/Row.h"

using namespace support;

extern "C" ZEOKVXOperator* ZEOLoadPolyMassProperties3D(ZEOKVXStream& stream, short level, short version);

namespace {

class MassProperties3D : public OperatorTest {
 protected:
  using Oper = ZEOQDPolyMassProperties3DGeoOper;
  template <class T>
  std::unique_ptr<Oper> Create(T* object) {
    return std::unique_ptr<Oper>(ZEOCreatePolyMassProperties3DGeoOper(factory.Get(), nullptr, object));
  }
  // Adds a wire and a closed shell beside the body.
  ZEOBody* AddLooseParts(ZEOBody* body) {
    // The wire is 2 long and the shell has the area 6 * 9 = 54. Only cells of the highest
    // dimension present count, so neither changes the results of a solid, and the wire is ignored
    // beside the shell.
    body->AddDomain(*MakeWire(factory, {{5, 0, 0}, {7, 0, 0}})->GetDomain(1));
    body->AddDomain(*MakeBody(factory, MakeCube(3).Move(20, 0, 0), Kind::Skin)->GetDomain(1));
    return body;
  }
};

}  // namespace

// Every run is also replayed, at four times the size. The query doesn't change the results.
TEST_F(MassProperties3D, OfBodies) {
  // The volume is 64 - 8 = 56, and the area is 6 * 16 = 96 as the walls of the void are left out.
  Triangles hollow = MakeCube(4).Append(MakeCube(2).Invert());
  // The areas 1 and 9 have their centres at x = 0.5 and 11.5, so the common centre is at (0.5 + 9
  // * 11.5) / 10 = 10.4.
  Triangles shells = MakeSquare(1).Append(MakeSquare(3).Move(10, 0, 0));
  // The order of the rows matters: the second moves the hollow cube in place, and the third copies
  // it after that move. The island adds 1 to the volume and 6 to the area. Three unit cubes in a
  // row have 2 + 4 * 3 = 14 of outer surface, without the common walls.
  const struct {
    const char* name;
    ZEOBody* body;
    double volume, area, length;
    ZEOMathPoint centre;
  } cases[] = {
      {"solid", MakeBody(factory, MakeCube(2).Move(3, 4, 5)), 8, 24, 0, {3, 4, 5}},
      {"voids don't get wet", MakeBody(factory, hollow.Move(1, 0, 0)), 56, 96, 0, {1, 0, 0}},
      {"island in a void",
       MakeBody(factory, Triangles(hollow).Append(MakeCube(1).Move(1, 0, 0))),
       57,
       102,
       0,
       {1, 0, 0}},
      {"volumes with common walls", Row(factory).body, 3, 14, 0, {1.5, 0.5, 0.5}},
      {"wall and wire in the matter", MakeFilledCube(factory), 1000, 600, 0, {}},
      {"closed shell", MakeBody(factory, MakeCube(2), Kind::Skin), 0, 24, 0, {}},
      {"shells count by area", MakeBody(factory, shells, Kind::Skin), 0, 10, 0, {10.4, 1.4, 0}},
      {"wire", MakeWire(factory, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}}), 0, 0, 8, {3, 1, 0}},
      {"solid with loose parts", AddLooseParts(MakeBody(factory, MakeCube(2))), 8, 24, 0, {}},
      {"wire with a shell", AddLooseParts(MakeWire(factory, {{5, 0, 0}, {0, 0, 0}})), 0, 54, 0, {20, 0, 0}},
      {"empty", ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateBody(), 0, 0, 0, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto oper = Create(c.body);
    ASSERT_TRUE(oper);
    for (const auto query : {Oper::Compute_All, Oper::Compute_Length}) {
      oper->SetQuery(query);
      comparesRecords = false;
      ZEOKVXTQBScaleManager::SetReplayScale(4);
      EXPECT_EQ(Run(*oper), 0);
      // The scale is a static setting that outlives the run, so it must go back to 1 before other
      // operators are run.
      ZEOKVXTQBScaleManager::SetReplayScale(1);
      EXPECT_NEAR(oper->GetVolume(), c.volume, 1e-9);
      EXPECT_NEAR(oper->GetWetArea(), c.area, 1e-9);
      EXPECT_NEAR(oper->GetLength(), c.length, 1e-9);
      EXPECT_NEAR(oper->GetCenterOfGravity().DistanceTo(c.centre), 0, 1e-9);
    }
  }
}

// The results are as near to the formulas as the tessellation is to the solid, even far from the origin.
TEST_F(MassProperties3D, OfTessellatedSolids) {
  constexpr double Pi = 3.14159265358979323846;
  const ZEOMathPoint centre(900, -500, 3);
  // The three vectors are orthogonal and of unit length. The tilted axis gives the inertia matrix
  // terms off the diagonal, which solids along x, y or z wouldn't have.
  const ZEOMathVector axis(0.6, 0, 0.8), across(-0.8, 0, 0.6), y(0, 1, 0);
  // The base lies 10 below the centre along the axis, and the solids built on it are 20 high, so
  // their centre of gravity is the given centre.
  const ZEOMathPoint base = centre - 10 * axis, corner = base - 5 * across - 5 * y;
  // For the cuboid of 10 x 10 x 20, the moments per volume are (100 + 100) / 12 about the axis and
  // (100 + 400) / 12 across it. The cylinder has the radius 10, which gives 100 / 2 = 50 and (300
  // + 400) / 12.
  const struct {
    const char* name;
    ZEOIPQDTopOperator* solid;
    double volume, area;
    double aboutAxis, aboutOthers;  // moments of inertia, divided by the volume
  } cases[] = {
      {"cuboid",
       ZEOPQDTopCreateSolidCuboid(factory.Get(), nullptr, corner, corner + 20 * axis, corner + 10 * across,
                                  corner + 10 * y),
       2000, 1000, 200 / 12.0, 500 / 12.0},
      {"cylinder", ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, base, base + 20 * axis, base + 10 * y),
       2000 * Pi, 600 * Pi, 50, 700 / 12.0},
      {"sphere", ZEOPQDTopCreateSolidSphere(factory.Get(), nullptr, centre, 10), 4000 * Pi / 3, 400 * Pi, 40, 40},
  };
  for (const auto& c : cases) {
    ZEOBody* solid = GetResultOf(c.solid);
    for (const double sag : {0.5, 0.05, 0.005}) {
      SCOPED_TRACE(testing::Message() << c.name << ", sag " << sag);
      auto* tessellation = ZEOCreatePolyTessBodyTopOper(factory.Get(), NewTopData(), solid, nullptr);
      tessellation->SetSag(sag);
      const auto oper = Create(OperatorTest::Run(tessellation));
      ASSERT_TRUE(oper);
      // The bound is the volume of a layer as thick as the sag over the whole surface: 0.05 * 1000
      // = 50 for the cuboid.
      EXPECT_NEAR(oper->GetVolume(), c.volume, sag * c.area);
      EXPECT_NEAR(oper->GetWetArea(), c.area, sag / 4 * c.area);
      EXPECT_NEAR(oper->GetCenterOfGravity().DistanceTo(centre), 0, sag);
      for (int k = 0; k < 9; ++k) {
        const int row = k / 3, column = k % 3;
        // The matrix is the moment across the axis times the identity, plus the difference of the
        // two moments times the product of the axis with itself. For the cuboid, row 0 and column
        // 2 give -25 * 0.6 * 0.8 = -12 per volume.
        const double moment = (row == column) * c.aboutOthers +
                              (c.aboutAxis - c.aboutOthers) * axis.GetCoord(row) * axis.GetCoord(column);
        EXPECT_NEAR(oper->GetInertiaMatrix().GetCoef(row, column), moment * c.volume, sag * c.area * 100);
      }
    }
  }
}

// Each value is asked of a new operator that was never run, so the getter itself has to start the
// computation. Faces and edges are accepted as well as bodies.
TEST_F(MassProperties3D, GettersRunTheOperator) {
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  EXPECT_NEAR(Create(cube)->GetVolume(), 8, 1e-9);
  EXPECT_NEAR(Create(cube)->GetInertiaMatrix().GetCoef(1, 1), 8 * 8 / 12.0, 1e-9);
  EXPECT_NEAR(Create(static_cast<ZEOFace*>(cube->GetCells(2)[1]))->GetWetArea(), 4, 1e-9);
  EXPECT_NEAR(Create(static_cast<ZEOEdge*>(cube->GetCells(1)[1]))->GetLength(), 2, 1e-9);
  // Relative errors aren't known.
  unsigned char isAvailable[] = {1, 1, 1};
  double errors[] = {1, 1};
  // An unknown error is reported by clearing the flag; the flags start at 1 so that an untouched
  // one would fail the test.
  EXPECT_EQ(Create(cube)->GetVolumeRelativeError(isAvailable[0]), 0);
  EXPECT_EQ(Create(cube)->GetWetAreaRelativeError(isAvailable[1]), 0);
  Create(cube)->GetCenterOfGravityRelativeError(isAvailable[2], &errors[0], &errors[1]);
  EXPECT_THAT(isAvailable, testing::Each(0));
}

TEST_F(MassProperties3D, RefusesWhatCannotBeMeasured) {
  // The type is spelled out because it can't be deduced from nullptr.
  EXPECT_EQ(Create<ZEOBody>(nullptr), nullptr);
  ZEOBody* broken = MakeBody(factory, MakeCube(4).Append(MakeCube(2).Invert()));
  auto* volume = static_cast<ZEOVolume*>(broken->GetCells(3)[1]);
  // Without one of its two shells the volume is no longer valid. The operator is still created,
  // and the failure shows only as the return value 1 of the run.
  volume->RemoveDomain(*volume->GetDomain(1));
  EXPECT_EQ(Create(broken)->Run(), 1);

  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  // Writes the fields in the order in which the loader reads them, then rewinds the stream. The
  // type letter has to fit the object: 'F' with a body is refused, like an unknown letter, a null
  // object, level 2 or version 4.
  const auto load = [&](char type, ZEOIKVXObject* object, short level, short version) {
    ZEOKVXStream stream;
    stream.WriteUnsignedChar("Type", type);
    stream.WriteGeometryK2(&object, 1, "");
    stream.WriteUnsignedChar("_Query", 31);
    ZEOTopData().Stream(factory.Get(), stream);
    stream.Rewind();
    return std::unique_ptr<ZEOKVXOperator>(ZEOLoadPolyMassProperties3D(stream, level, version)) != nullptr;
  };
  EXPECT_TRUE(load('B', cube, 1, 3));
  EXPECT_FALSE(load('B', cube, 2, 1));
  EXPECT_FALSE(load('B', cube, 1, 4));
  EXPECT_FALSE(load('B', nullptr, 1, 1));
  EXPECT_FALSE(load('X', cube, 1, 1));
  EXPECT_FALSE(load('F', cube, 1, 1));
}
