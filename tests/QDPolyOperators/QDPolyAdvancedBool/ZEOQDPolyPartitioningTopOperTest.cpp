#include "public/ZEOQDPolyPartitioningTopOper.h"

#include <algorithm>
#include <functional>
#include <numbers>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"
#include "support/Row.h"

namespace {

using namespace support;

// The middle of a piece without hollows.
ZEOMathPoint GetCentre(const ZEOCell& volume) {
  ZEOMathVector sum;
  const ZEOListPtrZEOCell vertices = volume.GetCells(0);
  for (ZEOCell* vertex : vertices) {
    ZEOMathPoint point;
    static_cast<ZEOVertex*>(vertex)->GetPoint(point);
    sum = sum + (point - ZEOMathPoint());
  }
  return ZEOMathPoint() + sum * (1.0 / vertices.Size());
}

class Partitioning : public OperatorTest {
 protected:
  // A large square. Its oriented normal is the plane's.
  struct Plane {
    ZEOMathPoint point;
    ZEOMathVector normal;
    ZEOBody* body;
  };
  Plane MakePlane(const ZEOMathPoint& point, const ZEOMathVector& axis = {1, 0, 0}, double angle = 0) {
    Triangles square = MakeSquare(40).Move(-20, -20, 0).Turn(axis, angle);
    square.Move(point.GetX(), point.GetY(), point.GetZ());
    const auto& [a, b, c] = square.corners[0];
    return {point, (square.points[c] - square.points[a]) ^ (square.points[b] - square.points[a]),
            MakeBody(factory, square, Kind::Skin)};
  }

  ZEOBody* MakeInfinitePlane(double z) {
    ZEOBody* body = nullptr;
    kit.BuildPlanarBody(*factory->CreatePlane(ZEOMathPlane({0, 0, z}, ZEOMathK)), body);
    return body;
  }

  ZEOQDPolyPartitioningTopOper* Create(ZEOBody* body, const ZEOListPtrZEOBody& dividing) {
    auto* oper = ZEOCreatePolyPartitioningTopOper(factory.Get(), NewTopData(), body, dividing);
    if (oper) oper->EnableResultCellsFiliationInfoRequest();
    return oper;
  }

