/*
 * Tessellates exact bodies and checks the two outputs of the operator: the result body and the
 * polyhedral body behind GetGeoPolyBody. A test gets its operator from Create, sets options and
 * passes it to Run with a callback, in which the operator is asked for images and sources. The
 * checks compare areas and volumes of both outputs, follow cells in both directions, and count
 * factory objects.
 */
#include "public/ZEOQDPolyGeoTessBodyTopOper.h"

#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactOperators.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "support/ExactBodies.h"
#include "support/Forced.h"
#include "support/OperatorTest.h"
#include "support/Row.h"

using namespace testing;
using namespace support;

namespace {

constexpr double Pi = 3.14159265358979323846;

class GeoTessellation : public OperatorTest {
 protected:
  // Gives null for a null body and for one that isn't exact, as MakesBothBodies checks at its end.
  ZEOQDPolyGeoTessBodyTopOper* Create(ZEOBody* body) {
    return ZEOCreatePolyGeoTessBodyTopOper(factory.Get(), NewTopData(), body, nullptr);
  }
  // The third point lies on the bottom circle, because 0.8 and 0.6 squared add up to 1. For radius
  // 2 it is (1.6, 1.2).
  ZEOBody* MakeCylinder(double radius, double bottom, double top) {
    return GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, bottom}, {0, 0, top},
                                                    {0.8 * radius, 0.6 * radius, bottom}));
  }
  // Checks that all cells of the body have images of their dimension, and that all polyhedral cells have them as
  // sources.
  static void ExpectCounterparts(ZEOQDPolyGeoTessBodyTopOper& oper, const ZEOBody& body, const ZEOPolyBody& polyBody) {
    // Each image must have exactly one source, so none is counted twice. If the sum also equals
    // the number of polyhedral cells, none is without a source.
    int nbImages = 0;
    for (int dimension = 0; dimension <= 2; ++dimension) {
      for (ZEOCell* cell : body.GetCells(dimension)) {
        ZEOListPtrZEOPolyCell images;
        EXPECT_EQ(oper.GetImage(*cell, images, 1), 1);
        EXPECT_GE(images.Size(), 1);
        nbImages += images.Size();
        for (ZEOPolyCell* image : images) {
          ZEOListPtrZEOCell sources;
          EXPECT_EQ(oper.GetSource(*image, sources), 1);
          EXPECT_THAT(sources, ElementsAre(cell));
        }
      }
    }
    EXPECT_EQ(nbImages, polyBody.GetNbVertices() + polyBody.GetNbEdges() + polyBody.GetNbFaces());
  }
};

}  // namespace

