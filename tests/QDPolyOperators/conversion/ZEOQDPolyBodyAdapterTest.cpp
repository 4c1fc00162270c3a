/*
 * Turns bodies, domains and wires into polyhedral images with the adapter and checks cells,
 * orientations, geometry and status codes. Most tests build a source, wrap it in Adapted, choose
 * options, run, and then read the image or ask the adapter which cell belongs to which image.
 * Options have to be set before the run, and images can be asked for only after it. Pairs walks
 * over sources and their images for one dimension, or for all of them with -1. One test also sends
 * the image back through the importer to see how its domains are grouped.
 */
#include "conversion/ZEOQDPolyBodyAdapter.h"

#include <gmock/gmock.h>

#include <map>
#include <memory>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoServicesHelper.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "conversion/ZEOQDPolyBodyImporter.h"
#include "conversion/ZEOQDPolyBodyPrivateAdapter.h"
#include "framework/ZEOQDPolyVariables.h"
#include "support/Forced.h"
#include "support/InnerCells.h"
#include "support/Row.h"

using namespace testing;
using namespace support;

namespace {

using Pairs = ZEOQDPolyBodyPrivateAdapter::Iterator;

// An adapter, and the image that its run made.
struct Adapted {
  template <class Source>
  explicit Adapted(Source* source, ZEOSoftwareConfiguration* configuration = nullptr)
      : adapter(ZEOCreateQDPolyBodyAdapter(source, configuration)) {}
  // With a check of 1 the run can end in E_FAIL for a body that crosses itself, as
  // ImagesAreChecked shows. A failed run leaves the image empty there, so callers test the result
  // before they use it.
  HRESULT Run(unsigned char check = 0) { return adapter->Run(image.Out(), check); }
  ZEOQDPolyBodyAdapter* operator->() const { return adapter.get(); }

  // Needs a successful run, since the image is used without a test for null.
  int GetDomainAttribute(int dimension) const {
    ZEORef<ZEOPolyBodyAttributes> attributes;
    image->GetAttributes(attributes.Out());
    return attributes->GetDomainAttribute(dimension);
  }

  std::unique_ptr<ZEOQDPolyBodyAdapter> adapter;
  ZEORef<ZEOPolyBody> image;
};

}  // namespace

TEST(ZEOQDPolyBodyAdapter, SolidsKeepVolumeAndCells) {
  // A cube inside another one is a void and stays within one volume. Two cubes of size 2 that lie
  // 5 apart are separate lumps and make two volumes.
  const struct {
    const char* name;
    Triangles mesh;
    int nbVolumes;
  } cases[] = {
      {"cube", MakeCube(2), 1},
      {"cylinder with closed edges", MakeCylinder(1, 3, 20), 1},
      {"sphere without edges", MakeSphere(1, 8, 12), 1},
      {"void", MakeCube(4).Append(MakeCube(2)), 1},
      {"two lumps", MakeCube(2).Append(MakeCube(2).Move(5, 0, 0)), 2},
      {"many faces", MakeTiledCube(4, 8, 2), 1},
  };
  Factory factory;
  for (const auto& [name, mesh, nbVolumes] : cases) {
    SCOPED_TRACE(name);
    ZEOBody* body = MakeBody(factory, mesh);
    Adapted adapted(body);
    ASSERT_EQ(adapted.Run(), S_OK);
    const ZEOPolyBody& image = *adapted.image;
    EXPECT_EQ(image.GetNbVolumes(), nbVolumes);
    EXPECT_EQ(image.GetNbFaces(), body->GetCells(2).Size());
    EXPECT_EQ(image.GetNbEdges(), body->GetCells(1).Size());
    EXPECT_EQ(image.GetNbVertices(), body->GetCells(0).Size());
    EXPECT_EQ(adapted.GetDomainAttribute(3), 1);

    const Triangles result = GetTriangles(image), source = GetTriangles(*body);
    EXPECT_TRUE(result.IsClosed());
    EXPECT_NEAR(result.GetVolume(), source.GetVolume(), 1e-12);

    ZEOMapOfPtrToPtr images, sources;
    adapted->GetMapOfQDCellToPolyCell(images, -1);
    adapted->GetMapOfPolyCellToQDCell(sources, -1);
    // Equal sizes mean that no two source cells share an image, for then the map back to the
    // sources would be the smaller one.
    EXPECT_EQ(sources.Size(), images.Size());
    for (Pairs it(*adapted.adapter, -1); !it.End(); ++it) {
      EXPECT_EQ(images.Get(it.GetSource()), it.GetImage());
      EXPECT_EQ(sources.Get(it.GetImage()), it.GetSource());
    }

    // The image of each face uses the triangles of its source without a copy.
    for (Pairs it(*adapted.adapter, 2); !it.End(); ++it) {
      EXPECT_EQ(it.GetFaceImage()->GetSurface()->GetMesh()->GetProxySource(),
                it.GetFaceSource()->GetPolySurface()->GetMesh());
      EXPECT_FALSE(it.IsAFullCell());
    }
    for (int i = 1; i <= image.GetNbVolumes(); ++i) {
      for (ZEOPolyCellOrbitFaceIterator it(image.GetVolume(i)->GetFirstOrbit()); !it.End(); ++it) {
        EXPECT_EQ(it.GetFaceOrientation(), 1) << "triangles point out of the matter";
      }
    }
  }
}

