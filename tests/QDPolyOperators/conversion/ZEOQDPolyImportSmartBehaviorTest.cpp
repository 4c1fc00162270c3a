/*
 * Checks how an import finds out which cells of the operands it may use again. The behavior is
 * first told which polyhedral cells came from which original cells, and which of them were
 * touched. After that it is asked for reusable cells or tangents, or it is given to an importer as
 * its customizer. A new association is needed whenever the body or the knowledge changes.
 */
#include "conversion/ZEOQDPolyImportSmartBehavior.h"

#include <gmock/gmock.h>

#include <memory>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "conversion/ZEOQDPolyBodyPrivateAdapter.h"
#include "conversion/ZEOQDPolyBodyPrivateImporter.h"
#include "support/Bodies.h"

using namespace testing;
using namespace support;

namespace {

// All cells of a body except its volumes, as journals list them.
struct Cells {
  // Each step of the iterator adds one entry to each of the three lists, so an index stands for
  // the same pair of cells in all of them. The adapter has to run before its cells can be
  // iterated.
  explicit Cells(ZEOBody* body) {
    const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(body, nullptr));
    adapter->Run(polyBody.Out(), 0);
    for (ZEOQDPolyBodyPrivateAdapter::Iterator it(*adapter, -1); !it.End(); ++it) {
      short orientation;
      it.GetImageOrientationVsSource(orientation);
      polyCells.Append(it.GetImage());
      cells.Append(it.GetSource());
      orientations.Append(orientation);
    }
  }

  // Keeps the polyhedral cells alive, to which polyCells only has untyped pointers. Copies of this
  // struct share the body.
  ZEORef<ZEOPolyBody> polyBody;
  ZEORawCollPV polyCells;
  ZEOListPtrZEOCell cells;
  ZEORawCollint orientations;
};

}  // namespace

