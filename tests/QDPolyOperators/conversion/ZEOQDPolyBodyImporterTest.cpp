#include "conversion/ZEOQDPolyBodyImporter.h"

#include <gmock/gmock.h>

#include <memory>
#include <set>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyBoundingEdgesCreator.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolyPartitionFromMap.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceSubdividor.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"
#include "conversion/ZEOQDPolyBodyPrivateImporter.h"
#include "conversion/ZEOQDPolyImportCustomizer.h"
#include "framework/ZEOQDPolyVariables.h"
#include "support/Forced.h"
#include "support/InnerCells.h"
#include "support/Row.h"

using namespace testing;
using namespace support;

namespace {

// Lets the result share all geometry, as operators do.
struct Sharing : ZEOQDPolyImportCustomizer {
  unsigned char DisableCopyOfPolySurfaces() const override { return 1; }
  unsigned char DisableCopyOfPolyLines() const override { return 1; }
};

// A body that became polyhedral and came back.
class RoundTrip {
 public:
  RoundTrip(ZEOBody& source, ZEOQDPolyImportCustomizer* customizer)
      : _adapter(ZEOCreateQDPolyBodyAdapter(&source, nullptr)) {
    if (_adapter->Run(_polyBody.Out(), 0) != S_OK) return;
    _importer = std::make_unique<ZEOQDPolyBodyPrivateImporter>(
        *_polyBody, *ZEOGeoPolyFactory::GetPolyFactory(source.GetContainer()), nullptr, customizer, 0);
    status = _importer->Run(result);
    if (result) Compare(source, *result, 1);
  }

  HRESULT status = E_FAIL;
  ZEOBody* result = nullptr;

 private:
  // The cell in the result that comes from a cell of the source, with its orientation against that one.
  ZEOCell* Follow(ZEOCell& cell, int& orientation) const {
    short ofImage = 1, ofResult = 1;
    ZEOPolyCell* image = nullptr;
    if (auto* vertex = ZEOKVXCast<ZEOVertex>(&cell)) image = _adapter->GetImage(*vertex);
    if (auto* edge = ZEOKVXCast<ZEOEdge>(&cell)) image = _adapter->GetImage(*edge, &ofImage);
    if (auto* face = ZEOKVXCast<ZEOFace>(&cell)) image = _adapter->GetImage(*face, &ofImage);
    if (auto* volume = ZEOKVXCast<ZEOVolume>(&cell)) image = _adapter->GetImage(*volume);
    ZEOCell* found = _importer->GetImage(image, &ofResult);
    orientation = ofImage * ofResult;
    return found;
  }

  // The result holds the same domains with the same cells and orientations, down to the vertices. Loops turn round
  // with their face.
  void Compare(const ZEOTopObject& source, const ZEOTopObject& image, int sense) {
    SCOPED_TRACE(source.GetTypeName());
    ASSERT_EQ(image.GetNbDomains(), source.GetNbDomains());
    for (int i = 1; i <= source.GetNbDomains(); ++i) {
      short location, ofImage;
      const ZEODomain* domain = source.GetDomain(i, &location);
      int turn;
      const ZEOCell* first = Follow(*domain->GetCell(1), turn);
      ASSERT_TRUE(first);
      int k = 1;
      while (k <= image.GetNbDomains() && !image.GetDomain(k)->Locate(*first)) ++k;
      const ZEODomain* found = image.GetDomain(k, &ofImage);
      ASSERT_TRUE(found);
      EXPECT_EQ(found->GetKind(), domain->GetKind());
      EXPECT_EQ(ofImage, location);
      ASSERT_EQ(found->GetNbCells(), domain->GetNbCells());
      for (int rank = 1; rank <= domain->GetNbCells(); ++rank) {
        short orientation, inImage;
        ZEOCell* cell = domain->GetCell(rank, &orientation);
        const ZEOCell* imageCell = Follow(*cell, turn);
        ASSERT_TRUE(imageCell);
        ASSERT_TRUE(found->Locate(*imageCell, &inImage));
        EXPECT_EQ(orientation == 2 ? inImage : inImage * turn * sense, orientation);
        if (!_compared.insert(cell).second) continue;
        if (const auto* edge = ZEOKVXCast<ZEOEdge>(cell))
          CompareEnds(*edge, static_cast<const ZEOEdge&>(*imageCell), turn);
        Compare(*cell, *imageCell, turn);
      }
    }
  }