TEST(ZEOQDPolyBodyAdapter, ShellsAreWoundAsAsked) {
  Factory factory;
  ZEOBody* square = MakeBody(factory, MakeSquare(2, 4, 2), Kind::Skin);  // the oriented normals point down
  for (const short orientation : {-1, 1}) {
    Adapted adapted(square->GetDomain(1));
    adapted->SetMeshOrientationVsSurfacicShell(orientation);
    ASSERT_EQ(adapted.Run(), S_OK);
    const Triangles result = GetTriangles(*adapted.image);
    double height = 0;
    for (const auto& [a, b, c] : result.corners) {
      // The cross product has twice the area of its triangle as its length. The square has the
      // area 4, so the sum is 8 in size, and its sign tells which way the triangles are wound: -8
      // along the normals of the shell for 1, and 8 against them for -1.
      height += ((result.points[b] - result.points[a]) ^ (result.points[c] - result.points[a])).GetZ();
    }
    EXPECT_DOUBLE_EQ(height, -8 * orientation);
    EXPECT_EQ(adapted.GetDomainAttribute(2), 1);
    EXPECT_EQ(adapted.GetDomainAttribute(3), 0);

    auto* face = static_cast<ZEOFace*>(square->GetCells(2)[1]);
    // No orientation has the value 7, so an output that isn't written shows.
    short ofImage = 7;
    ASSERT_TRUE(adapted->GetImage(*face, &ofImage));
    // The orientation is told against the face and not against its shell. With 1 the triangles
    // follow the shell, which uses the face with -1, so the image has -1 against the face.
    EXPECT_EQ(ofImage, -orientation) << "the face has -1 in its shell";
  }
}

TEST(ZEOQDPolyBodyAdapter, WiresRunInTheirSense) {
  Factory factory;
  const std::vector<ZEOMathPoint> triangle = {{0, 0, 0}, {4, 0, 0}, {0, 3, 0}, {0, 0, 0}};
  ZEOBody* body = MakeWire(factory, triangle);
  auto* wire = static_cast<ZEOWire*>(body->GetDomain(1));
  // The edges were added along the wire, so after this each of them runs against it. Their images
  // have to follow the wire and not the edges.
  wire->Invert();
  Adapted adapted(body);
  ASSERT_EQ(adapted.Run(), S_OK);
  EXPECT_EQ(adapted.image->GetNbVertices(), 3);
  // Carries the end of one image to the start of the next, which shows that the images form a
  // chain in the order of the wire.
  ZEOPolyVertex* at = adapted->GetImage(*wire->GetVertex(0));
  for (int rank = 1; rank <= 3; ++rank) {
    short orientation = 7;
    const ZEOPolyEdge* image = adapted->GetImage(*wire->GetEdge(rank), &orientation);
    EXPECT_EQ(orientation, -1);
    EXPECT_EQ(image->GetStartVertex(), at);
    at = image->GetEndVertex();
    const ZEOPolyEdgeOrbitCurveIterator curve(image->GetFirstOrbit());
    ZEOMathPoint start, expected;
    // The first point of the curve is compared as well, since an image whose vertices were swapped
    // without its points would still pass the test of the chain.
    curve.GetCurve()->GetVertexPosition(1, start);
    wire->GetVertex(rank - 1)->GetPoint(expected);
    EXPECT_EQ(start, expected);
  }
}