TEST(ZEOQDPolyImportSmartBehavior, OffersOnlyWhatIsComplete) {
  Factory factory;
  const Cells cube(MakeBody(factory, MakeCube(2)));
  ZEOPolyVertex* corner = cube.polyBody->GetVertex(1);
  const struct {
    const char* name;
    int smartLevel;
    ZEORawCollPV touched;
    ZEOCell* secondOriginal;  // of the corner
    // Indexed by dimension: vertices, edges, faces. A corner that can't be used again also takes
    // its 3 edges and 3 faces with it, which leaves 8 - 1, 12 - 3 and 6 - 3.
    std::vector<int> nbOffered;
  } cases[] = {
      {"all", 2, {}, nullptr, {8, 12, 6}},
      {"touched corner", 2, {corner}, nullptr, {7, 9, 3}},
      {"touched corner at a level that doesn't ask", 1, {corner}, nullptr, {8, 12, 6}},
      {"corner of two operands", 2, {}, cube.cells[1], {8, 12, 6}},
      {"corner from two vertices", 2, {}, cube.cells[2], {7, 9, 3}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    // A copy, so that the extra entry of one case doesn't get into the next.
    Cells told = cube;
    // Tells a second original for the corner. Naming cells[1] must change nothing, while cells[2]
    // makes the origin ambiguous, so the corner counts as changed.
    if (test.secondOriginal) {
      told.polyCells.Append(corner);
      told.cells.Append(test.secondOriginal);
      told.orientations.Append(2);
    }
    ZEOQDPolyImportSmartBehavior behavior({});
    behavior.SetSmartLevel(test.smartLevel);
    ASSERT_EQ(behavior.AssociatePolyCellsToExistingCells(told.polyCells, told.cells, told.orientations, test.touched),
              S_OK);
    std::vector<int> nbOffered(3);
    for (int i = 1; i <= cube.polyCells.Size(); ++i) {
      ZEOPolyCell& polyCell = *static_cast<ZEOPolyCell*>(cube.polyCells[i]);
      const ZEOCell* offered = behavior.RetrieveUntouchedCellToReuse(polyCell);
      // Null means that the importer would have to make a new cell.
      if (!offered) continue;
      EXPECT_EQ(offered, cube.cells[i]);
      ++nbOffered[polyCell.GetDimension()];
    }
    EXPECT_EQ(nbOffered, test.nbOffered);
  }
}

// A new vertex must not get into the face of an operand.
TEST(ZEOQDPolyImportSmartBehavior, OffersNoFaceThatGainedACell) {
  Factory factory;
  const Cells sphere(MakeBody(factory, MakeSphere(1, 4, 4)));
  ZEOPolyFace& polyFace = *sphere.polyBody->GetFace(1);
  ZEOQDPolyImportSmartBehavior behavior({});
  behavior.AssociatePolyCellsToExistingCells(sphere.polyCells, sphere.cells, sphere.orientations, {});
  // Shows that the face is offered as long as it is unchanged, so the refusal below can only come
  // from the new vertex.
  EXPECT_TRUE(behavior.RetrieveUntouchedCellToReuse(polyFace));

  const ZEORef point(ZEOPolySurfaceVertex::New(polyFace.GetSurface()->GetMesh(), 1));
  // Puts a vertex into the face for which no original is told. The lists stay as they were, so
  // only a look at the face itself can reveal it.
  sphere.polyBody->MakeFaceVertex(&polyFace, point.Get());
  // The answer belongs to the state at the last association, so the same lists are told again
  // after the change.
  behavior.AssociatePolyCellsToExistingCells(sphere.polyCells, sphere.cells, sphere.orientations, {});
  EXPECT_FALSE(behavior.RetrieveUntouchedCellToReuse(polyFace));
}

namespace {

// Gets its knowledge from the test instead of journals.
struct Informed : ZEOQDPolyImportSmartBehavior {
  Informed() : ZEOQDPolyImportSmartBehavior({}) {}
  // Does nothing, so what the test has told before the run stays in place.
  void Initialize() override {}
};

}  // namespace

TEST(ZEOQDPolyImportSmartBehavior, UntouchedLumpsStay) {
  Factory factory;
  // The first lump is a cube of volume 8. The second is a cube of 64 with a void of 8, moved away
  // from the first.
  ZEOBody* body = MakeBody(factory, MakeCube(2).Append(MakeCube(4).Move(5, 0, 0)).Append(MakeCube(2).Move(5, 0, 0)));
  const Cells cells(body);
  for (const bool isTouched : {false, true}) {
    Informed behavior;
    behavior.SetSmartLevel(2);
    behavior.SetBodiesForSmartVolumeManagement({body});
    ZEORawCollPV touched;
    // This vertex belongs to the first lump, so only that lump has to be made anew.
    if (isTouched) touched.Append(cells.polyBody->GetVertex(1));
    behavior.AssociatePolyCellsToExistingCells(cells.polyCells, cells.cells, cells.orientations, touched);
    ZEOQDPolyBodyPrivateImporter importer(*cells.polyBody, *ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr,
                                          &behavior, 0);
    const int nbObjects = factory->GetNbObjects();
    ZEOBody* result = nullptr;
    ASSERT_EQ(importer.Run(result), S_OK);
    EXPECT_NEAR(GetTriangles(*result).GetVolume(), 8 + 64 - 8, 1e-12);
    // Compares pointers: an untouched lump is not copied but is itself a domain of the result.
    EXPECT_EQ(result->GetDomain(1) == body->GetDomain(1), !isTouched);
    EXPECT_EQ(result->GetDomain(2), body->GetDomain(2));
    const int nbMade = factory->GetNbObjects() - nbObjects;
    // Without touched cells, both lumps are used again and the one new object is the body.
    EXPECT_EQ(nbMade == 1, !isTouched) << nbMade << " objects where the body alone may be new";
  }
}

TEST(ZEOQDPolyImportSmartBehavior, CutEdgesKeepTangentsAtOldEnds) {
  Factory factory;
  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
  auto* edge = static_cast<ZEOEdge*>(MakeWire(factory, {{0, 0, 0}, {4, 0, 0}})->GetDomain(1)->GetCell(1));
  const ZEORef line(ZEOPolyCreatePolyLine(ZEOListValZEOMathPoint{{0, 0, 0}, {4, 0, 0}}));
  // The tangents J and K are not along the line, whose direction is I. Each tangent in the answers
  // thus shows where it was taken from.
  edge->SetGeometry(polyFactory.CreateCurve(*line, ZEOMathJ, ZEOMathK));
  ZEOVertex *first = edge->GetStartVertex(), *last = edge->GetEndVertex(), *cut = factory->CreateVertex();

  const ZEORef<ZEOPolyBody> polyBody = MakePolyWire({{0, 0, 0}, {1, 0, 0}});
  ZEOPolyEdge& piece = *polyBody->GetEdge(1);
  const ZEORef polyCurve(ZEOPolyCreatePolyLine(ZEOListValZEOMathPoint{{0, 0, 0}, {1, 0, 0}}));
  ZEOQDPolyImportSmartBehavior behavior({});
  ZEOMathVector start, end;
  // Nothing has been told about the piece yet, so there is no original to take tangents from.
  EXPECT_FALSE(behavior.RetrieveTangentsAtEdgeExtremities(piece, *polyCurve, first, cut, start, end));
  behavior.AssociatePolyEdgesToOriginalCells({&piece}, {edge});
  // An end at an old vertex gets the tangent of the original, an end at the cut that of the piece,
  // which is I. If the piece runs against the original, the old tangent is reversed: from last to
  // cut it starts with -K.
  const struct {
    ZEOVertex *from, *to;
    ZEOMathVector start, end;
  } cases[] = {
      {first, cut, ZEOMathJ, ZEOMathI},
      {cut, last, ZEOMathI, ZEOMathK},
      {last, cut, -ZEOMathK, ZEOMathI},  // against the original
      {cut, first, ZEOMathI, -ZEOMathJ},
  };
  for (const auto& test : cases) {
    ASSERT_TRUE(behavior.RetrieveTangentsAtEdgeExtremities(piece, *polyCurve, test.from, test.to, start, end));
    EXPECT_EQ(start, test.start);
    EXPECT_EQ(end, test.end);
  }
  // With two new ends there is nothing to keep from the original.
  EXPECT_FALSE(behavior.RetrieveTangentsAtEdgeExtremities(piece, *polyCurve, cut, cut, start, end));

  // A closed original has two tangents at its vertex. A piece gets that of its own side.
  const ZEORef ring(ZEOPolyCreatePolyLine(ZEOListValZEOMathPoint{{0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {0, 0, 0}}));
  const ZEOMathVector leaving(0.8, 0.6, 0);
  // The ring begins and ends in the same point, so the vertex alone no longer tells which end is
  // meant.
  edge->SetGeometry(polyFactory.CreateCurve(*ring, leaving, leaving));
  edge->SetVertex(*first, -1);
  ASSERT_TRUE(behavior.RetrieveTangentsAtEdgeExtremities(piece, *polyCurve, first, cut, start, end));
  // Both are unit vectors, so 1 means the same direction. The reversed tangent of the other end
  // would give -1.
  EXPECT_NEAR(start * leaving, 1, 1e-12);

  // Two entries make the origin of the piece unclear, even though both name the same edge.
  behavior.AssociatePolyEdgesToOriginalCells({&piece, &piece}, {edge, edge});
  EXPECT_FALSE(behavior.RetrieveTangentsAtEdgeExtremities(piece, *polyCurve, first, cut, start, end))
      << "two originals";
}
