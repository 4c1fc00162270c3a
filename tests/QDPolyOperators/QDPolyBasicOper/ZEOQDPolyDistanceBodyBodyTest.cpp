/*
 * Exercises the operator that measures the distance between two polyhedral bodies against
 * brute-force results, values worked out by hand and hand-written records. The tests share one
 * pattern: build two bodies in the fixture's factory, create an operator on them, set type, mode
 * and options, run it, then read the distance, the two points and their support cells. Random
 * bodies carry a plain triangle mesh along with the body, so that an independent all-pairs search
 * can check the operator. Settings stay on an operator between runs, and several tests rely on
 * this by changing one option at a time and running again.
 */
#include "public/ZEOQDPolyDistanceBodyBody.h"

#include <random>

#include "QDPolyBasicOper/ZEOQDPolyDistanceBBOperand.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOGeometricObjects/ZEOPoint.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"
#include "support/Row.h"

using namespace support;

// Declared by hand so that OldRecords can call the loader directly with a version number of its
// choice.
extern "C" ZEOKVXOperator* ZEOLoadPolyDistanceBB(ZEOKVXStream& stream, short level, short version);

namespace {

using Distance = ZEOQDPolyDistanceBodyBody;

class DistanceBodyBody : public OperatorTest {
 protected:
  // The mode is set here because the one that a new operator starts with is refused, as
  // WhatIsNotAvailable shows. The distance type keeps its initial value unless the test sets it.
  // The caller owns the operator, while the bodies stay with the factory.
  std::unique_ptr<Distance> Create(ZEOBody* body1, ZEOBody* body2) {
    std::unique_ptr<Distance> distance(ZEOCreateQDPolyDistanceBodyBodyOp(factory.Get(), nullptr, body1, body2));
    EXPECT_TRUE(distance);
    distance->SetDistanceMode(ZEODistanceGeneral);
    return distance;
  }
};

constexpr double Pi = 3.14159265358979323846;

// Makes a ridge along z, with the matter at y > 0.
Triangles MakeRidge() { return MakePrism({{0, 0, 0}, {2, 2, 0}, {-2, 2, 0}}, 6).Move(0, 0, -3); }

// A solid or a wire somewhere near the origin. In `mesh`, the bars of a wire are triangles that repeat their last
// corner.
struct RandomBody {
  // All choices come from the generator that is passed in, so the order of the draws decides the
  // shape; an added or moved draw changes every later body of the test. The size lies between 1
  // and 15, and about one body in three is a wire.
  RandomBody(ZEOGeoFactory& factory, std::mt19937& random) {
    const auto any = [&](double size) { return std::uniform_real_distribution(-size, size)(random); };
    const double size = 8 + any(7);
    if (random() % 3 == 0) {
      for (int k = 0; k < 4; ++k) mesh.AddPoint({any(size), any(size), any(size)});
      // Four points give three bars: 0-1, 1-2 and 2-3. Repeating the last corner lets
      // CompareAllPairs treat a bar as a flat triangle, without a case for segments.
      for (int k = 1; k < 4; ++k) mesh.AddTriangle(k - 1, k, k, 0);
      body = MakeWire(factory, mesh.points);
      return;
    }
    const Triangles solids[] = {MakeCube(2 * size), MakeTiledCube(size, 4, 1), MakeSphere(size, 4, 5),
                                MakeTorus(size, size / 3, 5, 3)};
    mesh = solids[random() % 4];
    const double angle = any(3);
    // The fixed 1 in z keeps the axis from having length zero, whatever is drawn for x and y. The
    // shift goes up to 20 along x but only 4 along y and z, so the pairs are spread mainly along
    // x.
    const ZEOMathVector axis{any(1), any(1), 1}, way{any(20), any(4), any(4)};
    // The comparisons measure `mesh` against what the operator finds on `body`, so the member
    // itself has to be turned and moved here, not just a copy for the factory.
    body = MakeBody(factory, mesh.Turn(axis, angle).Move(way.GetX(), way.GetY(), way.GetZ()));
  }

