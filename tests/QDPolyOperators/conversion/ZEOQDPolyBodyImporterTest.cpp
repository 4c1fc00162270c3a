/*
 * Imports polyhedral bodies into a factory and checks the bodies that come out, the return codes
 * and what the importer says about faults. Input comes from bare meshes, from shapes of the
 * support code, or from Adapt, which turns a body of the factory into a polyhedral one so that a
 * round trip can be compared. Tests without a customizer go through CreateImporter; those with one
 * construct the private importer directly. In both cases options are set first, then Run is
 * called, and only then are images, counts and faulty cells asked for. Counts of factory objects
 * show whether a failed import cleans up.
 */
#include "conversion/ZEOQDPolyBodyImporter.h"

#include <gmock/gmock.h>

#include <cmath>
#include <memory>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyBoundingEdgesCreator.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolyPartitionFromMap.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceSubdividor.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"
#include "conversion/ZEOQDPolyBodyPrivateImporter.h"
#include "conversion/ZEOQDPolyImportCustomizer.h"
#include "framework/ZEOQDPolyVariables.h"
#include "support/Flaws.h"
#include "support/Forced.h"
#include "support/InnerCells.h"
#include "support/Row.h"
#include "support/Traces.h"

using namespace testing;
using namespace support;

namespace {

// Makes a polyhedral body of one face without edges.
ZEORef<ZEOPolyBody> MakeBareFace(const Triangles& triangles) {
  const ZEORef mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  for (const ZEOMathPoint& point : triangles.points) mesh->AddVertex(point);
  // Corners count points from 0, while the mesh counts its vertices from 1, so the triangle 0, 1,
  // 2 is added as 1, 2, 3.
  for (const auto& [a, b, c] : triangles.corners) mesh->AddTriangle(a + 1, b + 1, c + 1);
  ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
  body->MakeFace(mesh.Get());
  // The kind has to agree with the content, or the import fails for that reason alone, as
  // CountsDomainsAgainstWhatIsExpected shows.
  Poly::SetSkinType(body.Get());
  return body;
}

// Converts a body of the factory into polyhedral form. A failed conversion is only recorded, so
// the caller goes on with whatever was returned.
ZEORef<ZEOPolyBody> Adapt(ZEOBody& body) {
  ZEORef<ZEOPolyBody> polyBody;
  EXPECT_EQ(std::unique_ptr<ZEOQDPolyBodyAdapter>(ZEOCreateQDPolyBodyAdapter(&body, nullptr))->Run(polyBody.Out(), 0),
            S_OK);
  return polyBody;
}

// The caller owns the importer. The null argument stands where DividesHeavyFaces passes a version
// level.
std::unique_ptr<ZEOQDPolyBodyImporter> CreateImporter(ZEOGeoFactory& factory, ZEOPolyBody& polyBody) {
  return std::unique_ptr<ZEOQDPolyBodyImporter>(ZEOCreateQDPolyBodyImporter(&factory, nullptr, &polyBody));
}

// Keeps what can be imported.
struct Patient : ZEOQDPolyImportCustomizer {
  // With this answer Run can return E_FAIL and still hand out a body, so the code and the body
  // have to be checked separately.
  unsigned char ForceImportWithoutFailure() const override { return 1; }
};

// Asks for volumes without looking at the list of bodies. It only changes what closed skins
// become; an open skin makes the run fail.
struct Volumic : ZEOQDPolyImportCustomizer {
  unsigned char ForceToImportAVolumicBody(ZEOListPtrZEOBody*) const override { return 1; }
};

}  // namespace

// This holds whatever the attributes of the body say.
TEST(ZEOQDPolyBodyImporter, ClosedSkinsBecomeVolumesWhereTheseAreWanted) {
  Factory factory;
  Volumic customizer;
  // The skin of a cube encloses space and gives one volume. A square encloses nothing, so its run
  // fails, and a null result counts as zero volumes.
  for (const auto& [skin, nbVolumes] : {std::pair(MakeCube(2), 1), std::pair(MakeSquare(2), 0)}) {
    // Both bodies are marked as skins, so a volume can only come from the answer of the
    // customizer.
    const ZEORef<ZEOPolyBody> polyBody = MakePolyBody(skin, Kind::Skin);
    ZEOQDPolyBodyPrivateImporter importer(*polyBody, *ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr,
                                          &customizer, 0);
    ZEOBody* result = nullptr;
    EXPECT_EQ(importer.Run(result), nbVolumes > 0 ? S_OK : E_FAIL);
    EXPECT_EQ(result ? result->GetCells(3).Size() : 0, nbVolumes);
  }
}