  void CompareEnds(const ZEOEdge& edge, const ZEOEdge& image, int turn) const {
    int ignored;
    ZEOVertex *start = edge.GetStartVertex(), *end = edge.GetEndVertex();
    EXPECT_EQ(Follow(*start, ignored), turn == 1 ? image.GetStartVertex() : image.GetEndVertex());
    EXPECT_EQ(Follow(*end, ignored), turn == 1 ? image.GetEndVertex() : image.GetStartVertex());
    EXPECT_NEAR(image.GetLength(), edge.GetLength(), 1e-12);
  }

  std::unique_ptr<ZEOQDPolyBodyAdapter> _adapter;
  ZEORef<ZEOPolyBody> _polyBody;
  std::unique_ptr<ZEOQDPolyBodyPrivateImporter> _importer;
  std::set<const ZEOCell*> _compared;
};

// A square frame: a block with a tunnel along z.
Triangles MakeFrame() {
  Triangles frame;
  const double corners[4][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
  for (const double size : {4.0, 1.0}) {
    for (const double height : {0.0, 3.0}) {
      for (const auto& [x, y] : corners) frame.AddPoint({size * x, size * y, height});
    }
  }
  for (int k = 0; k < 4; ++k) {
    const int next = (k + 1) % 4;
    frame.AddQuad(k, next, 4 + next, 4 + k, k);
    frame.AddQuad(8 + next, 8 + k, 12 + k, 12 + next, 4 + k);
    frame.AddQuad(4 + k, 4 + next, 12 + next, 12 + k, 8);
    frame.AddQuad(next, k, 8 + k, 8 + next, 9);
  }
  return frame;
}

}  // namespace

TEST(ZEOQDPolyBodyImporter, RoundTripsKeepCellsAndOrientations) {
  using Make = ZEOBody* (*)(ZEOGeoFactory&);
  const struct {
    const char* name;
    Make make;
  } cases[] = {
      {"box", [](ZEOGeoFactory& factory) { return MakeBody(factory, MakeCube(2)); }},
      {"cylinder with closed edges", [](ZEOGeoFactory& factory) { return MakeBody(factory, MakeCylinder(1, 3, 20)); }},
      {"sphere without edges", [](ZEOGeoFactory& factory) { return MakeBody(factory, MakeSphere(1, 8, 12)); }},
      {"tunnel and void",
       [](ZEOGeoFactory& factory) { return MakeBody(factory, MakeFrame().Append(MakeCube(1).Move(2.5, 0, 1.5))); }},
      {"two lumps",
       [](ZEOGeoFactory& factory) { return MakeBody(factory, MakeCube(2).Append(MakeCube(2).Move(5, 0, 0))); }},
      {"volumes with common faces", [](ZEOGeoFactory& factory) { return Row(factory).body; }},
      {"open shell", [](ZEOGeoFactory& factory) { return MakeBody(factory, MakeSquare(2, 4, 2), Kind::Skin); }},
      {"wire, wall and vertex in the matter", MakeFilledCube},
      {"edge and vertex in a face", [](ZEOGeoFactory& factory) { return FilledFace(factory).body; }},
      {"lone vertices",
       [](ZEOGeoFactory& factory) {
         return MakeLoneVertices(factory, {{1, 2, 3}, {4, 5, 6}});
       }},
      {"wires",
       [](ZEOGeoFactory& factory) {
         ZEOBody* body = MakeWire(factory, {{0, 0, 0}, {4, 0, 0}, {0, 3, 0}, {0, 0, 0}});
         body->AddDomain(*MakeWire(factory, {{0, 0, 5}, {1, 0, 5}, {1, 1, 5}})->GetDomain(1), 3);
         static_cast<ZEOWire*>(body->GetDomain(1))->Invert();
         return body;
       }},
  };
  for (const auto& [name, make] : cases) {
    SCOPED_TRACE(name);
    Factory factory;
    ZEOBody* source = make(factory);
    Sharing sharing;
    for (ZEOQDPolyImportCustomizer* customizer :
         {static_cast<ZEOQDPolyImportCustomizer*>(nullptr), static_cast<ZEOQDPolyImportCustomizer*>(&sharing)}) {
      const RoundTrip trip(*source, customizer);
      ASSERT_EQ(trip.status, S_OK);
      ASSERT_TRUE(trip.result);
      const Triangles before = GetTriangles(*source), after = GetTriangles(*trip.result);
      EXPECT_EQ(after.corners.size(), before.corners.size());
      EXPECT_EQ(after.IsClosed(), before.IsClosed());
      EXPECT_NEAR(after.GetVolume(), before.GetVolume(), 1e-12);
      EXPECT_NEAR(after.GetArea(), before.GetArea(), 1e-12);
    }
  }
}

namespace {

// A polyhedral body of one face without edges.
ZEORef<ZEOPolyBody> MakeBareFace(const Triangles& triangles) {
  const ZEORef mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  for (const ZEOMathPoint& point : triangles.points) mesh->AddVertex(point);
  for (const auto& [a, b, c] : triangles.corners) mesh->AddTriangle(a + 1, b + 1, c + 1);
  ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
  body->MakeFace(mesh.Get());
  Poly::SetSkinType(body.Get());
  return body;
}

// Keeps what can be imported.
struct Patient : ZEOQDPolyImportCustomizer {
  unsigned char ForceImportWithoutFailure() const override { return 1; }
};

}  // namespace

TEST(ZEOQDPolyBodyImporter, TellsWhatCouldNotBeImported) {
  Triangles pierced;  // The hole 4, 6, 5 touches the border in 4.
  pierced.points = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {2, 0, 0}, {3, 2, 0}, {1, 2, 0}};
  pierced.corners = {{0, 4, 6}, {4, 1, 5}, {1, 2, 5}, {5, 2, 6}, {2, 3, 6}, {3, 0, 6}};
  const struct {
    const char* name;
    Triangles mesh;
    int nbMissingEdges, nbParts, nbMissingVertices;
  } cases[] = {
      {"border without edges", MakeSquare(1, 3), 2, 0, 0},
      {"two parts", MakeSquare(1).Append(MakeSquare(1).Move(3, 0, 0)), 4, 2, 0},
      {"hole that touches the border", pierced, 4, 0, 1},
  };
  const Forced unchecked(ZEOQDPolyVariables::NOZEOPolyBodyCheckerInZEOBodyImporter, "1");
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    Factory factory;
    const ZEORef<ZEOPolyBody> polyBody = MakeBareFace(test.mesh);
    ZEOPolyFace& polyFace = *polyBody->GetFace(1);
    const std::unique_ptr<ZEOQDPolyBodyImporter> importer(
        ZEOCreateQDPolyBodyImporter(factory.Get(), nullptr, polyBody.Get()));
    ZEOBody* body = nullptr;
    EXPECT_EQ(importer->Run(body), E_FAIL);
    EXPECT_EQ(body, nullptr);
    EXPECT_EQ(importer->GetImage(polyFace), nullptr);
    EXPECT_EQ(factory->GetNbObjects(), 0);