  Triangles mesh;
  ZEOBody* body;
};

// Tests each triangle of one mesh against each of the other and takes the root only once at the
// end. It knows surfaces only: for a body wholly inside another it gives the gap to the wall, just
// as the operator does while its containment check is off. A mesh without triangles gives
// infinity.
double CompareAllPairs(const Triangles& one, const Triangles& two) {
  double square = HUGE_VAL;
  for (const auto& [a, b, c] : one.corners) {
    for (const auto& [d, e, f] : two.corners) {
      const ZEOMathPoint first[] = {one.points[a], one.points[b], one.points[c]};
      const ZEOMathPoint second[] = {two.points[d], two.points[e], two.points[f]};
      square = std::min(square, ZEOPolyMathGeoDistanceUtil::SqDistanceMin_TriangleTriangle(first, second));
    }
  }
  return std::sqrt(square);
}

double GetDistance(const ZEOMathPoint& point, const Triangles& mesh) {
  // The point becomes a mesh of one triangle whose three corners are all point 0, so the same
  // search serves for points.
  return CompareAllPairs({{point}, {{0, 0, 0}}, {0}}, mesh);
}

}  // namespace

TEST_F(DistanceBodyBody, AgreesWithAllPairs) {
  // The seed is fixed, so the run number in a failure message leads back to the same pair of
  // bodies.
  std::mt19937 random(1);
  for (int run = 0; run < 200; ++run) {
    SCOPED_TRACE(run);
    const RandomBody one(factory, random), two(factory, random);
    const auto distance = Create(one.body, two.body);
    ZEOMathPoint points[2];
    ASSERT_EQ(distance->Run(), 0);
    distance->GetPoints(points[0], points[1]);
    EXPECT_NEAR(distance->GetDistance(), CompareAllPairs(one.mesh, two.mesh), 0.001);
    EXPECT_NEAR(distance->GetDistance(), points[0].DistanceTo(points[1]), 0.002);
    // Neither term can be negative, so a sum near zero means that both points lie on their own
    // bodies.
    EXPECT_NEAR(GetDistance(points[0], one.mesh) + GetDistance(points[1], two.mesh), 0, 1e-6);

    // No corner and no middle of a bar is farther from the other body than the returned point.
    distance->SetDistanceType(ZEODistanceMaximum);
    // This combination looks for the point of the first body that is farthest from the second one,
    // with its distance taken to the nearest place there. It isn't symmetric, so only points of
    // `one` are tested below.
    distance->SetDistanceMode(ZEODistancePerpendicular);
    ASSERT_EQ(distance->Run(), 0);
    distance->GetPoints(points[0], points[1]);
    EXPECT_NEAR(distance->GetDistance(), GetDistance(points[0], two.mesh), 0.002);
    for (const auto& [a, b, c] : one.mesh.corners) {
      // Corners a and b are the two ends of a bar in a wire, and of a side in a solid. The
      // farthest point may lie elsewhere, so these samples only bound the result from below. Note
      // that `start` is a reference but `middle` is a value.
      const ZEOMathPoint &start = one.mesh.points[a], middle = start + 0.5 * (one.mesh.points[b] - start);
      EXPECT_LT(std::max(GetDistance(start, two.mesh), GetDistance(middle, two.mesh)), distance->GetDistance() + 0.002);
    }
  }
}