TEST(ZEOQDPolyBodyAdapter, ClosedEdgeHasOneVertex) {
  Factory factory;
  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
  const ZEOListValZEOMathPoint points = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 0}};
  ZEOVertex* vertex = factory->CreateVertex();
  ZEOEdge* edge = factory->CreateEdge();
  // One vertex serves both ends, and the first and last points of the curve coincide to match it.
  edge->SetVertex(*vertex, 1);
  edge->SetVertex(*vertex, -1);
  edge->SetGeometry(polyFactory.CreateCurve(*ZEORef(ZEOPolyCreatePolyLine(points))));
  ZEOWire* wire = factory->CreateWire();
  wire->AddCell(*edge, 1);
  Adapted adapted(wire);
  ASSERT_EQ(adapted.Run(), S_OK);
  EXPECT_EQ(adapted.image->GetNbVertices(), 1);
  EXPECT_EQ(adapted.image->GetEdge(1)->GetStartVertex(), adapted.image->GetEdge(1)->GetEndVertex());
}

TEST(ZEOQDPolyBodyAdapter, VolumesShareTheirWalls) {
  Factory factory;
  const Row row(factory);
  Adapted adapted(row.body);
  ASSERT_EQ(adapted.Run(), S_OK);
  // Three volumes with 6 faces each would have 18, but the two walls between them count once: 18 -
  // 2 = 16.
  EXPECT_EQ(adapted.image->GetNbFaces(), 16);
  for (Pairs it(*adapted.adapter, 2); !it.End(); ++it) {
    short inShell = 7;
    const ZEOFace* face = it.GetFaceSource(&inShell);
    const bool isWall = face == row.faces[1] || face == row.faces[2];
    EXPECT_EQ(it.IsAFullCell(), isWall);
    // A wall is used by the volumes on both of its sides, which the value 2 stands for in place of
    // an orientation of 1 or -1.
    EXPECT_EQ(inShell == 2, isWall);
    EXPECT_EQ(it.GetFaceImage()->GetRelativeOrientation(), isWall ? 0 : 1);
  }
  // The triangles of a wall point out of one volume and into the other.
  std::map<const ZEOPolyFace*, int> sums;
  for (ZEOVolume* volume : row.volumes) {
    const ZEOPolyCellOrbit* orbit = adapted->GetImage(*volume)->GetFirstOrbit();
    EXPECT_EQ(orbit->GetLocation(), 1);
    for (ZEOPolyCellOrbitFaceIterator it(const_cast<ZEOPolyCellOrbit*>(orbit)); !it.End(); ++it) {
      // A wall is met twice, with 1 and with -1, and sums up to 0. A face on the outside is met
      // once, with 1.
      sums[it.GetFace()] += it.GetFaceOrientation();
    }
  }
  for (const auto& [face, sum] : sums) EXPECT_EQ(sum, face->GetRelativeOrientation() == 0 ? 0 : 1);
}