    ZEORawCollPV faces;
    ZEORawCollint numbers;
    EXPECT_EQ(importer->GetDisconnectedPolyFaces(faces, &numbers), test.nbParts > 0);
    EXPECT_EQ(numbers, test.nbParts > 0 ? ZEORawCollint{test.nbParts} : ZEORawCollint());
    EXPECT_EQ(importer->GetPolyFacesWithMissingNonManifoldVertices(faces, numbers), test.nbMissingVertices > 0);
    EXPECT_EQ(numbers.Size(), test.nbMissingVertices);
    EXPECT_FALSE(importer->GetPolyFacesWithNonManifoldMesh(faces));

    // What can be imported may be kept.
    Patient patient;
    ZEOQDPolyBodyPrivateImporter keeping(*polyBody, *ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr,
                                         &patient, 0);
    EXPECT_EQ(keeping.Run(body), E_FAIL);
    ASSERT_TRUE(body);
    EXPECT_NEAR(GetTriangles(*body).GetArea(), test.mesh.GetArea(), 1e-12);
    ZEOListPtrZEOCell images, missingEdges;
    EXPECT_TRUE(keeping.GetPolyFacesWithMissingEdges(faces, &images, &missingEdges));
    EXPECT_THAT(faces, ElementsAre(&polyFace));
    EXPECT_THAT(images, ElementsAre(keeping.GetImage(polyFace)));
    EXPECT_EQ(missingEdges.Size(), test.nbMissingEdges);
  }
}

