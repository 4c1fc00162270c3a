/*
 * Checks how bodies become operands of the wrapping extension: ordinary, exact and infinite ones,
 * and how the observer relates result edges to them. Each preparation returns the number of the
 * operand, or 0 if it is refused, and hands back a polyhedral body and a journal that leads from
 * the cells of the body to polyhedral cells. The tests follow these links and compare
 * orientations. Operands add up in the extension until Clear is called.
 */
#include <gmock/gmock.h>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactOperators.h"
#include "ZEOQDPolyWrappingTest.h"
#include "support/ExactBodies.h"
#include "support/Row.h"

using namespace support;

namespace {

// The members depend on one another in the order of their declaration: ext needs polyFactory,
// which comes from factory. The pointers polyBody and journal are overwritten by each preparation,
// so they refer to the latest operand, or to nothing after a refusal.
class Wrapping : public testing::Test {
 protected:
  Factory factory;
  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
  ZEOQDPolyWrappingTestExt ext{polyFactory};
  ZEOPolyBody* polyBody = nullptr;
  ZEOQDPolyOperBodyJournal* journal = nullptr;
};

}  // namespace

TEST_F(Wrapping, OperandIsFollowedCellByCell) {
  const Row row(factory);
  ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {1, 0, 0}});
  // The first list comes back below as the cells to remove, the second as the cells to keep. The
  // selection is made before the operand is prepared.
  ext.SetSelectedCells({row.sides[0]}, {row.sides[1], row.sides[2]});
  ext.ManageVersioning();
  ZEOListPtrZEOCell fullCells, keep, remove;
  ZEOMapOfPtrToPtr cells;
  EXPECT_EQ(ext.PreparePolyBodyOperand(*row.body, 1, 1, polyBody, journal, &fullCells, &cells), 1u);
  EXPECT_EQ(polyBody->GetNbVolumes(), 3);
  EXPECT_THAT(fullCells, testing::IsSupersetOf({row.faces[1], row.faces[2]}));
  // Checks the way there and back for vertices, edges, faces and volumes: the journal leads from a
  // cell to its polyhedral cell, and the map leads from that one to the same cell.
  for (int dimension = 0; dimension <= 3; ++dimension) {
    for (ZEOCell* cell : row.body->GetCells(dimension)) {
      ASSERT_TRUE(journal->GetPolyOperCellJournal(*cell));
      ZEOPolyCell* polyCell = journal->GetPolyOperCellJournal(*cell)->GetInitialPolyCell();
      EXPECT_EQ(polyCell->GetDimension(), dimension);
      EXPECT_EQ(cells.Get(polyCell), cell);
    }
  }
  journal->HasKeepRemoveCellsSpecification(&keep, &remove);
  EXPECT_THAT(keep, testing::UnorderedElementsAre(row.sides[1], row.sides[2]));
  EXPECT_THAT(remove, testing::ElementsAre(row.sides[0]));
  // Operands are counted from 0 here, although the preparation returned 1 for the same operand and
  // the list of journals is read from 1.
  EXPECT_TRUE(ext.GetObserver().HasKeepRemoveCellsSpecification(0));
  EXPECT_FALSE(ext.GetObserver().HasKeepRemoveCellsSpecification(1)) << "no such operand";

  EXPECT_EQ(ext.PreparePolyBodyOperand(*wire, 0, 1, polyBody, journal), 2u);
  ZEOListPtrZEOBody volumes;
  ext.GetSmartInputVolumicBodies(volumes);
  // The wire is an operand too, but it has no volume and is left out.
  EXPECT_EQ(volumes, ZEOListPtrZEOBody{row.body});

  // A body without cells isn't an operand.
  EXPECT_EQ(ext.PreparePolyBodyOperand(*factory->CreateBody(), 1, 1, polyBody, journal), 0u);
  EXPECT_EQ(polyBody, nullptr);
  EXPECT_EQ(journal, nullptr);
  // The refused body has not taken a number, so the row and the wire are still the two operands.
  EXPECT_EQ(ext.GetObserver().GetNbOperands(), 2);

  const ZEOCell* followed = row.sides[0];
  // The refusal has set the pointer to null, so the journal of the row is fetched from the
  // observer again.
  journal = static_cast<ZEOQDPolyOperBodyJournal*>(ext.GetObserver().GetListOfOperandJournal()[1]);
  EXPECT_TRUE(journal->GetPolyOperCellJournal(*followed));
  ext.Clear();
  EXPECT_EQ(ext.GetObserver().GetNbOperands(), 0);
}