// A position that would move the body to unusable coordinates makes the run fail without a body.
TEST(ZEOQDPolyBodyImporter, MovesNothingBeyondAllBounds) {
  Factory factory;
  const ZEORef<ZEOPolyBody> polyBody = MakePolyBody(MakeCube(2));
  // 1e300 is a finite number, so a check for NaN and infinity alone would let it pass. The limit
  // on size has to catch it.
  for (const double shift : {std::nan(""), HUGE_VAL, 1e300}) {
    const auto importer = CreateImporter(factory, *polyBody);
    const ZEOMathTransformation position(ZEOMathVector(0, shift, 0));
    // The importer gets the address of the position, which therefore has to exist until Run is
    // done.
    importer->SetMatrixPosition(&position);
    ZEOBody* body = nullptr;
    EXPECT_EQ(importer->Run(body), E_FAIL) << shift;
    EXPECT_FALSE(body);
  }
}

// Each case is a body of one face whose border has no edges. The default importer has to refuse
// it, clean up and name the fault; the patient one has to keep the face and tell which edges it
// lacked.
TEST(ZEOQDPolyBodyImporter, TellsWhatCouldNotBeImported) {
  Triangles pierced;  // the hole 4, 6, 5 touches the border in point 4
  // A square of side 4 with a triangular hole of base 2 and height 2. The six triangles cover 16 -
  // 2 = 14, the area that the kept body must have too.
  pierced.points = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {2, 0, 0}, {3, 2, 0}, {1, 2, 0}};
  pierced.corners = {{0, 4, 6}, {4, 1, 5}, {1, 2, 5}, {5, 2, 6}, {2, 3, 6}, {3, 0, 6}};
  const struct {
    const char* name;
    Triangles mesh;
    // The missing edges come to two for each closed loop of the border: one loop in the first
    // case, two in the others. Zero parts means that the face is connected and isn't reported.
    int nbMissingEdges, nbParts, nbMissingVertices;
  } cases[] = {
      {"border without edges", MakeSquare(1, 3), 2, 0, 0},
      {"two parts", MakeSquare(1).Append(MakeSquare(1).Move(3, 0, 0)), 4, 2, 0},
      {"hole that touches the border", pierced, 4, 0, 1},
  };
  // With the checker of polyhedral bodies switched off, the faulty faces reach the importer, which
  // has to find the faults itself.
  const Forced unchecked(ZEOQDPolyVariables::NOZEOPolyBodyCheckerInZEOBodyImporter, "1");
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    Factory factory;
    const ZEORef<ZEOPolyBody> polyBody = MakeBareFace(test.mesh);
    ZEOPolyFace& polyFace = *polyBody->GetFace(1);
    const auto importer = CreateImporter(factory, *polyBody);
    ZEOBody* body = nullptr;
    EXPECT_EQ(importer->Run(body), E_FAIL);
    EXPECT_EQ(body, nullptr);
    EXPECT_EQ(importer->GetImage(polyFace), nullptr);
    // The factory was empty before the run, so anything left over from the refused import would
    // show here.
    EXPECT_EQ(factory->GetNbObjects(), 0);

    ZEORawCollPV faces;
    ZEORawCollint numbers;
    EXPECT_EQ(importer->GetDisconnectedPolyFaces(faces, &numbers), test.nbParts > 0);
    // There is one number for each reported face, here the count of its parts. For a connected
    // face the list has to be empty.
    EXPECT_EQ(numbers, test.nbParts > 0 ? ZEORawCollint{test.nbParts} : ZEORawCollint());
    EXPECT_EQ(importer->GetPolyFacesWithMissingNonManifoldVertices(faces, numbers), test.nbMissingVertices > 0);
    // Here the size of the list is compared, not its content: there is one entry for the point
    // where the hole touches the border.
    EXPECT_EQ(numbers.Size(), test.nbMissingVertices);
    EXPECT_FALSE(importer->GetPolyFacesWithNonManifoldMesh(faces));

    // On request, the importer keeps what it could import.
    Patient patient;
    // Works on the same polyhedral body and the same, still empty factory as the importer that
    // refused it.
    ZEOQDPolyBodyPrivateImporter keeping(*polyBody, *ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr,
                                         &patient, 0);
    EXPECT_EQ(keeping.Run(body), E_FAIL);
    // The next lines dereference the body, so the test can't go on without it.
    ASSERT_TRUE(body);
    // The missing edges cost no triangles. The face keeps its whole area, for example 2 for the
    // two unit squares.
    EXPECT_NEAR(GetTriangles(*body).GetArea(), test.mesh.GetArea(), 1e-12);
    ZEOListPtrZEOCell images, missingEdges;
    EXPECT_TRUE(keeping.GetPolyFacesWithMissingEdges(faces, &images, &missingEdges));
    EXPECT_THAT(faces, ElementsAre(&polyFace));
    // The images correspond to the faces by position, while the missing edges of the faces are
    // gathered in one list.
    EXPECT_THAT(images, ElementsAre(keeping.GetImage(polyFace)));
    EXPECT_EQ(missingEdges.Size(), test.nbMissingEdges);
  }
}

