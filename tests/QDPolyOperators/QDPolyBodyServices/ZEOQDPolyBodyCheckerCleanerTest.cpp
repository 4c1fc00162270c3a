/*
 * Tests the operator that checks a body and makes a healed one if it finds errors. Flawed bodies
 * are built from meshes or cell by cell and run through the shared fixture. Then the result is
 * compared with what a separate checker, the journal, the volume or the triangles say. A sound
 * body in good order gives no result and S_FALSE, and one that can't be healed gives E_FAIL.
 * ChecksFirst drives the operator by hand, because it needs two runs of the same one.
 */
#include "public/ZEOQDPolyBodyCheckerCleanerTopOper.h"

#include "QDPolyBodyServices/ZEOQDPolyCounterparts.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "public/ZEOQDPolyBodyChecker.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"
#include "support/Origins.h"
#include "support/Row.h"

using namespace testing;
using namespace support;

namespace {

using Cleaner = ZEOQDPolyBodyCheckerCleanerTopOper;

class CheckerCleaner : public OperatorTest {
 protected:
  // Gives null for an exact body, as the end of LeavesValidBodies expects.
  Cleaner* Create(ZEOBody* body) { return ZEOCreatePolyBodyCheckerCleanerTopOper(factory.Get(), NewTopData(), body); }
  // Asks the checker operator, so that the cleaner isn't judged by its own report.
  bool IsValid(ZEOBody* body) {
    const std::unique_ptr<ZEOQDPolyBodyChecker> checker(ZEOCreateQDPolyBodyChecker(factory.Get(), nullptr, body));
    return checker->Run() == 0;
  }
};

}  // namespace

TEST_F(CheckerCleaner, LeavesValidBodies) {
  for (ZEOBody* body : {MakeBody(factory, MakeCube(2)), MakeWire(factory, {{0, 0, 0}, {1, 0, 0}}),
                        ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateBody()}) {
    // The same count after the run shows that the operator leaves no objects behind in the
    // factory.
    const int nbObjects = factory->GetNbObjects();
    EXPECT_EQ(Run(Create(body)), nullptr);
    EXPECT_EQ(code, S_FALSE);
    EXPECT_FALSE(error);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
  EXPECT_EQ(Create(MakeExactBody(factory, MakeCube(1))), nullptr);
}

// The journal leads from each face to its pieces, and has no items for faces that stay.
TEST_F(CheckerCleaner, HealsCrossingFaces) {
  ZEOBody* body = MakeBody(factory, MakeCube(2).Append(MakeCube(2).Move(1, 1, 1)));
  ASSERT_FALSE(IsValid(body));
  ZEOBody* result = Run(Create(body));
  ASSERT_TRUE(result);
  EXPECT_TRUE(IsValid(result));
  const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> mass(
      ZEOCreatePolyMassProperties3DGeoOper(factory.Get(), nullptr, result));
  // Each cube has a volume of 2 x 2 x 2 = 8. The move by 1 along each axis leaves a common cube of
  // 1 x 1 x 1 that must count only once: 15.
  EXPECT_NEAR(mass->GetVolume(), 8 + 8 - 1, 1e-9);
  ExpectOrigins(*journal, {body}, *result);
  for (const ZEOCell* face : body->GetCells(2)) {
    // With OrItself, a face without an item in the journal is its own image, so cut and uncut
    // faces can be tested alike.
    const ZEOListPtrZEOGeometry images = journal->GetLasts(*face, ZEOKVXJournal::OrItself);
    EXPECT_GE(images.Size(), 1);
    for (ZEOGeometry* image : images) EXPECT_TRUE(result->IsHolding(static_cast<ZEOTopology&>(*image)));
  }
}

TEST_F(CheckerCleaner, TellsOfCellsThatItDrops) {
  ZEOBody* body = MakeBody(factory, MakeSquare(2).Append(MakeSquare(2).Turn(ZEOMathI, 1).Move(0, 1, -1)), Kind::Skin);
  // This face has neither a surface nor a border, so the result can't keep it.
  ZEOFace* empty = ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateFace();
  body->GetDomain(1)->AddCell(*empty, 1);
  const ZEOBody* result = Run(Create(body));
  ASSERT_TRUE(result);
  EXPECT_FALSE(result->IsHolding(*empty));
  const std::vector<Item> items = GetItems();
  // It isn't enough that the face is gone: a Deletion item must have it among its firsts. Locate
  // gives 0 for a face that isn't in the list.
  EXPECT_TRUE(std::ranges::any_of(items, [empty](const Item& item) {
    return item.type == ZEOKVXJournal::Deletion && item.firsts.Locate(empty) != 0;
  }));
}

// The first run doesn't clean, and reports the errors. Then the same operator heals the body.
TEST_F(CheckerCleaner, ChecksFirst) {
  ZEOBody* body = MakeBody(factory, MakeCube(2).Append(MakeCube(2).Move(1, 1, 1)));
  // Counted before the operator exists, for the comparison at the end of the test.
  const int nbObjects = factory->GetNbObjects();
  std::unique_ptr<Cleaner> cleaner(Create(body));
  cleaner->DoCleaner(0);
  ZEOBody* result = nullptr;
  EXPECT_EQ(cleaner->RunAndGetResult(result, error.Out()), E_FAIL);
  EXPECT_EQ(error->GetMsgId(), ZEOString("QDPolyInPolyBodyCheckerCleaner_ERR_9209"));
  ZEOListPtrZEOQDPolyAnomaly errors;
  cleaner->GetErrors(errors);
  EXPECT_GT(errors.Size(), 0);
  ZEOQDPolyAnomaly::ReleaseList(errors);

  ZEOMapOfPtrToPtr cells, polyCells;
  const ZEOCell* face = body->GetCells(2)[1];
  // Asks the operator for fresh maps at each call, counts the polyhedral cells listed for the
  // face, and removes the lists again, so that the next call starts with empty maps. A face
  // without a list counts as 0.
  const auto countImages = [&] {
    cleaner->GetMapsOfCellsToListOfCells(cells, polyCells);
    const auto* images = static_cast<ZEOListPtrZEOPolyCell*>(cells.Get(face));
    const int count = images ? images->Size() : 0;
    ZEOQDPolyCounterparts::RemoveAll(polyCells, cells);
    return count;
  };
  // Nothing is cut by a run that only checks, so the face still has one image and there is no
  // output. After healing it may be in several pieces, hence the "at least" below.
  EXPECT_EQ(countImages(), 1);
  EXPECT_EQ(cleaner->GetGeoPolyBodyOutput(), nullptr);

  cleaner->DoCleaner(1);
  ASSERT_EQ(cleaner->RunAndGetResult(result, error.Out()), S_OK);
  EXPECT_TRUE(IsValid(result));
  cleaner->GetErrors(errors);
  EXPECT_EQ(errors.Size(), 0);
  EXPECT_GE(countImages(), 1);

  // An object that the caller requested isn't removed with the operator.
  ZEOGeoPolyBody* operand = cleaner->GetGeoPolyBodyOperand();
  EXPECT_EQ(cleaner->GetGeoPolyBodyOperand(), operand);
  cleaner.reset();
  EXPECT_FALSE(operand->IsRemoved());
  // The operand and the result are now the caller's. Once both are removed, the factory must be
  // back at its first count, so the operator has taken everything else with it.
  factory->Remove(operand);
  factory->Remove(result);
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);
}