// Exact bodies are tessellated for the algorithm. The journal refers to their own cells.
TEST_F(Wrapping, ExactOperand) {
  ZEOBody* cylinder =
      GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, 0}, {0, 0, 3}, {1, 0, 0}));
  // Counted after the cylinder is made and compared after the preparation: the tessellation must
  // not leave objects in the factory.
  const int nbObjects = factory->GetNbObjects();
  EXPECT_EQ(ext.PreparePolyBodyOperandFromCxBody(*cylinder, 1, 1, polyBody, journal), 1u);
  // Radius 1 and height 3 give a volume of about 9.42. The tolerance is wide because flat
  // triangles stand for the round side.
  EXPECT_NEAR(GetTriangles(*polyBody).GetVolume(), 3 * ZEOPI, 1.0);
  EXPECT_EQ(&journal->GetInitialBody(), cylinder);
  for (int dimension = 0; dimension <= 2; ++dimension) {
    for (const ZEOCell* cell : cylinder->GetCells(dimension)) {
      ASSERT_TRUE(journal->GetPolyOperCellJournal(*cell));
      EXPECT_EQ(journal->GetPolyOperCellJournal(*cell)->GetInitialPolyCell()->GetDimension(), dimension);
    }
  }
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);

  // One face gets a torus as its surface while its edges remain those of the cylinder. The
  // preparation then returns 0 and leaves an error to be fetched from the extension.
  cylinder->GetCells(2)[1]->SetGeometry(factory->CreateTorus(ZEOMathOIJK, 3, 0, 2 * ZEOPI, 1, 0, 2 * ZEOPI));
  EXPECT_EQ(ext.PreparePolyBodyOperandFromCxBody(*cylinder, 1, 1, polyBody, journal), 0u);
  EXPECT_EQ(polyBody, nullptr);
  EXPECT_TRUE(ZEORef(ext.CatchOutputError()));
}

// The first plane lies at z = 0, the second at z = 0.5 in a shell of its own, with either
// orientation. The cube tells the preparation where the planes are needed. Each shell may hold one
// face, so a second face in the same shell makes the preparation fail.
TEST_F(Wrapping, InfinitePlanesAreCutOffAroundTheOther) {
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  const ZEOQDPolyBasicToolKit kit(polyFactory, nullptr);
  for (const short orientation : {1, -1}) {
    ZEOBody *planes = nullptr, *second = nullptr;
    kit.BuildPlanarBody(*factory->CreatePlane(ZEOMathPlane({0, 0, 0}, ZEOMathK)), planes);
    kit.BuildPlanarBody(*factory->CreatePlane(ZEOMathPlane({0, 0, 0.5}, ZEOMathK)), second);
    ZEOShell* shell = factory->CreateShell();
    shell->AddCell(*second->GetCells(2)[1], orientation);
    planes->AddDomain(*shell);

    // The number is not fixed, since the extension is not cleared between the two orientations.
    ASSERT_NE(ext.PrepareInfinitePolyBodyOperand(*planes, *cube, 1, 1, polyBody, journal), 0u);
    EXPECT_EQ(polyBody->GetNbFaces(), 2);
    const Triangles mesh = GetTriangles(*polyBody);
    const auto& [a, b, c] = mesh.corners[1];
    // The cross product of two sides gives the direction in which the triangle faces. It has to
    // point up exactly when the product of the shell's orientation and the factor of the mesh is
    // positive; with a factor of 1 and orientation -1 it points down.
    const ZEOMathVector normal = (mesh.points[b] - mesh.points[a]) ^ (mesh.points[c] - mesh.points[a]);
    EXPECT_EQ(normal.GetZ() > 0, orientation * ext._MeshOriVsSurfacicShell > 0);
    EXPECT_DOUBLE_EQ(mesh.points[a].GetZ(), 0.5);
    const ZEOQDPolyOperCellJournal* ofFace = journal->GetPolyOperCellJournal(*second->GetCells(2)[1]);
    EXPECT_EQ(ofFace->GetInitialPolyCell(), polyBody->GetFace(2));
    EXPECT_EQ(ofFace->GetInitialRelativeOrientation(), orientation * ext._MeshOriVsSurfacicShell);

    // Now the shell has two faces, which is refused.
    shell->AddCell(*cube->GetCells(2)[1], 1);
    EXPECT_EQ(ext.PrepareInfinitePolyBodyOperand(*planes, *cube, 1, 1, polyBody, journal), 0u) << "two faces";
    EXPECT_EQ(polyBody, nullptr);
  }
}