// Unlike in the test before, the factory already holds objects when the import fails. The import
// has to remove its own and leave those of the source alone.
TEST(ZEOQDPolyBodyImporter, FailureLeavesNothingBehind) {
  Factory factory;
  ZEOBody* cube = MakeBody(factory, MakeCube(10));
  // Domains and cells count from 1, so this is the only volume of the cube.
  auto* volume = static_cast<ZEOVolume*>(cube->GetDomain(1)->GetCell(1));
  // A closed wall would be the boundary of another volume.
  volume->AddDomain(*MakeBody(factory, MakeCube(2), Kind::Skin)->GetDomain(1), ZEOLocationInside);
  const Forced unchecked(ZEOQDPolyVariables::NOZEOPolyBodyCheckerInZEOBodyImporter, "1");
  // Counted after the source is complete but before Adapt, so neither the conversion nor the
  // failed import may leave an object behind.
  const int nbObjects = factory->GetNbObjects();
  const ZEORef<ZEOPolyBody> polyBody = Adapt(*cube);
  const auto importer = CreateImporter(factory, *polyBody);
  // Has to exist before the run in order to catch the message.
  const Traces traces;
  ZEOBody* result = nullptr;
  EXPECT_EQ(importer->Run(result), E_FAIL);
  EXPECT_EQ(result, nullptr);
  EXPECT_THAT(traces.GetText(), HasSubstr("unexpected closed group of FULL faces for PolyVolume(Tag="));
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);

  // A run that must not fail continues with the shells, and finds two volumes between them.
  Patient patient;
  ZEOQDPolyBodyPrivateImporter keeping(*polyBody, *ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr, &patient,
                                       0);
  ASSERT_EQ(keeping.Run(result), S_OK);
  // One volume lies between the cubes of size 10 and 2, with 1000 - 8 = 992, the other is the
  // inside of the small cube, with 8.
  EXPECT_EQ(result->GetDomain(1)->GetNbCells(), 2);
}

// The legs meet at the origin, and all run towards it. A wire only continues there if it has no choice.
TEST(ZEOQDPolyBodyImporter, WiresEndAtBranches) {
  // With two legs, the wire has one way to go on at the origin and takes both edges. With three
  // legs there is a choice, so each leg becomes a wire.
  for (const int nbLegs : {2, 3}) {
    const ZEORef polyBody(ZEOPolyBody::NewNative(0));
    ZEOPolyVertex* centre = Poly::MakeVertex(polyBody.Get(), {0, 0, 0});
    for (int k = 0; k < nbLegs; ++k) {
      const ZEOMathPoint tip(1, k, 0);
      // The point order makes each edge run from its tip to the origin, so two legs can't both
      // keep their direction in one wire.
      const ZEORef line(ZEOPolyCreatePolyLine(ZEOListValZEOMathPoint{tip, {0, 0, 0}}));
      polyBody->MakeEdge(line.Get(), Poly::MakeVertex(polyBody.Get(), tip), centre);
    }
    Factory factory;
    const auto importer = CreateImporter(factory, *polyBody);
    ZEOBody* body = nullptr;
    ASSERT_EQ(importer->Run(body), S_OK);
    EXPECT_EQ(importer->GetNbImportedWires(), nbLegs == 2 ? 1 : 3);
    short ofSecond = 0;
    importer->GetImage(*polyBody->GetEdge(2))->GetOrientationInBody(*body, ofSecond);
    // In the common wire the second leg is passed against its direction, which gives -1. In a wire
    // of its own it keeps its direction.
    EXPECT_EQ(ofSecond, nbLegs == 2 ? -1 : 1);
  }
}