TEST_F(DistanceBodyBody, TellsTheNearestPointsAndTheirCells) {
  using Make = ZEOBody* (*)(ZEOGeoFactory&, const Triangles&, Kind);
  // The dimensions are those of the support cells: 0 for a vertex, 1 for an edge, 2 for a face. In
  // "corners", the gap from (1, 1, 1) to (3, 3, 2) is the root of 4 + 4 + 1, so 3. In "corner over
  // face", the turn sets a diagonal of the cube upright; its centre is at 5 + sqrt(3) and half the
  // diagonal is sqrt(3), so the lowest corner is at z = 5, 3 above the face at z = 2. In "crossing
  // ridges", the first ridge is turned to point upwards and run along x.
  const struct {
    const char* name;
    Triangles one, two;
    double distance;
    int dimensions[2];
    ZEOMathPoint points[2];
  } cases[] = {
      {"corners", MakeCube(2), MakeBox({3, 3, 2}, {9, 9, 9}), 3, {0, 0}, {{1, 1, 1}, {3, 3, 2}}},
      // The second cube stands on one of its corners.
      {"corner over face",
       MakeCube(4),
       MakeCube(2).Turn({1, -1, 0}, std::acos(1 / std::sqrt(3))).Move(0.5, 0.25, 5 + std::sqrt(3)),
       3,
       {2, 0},
       {{0.5, 0.25, 2}, {0.5, 0.25, 5}}},
      {"crossing ridges",
       MakeRidge().Turn({0, 0, 1}, Pi).Turn({0, 1, 0}, Pi / 2),
       MakeRidge().Move(0, 3, 0),
       3,
       {1, 1},
       {{0, 0, 0}, {0, 3, 0}}},
      {"touching", MakeCube(2), MakeBox({1, 0, 0}, {3, 5, 5}), 0, {0, 2}, {{1, 1, 1}, {1, 1, 1}}},
  };
  // These shapes have flat faces only, so both kinds of bodies and both accuracy modes must give
  // the same points within 1e-9. The last number in the trace is 1 for MakeBody and 0 for
  // MakeExactBody.
  for (const Make make : {&MakeBody, &MakeExactBody})
    for (const int accuracy : {0, 1})
      for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.name << " " << accuracy << " " << (make == &MakeBody));
        const auto distance = Create(make(factory, c.one, Kind::Solid), make(factory, c.two, Kind::Solid));
        distance->SetAccuracyMode(accuracy);
        EXPECT_EQ(Run(*distance), 0);
        EXPECT_NEAR(distance->GetDistance(), c.distance, 1e-9);
        ZEOMathPoint points[2];
        ZEOCell* cells[2];
        distance->GetPoints(points[0], points[1]);
        distance->GetSupportCells(cells[0], cells[1]);
        for (int i = 0; i < 2; ++i) {
          EXPECT_NEAR(points[i].DistanceTo(c.points[i]), 0, 1e-9)
              << points[i].GetX() << " " << points[i].GetY() << " " << points[i].GetZ();
          EXPECT_EQ(cells[i]->GetDimension(), c.dimensions[i]);
        }
      }
}

TEST_F(DistanceBodyBody, PointsMoveFromTheTessellationOntoTheGeometry) {
  // The radius is 10 and the axis is z. The wire runs parallel to it through (30, 7), so the true
  // distance is sqrt(949) - 10, about 20.81.
  ZEOBody* cylinder =
      GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, 0}, {0, 0, 20}, {0, 10, 0}));
  const auto distance = Create(cylinder, MakeWire(factory, {{30, 7, 9}, {30, 7, 12}}));
  for (const int accuracy : {0, 1}) {
    distance->SetAccuracyMode(accuracy);
    EXPECT_EQ(Run(*distance), 0);
    EXPECT_NEAR(distance->GetDistance(), std::sqrt(900 + 49) - 10, 0.01);
    ZEOMathPoint point, other;
    distance->GetPoints(point, other);
    // Must hold in both directions: with accuracy 1 the point lies on the cylinder, and with
    // accuracy 0 it must not. The wire therefore has to face the inside of a flat facet; opposite
    // a corner of the tessellation, both modes would give the radius 10.
    EXPECT_EQ(std::abs(std::hypot(point.GetX(), point.GetY()) - 10) < 1e-9, accuracy == 1);
    ZEOPoint* points[2];
    distance->GetPoints(points[0], points[1]);
    // This overload hands out point objects instead of coordinates. Only the accurate mode ties
    // the point to the surface.
    EXPECT_EQ(ZEOKVXCast<ZEOPointOnSurface>(points[0]) != nullptr, accuracy == 1);
  }
}