TEST(ZEOQDPolyBodyAdapter, DomainsThatShareCellsStayWhole) {
  Factory factory;
  const Row row(factory);
  ZEOBody* shells = factory->CreateBody();
  // Neighbouring shells both hold the wall between them, so faces are shared between domains here
  // and not between volumes.
  for (const ZEOVolume* volume : row.volumes) shells->AddDomain(*volume->GetDomain(1));
  ZEOWire* wire = factory->CreateWire();
  // This edge already bounds a wall. The wire must still come back as a domain of its own and not
  // vanish into the shells.
  wire->AddCell(*row.faces[1]->GetDomain(1)->GetCell(1), 1);
  shells->AddDomain(*wire);
  Adapted adapted(shells);
  ASSERT_EQ(adapted.Run(), S_OK);
  EXPECT_TRUE(adapted->GetImage(*row.faces[1]));

  // The way back to a topological body makes the grouping of the cells visible. Each shell must
  // get its 6 faces again, shared walls included, or it would no longer be closed.
  const std::unique_ptr<ZEOQDPolyBodyImporter> importer(
      ZEOCreateQDPolyBodyImporter(factory.Get(), nullptr, adapted.image.Get()));
  ZEOBody* result = nullptr;
  ASSERT_EQ(importer->Run(result), S_OK);
  ASSERT_EQ(result->GetNbDomains(), 4);
  for (const int rank : {1, 2, 3}) {
    EXPECT_EQ(result->GetDomain(rank)->GetNbCells(), 6);
    EXPECT_TRUE(static_cast<ZEOShell*>(result->GetDomain(rank))->IsClosed());
  }
  EXPECT_EQ(result->GetDomain(4)->GetDimension(), 1);
}

TEST(ZEOQDPolyBodyAdapter, KeepsWhatLiesInside) {
  Factory factory;
  ZEOBody* cube = MakeFilledCube(factory);
  for (const bool withVolumes : {true, false}) {
    SCOPED_TRACE(withVolumes);
    // The value 0 lets the adapter make a volume here and -1 keeps it from doing so. The attribute
    // for dimension 3 is 1 in both cases, so it doesn't tell whether the image has volumes.
    const Forced volumes(ZEOQDPolyVariables::ZEOQDPolyBodyAdapter_EnablePolyVolumeMode, withVolumes ? 0 : -1);
    Adapted adapted(cube);
    ASSERT_EQ(adapted.Run(), S_OK);
    EXPECT_EQ(adapted.GetDomainAttribute(3), 1);
    EXPECT_EQ(adapted.image->GetNbVolumes(), withVolumes);

    int nbAll[4] = {}, nbFull[4] = {};
    for (Pairs it(*adapted.adapter, -1); !it.End(); ++it) {
      ++nbAll[it.GetImage()->GetDimension()];
      nbFull[it.GetImage()->GetDimension()] += it.IsAFullCell();
    }
    // The cube has 8 vertices, 12 edges and 6 faces, and the other summands count what lies inside
    // it. In all that is 14 vertices, 16 edges and 7 faces.
    EXPECT_THAT(nbAll, ElementsAre(8 + 3 + 2 + 1, 12 + 2 + 2, 6 + 1, withVolumes));
    // Cells that only bound another one aren't full, even inside the cube. What remains is one
    // vertex, two edges and one face, the same dimensions that the inner orbit lists below.
    EXPECT_THAT(nbFull, ElementsAre(1, 2, 1, 0));
    if (!withVolumes) continue;
    // The first orbit holds the skin of the cube, so what lies inside follows in the next one.
    const ZEOPolyCellOrbit* inside = adapted.image->GetVolume(1)->GetFirstOrbit()->GetNextOrbit();
    EXPECT_EQ(inside->GetLocation(), 3);
    std::vector<int> dimensions;
    for (ZEOPolyVolumeOrbitCellIterator it(const_cast<ZEOPolyCellOrbit*>(inside)); !it.End(); ++it) {
      dimensions.push_back(it.GetCell()->GetDimension());
    }
    EXPECT_THAT(dimensions, ElementsAre(2, 1, 1, 0));
  }
}