// At the newest levels, faces are divided that are longer than 10 m, or than the variable says.
TEST(ZEOQDPolyBodyImporter, DividesHeavyFaces) {
  // A side is cut into as many pieces as the step requires. 25000 over 10000 gives 3 pieces, so 3
  // x 3 = 9 faces. A step of 0.3 m on 1000 gives 4 pieces and 16 faces, and npq=4 limits these to
  // 4. Values that can't be read leave the 10 m in place, so the last face stays whole.
  const struct {
    double size;
    const char* options;
    int nbFaces;
    // Only the third case sets this to 0. It has the size of the second, so the lost permission
    // alone keeps its face whole.
    unsigned char mayDivide = 1;
  } cases[] = {{1, nullptr, 1},
               {25000, nullptr, 9},
               {25000, nullptr, 1, 0},
               {1000, "AABB, step = 0.3, 1", 16},
               {1000, "step=0.3,npq=4", 4},
               {1000, "step=,5,npq=x", 1}};
  for (const auto& [size, options, nbFaces, mayDivide] : cases) {
    SCOPED_TRACE(testing::Message() << size << " " << (options ? options : ""));
    Factory factory;
    ZEOQDPolyVersioningHelp versions;
    const ZEORef<ZEOPolyBody> polyBody = MakePolyBody(MakeSquare(size, 23), Kind::Skin);
    const std::unique_ptr<ZEOQDPolyBodyImporter> importer(ZEOCreateQDPolyBodyImporter(
        factory.Get(), versions.UpdateLevel(ZEOKVXVersionLevel_PolyImportCellDivider), polyBody.Get()));
    // Has to be called before Run. With 0 the face stays whole even at this level.
    importer->AuthorizeSegmentationGrid(mayDivide);
    // The variable is global, so it is set just before the run.
    ZEOQDPolyVariables::PolyImportCellDivider = options;
    ZEOBody* body = nullptr;
    EXPECT_EQ(importer->Run(body), S_OK);
    // Reset before the assertion below, which would leave the test on failure and let the option
    // act on later tests.
    ZEOQDPolyVariables::PolyImportCellDivider = nullptr;
    ASSERT_TRUE(body);
    EXPECT_EQ(body->GetCells(2).Size(), nbFaces);
    // A divided face has several images, so asking for the single one gives null.
    EXPECT_EQ(importer->GetImage(*polyBody->GetFace(1)) != nullptr, nbFaces == 1);
    const int nbObjects = factory->GetNbObjects();
    factory->Remove(body);
    // Removing the body has to take cells with it. The exact number isn't checked, because it
    // depends on the division.
    EXPECT_LT(factory->GetNbObjects(), nbObjects);
  }
}

// Polyhedral bodies of every kind. Their attributes may say that they are of another kind.
TEST(ZEOQDPolyBodyImporter, CountsDomainsAgainstWhatIsExpected) {
  // The simplest body of dimension 0 is a lone vertex. In the array below, the index of a body is
  // the dimension of its domains.
  const ZEORef point(ZEOPolyBody::NewNative(0));
  Poly::MakeVertex(point.Get(), {1, 2, 3});
  const ZEORef<ZEOPolyBody> bodies[] = {ZEORef<ZEOPolyBody>::Share(point.Get()), MakePolyWire({{0, 0, 0}, {1, 0, 0}}),
                                        MakePolyBody(MakeSquare(2), Kind::Skin), MakePolyBody(MakeCube(2))};
  using Expect = HRESULT (*)(ZEOPolyBody*);
  // Has the same order as the bodies, so an index stands for the same kind in both arrays.
  const Expect expectOnly[] = {Poly::SetPointType, Poly::SetWireType, Poly::SetSkinType, Poly::SetSolidType};
  for (int made = 0; made <= 3; ++made) {
    for (int expected = 0; expected <= 3; ++expected) {
      SCOPED_TRACE(testing::Message() << made << " and " << expected);
      Factory factory;
      // The bodies are used in several rounds, so the expected kind has to be set anew in each. Of
      // the 16 pairs, only the 4 with equal indices may succeed.
      expectOnly[expected](bodies[made].Get());
      const auto importer = CreateImporter(factory, *bodies[made]);
      ZEOBody* body = nullptr;
      EXPECT_EQ(importer->Run(body), made == expected ? S_OK : E_FAIL);
      if (made != expected) continue;
      // Each query returns a count and also tells through its argument whether that count is the
      // expected one. Zero wires in a solid are as expected, so all four flags have to be 1.
      unsigned char asExpected[4] = {};
      EXPECT_EQ(importer->GetNbImportedVerticesInSpace(&asExpected[0]), made == 0);
      EXPECT_EQ(importer->GetNbImportedWires(&asExpected[1]), made == 1);
      EXPECT_EQ(importer->GetNbImportedSurfaces(&asExpected[2]), made == 2);
      EXPECT_EQ(importer->GetNbImportedVolumes(&asExpected[3]), made == 3);
      EXPECT_THAT(asExpected, Each(1));
      EXPECT_EQ(importer->GetNbImportedHighLevelDomains(made), 1);
      // Dimensions end at 3. For others the answer is -1, which can't be mistaken for a count of
      // zero.
      EXPECT_EQ(importer->GetNbImportedHighLevelDomains(4), -1);
    }
  }
}