// Volumes with common faces are put into one lump. Their cells stay.
TEST_F(CheckerCleaner, PutsCellsIntoNewDomains) {
  const Row row(factory);
  ZEOBody* apart = ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateBody();
  for (ZEOVolume* volume : row.volumes) {
    // Each volume gets a lump of its own, although neighbours share a wall.
    ZEOLump* lump = ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateLump();
    lump->AddCell(*volume, 1);
    apart->AddDomain(*lump);
  }
  Cleaner* cleaner = Create(apart);
  // The new domains don't depend on cleaning. Unlike in ChecksFirst, the cells have no errors, so
  // the run succeeds with this setting.
  cleaner->DoCleaner(0);
  const ZEOBody* result = Run(cleaner);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_EQ(result->GetCells(3), apart->GetCells(3));
}

// Whichever way the faces of a box are oriented, they make one closed skin.
TEST_F(CheckerCleaner, TurnsFacesToAgree) {
  ZEOShell* shell = factory->CreateShell();
  for (ZEOCell* face : MakeBody(factory, MakeCube(2))->GetCells(2)) {
    // The number of cells is read before the face is added: with 1 and 4 faces in the shell, the
    // orientation is -1. So the second and the fifth of the six faces are turned.
    shell->AddCell(*face, shell->GetNbCells() % 3 == 1 ? -1 : 1);
  }
  ZEOBody* body = factory->CreateBody();
  body->AddDomain(*shell);
  const ZEOBody* result = Run(Create(body));
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_TRUE(GetTriangles(*result).IsClosed());
}