// A slit and a lone vertex inside a face, at vertices of its mesh.
TEST(ZEOQDPolyBodyAdapter, KeepsWhatLiesInFaces) {
  Factory factory;
  const FilledFace face(factory);
  const ZEOMathTransformation lifted(ZEOMathVector(0, 0, 5));
  // A null position leaves the image where its source is. The cast gives both entries one type,
  // which the list in the loop needs.
  for (const ZEOMathTransformation* position : {static_cast<const ZEOMathTransformation*>(nullptr), &lifted}) {
    Adapted adapted(face.body);
    adapted->SetMatrixPosition(position);
    ASSERT_EQ(adapted.Run(), S_OK);
    EXPECT_EQ(adapted.image->GetNbEdges(), 2 + 1);
    EXPECT_EQ(adapted.image->GetNbVertices(), 2 + 2 + 1);
    const ZEOPolyFace* image = adapted.image->GetFace(1);
    int nbLone = 0;
    for (ZEOPolyFaceCellIterator it(image); !it.End(); ++it) {
      ZEOMathPoint place;
      if (it.GetEdge() == adapted->GetImage(*face.slit)) {
        // The place is read through the line of surface vertices, so the slit is shown to lie on
        // vertices of the mesh of this face. The position must have moved those too, from a height
        // of 0 to 5.
        it.GetSurfaceVertexLine()->GetVertexPosition(3, place);
        EXPECT_EQ(place, ZEOMathPoint(3, 1, position ? 5 : 0));
      }
      if (!it.GetVertex()) continue;
      // The iterator also yields edges, and those have no vertex here.
      ++nbLone;
      EXPECT_EQ(it.GetVertex(), adapted->GetImage(*face.lone));
      it.GetSurfaceVertex()->GetPosition(place);
      EXPECT_EQ(place, ZEOMathPoint(2, 3, position ? 5 : 0));
    }
    EXPECT_EQ(nbLone, 1);
    for (Pairs it(*adapted.adapter, 1); !it.End(); ++it) EXPECT_EQ(it.IsAFullCell(), it.GetSource() == face.slit);
    for (Pairs it(*adapted.adapter, 0); !it.End(); ++it) EXPECT_EQ(it.IsAFullCell(), it.GetSource() == face.lone);
  }
}

TEST(ZEOQDPolyBodyAdapter, ImagesCanBeMoved) {
  Factory factory;
  ZEOBody* body = MakeBody(factory, MakeCylinder(1, 3, 20));
  const double volume = GetTriangles(*body).GetVolume();
  // A scale of -2 about the origin multiplies volumes by -8. The expected ratio is 8, so the
  // triangles must be turned round as well, or the volume would come out negative.
  const ZEOMathTransformation mirror = ZEOMathTransformation(ZEOMathPoint(), -2.0), identity;
  const struct {
    const char* name;
    const ZEOMathTransformation* position;
    bool duplicate;
    double ratio;
  } cases[] = {{"turned inside out and scaled", &mirror, false, 8},
               {"identity", &identity, false, 1},
               {"copied", nullptr, true, 1}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    Adapted adapted(body);
    adapted->SetMatrixPosition(test.position);
    if (test.duplicate) adapted->ForceDuplicationMode();
    ASSERT_EQ(adapted.Run(), S_OK);
    const Triangles result = GetTriangles(*adapted.image);
    EXPECT_TRUE(result.IsClosed());
    EXPECT_NEAR(result.GetVolume(), test.ratio * volume, 1e-9);
    // The mesh has a proxy source only when the triangles are shared. An identity matrix still
    // allows that, while a real move or a forced duplication needs triangles of its own.
    const bool isShared = adapted.image->GetFace(1)->GetSurface()->GetMesh()->GetProxySource();
    EXPECT_EQ(isShared, test.position == &identity);
  }
}