TEST(ZEOQDPolyBodyImporter, FreeShellsFaceAsTold) {
  const ZEORef<ZEOPolyBody> polyBody = MakePolyBody(MakeSquare(2), Kind::Skin);
  // 5 is neither of the two orientations. Its shell has to face as with -1, so only exactly 1
  // gives 1.
  for (const short orientation : {-1, 1, 5}) {
    Factory factory;
    const auto importer = CreateImporter(factory, *polyBody);
    importer->SetSurfacicBodyOrientationVsMesh(orientation);
    ZEOBody* body = nullptr;
    ASSERT_EQ(importer->Run(body), S_OK);
    short inShell = 0;
    importer->GetImage(*polyBody->GetFace(1))->GetOrientationInBody(*body, inShell);
    EXPECT_EQ(inShell, orientation == 1 ? 1 : -1);
  }
}

// One edge cuts the corner of its face, and one has no curve.
TEST(ZEOQDPolyBodyImporter, TellsEdgesThatFitNoBorder) {
  // The first three lists follow sides of a grid of three by three points. The last goes from 3 to
  // 1 through the middle point 5 instead of point 2, so this edge leaves the border of the face.
  flaws::Square square({{1, 4, 7}, {7, 8, 9}, {9, 6, 3}, {3, 5, 1}});
  ZEOPolyEdge* cut = square.body->GetEdge(4);
  // Made from two vertices only, without a line, so there is nothing that could lie on the border.
  ZEOPolyEdge* bare = square.body->MakeEdge(square.GetVertex(1), square.GetVertex(9));
  const Forced unchecked(ZEOQDPolyVariables::NOZEOPolyBodyCheckerInZEOBodyImporter, "1");
  Factory factory;
  Patient patient;
  ZEOQDPolyBodyPrivateImporter importer(*square.body, *ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr,
                                        &patient, 0);
  ZEOBody* body = nullptr;
  EXPECT_EQ(importer.Run(body), E_FAIL);
  ZEORawCollPV edges;
  ZEOListPtrZEOCell images;
  EXPECT_TRUE(importer.GetNonWatertightPolyEdges(edges, &images));
  EXPECT_THAT(edges, ElementsAre(cut));
  // The cut edge still has a curve and is imported, so its image can be told.
  EXPECT_THAT(images, ElementsAre(AllOf(NotNull(), importer.GetImage(*cut))));
  EXPECT_TRUE(importer.GetPolyEdgesNonLyingOnMeshBoundaries(edges, &images));
  EXPECT_THAT(edges, ElementsAre(bare));
  // The bare edge has no image. Its entry is null rather than left out, which keeps both lists in
  // step.
  EXPECT_THAT(images, ElementsAre(nullptr));
}