TEST(ZEOQDPolyBodyImporter, FailureLeavesNothingBehind) {
  Factory factory;
  ZEOBody* cube = MakeBody(factory, MakeCube(10));
  auto* volume = static_cast<ZEOVolume*>(cube->GetDomain(1)->GetCell(1));
  // A closed wall would be the boundary of another volume.
  volume->AddDomain(*MakeBody(factory, MakeCube(2), Kind::Skin)->GetDomain(1), 2);
  const Forced unchecked(ZEOQDPolyVariables::NOZEOPolyBodyCheckerInZEOBodyImporter, "1");
  const int nbObjects = factory->GetNbObjects();
  ZEOUnicodeString trace;
  ZEOKVXOutput::Redirect(&trace);
  const RoundTrip trip(*cube, nullptr);
  ZEOKVXOutput::Redirect(nullptr);
  EXPECT_EQ(trip.status, E_FAIL);
  EXPECT_EQ(trip.result, nullptr);
  EXPECT_THAT(trace.CStr(), HasSubstr("unexpected closed group of FULL faces for PolyVolume(Tag="));
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);
}

// The newest levels want one heavy face divided. As long as that cannot be done, nothing else is given in its place.
TEST(ZEOQDPolyBodyImporter, RefusesToDivideHeavyCells) {
  const struct {
    const char* name;
    Triangles mesh;
    short level;
    bool isAuthorized, isImported;
  } cases[] = {
      {"heavy face", MakeSquare(1, 23), ZEOKVXVersionLevel_PolyImportCellDivider, true, false},
      {"light face", MakeSquare(1, 22), ZEOKVXVersionLevel_PolyImportCellDivider, true, true},
      {"several faces", MakeSquare(1, 24, 12), ZEOKVXVersionLevel_PolyImportCellDivider, true, true},
      {"forbidden", MakeSquare(1, 23), ZEOKVXVersionLevel_PolyImportCellDivider, false, true},
      {"default level", MakeSquare(1, 23), ZEOKVXDefaultLevel, true, true},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    Factory factory;
    ZEOQDPolyVersioningHelp versions;
    const std::unique_ptr<ZEOQDPolyBodyImporter> importer(ZEOCreateQDPolyBodyImporter(
        factory.Get(), versions.UpdateLevel(test.level), MakePolyBody(test.mesh, Kind::Skin).Get()));
    importer->AuthorizeSegmentationGrid(test.isAuthorized);
    ZEOUnicodeString trace;
    ZEOKVXOutput::Redirect(&trace);
    ZEOBody* body = nullptr;
    EXPECT_EQ(importer->Run(body), test.isImported ? S_OK : E_FAIL);
    ZEOKVXOutput::Redirect(nullptr);
    EXPECT_EQ(body != nullptr, test.isImported);
    EXPECT_EQ(Value(trace.CStr(), HasSubstr("division of a heavy cell is not available")), !test.isImported);
  }
}