// A solid without a lid can't be healed, but its faces can become a skin. A lid that is a little above the other faces
// is moved down if the sag allows such a deviation.
TEST_F(CheckerCleaner, HealsOpenSolids) {
  constexpr int NoLid = 0;
  const struct {
    const char* name;
    double height;
    double sag;
    bool isSolidRemoved;
    int dimension;  // 0 for an error
  } cases[] = {
      {"open", NoLid, 0, false, 0},
      {"open, may become a skin", NoLid, 0, true, 2},
      {"crack", 0.004, 0, false, 0},
      {"crack, small sag", 0.004, 0.002, false, 0},
      {"crack within the sag", 0.004, 0.01, false, 3},
  };
  for (const auto& [name, height, sag, isSolidRemoved, dimension] : cases) {
    SCOPED_TRACE(name);
    ZEOShell& shell = *factory->CreateShell();
    const Triangles box = MakeCube(2);
    // The first box gives the bottom and the sides. The second is raised by the height and gives
    // only its lid.
    for (ZEOBody* source : {MakeBody(factory, box), MakeBody(factory, Triangles(box).Move(0, 0, height))}) {
      for (const auto& [face, orientation] : source->GetCells(3)[1]->GetDomain(1)->GetOrientedCells()) {
        ZEOMathPoint point;
        face->GetInnerPoint(point);
        // The box is centred on the origin, so its lid is at z = 1, or 1.004 if raised, and the
        // inner points of the other faces are lower.
        const bool isLid = point.GetZ() > 0.9;
        // While the shell has fewer than 5 faces, lids are passed over; from then on, only a lid
        // is taken. This needs a first box whose lid doesn't come last in its list. Otherwise the
        // shell would already have 5 faces and would take that lid as well.
        const bool isTaken = shell.GetNbCells() < 5 ? !isLid : isLid && height != NoLid;
        if (isTaken) shell.AddCell(*face, orientation);
      }
    }
    ZEOVolume* volume = ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateVolume();
    volume->AddDomain(shell, ZEOLocationOuter);
    ZEOLump* lump = factory->CreateLump();
    lump->AddCell(*volume, 1);
    ZEOBody* body = factory->CreateBody();
    body->AddDomain(*lump);

    Cleaner* cleaner = Create(body);
    if (isSolidRemoved) cleaner->EnableSolidRemoval();
    // The crack is 0.004 wide, so a sag of 0.002 is too small and one of 0.01 is enough. A sag of
    // 0 stands for the operator's own default, which must not close the crack either.
    if (sag > 0) cleaner->SetConversionSAG(sag);
    const ZEOBody* result = Run(cleaner);
    EXPECT_EQ(code, dimension > 0 ? S_OK : E_FAIL);
    ASSERT_EQ(result != nullptr, dimension > 0);
    if (!result) continue;
    EXPECT_EQ(result->GetDimension(), dimension);
    // 5 faces for the skin and 6 for the closed solid: healing moves faces here, but doesn't add
    // or drop them.
    EXPECT_EQ(result->GetCells(2).Size(), shell.GetNbCells());
  }
}

// These settings only matter if the caller requests the polyhedral body of the operand.
TEST_F(CheckerCleaner, PolyhedralBodiesFaceAsToldAndCarrySupports) {
  ZEOBody* square = MakeBody(factory, MakeSquare(2), Kind::Skin);
  auto* face = static_cast<ZEOFace*>(square->GetCells(2)[1]);
  ZEOPlane* plane = factory->CreatePlane(ZEOMathPlane(ZEOMathPoint(), ZEOMathK));
  // The face keeps its mesh, but its surface now has a plane as support, which the image can carry
  // over.
  face->SetGeometry(
      ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateSurface(*face->GetPolySurface()->GetMesh(), plane, 1));
  for (const short orientation : {-1, 1}) {
    Cleaner* cleaner = Create(square);
    cleaner->SetMeshOriVsSurfacicShell(orientation);
    if (orientation == 1) cleaner->EnableCanonicityOnPolyBody();
    Run(cleaner, [&] {
      const ZEOPolyBody& image = *cleaner->GetGeoPolyBodyOperand()->GetPolyBody();
      const Triangles mesh = GetTriangles(image);
      const auto [a, b, c] = mesh.corners[0];
      const ZEOMathVector normal = (mesh.points[b] - mesh.points[a]) ^ (mesh.points[c] - mesh.points[a]);
      // Two edges of a triangle that is half of a 2 x 2 square have a cross product of length 4.
      // It points down for orientation 1 and up for -1.
      EXPECT_DOUBLE_EQ(normal.GetZ(), -4 * orientation);
      ZEORef<ZEOPolyMathSurfaceSupport> support;
      // Canonicity is enabled only in the run with orientation 1, so the support must be missing
      // in the other.
      EXPECT_EQ(image.GetFace(1)->GetSurface()->GetMathSupport(support.Out()) == S_OK, orientation == 1);
    });
    EXPECT_EQ(code, S_FALSE);
  }
}
