/*
 * Checks copies of bodies and geometry made in four ways: by a duplicator that renews touched
 * cells, by a clone manager, by a manager that also transforms, and by a tool that copies domains
 * in reverse. The managers are used in one pattern: objects are added, Run copies them together
 * with what they need, and ReadImage returns the image of an original. What matters throughout is
 * which cells are shared and which are new, so CountShared compares cells by identity. Shapes are
 * checked through volumes, lengths and sample points.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <numbers>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurvePoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "support/Bodies.h"
#include "support/ExactBodies.h"

using namespace testing;
using namespace support;

namespace {

// Counts the cells of `a` that `b` holds as the very same objects. An equal cell in the same place
// doesn't count.
int CountShared(const ZEOBody& a, const ZEOBody& b, int dimension) {
  const ZEOListPtrZEOCell cells = a.GetCells(dimension);
  return static_cast<int>(std::count_if(cells.begin(), cells.end(), [&](ZEOCell* cell) { return b.IsHolding(*cell); }));
}

}  // namespace

TEST(BodyDuplicator, NewCellsAroundTouchedOnes) {
  Factory factory;
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  ZEOCell* corner = cube->GetCells(0)[1];
  // Without full duplication, only the touched corner and the cells that it bounds are renewed.
  // The cube has 8 vertices, 12 edges, 6 faces and 1 volume, so 7, 9, 3 and 0 of them stay shared.
  for (const int full : {0, 1}) {
    const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
    ZEOBody* copy = factory->CreateBody();
    const ZEORef<ZEOBodyDuplicator> duplicator(copy->CreateDuplicator(*cube, ZEOTopData(nullptr, journal.Get())));
    // The corner is touched after the duplicator was created but before it runs, so the touched
    // cells must be looked up in Run.
    corner->Touch(*cube);
    cube->SetLabel(ZEOTopology::GeometricLabel, 1);
    duplicator->SetFullDuplication(full);
    // Here a nonzero result means success, unlike with the managers below, whose Run returns 0.
    EXPECT_NE(duplicator->Run(), 0);
    int isSound = 0;
    EXPECT_TRUE(copy->GetLabel(ZEOTopology::GeometricLabel, isSound) && isSound);

    // A corner has three edges and three faces.
    EXPECT_THAT((std::vector{CountShared(*copy, *cube, 0), CountShared(*copy, *cube, 1), CountShared(*copy, *cube, 2),
                             CountShared(*copy, *cube, 3)}),
                full ? ElementsAre(0, 0, 0, 0) : ElementsAre(7, 9, 3, 0));
    EXPECT_DOUBLE_EQ(GetTriangles(*copy).GetVolume(), 8);
    for (const int dimension : {0, 1, 2, 3}) {
      for (const ZEOCell* cell : cube->GetCells(dimension)) {
        // Shared cells have an image too, as the copy must hold whatever is returned. For these
        // the journal has to give the same answer as for renewed cells.
        const ZEOCell* image = ZEOKVXCast<ZEOCell>(duplicator->GetImage(*cell));
        ASSERT_TRUE(image && copy->IsHolding(*image));
        // Even a new cell keeps the original's geometry object. The copy is one of topology, not
        // of points, curves and surfaces.
        EXPECT_EQ(image->GetGeometry(), cell->GetGeometry());
        const ZEOListPtrZEOGeometry lasts = journal->GetLasts(*cell, ZEOKVXJournal::OrItself);
        EXPECT_THAT(lasts, ElementsAre(image));
      }
    }
    // The lookup goes from source to copy, so the copy itself has no image.
    EXPECT_EQ(duplicator->GetImage(*copy), nullptr);
    // Removing the copy must not take the shared cells away from the cube, which is used again in
    // the second round.
    EXPECT_EQ(factory->Remove(copy), 0);
    EXPECT_DOUBLE_EQ(GetTriangles(*cube).GetVolume(), 8);
  }
}

TEST(CloneManager, MovedSolids) {
  const Triangles mesh = MakeCylinder(2, 3, 24);
  const ZEOMathTransformation turn(ZEOMath3x3Matrix(ZEOMathVector(1, 1, 0), 1), ZEOMathVector(5, 0, 0));
  // Half a turn about z changes the signs of x and y, and the factor -1 changes all three, which
  // leaves z reversed: a reflection in the plane z = 0.
  const ZEOMathTransformation mirror(ZEOMath3x3Matrix(ZEOMathK, std::numbers::pi) * -1, ZEOMathVector());
  // The ratio is the factor for lengths. A reflection and a scaling by 0 are both refused, the
  // latter because it would collapse the solid to a point.
  const struct {
    ZEOMathTransformation transformation;
    double ratio;  // 0 if the transformation is refused
  } cases[] = {
      {ZEOMathTransformation(), 1},
      {ZEOMathTransformation(ZEOMathVector(1, 2, 3)), 1},
      {turn, 1},
      {turn * ZEOMathTransformation(ZEOMathPoint(1, 0, 0), 3), 3},
      {mirror, 0},
      {ZEOMathTransformation(ZEOMathPoint(), 0), 0},
  };
  for (const auto& [transformation, ratio] : cases) {
    Factory factory, other;
    ZEOBody* solid = MakeBody(factory, mesh);
    solid->SetLabel(ZEOTopology::GeometricLabel, 1);
    // The image may go into the original's own factory or into another one. The result must be the
    // same except for its container.
    for (ZEOGeoFactory* target : {factory.Get(), other.Get()}) {
      // Counted before the run to prove that a refused transformation leaves no half-made objects
      // behind.
      const int nbObjects = target->GetNbObjects();
      ZEOTransfoManager manager(transformation, target, 10, nullptr);
      manager.Add(solid);
      ASSERT_EQ(manager.Run(), ratio > 0 ? 0 : E_FAIL);
      const ZEOBody* image = ZEOKVXCast<ZEOBody>(manager.ReadImage(solid));
      ASSERT_EQ(image != nullptr, ratio > 0);
      if (!image) {
        EXPECT_EQ(target->GetNbObjects(), nbObjects);
        continue;
      }
      Triangles moved = mesh;
      moved.Move(transformation);
      const Triangles found = GetTriangles(*image);
      EXPECT_EQ(image->GetContainer(), target);
      int isSound = 0;  // after scaling, details may fall below the tolerance or exceed it
      image->GetLabel(ZEOTopology::GeometricLabel, isSound);
      // The label is carried over by a rigid move and dropped by any scaling.
      EXPECT_EQ(isSound, ratio == 1);
      EXPECT_TRUE(found.IsClosed());
      // Volumes grow with the cube of the ratio: the scaling by 3 makes the solid 27 times as
      // large.
      EXPECT_NEAR(found.GetVolume(), mesh.GetVolume() * ratio * ratio * ratio, 1e-9 * found.GetVolume());
      for (ZEOCell* edge : solid->GetCells(1)) {
        const ZEOEdge* edgeImage = ZEOKVXCast<ZEOEdge>(manager.ReadImage(edge));
        ASSERT_TRUE(edgeImage && image->IsHolding(*edgeImage));
        ZEOMathPoint start, startImage;
        static_cast<ZEOEdge*>(edge)->GetStartVertex()->GetPoint(start);
        edgeImage->GetStartVertex()->GetPoint(startImage);
        // The start must map to the start, not just to either end, so this also proves that the
        // edge keeps its direction.
        EXPECT_LE((transformation * start).DistanceTo(startImage), 1e-12);
        EXPECT_NEAR(edgeImage->GetLength(), ratio * static_cast<ZEOEdge*>(edge)->GetLength(), 1e-12);
      }
    }
  }
}

// The images of a surface and its border share edges, even over several runs. An image that was removed is made again.
TEST(CloneManager, OneImageForAll) {
  Factory factory;
  ZEOBody* sheet = MakeBody(factory, MakeSquare(2), Kind::Skin);
  const ZEOListPtrZEOCell edges = sheet->GetCells(1);
  ZEOBody* border = factory->CreateBody();
  ZEOWire* wire = factory->CreateWire();
  // The wire is built from the sheet's own edges. That makes the two bodies share them, and their
  // images have to do so as well.
  for (ZEOCell* edge : edges) wire->AddCell(*edge, 1);
  border->AddDomain(*wire);

  ZEOCloneManager manager(factory.Get(), 1, nullptr);
  manager.Add(sheet);
  ASSERT_EQ(manager.Run(), 0);
  // The edges were already copied in the first run. The second must find those images again
  // instead of making new ones.
  manager.Add(border);
  ASSERT_EQ(manager.Run(), 0);
  ZEOIKVXObject* sheetImage = manager.ReadImage(sheet);
  const ZEOBody* borderImage = ZEOKVXCast<ZEOBody>(manager.ReadImage(border));
  EXPECT_EQ(CountShared(*borderImage, *ZEOKVXCast<ZEOBody>(sheetImage), 1), edges.Size());

  EXPECT_EQ(factory->Remove(sheetImage), 0);
  // The manager must notice that its image is gone and answer null rather than return a pointer to
  // a removed object.
  EXPECT_EQ(manager.ReadImage(sheet), nullptr);
  manager.Add(sheet);
  ASSERT_EQ(manager.Run(), 0);
  // The sheet's second image is a new body, but the edges survived the removal because the
  // border's image still uses them. They are taken up again.
  EXPECT_EQ(CountShared(*borderImage, *ZEOKVXCast<ZEOBody>(manager.ReadImage(sheet)), 1), edges.Size());
}

// When a whole factory is scaled, its objects come in any order.
TEST(CloneManager, LoopBeforeItsFace) {
  Factory factory, other;
  ZEOBody* sheet = MakeBody(factory, MakeSquare(2), Kind::Skin);
  ZEOCell* face = sheet->GetCells(2)[1];
  ZEOTransfoManager manager(ZEOMathTransformation(ZEOMathPoint(), 3), other.Get(), 10, nullptr);
  // The loop is added before the face that it bounds. Its edges have curves on that face, so the
  // manager must not finish them without it.
  manager.Add(face->GetDomain(1));
  manager.Add(sheet);
  ASSERT_EQ(manager.Run(), 0);
  const ZEOFace& image = *ZEOKVXCast<ZEOFace>(manager.ReadImage(face));
  // A missing curve would mean that the link between the edge and the face was lost through the
  // order of the objects.
  for (ZEOCell* edge : image.GetCells(1)) EXPECT_TRUE(static_cast<ZEOEdge*>(edge)->GetCurveOnFace(image, 2));
}

TEST(CloneManager, ScalesPolyBodiesAndInfinitePlanes) {
  Factory factory;
  ZEOGeoPolyBody* cube =
      ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateGeoPolyBody(*MakePolyBody(MakeCube(2)));
  ZEOPlane* plane = factory->CreatePlane(ZEOMathPlane());
  ZEOSurLimits limits;
  // The sheet covers the plane's full limits, which is what makes it count as infinite.
  plane->GetLimits(limits);
  ZEOTopData topData;
  ZEOBody* sheet = GetResultOf(ZEOPQDCreateSkin(factory.Get(), &topData, plane, limits));

  ZEOTransfoManager manager(ZEOMathTransformation(ZEOMathPoint(), 0.5), factory.Get(), 10, nullptr);
  manager.Add(cube);
  manager.Add(sheet);
  ASSERT_EQ(manager.Run(), 0);
  // Halving the lengths of a cube with side 2 gives the volume 8 * 0.5 * 0.5 * 0.5 = 1.
  EXPECT_DOUBLE_EQ(GetTriangles(*ZEOKVXCast<ZEOGeoPolyBody>(manager.ReadImage(cube))->GetPolyBody()).GetVolume(), 1);
  // An infinite sheet must still be recognized as such after the scaling, so its limits can't
  // simply be halved.
  EXPECT_TRUE(ZEOTopBodyTools::GetInfinitePlanarBodySurface(ZEOKVXCast<ZEOBody>(manager.ReadImage(sheet))));
}

// A vertex of a wire lies on a face of a sheet.
TEST(CloneManager, LyingOnLinks) {
  Factory factory, other;
  ZEOBody* sheet = MakeBody(factory, MakeSquare(2), Kind::Skin);
  ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {0, 0, 1}});
  ZEOCell* face = sheet->GetCells(2)[1];
  ZEOCell* foot = wire->GetCells(0)[1];
  foot->SetLyingOn(*face, nullptr);
  // The link to the original face may stay only if nothing moves, the factory is the same and the
  // sheet isn't copied along. After a move the vertex would no longer lie on that face, and in
  // another factory the face would be foreign to it.
  const struct {
    ZEOMathVector move;
    ZEOGeoFactory* target;
    bool withSheet;
    bool onOriginal;  // otherwise on the sheet's image, if there is one
  } cases[] = {
      {{}, factory.Get(), false, true}, {{0, 0, 1}, factory.Get(), false, false}, {{}, other.Get(), false, false},
      {{}, factory.Get(), true, false}, {{0, 0, 1}, factory.Get(), true, false},  {{}, other.Get(), true, false},
  };
  for (const auto& [move, target, withSheet, onOriginal] : cases) {
    ZEOTransfoManager manager(move, target, 10, nullptr);
    // The wire comes before its support, so the link can't be settled at the moment when the
    // vertex is copied.
    manager.Add(wire);
    if (withSheet) manager.Add(sheet);
    ASSERT_EQ(manager.Run(), 0);
    ZEOListPtrZEOCell supports;
    ZEOListPtrZEOGeometry places;
    ZEOKVXCast<ZEOCell>(manager.ReadImage(foot))->GetSupports(supports, places);
    // If the sheet wasn't added, the face has no image. The expected support is then null: the
    // vertex lies on nothing.
    const ZEOIKVXObject* expected = onOriginal ? face : manager.ReadImage(face);
    EXPECT_EQ(supports.Get(1), expected);
  }
}

namespace {

// Returns points that identify a geometry: all its points, or its ends and corners where they are finite.
std::vector<ZEOMathPoint> GetSamples(const ZEOGeometry& geometry) {
  // Replaces the huge limits of unbounded geometry by 0. An infinite plane thus yields its point
  // at (0, 0) twice, which avoids comparing coordinates too large for the tolerance.
  const auto finite = [](double param) { return std::abs(param) < 1e6 ? param : 0; };
  // Starts with one element so that the list, which counts from 1, has a place for a single point.
  // The other branches replace or resize it.
  ZEOListValZEOMathPoint points{ZEOMathPoint()};
  if (const auto* point = ZEOKVXCast<ZEOPoint>(&geometry)) {
    point->GetPoint(points[1]);
  } else if (const auto* polyCurve = ZEOKVXCast<ZEOGeoPolyCurve>(&geometry)) {
    polyCurve->GetPoints(&points);
  } else if (const auto* curve = ZEOKVXCast<ZEOCurve>(&geometry)) {
    points = {curve->PointAt(finite(curve->GetStart())), curve->PointAt(finite(curve->GetEnd()))};
  } else if (const auto* surface = ZEOKVXCast<ZEOSurface>(&geometry)) {
    ZEOSurLimits limits;
    surface->GetLimits(limits);
    points.SetSize(2);
    surface->EvalPoint(ZEOSurParam(finite(limits.umin), finite(limits.vmin), surface), points[1]);
    surface->EvalPoint(ZEOSurParam(finite(limits.umax), finite(limits.vmax), surface), points[2]);
  }
  return {points.begin(), points.end()};
}

}  // namespace

// For every kind of geometry, a plain copy has exactly the same points, and a moved copy has the moved points.
TEST(CloneManager, GeometryOfAllKinds) {
  Factory factory, other;
  ZEOGeoPolyFactory& poly = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
  const ZEOMathPlane plane(ZEOMathPoint(0.1, 0.2, 0.3), ZEOMathVector(1, 2, 3));
  ZEOMathAxis axis;
  axis.Set(ZEOMathPoint(1, 0.1, 0), plane.GetFirstDirection(), plane.GetSecondDirection(), plane.GetNormal());
  ZEOLine* line = factory->CreateLine(ZEOMathPoint(0.1, 0, 0), ZEOMathPoint(1, 2, 3));
  ZEOCircle* circle = factory->CreateCircle(plane, 0.7);
  ZEOSurface* cylinder = factory->CreateCylinder(axis, 0.3, 0.1, 2, 0.2, 3);
  const auto onCurve = [](ZEOCurve* curve, double param) { return ZEOCrvParam(curve, 1, param); };

  const ZEOBody* skin = MakeBody(factory, MakeSquare(2, 3, 0), Kind::Skin);
  const ZEOBody* solid = MakeBody(factory, MakeTiledCube(2, 4, 2));
  const ZEOFace& face = static_cast<ZEOFace&>(*solid->GetCells(2)[7]);
  ZEOEdge& edge = static_cast<ZEOEdge&>(*face.GetCells(1)[1]);
  ZEOGeoPolyCurve* border = edge.GetPolyCurve();
  ZEOGeoPolyCurve* otherBorder = static_cast<ZEOEdge*>(skin->GetCells(1)[1])->GetPolyCurve();
  ZEOListValZEOMathPoint2D places;
  // One place in the plane for each point of the border, as the curve on the plane pairs the two
  // lists.
  for (int k = 0; k < border->GetNbPoints(); ++k) places.Append(ZEOMathPoint2D(k, 1));
  ZEOCrvParam start, end;
  border->GetEndParams(start, end);
  const ZEORef<ZEOPolyCurvePoint> inBar(ZEOPolyCurvePoint::New(border->GetPolyCurve()));
  inBar->SetCurvePoint(1, 0.25);
  ZEOIPolyMesh* mesh = face.GetPolySurface()->GetMesh();
  const ZEORef<ZEOPolyMeshCurve> across(ZEOPolyMeshCurve::New(mesh));
  const ZEORef<ZEOIPolyMeshTriangleIterator> triangle(new ZEOIPolyMeshTriangleIterator(mesh));
  int vertices[3];
  triangle->GetVertices(vertices);
  const double weights[3] = {0.2, 0.3, 0.5};
  ZEOPolyMeshPointDef place;
  place.SetTriangle(triangle->GetTriangleId(), vertices, weights);
  across->Append(place);
  // Takes over the place inside the triangle, so this has to happen before `place` is changed to a
  // point on a side.
  const ZEORef<ZEOPolyMeshPoint> inTriangle(ZEOPolyMeshPoint::New(mesh));
  inTriangle->SetDef(place);
  // The middle of a side of the same triangle. The curve's one segment therefore stays within that
  // triangle.
  place.SetBar(vertices[0], vertices[1], 0.5, 0.5);
  across->Append(place);

  // Many of these rest on others: a point on its curve, an edge curve on its line, a poly curve on
  // a mesh.
  ZEOGeometry* const originals[] = {
      factory->CreateCartesianPoint(ZEOMathPoint(0.1, 0.2, 0.3)),
      factory->CreatePointOnCurve(onCurve(line, 0.3)),
      factory->CreatePointOnCurve(onCurve(circle, 0.3)),
      factory->CreatePointOnSurface(ZEOSurParam(0.4, 0.5, cylinder)),
      line,
      factory->CreateLine(ZEOMathPoint(0.1, 0, 0), ZEOMathDirection(1, 2, 3)),
      circle,
      factory->CreateEdgeCurve(*line, ZEOCrvLimits(onCurve(line, 0.2), onCurve(line, 0.9)), -1),
      factory->CreateEdgeCurve(*circle, ZEOCrvLimits(onCurve(circle, 0.2), onCurve(circle, 0.9)), 1),
      factory->CreatePlane(plane),
      cylinder,
      factory->CreateSphere(axis, 0.3),
      factory->CreateCone(axis, 0.3, 0.4, 0.1, 2, 0.2, 3),
      factory->CreateTorus(axis, 0.9, 0.1, 2, 0.3, 0.2, 3),
      edge.GetStartVertex()->GetGeometry(),
      poly.CreatePointOnCurve(*inBar, *border, ZEOCrvParam(border, 1, 0.375)),
      poly.CreatePointOnSurface(*inTriangle, *face.GetPolySurface()),
      border,
      edge.GetCurveOnFace(face, 2),
      poly.CreateCurveOnSurface(*across, *face.GetPolySurface()),
      poly.CreateCurveOnPlane(*border, *factory->CreatePlane(plane), places),
      poly.CreateCouplingCurve(*border, *otherBorder, 1, {start, end}, {start, end}),
  };
  const ZEOMathTransformation turn(ZEOMath3x3Matrix(ZEOMathVector(1, 1, 0), 1), ZEOMathVector(5, 0, 0));
  for (const ZEOMathTransformation& move : {ZEOMathTransformation(), turn * ZEOMathTransformation(ZEOMathPoint(), 2)}) {
    for (ZEOGeometry* original : originals) {
      ASSERT_TRUE(original);
      // A new manager for each original, with nothing else added. What the original rests on must
      // be copied without being asked for.
      ZEOTransfoManager manager(move, other.Get(), 10, nullptr);
      manager.Add(original);
      ASSERT_EQ(manager.Run(), 0) << original->GetTypeName();
      const ZEOGeometry* image = ZEOKVXCast<ZEOGeometry>(manager.ReadImage(original));
      ASSERT_TRUE(image);
      // A copy must not be simplified to another kind, such as a point on a curve to a free point,
      // even if it has the same coordinates.
      EXPECT_EQ(image->GetKind(), original->GetKind());
      const std::vector<ZEOMathPoint> samples = GetSamples(*original), moved = GetSamples(*image);
      ASSERT_EQ(moved.size(), samples.size());
      for (std::size_t k = 0; k < samples.size(); ++k) {
        // A plain copy is allowed no deviation at all, so coordinates must be carried over and not
        // calculated anew. Moved points may differ by rounding.
        EXPECT_LE(moved[k].DistanceTo(move * samples[k]), move.IsIdentity() ? 0 : 1e-12) << original->GetTypeName();
      }
    }
  }
}

TEST(DuplicateDomains, Reversed) {
  Factory factory;
  ZEOBody* source = MakeBody(factory, MakeSquare(2, 2, 1), Kind::Skin);
  // The source gets a wire as its second domain, so that both a shell and a wire are turned round.
  source->AddDomain(*MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}})->GetDomain(1));
  ZEOBody* target = factory->CreateBody();
  const std::unique_ptr<ZEOTopToolsDuplicateDomains> tool(
      ZEOCreateTopToolsDuplicateDomains(source, 2, 3, {}, ZEOTopData(), target, 1));
  EXPECT_EQ(tool->Run(), 0);
  EXPECT_EQ(target->GetNbDomains(), 2);
  // The reversed shell uses the source's own faces. Only their orientation within the domain
  // differs.
  EXPECT_EQ(CountShared(*target, *source, 2), 4);
  for (const int rank : {1, 2}) {
    const ZEODomain& domain = *source->GetDomain(rank);
    for (int k = 1; k <= domain.GetNbCells(); ++k) {
      // If a cell weren't found, `turned` would stay 0 and couldn't match the opposite of an
      // orientation of 1 or -1.
      short orientation = 0, turned = 0;
      target->GetDomain(rank)->Locate(*domain.GetCell(k, &orientation), &turned);
      EXPECT_EQ(turned, -orientation);
    }
  }
  const auto& wire = static_cast<ZEOWire&>(*source->GetDomain(2));
  const auto& reversed = static_cast<ZEOWire&>(*target->GetDomain(2));
  // Turning the edges isn't enough for a wire, their order has to be reversed too. Vertices count
  // from 0 here, so vertex 0 of the result is vertex 2 of the source.
  for (const int rank : {0, 1, 2}) EXPECT_EQ(reversed.GetVertex(rank), wire.GetVertex(2 - rank));
  // Without a target body no tool is created, and the caller gets null.
  EXPECT_EQ(ZEOCreateTopToolsDuplicateDomains(source, 2, 3, {}, ZEOTopData(), nullptr, 1), nullptr);
}
