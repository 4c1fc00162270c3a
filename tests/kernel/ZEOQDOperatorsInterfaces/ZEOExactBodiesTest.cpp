/*
 * Operators that make or analyse bodies are run here on small inputs whose answers can be worked
 * out by hand. A creation function makes the operator, and GetResultOf() gets the body from it. A
 * null body is an expected answer too: it stands for invalid input as well as for a search that
 * finds nothing.
 */
#include "ZEOQDOperatorsInterfaces/ZEOExactBodies.h"

#include <gmock/gmock.h>

#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "ZEOQDPolyObjects/ZEOQDPolyCheckUp.h"
#include "support/ExactBodies.h"

using namespace testing;
using namespace support;

// Solids are valid and have the expected cells, and the journal explains each face. Invalid input gives no result.
TEST(ZEOExactSolids, MakeValidBodies) {
  Factory factory;
  const ZEOMathPoint o(0, 0, 0), x(2, 0, 0), y(0, 3, 0), z(0, 0, 4);
  ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
  ZEOTopData topData(nullptr, journal.Get());
  ZEOPlane* plane = factory->CreatePlane(ZEOMathPlane(o, ZEOMathVector(1, 1, 1)));
  // Near 1e30 neighbouring doubles are about 1.4e14 apart, so a skin a few units wide shrinks to
  // nothing there.
  ZEOPlane* farPlane = factory->CreatePlane(ZEOMathPlane({1e30, 0, 0}, ZEOMathVector(1, 1, 1)));
  // The counts of the solids fit Euler's formula, vertices - edges + faces = 2: 8 - 12 + 6, 4 - 6
  // + 4 and 2 - 2 + 2. The bounds of a skin come in pairs; 5, 1 shows that a pair may run
  // downwards, while 1, 1 leaves no width.
  const struct {
    const char* name;
    ZEOIPQDTopOperator* maker;
    std::vector<int> nbCells;  // vertices, edges, faces, volumes; empty if there is no result
  } cases[] = {
      {"cuboid", ZEOPQDCreateSolidCuboid(factory.Get(), &topData, o, x, y, z), {8, 12, 6, 1}},
      {"cylinder", ZEOPQDTopCreateSolidCylinder(factory.Get(), &topData, o, z, x), {4, 6, 4, 1}},
      {"sphere", ZEOPQDTopCreateSolidSphere(factory.Get(), &topData, x, 3), {2, 2, 2, 1}},
      {"skin", ZEOPQDCreateSkin(factory.Get(), &topData, plane, {5, 1, -1, 2}), {4, 4, 1, 0}},
      {"flat cuboid", ZEOPQDCreateSolidCuboid(factory.Get(), nullptr, o, x, y, {1, 1, 0}), {}},
      {"cylinder without height", ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, o, o, x), {}},
      {"cylinder without radius", ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, o, z, {0, 0, 1}), {}},
      {"sphere without radius", ZEOPQDTopCreateSolidSphere(factory.Get(), nullptr, o, 0), {}},
      {"skin without width", ZEOPQDCreateSkin(factory.Get(), nullptr, plane, {1, 1, -1, 2}), {}},
      {"skin too far away", ZEOPQDCreateSkin(factory.Get(), nullptr, farPlane, {1, 5, -1, 2}), {}},
      {"endless cuboid", ZEOPQDCreateSolidCuboid(factory.Get(), nullptr, o, x, y, {0, 0, INFINITY}), {}},
      {"cylinder without place", ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {NAN, 0, 0}, z, x), {}},
      {"sphere without place", ZEOPQDTopCreateSolidSphere(factory.Get(), nullptr, {NAN, 0, 0}, 3), {}},
  };
  for (const auto& test : cases) {
    ZEOBody* body = GetResultOf(test.maker);
    ASSERT_EQ(body != nullptr, !test.nbCells.empty()) << test.name;
    for (int dimension = 0; body && dimension <= 3; ++dimension) {
      const ZEOListPtrZEOCell cells = body->GetCells(dimension);
      EXPECT_EQ(cells.Size(), test.nbCells[dimension]) << test.name;
      // The creation of faces must be in the journal, and that of vertices, edges and volumes must
      // not.
      for (const ZEOCell* cell : cells) EXPECT_EQ(journal->TrackObjectCreation(cell), dimension == 2) << test.name;
    }
    if (body) {
      EXPECT_EQ(ZEOQDPolyCheckUp::CheckTopo(body), S_OK) << test.name;
    }
  }
}