TEST_F(DistanceBodyBody, PointsInsideVolumes) {
  // The inverted cube adds walls that face the void, so the space from -5 to 5 isn't matter.
  Triangles hollow = MakeCube(20).Append(MakeCube(10).Invert());
  // Each case holds the results of three runs: without the containment check, with it, and with
  // signs as well. In "inside", the small cube ends at x = 6 and the wall is at 10, which gives 4,
  // then 0 because it lies in matter, then -4. In "in a void", the gap is 5 - 2 = 3 and stays 3,
  // since the void isn't part of the volume. In "farthest", the corners (10, 10, 10) and (1, 1, 1)
  // are 9 * sqrt(3) apart.
  const struct {
    const char* name;
    Triangles one, two;
    ZEODistanceBodyBodyType type;
    double unchecked, unsignedDistance, signedDistance;
    int dimension;  // of the first support cell in the unsigned case
  } cases[] = {
      {"inside", MakeCube(20), MakeCube(2).Move(5, 0, 0), ZEODistanceMinimum, 4, 0, -4, 3},
      {"beside", MakeCube(20), MakeCube(2).Move(15, 0, 0), ZEODistanceMinimum, 4, 4, 4, 2},
      {"in a void", hollow, MakeCube(2).Move(1, 0, 0), ZEODistanceMinimum, 3, 3, 3, 2},
      {"farthest", MakeCube(20), MakeCube(2), ZEODistanceMaximum, 9 * std::sqrt(3), 9 * std::sqrt(3), -9 * std::sqrt(3),
       0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto distance = Create(MakeBody(factory, c.one), MakeBody(factory, c.two));
    distance->SetDistanceType(c.type);
    EXPECT_EQ(Run(*distance), 0);
    EXPECT_NEAR(distance->GetDistance(), c.unchecked, 0.002);

    // From here on the check stays active, and the signed distance below is switched on in
    // addition to it.
    distance->ActivateVolumeContainmentCheck(1);
    EXPECT_EQ(Run(*distance), 0);
    EXPECT_NEAR(distance->GetDistance(), c.unsignedDistance, 0.002);
    ZEOCell* cells[2];
    ZEOMathPoint points[2];
    distance->GetSupportCells(cells[0], cells[1]);
    distance->GetPoints(points[0], points[1]);
    // For a contained body the support cell is the volume itself, of dimension 3, and no longer
    // the nearest face.
    EXPECT_EQ(cells[0]->GetDimension(), c.dimension);
    // With an unsigned distance of 0 the two points must coincide, so they can't be left over from
    // the search between the surfaces.
    EXPECT_NEAR(points[0].DistanceTo(points[1]), c.unsignedDistance, 0.002);

    distance->ActivateSignedDistance(1);
    EXPECT_EQ(Run(*distance), 0);
    EXPECT_NEAR(distance->GetDistance(), c.signedDistance, 0.002);
  }
}

// Walls divide the solid. The other body may be inside it although the nearest points are elsewhere.
TEST_F(DistanceBodyBody, PartsInsideDividedVolumes) {
  const Row row(factory), exactRow(factory, MakeExactBody);
  // In the cube of 20, the first part is 9 away from the walls, while the second starts at x = 13,
  // only 3 outside the wall at 10. The nearest points thus belong to the outer part, and testing
  // containment there alone would give 3 instead of 0.
  const Triangles two = MakeCube(2).Append(MakeCube(2).Move(14, 0, 0));
  const struct {
    const char* name;
    ZEOBody *one, *two;
    double distance;
    ZEOCell* volume;  // that contains the other body
  } cases[] = {
      {"in the middle volume", row.body, MakeBody(factory, MakeCube(0.1).Move(1.2, 0.5, 0.5)), 0, row.volumes[1]},
      {"the same, exact", exactRow.body, MakeBody(factory, MakeCube(0.1).Move(1.2, 0.5, 0.5)), 0, exactRow.volumes[1]},
      {"one of two parts", MakeBody(factory, MakeCube(20)), MakeBody(factory, two), 0, nullptr},
      {"one of two parts, exact", MakeExactBody(factory, MakeCube(20)), MakeBody(factory, two), 0, nullptr},
      {"over a vertex of a wall", row.body, MakeBody(factory, MakeSphere(1, 2, 4).Move(1, -0.5, -1.5)), std::sqrt(0.5),
       nullptr},
  };
  for (const auto& [name, one, two, expected, volume] : cases) {
    // Containment must be found whichever operand is the outer one.
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(testing::Message() << name << isSwapped);
      const auto distance = isSwapped ? Create(two, one) : Create(one, two);
      distance->ActivateVolumeContainmentCheck(1);
      EXPECT_EQ(Run(*distance), 0);
      EXPECT_NEAR(distance->GetDistance(), expected, 1e-6);
      ZEOMathPoint points[2];
      ZEOCell* cells[2];
      distance->GetPoints(points[0], points[1]);
      distance->GetSupportCells(cells[0], cells[1]);
      EXPECT_NEAR(points[0].DistanceTo(points[1]), expected, 1e-6);
      // The divided body is operand 0, or operand 1 after the swap, so the flag serves as the
      // index of its cell. Cases without a volume skip this test.
      EXPECT_TRUE(!volume || cells[isSwapped] == volume);
    }
  }
}