// Two faces on parts of one mesh get meshes of their own, in another place.
TEST(ZEOQDPolyBodyImporter, TellsNumbersInMovedMeshes) {
  const Triangles square = MakeSquare(2, 2);
  const ZEORef<ZEOPolyBody> whole = MakeBareFace(square);
  ZEOMapOfIntToInt sides;
  for (int triangle = 1; triangle <= 8; ++triangle) sides.Insert(triangle, triangle > 4);
  ZEOPolyPartitionFromMap partition(sides);
  const ZEORef polyBody(ZEOPolyBody::NewNative(0));
  ZEOIPolyMesh& mesh = *whole->GetFace(1)->GetSurface()->GetMesh();
  ASSERT_EQ(ZEOPolySurfaceSubdividor(mesh, partition).Run(polyBody.Get(), nullptr), S_OK);
  ASSERT_EQ(ZEOPolyBodyBoundingEdgesCreator().Run(polyBody.Get()), S_OK);

  Factory factory;
  const std::unique_ptr<ZEOQDPolyBodyImporter> importer(
      ZEOCreateQDPolyBodyImporter(factory.Get(), nullptr, polyBody.Get()));
  const ZEOMathTransformation mirror(ZEOMathPoint(), -3.0);
  importer->SetMatrixPosition(&mirror);
  importer->SetMeshMappingKnowledge(1, 0);
  ZEOBody* body = nullptr;
  ASSERT_EQ(importer->Run(body), S_OK);
  EXPECT_NEAR(GetTriangles(*body).GetArea(), 9 * square.GetArea(), 1e-12);
  EXPECT_EQ(importer->GetNbImportedSurfaces(), 1);

  ZEOPolyFace& second = *polyBody->GetFace(2);
  const ZEOIPolyMesh* image = nullptr;
  ZEOMapOfIntToInt vertices, triangles;
  ASSERT_TRUE(importer->GetImage(second, image, &vertices, &triangles));
  EXPECT_EQ(vertices.Size(), 6);
  EXPECT_TRUE(triangles.IsEmpty());
  for (ZEOMapOfIntToInt::Iterator it(vertices); !it.End(); ++it) {
    ZEOMathPoint from, to;
    mesh.GetVertexPosition(it.GetKey(), from);
    image->GetVertexPosition(it.GetData(), to);
    EXPECT_EQ(to, mirror * from);
  }
}

// Polyhedral bodies may say that they are solid and have no volumes.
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
  const Forced noVolumes(ZEOQDPolyVariables::ZEOQDPolyBodyAdapter_EnablePolyVolumeMode, -1);
  for (const auto& [name, make] : cases) {
    SCOPED_TRACE(name);
    Factory factory;
    ZEOBody* source = make(factory);
    const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(source, nullptr));
    ZEORef<ZEOPolyBody> polyBody;
    ASSERT_EQ(adapter->Run(polyBody.Out(), 0), S_OK);
    ASSERT_EQ(polyBody->GetNbVolumes(), 0);
    const std::unique_ptr<ZEOQDPolyBodyImporter> importer(
        ZEOCreateQDPolyBodyImporter(factory.Get(), nullptr, polyBody.Get()));
    ZEOBody* result = nullptr;
    ASSERT_EQ(importer->Run(result), S_OK);
    EXPECT_NEAR(GetTriangles(*result).GetVolume(), GetTriangles(*source).GetVolume(), 1e-12);
    for (int dimension = 0; dimension <= 3; ++dimension) {
      ZEOListPtrZEOCell cells, expected;
      result->GetCells(cells, dimension);
      source->GetCells(expected, dimension);
      EXPECT_EQ(cells.Size(), expected.Size());
    }
  }
}