// With orientation 1 the wire follows the edge along -x, so the piece that is cut out starts at a
// positive x. With -1 the wire runs along +x and the start is negative. The journal holds the
// orientation in the wire, not that of the line in the edge.
TEST_F(Wrapping, InfiniteLineRunsAsItsWire) {
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  for (const short orientation : {1, -1}) {
    ZEOEdge* edge = factory->CreateEdge();
    // It runs along -x.
    edge->SetGeometry(factory->CreateLine({0, 0, 0}, ZEOMathDirection(1, 0, 0)), -1);
    ZEOWire* wire = factory->CreateWire();
    wire->AddCell(*edge, orientation);
    ZEOBody* line = factory->CreateBody();
    line->AddDomain(*wire);

    ASSERT_NE(ext.PrepareInfiniteLinearPolyBodyOperand(*line, *cube, 1, 1, polyBody, journal), 0u);
    ZEOMathPoint start;
    ZEOPolyVertexPointIterator(polyBody->GetEdge(1)->GetStartVertex()).GetPoint()->GetPosition(start);
    EXPECT_EQ(start.GetX() > 0, orientation > 0);
    EXPECT_EQ(journal->GetPolyOperCellJournal(*edge)->GetInitialRelativeOrientation(), orientation);
  }
}

// Plays four edges with different sources. The first comes from one face and is in neither list.
// The second, from two faces of one operand, and the third, from a face of each, count as
// connecting. The fourth has no source and is an orphan.
TEST_F(Wrapping, CellsThatConnectCheckedOperands) {
  ZEOBody* cubes[2] = {MakeBody(factory, MakeCube(2)), MakeBody(factory, MakeCube(1))};
  ZEOPolyBody* operands[2];
  for (int i : {0, 1}) ext.PreparePolyBodyOperand(*cubes[i], 1, 1, operands[i], journal);
  ext._Observer.SetCheckConnectivity(1);
  // The first cube is checked, the second is not. That is why the connected cells further down are
  // faces 1 and 2 of the first cube, although a face of the second is a source as well.
  ext._Observer.AppendOperandToCheck(1);

  // For each edge of the result: the faces from which it comes, by operand and number.
  const ZEORef<ZEOPolyBody> result = MakePolyBody(MakeCube(2));
  const std::vector<std::pair<int, int>> sources[] = {{{0, 1}}, {{0, 1}, {0, 2}}, {{0, 1}, {1, 1}}, {}};
  for (int i = 0; i < 4; ++i) {
    ZEOPolyBodyOperandCellIterator iterator;
    // The pairs count operands from 0 and faces from 1. The iterator expects operands from 1,
    // hence the addition.
    for (const auto& [operand, face] : sources[i]) {
      iterator.Append(operand + 1, operands[operand], operands[operand]->GetFace(face), 0);
    }
    ext._Observer.EndEdge(result->GetEdge(i + 1), &iterator);
  }
  EXPECT_EQ(ext.GetObserver().GetListOfOrphanPolyCells(), ZEORawCollPV{result->GetEdge(4)});
  EXPECT_EQ(ext.GetObserver().GetBothOperandImageCells(), (ZEORawCollPV{result->GetEdge(2), result->GetEdge(3)}));

  ZEOListPtrZEOCell images, connected;
  EXPECT_EQ(ext.GetObserver().GetListOfConnectedCells(images, connected), S_OK);
  const ZEOListPtrZEOCell faces = cubes[0]->GetCells(2);
  EXPECT_EQ(connected, (ZEOListPtrZEOCell{faces[1], faces[2]}));
  // After a reset there is nothing to tell, which the call answers with S_FALSE instead of S_OK.
  ext._Observer.Reset();
  EXPECT_EQ(ext.GetObserver().GetListOfConnectedCells(images, connected), S_FALSE);
}