TEST(ZEOQDPolyBodyAdapter, TransfersCanonicity) {
  Factory factory;
  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
  ZEOBody* square = MakeBody(factory, MakeSquare(1), Kind::Skin);
  auto* face = static_cast<ZEOFace*>(square->GetCells(2)[1]);
  ZEOPlane* plane = factory->CreatePlane(ZEOMathPlane(ZEOMathPoint(), ZEOMathVector(0, 0, -1)));
  // The plane's normal points down and the last argument, -1, sets it against the triangles of the
  // mesh.
  face->SetGeometry(polyFactory.CreateSurface(*face->GetPolySurface()->GetMesh(), plane, -1));
  for (const short orientation : {-1, 1}) {  // -1 keeps the triangles as they are
    Adapted adapted(square);
    adapted->EnableCanonicityTransfer();
    adapted->SetMeshOrientationVsSurfacicShell(orientation);
    ASSERT_EQ(adapted.Run(), S_OK);
    ZEORef<ZEOPolyMathSurfaceSupport> support;
    ASSERT_EQ(adapted.image->GetFace(1)->GetSurface()->GetMathSupport(support.Out()), S_OK);
    EXPECT_TRUE(support->GetSurface().CastToPlane());
    // An orientation of 1 turns the triangles round, so the sign of the plane against them changes
    // from -1 to 1.
    EXPECT_EQ(support->GetOrientation(), orientation);
    EXPECT_EQ(face->GetPolySurface()->GetMesh()->GetMathSupport(support.Out()), S_FALSE) << "the source has none";
  }
}

TEST(ZEOQDPolyBodyAdapter, ImagesCarryWhatIsKnown) {
  Factory factory;
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  const struct {
    int kind, value;
    Poly::OriginLabel expected;
  } cases[] = {{0, 0, Poly::eOriginTopoValid},
               {ZEOTopology::TopologicalLabel, 1, Poly::eOriginTopoValid},
               {ZEOTopology::TopologicalLabel, 0, Poly::eOriginInvalid},
               {ZEOTopology::GeometricLabel, 0, Poly::eOriginInvalid},
               {ZEOTopology::GeometricLabel, 1, Poly::eOriginReady}};
  // One cube goes through all the cases and is relabelled each time, so a label from an earlier
  // case may still count and the order of the cases matters.
  for (const auto& [kind, value, expected] : cases) {
    cube->SetLabel(kind, value);
    Adapted adapted(cube);
    ASSERT_EQ(adapted.Run(), S_OK);
    EXPECT_EQ(ZEOPolyBodyGeoServicesHelper().GetCertificate(adapted.image.Get()), expected) << kind << value;
  }
}

TEST(ZEOQDPolyBodyAdapter, ImagesAreChecked) {
  Factory factory;
  // The second cube is moved by half its size along each axis, so the two skins cut through each
  // other.
  ZEOBody* crossing = MakeBody(factory, MakeCube(2).Append(MakeCube(2).Move(1, 1, 1)));
  for (const bool isKnown : {false, true}) {
    if (isKnown) crossing->SetLabel(ZEOTopology::GeometricLabel, 1);  // what is labelled as valid isn't checked
    Adapted adapted(crossing);
    EXPECT_EQ(adapted.Run(1), isKnown ? S_OK : E_FAIL);
    EXPECT_EQ(adapted.image.Get() != nullptr, isKnown);
  }
  Adapted adapted(MakeBody(factory, MakeCube(2)));
  ASSERT_EQ(adapted.Run(1), S_OK);
  // Without a check the same kind of cube only gets eOriginTopoValid, as the test before shows. A
  // check that succeeds raises this to eOriginReady.
  EXPECT_EQ(ZEOPolyBodyGeoServicesHelper().GetCertificate(adapted.image.Get()), Poly::eOriginReady);
}