TEST_F(DistanceBodyBody, CellsAndBodiesCanChange) {
  ZEOBody* near = MakeBody(factory, MakeCube(2));
  ZEOBody* between = MakeBody(factory, MakeCube(2).Move(4, 0, 0));
  ZEOBody* far = MakeBody(factory, MakeCube(2).Move(10, 0, 0));
  const auto distance = Create(near, far);
  // Before the first run the distance is -1, which no unsigned measurement can give.
  EXPECT_EQ(distance->GetDistance(), -1);
  EXPECT_EQ(Run(*distance), 0);
  EXPECT_NEAR(distance->GetDistance(), 8, 1e-12);

  // The face at x = 11, with a repetition and a null entry.
  const ZEOListPtrZEOCell faces = far->GetCells(2);
  ZEOListPtrZEOCell side;
  for (ZEOCell* face : faces) {
    ZEOMathBox box;
    face->GetBoundingBox(box);
    // Only the face at x = 11 has its whole box beyond 10.5, since the faces around it start at x
    // = 9.
    if (box.GetLow().GetX() > 10.5) side = {face, nullptr, face};
  }
  // Counted after a first run, so it includes the objects which that run made. The count must be
  // the same after three more runs, so a run may not leave the results of the one before behind.
  const int nbObjects = factory->GetNbObjects();
  // The empty list leaves all of body 1 in use. Measured from x = 1 to the face at x = 11, the
  // distance is 10 instead of 8.
  distance->SetTargetCells({}, side);
  EXPECT_EQ(Run(*distance), 0);
  EXPECT_NEAR(distance->GetDistance(), 10, 1e-12);

  // Setting the same body again drops the target cells, which brings back the distance 9 - 1 = 8.
  distance->ResetBody2(far);
  EXPECT_EQ(Run(*distance), 0);
  EXPECT_NEAR(distance->GetDistance(), 8, 1e-12);
  distance->ResetBody1(between);
  EXPECT_EQ(Run(*distance), 0);
  EXPECT_NEAR(distance->GetDistance(), 4, 1e-12);
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);

  // Points that the caller has taken aren't removed.
  ZEOPoint* points[2];
  // Asking for the point objects is what changes their ownership; the run after it would otherwise
  // be free to remove them.
  distance->GetPoints(points[0], points[1]);
  EXPECT_EQ(Run(*distance), 0);
  EXPECT_FALSE(points[0]->IsRemoved() || points[1]->IsRemoved());
}

TEST_F(DistanceBodyBody, TakesManyFacesWithACornerAtInfinity) {
  Triangles cube = MakeTiledCube(10, 10, 1);
  // Distances to the faces at this corner aren't finite. They must neither win nor spoil the
  // search, and the faces left near x = 5 still give about 18 - 5 = 13.
  cube.points[7] = {HUGE_VAL, 0, 0};
  ZEOBody* other = MakeBody(factory, MakeTiledCube(4, 10, 1).Move(20, 0, 0));
  const std::unique_ptr<Distance> distance = Create(MakeBody(factory, cube, Kind::Skin), other);
  EXPECT_EQ(distance->Run(), 0);
  EXPECT_NEAR(distance->GetDistance(), 13, 0.5);  // the compiler decides which faces beside the corner count
}