TEST(ZEOExactBodies, CloseNeedsAnOuterShell) {
  Factory factory;
  const Triangles cube = MakeCube(4);
  // A second shell is accepted as a void only inside the first: 64 - 8 = 56. The cube in the hole
  // of the torus lies within the box of the torus but not within the torus itself, so comparing
  // boxes would not be enough.
  const struct {
    const char* name;
    Triangles boundary;
    double volume;  // 0 if there is no result
  } cases[] = {
      {"one shell", cube, 64},
      {"with a void", Triangles(cube).Append(MakeCube(2).Invert()), 56},
      {"side by side", Triangles(cube).Append(MakeCube(4).Move(9, 0, 0)), 0},
      {"side by side, in one box", MakeTorus(3, 1, 8, 8).Append(MakeCube(1)), 0},
      {"inside out", Triangles(cube).Invert(), 0},
      {"open", MakeSquare(2), 0},
  };
  for (const auto& test : cases) {
    for (ZEOBody* shells :
         {MakeExactBody(factory, test.boundary, Kind::Skin), MakeBody(factory, test.boundary, Kind::Skin)}) {
      ZEOBody* solid = GetResultOf(ZEOPQDCreateCloseOperator(factory.Get(), nullptr, shells));
      ASSERT_EQ(solid != nullptr, test.volume > 0) << test.name;
      if (solid) {
        // An outer shell and its void bound the same volume, so there is one cell even with two
        // shells.
        EXPECT_EQ(solid->GetDomain(1)->GetNbCells(), 1) << test.name;
        EXPECT_DOUBLE_EQ(Tessellate(*solid, 0.01).GetVolume(), test.volume) << test.name;
      }
    }
  }
}

TEST(ZEOExactBodies, BoundaryIsTheFreeBorder) {
  Factory factory;
  const ZEOBody* border = GetResultOf(ZEOPQDCreateTopBoundary(
      factory.Get(), nullptr, MakeExactBody(factory, MakeSquare(3, 3, 1), Kind::Skin), nullptr, nullptr, 0));
  ASSERT_TRUE(border && border->GetNbDomains() == 1);
  const auto* wire = ZEOKVXCast<ZEOWire>(border->GetDomain(1));
  // Each of the four sides has three edges; the edges between two faces don't belong to the
  // border.
  EXPECT_EQ(wire->GetNbEdges(), 12);
  EXPECT_TRUE(wire->IsClosed());
  // In a closed cube each edge lies between two faces, so there is no border and no result.
  EXPECT_FALSE(GetResultOf(
      ZEOPQDCreateTopBoundary(factory.Get(), nullptr, MakeExactBody(factory, MakeCube(1)), nullptr, nullptr, 0)));
}

TEST(ZEOExactBodies, ThinFacesAreTold) {
  Factory factory;
  ZEOPlane* plane = factory->CreatePlane(ZEOMathPlane());
  ZEOBody* strip = GetResultOf(ZEOPQDCreateSkin(factory.Get(), nullptr, plane, {0, 1, 0, 20}));
  // The strip is 1 wide and 20 long. The limit lies between 0.4 and 0.6, around half the width; it
  // isn't the width itself, since 0.6 is already enough.
  for (const auto& [gapSize, isThin] : {std::pair(0.4, false), std::pair(0.6, true)}) {
    const ZEOBody* thin = GetResultOf(ZEOPQDCreateThinFaceAnalyzerOpe(factory.Get(), nullptr, strip, gapSize));
    EXPECT_EQ(thin != nullptr, isThin) << gapSize;
  }
}