TEST(ZEOQDPolyBodyAdapter, NothingToAdapt) {
  Factory factory;
  EXPECT_FALSE(ZEOCreateQDPolyBodyAdapter(static_cast<ZEOBody*>(nullptr), nullptr));
  // An empty body isn't an error, so the run gives S_FALSE and not E_FAIL.
  EXPECT_EQ(Adapted(factory->CreateBody()).Run(), S_FALSE);

  // Volumes without an outer shell and with two of them, and a vertex without a polyhedral point.
  ZEOBody* cube = MakeBody(factory, MakeCube(4).Append(MakeCube(2)));
  ZEOVolume* volume = static_cast<ZEOVolume*>(cube->GetCells(3)[1]);
  // Both shells are fetched before either is removed, because the ranks can change with the
  // removal.
  ZEODomain* outer = volume->GetDomain(1);
  ZEODomain* inner = volume->GetDomain(2);
  volume->RemoveDomain(*outer);
  EXPECT_EQ(Adapted(cube).Run(), E_FAIL);
  // The inner shell has to leave as well, so that it can come back with the outer location.
  volume->RemoveDomain(*inner);
  volume->AddDomain(*outer, ZEOLocationOuter);
  volume->AddDomain(*inner, ZEOLocationOuter);
  Adapted adapted(cube);
  EXPECT_EQ(adapted.Run(), E_FAIL);
  EXPECT_FALSE(adapted.image);

  ZEOVertex* vertex = factory->CreateVertex();
  // An exact point gives the vertex a position but not the polyhedral geometry that the adapter
  // needs.
  vertex->SetGeometry(factory->CreateCartesianPoint({1, 2, 3}));
  ZEOVertexInVolume* domain = factory->CreateVertexInVolume();
  domain->AddCell(*vertex, 1);
  EXPECT_EQ(Adapted(domain).Run(), E_FAIL);
}

TEST(ZEOQDPolyBodyAdapter, SecondRunStartsAnew) {
  Factory factory;
  Row row(factory);
  Adapted adapted(row.body);
  ASSERT_EQ(adapted.Run(), S_OK);
  auto* lump = row.body->GetDomain(1);
  ZEOLump* single = factory->CreateLump();
  // The body now gets a lump with just one of the three volumes in place of the old one. The
  // adapter has to read the body again and forget the cells of its first run.
  single->AddCell(*row.volumes[1], 1);
  row.body->AddDomain(*single);
  row.body->RemoveDomain(*lump);
  ASSERT_EQ(adapted.Run(), S_OK);
  EXPECT_EQ(adapted.image->GetNbFaces(), 6);
  // With its neighbour gone, a former wall bounds one volume only and is no longer a full cell.
  for (Pairs it(*adapted.adapter, -1); !it.End(); ++it) EXPECT_FALSE(it.IsAFullCell());
  // No cell has the dimension 4, so the iterator is at its end from the start.
  EXPECT_TRUE(Pairs(*adapted.adapter, 4).End());
}

// Where a wall meets the sides of two volumes, these sides continue each other. The adapter only couples them on
// request, and makes no volumes here.
TEST(ZEOQDPolyBodyAdapter, CouplesFacesAtNonManifoldEdges) {
  Factory factory;
  const Row row(factory);
  const Forced coupling(ZEOQDPolyVariables::ZEOQDPolyBodyAdapter_NonManifoldCoupling, 1);
  const Forced volumes(ZEOQDPolyVariables::ZEOQDPolyBodyAdapter_EnablePolyVolumeMode, -1);
  Adapted adapted(row.body);
  ASSERT_EQ(adapted.Run(), S_OK);
  for (ZEOFace* wall : {row.faces[1], row.faces[2]}) {
    for (ZEOCell* edge : wall->GetCells(1)) {
      std::vector<int> nbFaces;
      const ZEOPolyEdge* image = adapted->GetImage(static_cast<ZEOEdge&>(*edge));
      for (ZEOPolyCellOrbit* orbit = image->GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit()) {
        nbFaces.push_back(0);
        for (ZEOPolyEdgeOrbitCurveIterator it(orbit); !it.End(); ++it) {
          ++nbFaces.back();
          // The size of the list is the rank of the current orbit. The first orbit must hold the
          // wall and the later ones must not.
          EXPECT_EQ(it.GetFaceOrbit()->GetCell() == adapted->GetImage(*wall), nbFaces.size() == 1);
        }
      }
      // Three faces meet at such an edge: the wall stays alone in its orbit, and the sides of the
      // two volumes are coupled in the second.
      EXPECT_THAT(nbFaces, ElementsAre(1, 2));
    }
  }
}