TEST_F(DistanceBodyBody, PreparedOperandsHaveTheBoxOfTheirCells) {
  // The operand gets a reference to the configuration, which is declared first so that it outlives
  // the operand.
  const ZEORef configuration(new ZEOSoftwareConfiguration);
  ZEOQDPolyDistanceBBOperand operand(*factory.Get(), *configuration);
  const ZEOBody* body = MakeBody(factory, MakeCube(2));
  operand.SetListOfOperandCells({body->GetCells(2)[1]});
  ZEOMathBox box, ofFace;
  operand.GetBoundingBox(box);
  // Setting the cells alone doesn't fill the box; that happens in PrepareOperand.
  EXPECT_TRUE(box.IsEmpty());
  ASSERT_EQ(operand.PrepareOperand(), S_OK);
  operand.GetBoundingBox(box);
  body->GetCells(2)[1]->GetBoundingBox(ofFace);
  EXPECT_EQ(box.GetLow().DistanceTo(ofFace.GetLow()) + box.GetHigh().DistanceTo(ofFace.GetHigh()), 0);
}

TEST_F(DistanceBodyBody, WhatIsNotAvailable) {
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  ZEOBody* other = MakeBody(factory, MakeCube(2).Move(0, 0, 10));
  EXPECT_EQ(ZEOCreateQDPolyDistanceBodyBodyOp(factory.Get(), nullptr, cube, nullptr), nullptr);
  EXPECT_EQ(ZEOCreateQDPolyDistanceBodyBodyOp(nullptr, nullptr, cube, cube), nullptr);
  EXPECT_EQ(ZEOCreateQDPolyDistanceBodyBodyOp(factory.Get(), nullptr, cube->GetCells(2), {}), nullptr);

  // Created without the fixture's Create, which would set a mode: the first case needs the type
  // and mode that a new operator starts with. They are read when the table is built, before the
  // loop changes them.
  const std::unique_ptr<Distance> distance(ZEOCreateQDPolyDistanceBodyBodyOp(factory.Get(), nullptr, cube, other));
  const struct {
    ZEODistanceBodyBodyType type;
    ZEODistanceBodyBodyMode mode;
    bool isAvailable;
  } cases[] = {{distance->GetDistanceType(), distance->GetDistanceMode(), false},
               {ZEODistanceMinimum, ZEODistanceGeneral, true},
               {ZEODistanceMinimum, ZEODistanceDirectional, true},
               {ZEODistanceMaximum, ZEODistancePerpendicular, true},
               {ZEODistanceMaximum, ZEODistanceDirectional, false},
               {ZEODistanceMaximum, ZEODistanceGeneral, true},
               {ZEODistanceDeviation, ZEODistanceGeneral, false}};
  comparesRecords = false;  // a record is loaded with the unit direction
  // The direction has neither unit length nor the sense from the first cube to the second. The
  // directional case must still give 8, so neither matters.
  distance->SetReferenceDirection({0, 0, -4});
  for (const auto& c : cases) {
    distance->SetDistanceType(c.type);
    distance->SetDistanceMode(c.mode);
    ZEOUnicodeString text;
    ZEOKVXOutput out(text);
    EXPECT_EQ(distance->CheckInput(out), c.isAvailable ? ZEOKVXOperator::CheckOK : ZEOKVXOperator::CheckError);
    EXPECT_EQ(std::string(text.CStr()).find("Error - Incomplete") == std::string::npos, c.isAvailable);
    try {
      // A refused combination has to leave Run by an exception; if it returned normally, the next
      // line would fail.
      EXPECT_EQ(c.isAvailable ? Run(*distance) : distance->Run(), 0);
      EXPECT_TRUE(c.isAvailable);
      // The cubes reach from -1 to 1 and from 9 to 11 in z. The minimum is 9 - 1 = 8. The maximum
      // is the greatest of the nearest distances, 9 + 1 = 10, and not the distance between the
      // outermost points.
      EXPECT_NEAR(distance->GetDistance(), c.type == ZEODistanceMinimum ? 8 : 10, 0.001);
    } catch (ZEOError* thrown) {
      EXPECT_FALSE(c.isAvailable);
      EXPECT_EQ(thrown->GetMsgId(), "TopOpIntNotImplemented");
      // Errors are thrown as pointers, so whoever catches one has to give it back.
      thrown->Release();
    }
  }

  // No line in this direction meets both bodies.
  distance->SetDistanceType(ZEODistanceMinimum);
  distance->SetDistanceMode(ZEODistanceDirectional);
  distance->SetReferenceDirection({1, 0, 0});
  // An available combination without a result ends with the code 1, not with an exception.
  EXPECT_EQ(distance->Run(), 1);
}

