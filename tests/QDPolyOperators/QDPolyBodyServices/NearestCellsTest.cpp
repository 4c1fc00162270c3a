/*
 * Checks the tools that find the cell of a body nearest to a point or in contact with it. The
 * projection tool keeps the outcome of its last run, from which parameters on the found face or
 * edge are then read. The tree wraps a single cell in a body, and must clean up that body but not
 * one given to it. The partition has to be set up and computed before it is asked for contacts;
 * its tolerance and mode decide between a vertex and an edge.
 */
#include "QDPolyBodyServices/ZEOQDPolyCellBVHTree.h"
#include "QDPolyBodyServices/ZEOQDPolyCellPoint.h"
#include "QDPolyBodyServices/ZEOQDPolyCellsUVPartition.h"
#include "QDPolyBodyServices/ZEOQDPolyMinDistPointBodyTool.h"
#include "ToolKitTest.h"
#include "support/ExactBodies.h"

namespace {

class NearestCells : public ToolKitTest<ZEOQDPolyBasicToolKit> {
 protected:
  ZEORef<ZEOSoftwareConfiguration> configuration{new ZEOSoftwareConfiguration};
};

TEST_F(NearestCells, ProjectionOnBody) {
  // The same cube is made once with polyhedral geometry and once with exact geometry, and the
  // nearest cells must be the same.
  for (const auto make : {support::MakeBody, support::MakeExactBody}) {
    ZEOBody& cube = *make(factory, support::MakeCube(2), support::Kind::Solid);
    const bool isExact = make == support::MakeExactBody;
    const int nbObjects = factory->GetNbObjects();
    ZEOQDPolyMinDistPointBodyTool tool(cube, *configuration);
    ZEOEdge& anyEdge = static_cast<ZEOEdge&>(*cube.GetCells(1)[1]);
    ZEOCrvParam param;
    // There is no parameter to return before the first projection.
    EXPECT_EQ(tool.GetParamOnEdge(anyEdge, param), E_FAIL);

    ZEOCell* cell = nullptr;
    double distance = 0;
    tool.SetMaxDistance(5);
    // The top of the cube is at z = 1, so the point is 3 above a face, within the limit of 5.
    EXPECT_EQ(tool.RunProjection({0.25, 0.5, 4}, cell, &distance), S_OK);
    EXPECT_DOUBLE_EQ(distance, 3);
    const auto* face = ZEOKVXCast<ZEOFace>(cell);
    ASSERT_TRUE(face);
    ZEOSurParam onSurface;
    ZEOPolySurfParam onMesh;
    // Exact faces give a parameter on the surface, polyhedral ones a parameter on the mesh; asking
    // for the other kind fails.
    EXPECT_EQ(tool.GetSurParamOnFace(*face, onSurface), isExact ? S_OK : E_FAIL);
    EXPECT_EQ(tool.GetPolySurfParamOnFace(*face, onMesh), isExact ? E_FAIL : S_OK);

    // Beyond the cube in x and y but not in z, so the nearest place (1, 1, 0.25) is on an edge.
    EXPECT_EQ(tool.RunProjection({3, 2, 0.25}, cell), S_OK);
    const auto* edge = ZEOKVXCast<ZEOEdge>(cell);
    ASSERT_TRUE(edge);
    EXPECT_EQ(tool.GetParamOnEdge(*edge, param), S_OK);
    EXPECT_EQ(param.GetCurve(), edge->GetGeometry());
    EXPECT_EQ(tool.RunProjection({3, 3, 3}, cell), S_OK);
    EXPECT_TRUE(ZEOKVXCast<ZEOVertex>(cell));
    // The last projection ended on a vertex, so the parameter from the run before is no longer
    // available.
    EXPECT_EQ(tool.GetParamOnEdge(*edge, param), E_FAIL);
    // The distance of 8 exceeds the limit of 5.
    EXPECT_EQ(tool.RunProjection({0, 0, 9}, cell), E_FAIL);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

TEST_F(NearestCells, TreeOfCell) {
  // A lone cell isn't removed with the body that was made for its tree.
  ZEOEdge* edge = MakeEdge({{0, 0, 0}, {1, 0, 0}, {3, 0, 0}});
  const int nbObjects = factory->GetNbObjects();
  std::unique_ptr<ZEOQDPolyCellBVHTree> tree(ZEOQDPolyCellBVHTree::New(nullptr, *edge));
  ASSERT_TRUE(tree);
  EXPECT_TRUE(tree->GetMonoCellBody()->IsHolding(*edge));
  EXPECT_EQ(tree->GetBVHTree()->GetBoxes().GetBox().GetHigh().GetX(), 3);
  tree.reset();
  // The body made for the tree goes away with it, so the count returns to its old value while the
  // edge survives.
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  EXPECT_FALSE(edge->IsRemoved());

  ZEOBody* given = kit.CreateBodyFromListOfCells({edge});
  tree.reset(ZEOQDPolyCellBVHTree::New(nullptr, *edge, given, 1));
  EXPECT_EQ(tree->GetMonoCellBody(), given);
  tree.reset();
  EXPECT_FALSE(given->IsRemoved());
  // An edge without geometry gives no tree.
  EXPECT_FALSE(ZEOQDPolyCellBVHTree::New(nullptr, *polyFactory.CreateEdge()));
}

TEST_F(NearestCells, Contacts) {
  const ZEOBody& wire = *support::MakeWire(factory, {{0, 0, 0}, {4, 0, 0}, {10, 0, 0}});
  const ZEOListPtrZEOCell vertices = wire.GetCells(0), edges = wire.GetCells(1);
  // Edges 1 and 2 meet at x = 4, and the length is measured from the start of the edge, so x = 5
  // gives 1 on edge 2. Without the extremity mode, a vertex within the tolerance wins over a
  // nearer edge. With it, the point at 4.05 goes to the edge at 0.05, and an end vertex can be
  // found even when only edges are wanted.
  const struct {
    const char* name;
    short dimension;
    double tolerance;
    bool extremityMode;
    ZEOMathPoint point;
    const ZEOCell* expected;
    double length;  // on the edge
  } cases[] = {
      {"on a vertex", -1, 0.1, false, {4, 0, 0}, vertices[2], 0},
      {"near a vertex", -1, 0.1, false, {4.05, 0, 0}, vertices[2], 0},
      {"on an edge", -1, 0.1, false, {5, 0.05, 0}, edges[2], 1},
      {"no vertices wanted", 1, 0.1, false, {4, 0, 0}, edges[1], 4},
      {"no edges wanted", 0, 0.1, false, {5, 0, 0}, nullptr, 0},
      {"too far", -1, 0.1, false, {5, 0.11, 0}, nullptr, 0},
      {"outside", -1, 0.1, false, {-1, 0, 0}, nullptr, 0},
      {"end of an edge", 1, 0.1, true, {10.05, 0, 0}, vertices[3], 0},
      {"edge nearer than vertex", -1, 0.1, true, {4.05, 0, 0}, edges[2], 0.05},
  };
  for (const auto& [name, dimension, tolerance, extremityMode, point, expected, length] : cases) {
    ZEOQDPolyCellsUVPartition partition(wire, nullptr);
    partition.SetCellDimension(dimension);
    partition.SetTolValue(tolerance, extremityMode);
    // Nothing is found before the computation, which is done once: a second call returns S_FALSE.
    EXPECT_FALSE(partition.RetrieveAContactWith(point));
    EXPECT_EQ(partition.Compute(), S_OK);
    EXPECT_EQ(partition.Compute(), S_FALSE);
    ZEORef<ZEOQDPolyCellPoint> contact;
    EXPECT_EQ(partition.RetrieveAContactWith(*At(point), &contact.Out()), expected != nullptr) << name;
    ASSERT_EQ(contact.Get() != nullptr, expected != nullptr) << name;
    if (!contact) continue;
    EXPECT_EQ(&contact->GetCell(), expected) << name;
    ZEOCrvParam param;
    // Only a contact on an edge has a supporting edge point; for a vertex, the parameter stays 0.
    EXPECT_EQ(contact->GetEdgePointSupport(param) != nullptr, expected->GetDimension() == 1) << name;
    EXPECT_NEAR(param.GetParam(), length, 1e-9) << name;
  }

  ZEOQDPolyCellsUVPartition partition(wire, nullptr);
  partition.SetCellDimension(1);
  partition.Compute();
  EXPECT_EQ(partition.RetrieveVertexInContactWith(ZEOMathPoint(10, 0, 0)), vertices[3]);
  // The point is on the edge, but its nearest end is 1 away.
  EXPECT_FALSE(partition.RetrieveVertexInContactWith(*At({9, 0, 0})));
  EXPECT_EQ(ZEOQDPolyCellsUVPartition(*factory->CreateBody(), nullptr).Compute(), S_FALSE);
}

TEST_F(NearestCells, ContactsAlongALongEdge) {
  ZEOListValZEOMathPoint points;
  for (int x = 0; x <= 50; ++x) points.Append(ZEOMathPoint(x, 0, 0));
  const ZEOEdge& edge = *MakeEdge(points);
  ZEOQDPolyCellsUVPartition partition(edge, nullptr);
  partition.SetCellDimension(1);
  partition.SetTolValue(0.1, 1);
  partition.Compute();
  // The edge has 50 segments of length 1. Steps of 0.5 test the middle of each segment and the
  // points where two segments meet, and the parameter has to grow with x across them all.
  for (double x = 0.5; x < 50; x += 0.5) {
    ZEORef<ZEOQDPolyCellPoint> contact;
    ZEOCrvParam param;
    ASSERT_TRUE(partition.RetrieveAContactWith(ZEOMathPoint(x, 0.05, 0), &contact.Out()));
    ASSERT_EQ(contact->GetEdgePointSupport(param), &edge);
    EXPECT_NEAR(param.GetParam(), x, 1e-9);
  }
  EXPECT_EQ(partition.RetrieveVertexInContactWith(ZEOMathPoint(50.05, 0, 0)), edge.GetEndVertex());
}

TEST_F(NearestCells, ContactAtSeveralPlacesOfAnEdge) {
  ZEOVertex* vertex = At({0, 0, 0});
  // The edge is closed, with the same vertex at both ends.
  ZEOEdge& ring = *MakeEdge({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 0, 0}}, vertex, vertex);
  ZEOQDPolyCellsUVPartition partition(ring, nullptr);
  partition.SetCellDimension(1);
  partition.SetTolValue(0.1, 1);
  ASSERT_EQ(partition.Compute(), S_OK);
  // The point is 0.0625 away from both segments that meet at (4, 0), within the tolerance of 0.1,
  // so one edge is touched at two places at the same distance.
  EXPECT_TRUE(partition.RetrieveAContactWith(ZEOMathPoint(3.9375, 0.0625, 0)));
  EXPECT_EQ(partition.RetrieveVertexInContactWith(ZEOMathPoint(0, 0, 0)), vertex);
}

}  // namespace