  ZEOQDPolyExpertToolKit kit{*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr};
};

TEST_F(Partitioning, PiecesKnowWhereTheyComeFrom) {
  const Row row(factory);
  ZEOBody* grid = MakeBody(factory, MakeBox({0, 0, 0}, {4, 4, 4}));
  const Plane flat = MakePlane({0, 0, 0.5}), low = MakePlane({0, 0, 0.25}),
              wall = MakePlane({1, 0, 0}, {0, 1, 0}, std::numbers::pi / 2),
              turned = MakePlane({0, 0, 0.5}, {1, 0, 0}, std::numbers::pi);
  // Across each axis, a little aslant.
  std::vector<Plane> planes;
  for (const ZEOMathVector& axis : {ZEOMathVector(1, 0, 0), ZEOMathVector(0, 1, 0), ZEOMathVector(1, 1, 1)}) {
    const double angle = axis == ZEOMathVector(1, 1, 1) ? 0.1 : std::numbers::pi / 2 + 0.1;
    for (const double x : {1, 2, 3}) planes.push_back(MakePlane({x, x, x}, axis, angle));
  }
  const Plane infinite{{0, 0, 0.5}, {0, 0, 1}, MakeInfinitePlane(0.5)}, beside{{}, {}, MakeInfinitePlane(5)};
  using Oper = ZEOQDPolyPartitioningTopOper;
  const struct {
    const char* name;
    ZEOBody* body;
    std::vector<Plane> planes;
    std::function<void(Oper&)> configure;
    int nbVolumes;
  } cases[] = {
      {"nothing", row.body, {}, nullptr, 3},
      {"all at half height", row.body, {flat}, nullptr, 6},
      {"the same plane turned round", row.body, {turned}, nullptr, 6},
      {"in a common wall", row.body, {wall}, nullptr, 3},
      {"two planes", row.body, {flat, low}, nullptr, 9},
      {"one plane twice", row.body, {flat, turned}, nullptr, 6},
      {"one volume",
       row.body,
       {flat, low},
       [&](Oper& oper) {
         oper.SetListOfSpecCellsToDivide({row.volumes[1], nullptr});
       },
       5},
      {"own planes",
       row.body,
       {},
       [&](Oper& oper) {
         oper.AddCellToDivide(row.volumes[0], {flat.body, nullptr});
         oper.AddCellToDivide(nullptr, {wall.body});
         oper.AddCellToDivide(row.volumes[2], {flat.body, low.body});
       },
       6},
      {"own planes beside common ones",
       row.body,
       {flat},
       [&](Oper& oper) {
         oper.SetListOfSpecCellsToDivide({row.volumes[0]});
         oper.AddCellToDivide(row.volumes[1], {low.body});
       },
       5},
      {"infinite planes", row.body, {infinite, beside}, nullptr, 6},
      {"many planes", grid, planes, nullptr, 64},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    std::vector<Plane> all = test.planes;
    all.insert(all.end(), {flat, low});
    ZEOListPtrZEOBody dividing;
    for (const Plane& plane : test.planes) dividing.Append(plane.body);
    Oper* oper = Create(test.body, dividing);
    ASSERT_TRUE(oper);
    if (test.configure) test.configure(*oper);
    ZEOListPtrZEOCell cells;
    ZEORawCollPV filiations;
    ZEOBody* result = Run(oper, [&] {
      oper->GetResultCellsAndFiliation(cells, filiations);
      for (int i = 1; i <= cells.Size(); ++i) {
        const auto& filiation = *static_cast<ZEOQDPolyPartitioningCellFiliation*>(filiations[i]);
        const ZEOMathPoint centre = GetCentre(*cells[i]);
        ZEOMathBox box;
        ASSERT_TRUE(filiation.sourceCell);
        filiation.sourceCell->GetBoundingBox(box);
        EXPECT_TRUE(box.IsContaining(centre));
        for (int k = 1; k <= filiation.dividingBodies.Size(); ++k) {
          const auto plane = std::ranges::find(all, filiation.dividingBodies[k], &Plane::body);
          EXPECT_EQ(filiation.sides[k], (centre - plane->point) * plane->normal > 0 ? 1 : -1);
        }
      }
    });
    ASSERT_TRUE(result);
    EXPECT_TRUE(kit.IsZEOBodyReady(*result));
    EXPECT_EQ(result->GetCells(3).Size(), test.nbVolumes);
    EXPECT_EQ(cells.Size(), test.nbVolumes);
  }
}

TEST_F(Partitioning, RefusesWhatItCannotDivide) {
  const Row row(factory);
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  ZEOBody* skin = MakeBody(factory, MakeCube(2), Kind::Skin);
  ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {1, 0, 0}});
  ZEOBody* ball = GetResultOf(ZEOPQDTopCreateSolidSphere(factory.Get(), nullptr, {0, 0, 0}, 1));
  ZEOBody* mixed = MakeBody(factory, MakeCube(2));
  mixed->AddDomain(*wire->GetDomain(1));
  const struct {
    const char* name;
    ZEOBody* body;
    ZEOListPtrZEOBody dividing;
    bool isAccepted;
  } cases[] = {
      {"nothing", nullptr, {}, false},
      {"a wire", wire, {}, false},
      {"volumes and wires", mixed, {skin}, false},
      {"volumes by volumes", cube, {cube}, false},
      {"by nothing", cube, {nullptr}, false},
      {"by bodies of several dimensions", cube, {skin, wire}, false},
      {"by a curved surface", cube, {ball}, false},
      {"by a skin", cube, {skin}, true},
      {"without bodies", cube, {}, true},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const std::unique_ptr<ZEOQDPolyPartitioningTopOper> oper(Create(test.body, test.dividing));
    EXPECT_EQ(oper != nullptr, test.isAccepted);
  }
  // Wires divide no volumes.
  EXPECT_FALSE(Run(Create(cube, {wire})));
  EXPECT_EQ(code, E_FAIL);
  // Nor is an edge to be divided.
  auto* oper = Create(cube, {skin});
  oper->SetListOfSpecCellsToDivide({cube->GetCells(1)[1]});
  EXPECT_FALSE(Run(oper));
  EXPECT_EQ(code, E_FAIL);
}

}  // namespace