// Records of all versions, written in the format of their time.
TEST_F(DistanceBodyBody, OldRecords) {
  ZEOBody* bodies[] = {MakeBody(factory, MakeCube(2)), MakeBody(factory, MakeCube(2).Move(0, 0, 10))};
  const ZEOListPtrZEOCell faces = bodies[1]->GetCells(2);
  // Writes a record by hand, loads it and returns the distance after a run, or -1 if the loader
  // refuses it. `nbCells` is the number of target cells written and `nbCellsTold` the number that
  // the record claims, so that the two can disagree.
  const auto load = [&](short version, int nbCells, int nbCellsTold) {
    ZEOKVXStream stream;
    int position;
    short word;
    stream.OpenWriteStreamHeader(position, word, 1, "");
    if (version < 4) stream.WriteShort("iVersion", version);
    stream.WriteShort("ZEODistanceType", 2);
    stream.WriteShort("ZEODistanceMode", 2);
    // The fields grew with the versions: these three flags exist from version 2 on, and the
    // accuracy mode from version 3 on.
    for (int i = 0; i < 3 && version >= 2; ++i) stream.WriteBoolean("", i == 1);
    if (version >= 3) stream.WriteBoolean("_AccuracyMode", 0);
    // The last three values are the direction (0, 0, 5), which the loaded operator must return as
    // (0, 0, 1).
    for (const double value : {1, 2, 3, 0, 0, 5}) stream.WriteDouble("", value);
    ZEOListPtrZEOIKVXObject objects = {bodies[0], bodies[1]}, cells;
    for (int i = 1; i <= nbCells; ++i) cells.Append(faces[i]);
    if (version >= 4) {
      // From version 4 on, the cells follow the bodies in one list with a common count, for
      // example 2 + 6 = 8. Older versions write them as a block of their own after the two numbers
      // of cells.
      objects.Append(cells);
      stream.WriteLong("NbTopoAll", objects.Size());
    }
    stream.WriteGeometryK2(objects.Data(), objects.Size(), "");
    stream.WriteLong("NumTgtCells1", 0);
    stream.WriteLong("NumTgtCells2", nbCellsTold);
    if (version < 4 && nbCells > 0) stream.WriteGeometryK2(cells.Data(), cells.Size(), "TargetCells");
    ZEOTopData().Stream(factory.Get(), stream);
    stream.CloseWriteStreamHeader(position, word);
    stream.Rewind();
    const std::unique_ptr<ZEOKVXOperator> loaded(ZEOLoadPolyDistanceBB(stream, 1, version));
    auto* distance = dynamic_cast<Distance*>(loaded.get());
    if (!distance) return -1.0;
    ZEOMathVector direction;
    distance->GetReferenceDirection(direction);
    EXPECT_EQ(direction, ZEOMathVector(0, 0, 1));
    EXPECT_EQ(distance->Run(), 0);
    return distance->GetDistance();
  };
  for (short version = 1; version <= 4; ++version) {
    SCOPED_TRACE(version);
    EXPECT_NEAR(load(version, 0, 0), 8, 1e-12);
    // All six faces of the cube are the same target as the whole body, so the distance stays 8.
    EXPECT_NEAR(load(version, 6, 6), 8, 1e-12);
    // A count above the number of cells written, or a negative one, must make the loader refuse
    // the record.
    EXPECT_EQ(load(version, 2, 3), -1);
    EXPECT_EQ(load(version, 2, -1), -1);
  }
  // A version above the newest known one is refused even though the rest of the record is well
  // formed.
  EXPECT_EQ(load(5, 0, 0), -1);
}