TEST_F(GeoTessellation, MakesBothBodies) {
  ZEOBody* apart = factory->CreateBody();  // volumes with common faces; the result has one lump
  // Each volume gets a lump of its own here, so the source has several domains where the result
  // must have one.
  for (ZEOVolume* volume : Row(factory, MakeExactBody).volumes) {
    ZEOLump* lump = factory->CreateLump();
    lump->AddCell(*volume, 1);
    apart->AddDomain(*lump);
  }
  // The wire has no faces. Both of its areas are 0 and the loop over supports doesn't run, so it
  // mainly checks vertices and edges.
  for (ZEOBody* body : {MakeCylinder(2, 0, 3), MakeExactWire(factory, {{0, 0, 0}, {1, 0, 0}}), apart}) {
    const int nbObjects = factory->GetNbObjects();
    ZEOQDPolyGeoTessBodyTopOper* oper = Create(body);
    oper->EnableCanonicityTransfer();
    ZEOGeoPolyBody* geoPolyBody = nullptr;
    ZEOBody* result = Run(oper, [&] {
      geoPolyBody = oper->GetGeoPolyBody();
      ExpectCounterparts(*oper, *body, *geoPolyBody->GetPolyBody());
    });
    ASSERT_TRUE(result && geoPolyBody && !geoPolyBody->IsRemoved());
    EXPECT_EQ(result->GetNbDomains(), 1);
    const Triangles mesh = GetTriangles(*result), polyMesh = GetTriangles(*geoPolyBody->GetPolyBody());
    EXPECT_NEAR(mesh.GetArea(), polyMesh.GetArea(), 1e-9);
    for (int rank = 1; rank <= geoPolyBody->GetPolyBody()->GetNbFaces(); ++rank) {
      ZEORef<ZEOPolyMathSurfaceSupport> support;
      geoPolyBody->GetPolyBody()->GetFace(rank)->GetSurface()->GetMathSupport(support.Out());
      // Follows from EnableCanonicityTransfer: the faces have to know the mathematical surface
      // that they came from.
      EXPECT_TRUE(support);
    }
    // Both outputs live in the factory. Each has to be removed before the count can return to its
    // old value.
    factory->Remove(geoPolyBody);
    factory->Remove(result);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
  // MakeBody, unlike MakeExactBody, gives a body that the operator doesn't accept.
  EXPECT_EQ(Create(MakeBody(factory, MakeCube(1))), nullptr);
  EXPECT_EQ(Create(nullptr), nullptr);
}

// The hole leaves the solid. Its faces are cut, and parts of them are removed.
TEST_F(GeoTessellation, HealsCrossingFaces) {
  checksJournal = false;  // the journal doesn't contain the healing
  ZEOBody* body = MakeCylinder(1, 0, 4);
  // The hole has radius 1.1 and goes from height 1 to 3, so it cuts right through the cylinder of
  // radius 1. Two pieces of height 1 remain, with a volume of 2 Pi, about 6.28.
  ZEOShell* hole = factory->CreateShell();
  for (ZEOCell* face : MakeCylinder(1.1, 1, 3)->GetCells(2)) hole->AddCell(*face, 1);
  static_cast<ZEOVolume*>(body->GetCells(3)[1])->AddDomain(*hole, ZEOLocationVoid);
  ZEOQDPolyGeoTessBodyTopOper* oper = Create(body);
  // At radius 1, this sag costs at most about 1.3 % of the area of the circle, or 0.08 of the
  // volume, which stays within the tolerance of 0.1.
  oper->SetSag(0.01);
  const ZEOBody* result = Run(oper, [&] {
    const ZEOPolyBody& polyBody = *oper->GetGeoPolyBody()->GetPolyBody();
    EXPECT_NEAR(GetTriangles(polyBody).GetVolume(), 2 * Pi, 0.1);
    int nbPieces = 0;
    for (ZEOCell* face : body->GetCells(2)) {
      ZEOListPtrZEOPolyCell images;
      // The side of the hole lies outside the solid and may have no image left, so the return code
      // isn't checked.
      oper->GetImage(*face, images, 1);
      nbPieces += images.Size();
    }
    EXPECT_EQ(nbPieces, polyBody.GetNbFaces());
  });
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetTriangles(*result).GetVolume(), 2 * Pi, 0.1);
}

TEST_F(GeoTessellation, FacesWithValuesOfTheirOwn) {
  const Forced crossFactory(ZEOQDPolyVars::qdpolytessxfactory, 1);  // for the replay
  comparesRecords = false;
  ZEOBody* body = MakeCylinder(1, 0, 1);
  ZEOListPtrZEOFace coarse, fine;
  for (ZEOCell* face : body->GetCells(2)) {
    // The first cylindrical face goes to the coarse list and later ones to the fine list. The
    // planar ends are in neither.
    if (ZEOKVXCast<ZEOCylinder>(face->GetGeometry()))
      (coarse.Size() > 0 ? fine : coarse).Append(static_cast<ZEOFace*>(face));
  }
  ZEOQDPolyGeoTessBodyTopOper* oper = Create(body);
  // Sag and angle are the same for both lists, so only the step can make a difference. 1e12 is no
  // limit on a cylinder of this size, while 0.1 forces short segments.
  double sag = 0.1, angle = Pi / 4, steps[] = {1e12, 0.1};
  oper->AddListOfSpecFaces(coarse, sag, angle, steps[0]);
  oper->AddListOfSpecFaces(fine, sag, angle, steps[1]);
  Run(oper, [&] {
    const auto countTriangles = [&](const ZEOListPtrZEOFace& faces) {
      ZEOListPtrZEOPolyCell images;
      oper->GetImage(*faces[1], images, 1);
      return images[1]->CastToFace()->GetSurface()->GetMesh()->GetNbTriangles();
    };
    EXPECT_GT(countTriangles(fine), 5 * countTriangles(coarse));
  });
}