// Two faces on parts of one mesh get a mesh each, at another position.
TEST(ZEOQDPolyBodyImporter, TellsNumbersInMovedMeshes) {
  const Triangles square = MakeSquare(2, 2);
  const ZEORef<ZEOPolyBody> whole = MakeBareFace(square);
  ZEOMapOfIntToInt sides;
  // Triangles 1 to 4 go to part 0 and 5 to 8 to part 1, which gives two faces of four triangles.
  for (int triangle = 1; triangle <= 8; ++triangle) sides.Insert(triangle, triangle > 4);
  ZEOPolyPartitionFromMap partition(sides);
  const ZEORef polyBody(ZEOPolyBody::NewNative(0));
  // The reference stays valid as long as whole holds the face. It is needed again below, where the
  // keys of the vertex map are numbers in this mesh.
  ZEOIPolyMesh& mesh = *whole->GetFace(1)->GetSurface()->GetMesh();
  ASSERT_EQ(ZEOPolySurfaceSubdividor(mesh, partition).Run(polyBody.Get(), nullptr), S_OK);
  // The import needs edges, and the face made above had none. They can only be made once the parts
  // exist as faces.
  ASSERT_EQ(ZEOPolyBodyBoundingEdgesCreator().Run(polyBody.Get()), S_OK);

  Factory factory;
  const auto importer = CreateImporter(factory, *polyBody);
  // Scales by -3 about the origin, so a point p moves to -3p and areas grow by 9.
  const ZEOMathTransformation mirror(ZEOMathPoint(), -3.0);
  importer->SetMatrixPosition(&mirror);
  // Asks for the numbers of the vertices but not of the triangles, which is why the second map has
  // to stay empty. This has to be known before Run.
  importer->SetMeshMappingKnowledge(1, 0);
  ZEOBody* body = nullptr;
  ASSERT_EQ(importer->Run(body), S_OK);
  EXPECT_NEAR(GetTriangles(*body).GetArea(), 9 * square.GetArea(), 1e-12);
  EXPECT_EQ(importer->GetNbImportedSurfaces(), 1);

  ZEOPolyFace& second = *polyBody->GetFace(2);
  const ZEOIPolyMesh* image = nullptr;
  ZEOMapOfIntToInt vertices, triangles;
  ASSERT_TRUE(importer->GetImage(second, image, &vertices, &triangles));
  // The grid has 3 x 3 vertices. Half of its squares use two rows of three, so 6 numbers are
  // expected and not 9.
  EXPECT_EQ(vertices.Size(), 6);
  EXPECT_TRUE(triangles.IsEmpty());
  for (ZEOMapOfIntToInt::Iterator it(vertices); !it.End(); ++it) {
    ZEOMathPoint from, to;
    mesh.GetVertexPosition(it.GetKey(), from);
    image->GetVertexPosition(it.GetData(), to);
    EXPECT_EQ(to, mirror * from);
  }
}

// Polyhedral bodies may be marked as solid without having volumes.
TEST(ZEOQDPolyBodyImporter, FindsVolumesBetweenShells) {
  using Make = ZEOBody* (*)(ZEOGeoFactory&);
  const struct {
    const char* name;
    Make make;
  } cases[] = {
      {"box", [](ZEOGeoFactory& factory) { return MakeBody(factory, MakeCube(2)); }},
      {"box in a void",
       [](ZEOGeoFactory& factory) { return MakeBody(factory, MakeCube(6).Append(MakeCube(4)).Append(MakeCube(2))); }},
      {"two lumps",
       [](ZEOGeoFactory& factory) { return MakeBody(factory, MakeCube(2).Append(MakeCube(2).Move(5, 0, 0))); }},
      {"wall in the matter", MakeFilledCube},
      {"volumes with common faces", [](ZEOGeoFactory& factory) { return Row(factory).body; }},
  };
  // Makes Adapt leave out the volumes, so the importer has to find them from the faces alone. The
  // assertion in the loop confirms that there are none.
  const Forced noVolumes(ZEOQDPolyVariables::ZEOQDPolyBodyAdapter_EnablePolyVolumeMode, -1);
  for (const auto& [name, make] : cases) {
    SCOPED_TRACE(name);
    Factory factory;
    ZEOBody* source = make(factory);
    const ZEORef<ZEOPolyBody> polyBody = Adapt(*source);
    ASSERT_EQ(polyBody->GetNbVolumes(), 0);
    const auto importer = CreateImporter(factory, *polyBody);
    ZEOBody* result = nullptr;
    ASSERT_EQ(importer->Run(result), S_OK);
    // A void that was taken for matter would show here: the box in a void has 216 - 64 + 8 = 160.
    EXPECT_NEAR(GetTriangles(*result).GetVolume(), GetTriangles(*source).GetVolume(), 1e-12);
    // The volume alone wouldn't show cells that were split, merged or doubled, so cells are
    // counted too, from vertices up to volumes.
    for (int dimension = 0; dimension <= 3; ++dimension) {
      ZEOListPtrZEOCell cells, expected;
      result->GetCells(cells, dimension);
      source->GetCells(expected, dimension);
      EXPECT_EQ(cells.Size(), expected.Size());
    }
  }
}
