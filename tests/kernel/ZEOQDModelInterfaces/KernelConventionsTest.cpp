/*
 * Builds small bodies and curves and checks the rules for orientations, parameters, shared cells,
 * removal, locations and the order of cells. Each test has a factory of its own, which creates the
 * objects and removes them. Since a cell can belong to several bodies, questions about its
 * neighbours or its orientation name the body that is meant. Lists of cells, domains of an object
 * and points of a curve count from 1.
 */
#include <gmock/gmock.h>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopMathEvalToolKit.h"
#include "support/Bodies.h"

using namespace testing;
using namespace support;

// Rules on which all users of topology rely. If one side interprets them differently, nothing reports it.

namespace {

// The result depends on the body: for an edge, it is the number of faces that the edge bounds
// there, not everywhere.
int CountNeighbours(const ZEOCell& cell, const ZEOBody& body) {
  return cell.GetBoundedTopObjects(&body, nullptr, nullptr, 0);
}

ZEOGeoPolyCurve* MakeCurve(ZEOGeoFactory& factory, const ZEOListValZEOMathPoint& points) {
  const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine(points));
  return ZEOGeoPolyFactory::GetPolyFactory(&factory)->CreateCurve(*line);
}

// Returns twice the area that a loop encloses, positive if it runs counter-clockwise seen from above.
double GetSignedArea(const ZEOEdgeDomain& loop, short sense) {
  // Adds up the cross products of successive vertices and ignores their heights. Vertex 0 is the
  // start of the first edge, so n edges need the vertices 0 to n. With a sense of -1 the result is
  // that of the loop run backwards.
  double area = 0;
  for (int rank = 1; rank <= loop.GetNbEdges(); ++rank) {
    ZEOMathPoint from, to;
    loop.GetVertex(rank - 1)->GetPoint(from);
    loop.GetVertex(rank)->GetPoint(to);
    area += sense * (from.GetX() * to.GetY() - to.GetX() * from.GetY());
  }
  return area;
}

}  // namespace

// The curve runs along x, and the edge against it. The surface faces up, and the face down.
TEST(KernelConventions, Orientation) {
  Factory factory;
  ZEOBody* body = MakeBody(factory, MakeSquare(1), Kind::Skin);
  ZEOEdge* edge = factory->CreateEdge();
  const ZEOGeoPolyCurve* curve = MakeCurve(factory, {{0, 0, 0}, {3, 0, 0}, {5, 0, 0}});
  // With the orientation -1, the edge starts at the end of the curve, at parameter 5, and ends at
  // parameter 0.
  edge->SetGeometry(const_cast<ZEOGeoPolyCurve*>(curve), -1);

  ZEOCrvParam start, end;
  ASSERT_EQ(edge->GetParams(start, end), S_OK);
  EXPECT_EQ(start.GetParam(), 5);
  EXPECT_EQ(end.GetParam(), 0);
  ZEOMathDirection ofCurve;
  ZEOMathVector ofEdge;
  curve->EvalTangent(start, ofCurve);
  // The edge takes the same parameter as its curve. Parameters belong to the curve, and the
  // orientation only reverses the tangent.
  edge->EvalTangent(start, ofEdge);
  EXPECT_EQ(ofCurve, ZEOMathDirection(1, 0, 0));
  EXPECT_EQ(ofEdge, ZEOMathVector(-1, 0, 0));

  ZEOFace* turned = factory->CreateFace();
  // This face shares the surface of the body's face, so the opposite normals below come from the
  // orientation alone.
  turned->SetGeometry(body->GetCells(2)[1]->GetGeometry(), -1);
  ZEOTopMathEvalToolKit kit(factory->GetTolerance(), nullptr);
  ZEOMathPoint point;
  ZEOMathDirection ofSurface, ofFace;
  kit.EstimateCenterPointAndNormalOnFaceSupport(*turned, point, ofSurface);
  kit.EvalPointAndNormalInFace(*turned, point, ofFace);
  EXPECT_EQ(ofSurface, ZEOMathDirection(0, 0, 1));
  EXPECT_EQ(ofFace, ZEOMathDirection(0, 0, -1));

  // Orientations aren't properties of cells: a face has its orientation in a shell, an edge in the loop of a face.
  short inBody = 0;
  const ZEOCell* face = body->GetCells(2)[1];
  EXPECT_EQ(face->GetOrientationInBody(*body, inBody), 0);
  EXPECT_EQ(inBody, -1);
  for (const ZEOCell* border : body->GetCells(1)) {
    short expected = 0;
    face->GetDomain(1)->Locate(*border, &expected);
    EXPECT_EQ(border->GetOrientationInBody(*body, inBody), 1);
    // The orientation of an edge is the one in the loop. It isn't multiplied by the -1 that the
    // face has in the shell.
    EXPECT_EQ(inBody, expected);
  }
}

TEST(KernelConventions, Loops) {
  Factory factory;
  const ZEOBody* cube = MakeBody(factory, MakeCube(2));
  for (ZEOCell* face : cube->GetCells(2)) {
    ZEOMathPoint inner;
    face->GetInnerPoint(inner);
    if (inner.GetZ() != 1) continue;  // only the face on top, whose normal points up, out of the matter
    const auto* loop = ZEOKVXCast<ZEOEdgeDomain>(face->GetDomain(1));
    short inShell = 1;
    face->GetOrientationInBody(*cube, inShell);
    EXPECT_EQ(inShell, -1) << "oriented normals point into the matter";
    // The top has an area of 2 * 2 = 4, and the function returns twice that. The loop by itself
    // fits the normal of the face; only with the orientation in the shell does it fit the normal
    // that points into the matter.
    EXPECT_DOUBLE_EQ(GetSignedArea(*loop, 1), 8) << "counter-clockwise: the face lies on the left";
    EXPECT_DOUBLE_EQ(GetSignedArea(*loop, inShell), -8) << "the free border of the turned face runs clockwise";
    return;
  }
  FAIL() << "no face on top";
}

TEST(KernelConventions, Parameters) {
  Factory factory;
  // The points 2 and 3 coincide, so the second bar has no length.
  const ZEOListValZEOMathPoint points = {{0.1, 0, 0}, {3.1, 0, 0}, {3.1, 0, 0}, {5.1, 0, 0}, {5.1, 1e-3, 0.7}};
  const ZEOGeoPolyCurve& curve = *MakeCurve(factory, points);
  ZEOCrvParam last;
  for (int rank = 1; rank <= points.Size(); ++rank) {
    ZEOCrvParam param;
    ZEOMathPoint point;
    ASSERT_EQ(curve.GetPointParam(rank, param), S_OK);
    ASSERT_EQ(curve.EvalPoint(param, point), S_OK);
    // A parameter at a point has to return the stored coordinates exactly, without rounding by an
    // interpolation.
    EXPECT_EQ(point, points[rank]) << rank;
    EXPECT_EQ(param.GetArcNumber(), rank);
    EXPECT_EQ(param.GetLocalParam(), 0);
    if (rank > 1) {
      // The parameters of the ranks 2 and 3 have the same length from the start, 3, but different
      // arc numbers. So they stay distinct and in order.
      EXPECT_EQ(param.GetParam() == last.GetParam(), points[rank] == points[rank - 1]);
      EXPECT_TRUE(last < param);
    }
    last = param;
  }
  // The full length of a bar is the same parameter as the start of the next one. Between two parameters, interpolation
  // is linear in length.
  const double length = curve.GetLength();
  // The arguments are the number of an arc and the length along it. Arc 1 is 3 long, so its end is
  // the start of arc 2. Arc 2 has no length, so arc 3 starts at 3 too, and 1 further is 4.
  const ZEOCrvParam start(&curve, 1, 0), end(&curve, 1, 3), middle(&curve, 3, 1);
  EXPECT_EQ(end, ZEOCrvParam(&curve, 2, 0));
  EXPECT_DOUBLE_EQ(middle.GetParam(), 4);
  ZEOCrvParam between;
  between.SetParam(0.5, start, last);
  EXPECT_DOUBLE_EQ(between.GetParam(), length / 2);
  between.SetParam(1, start, last);
  EXPECT_EQ(between, last);
}

TEST(KernelConventions, Sharing) {
  Factory factory;
  const ZEOBody* box = MakeBody(factory, MakeCube(2));
  const ZEOListPtrZEOCell faces = box->GetCells(2);
  ASSERT_EQ(faces.Size(), 6);

  ZEOShell* shell = factory->CreateShell();
  // The shell gets the faces of the box themselves, not copies, so from now on they belong to two
  // bodies.
  for (int k = 1; k <= 5; ++k) shell->AddCell(*faces[k], -1);
  ZEOBody* open = factory->CreateBody();
  open->AddDomain(*shell);

  EXPECT_THAT(open->GetCells(2), ElementsAreArray(faces.begin(), faces.begin() + 5));
  ZEOListPtrZEOCell missing;
  int border = 0;
  for (const ZEOCell* edge : box->GetCells(1)) {
    // The sixth face is left out of the open body. GetLoop returns null for edges that don't bound
    // it.
    const bool isBorder = ZEOKVXCast<ZEOFace>(faces[6])->GetLoop(*static_cast<const ZEOEdge*>(edge)) != nullptr;
    border += isBorder;
    EXPECT_EQ(CountNeighbours(*edge, *box), 2);
    // An edge of the face that was left out has one face in the open body, but still two in the
    // box.
    EXPECT_EQ(CountNeighbours(*edge, *open), isBorder ? 1 : 2);
  }
  EXPECT_EQ(border, 4);
}

TEST(KernelConventions, Removal) {
  Factory factory;
  // Compared at the end, to show that no cell, domain or geometry is left behind.
  const int atStart = factory->GetNbObjects();
  ZEOBody* body = MakeBody(factory, MakeCube(2), Kind::Skin);
  ZEODomain* shell = body->GetDomain(1);
  ZEOCell* vertex = body->GetCells(0)[1];
  ZEOBody* second = factory->CreateBody();
  second->AddDomain(*shell);

  EXPECT_EQ(factory->Remove(vertex), S_FALSE) << "in use";
  // With 1, Remove also takes what the body used, unless something else still uses it. The second
  // body holds the same shell, so the shell and all its cells stay.
  EXPECT_EQ(factory->Remove(body, 1), S_OK);
  EXPECT_EQ(second->GetCells(2).Size(), 6);
  EXPECT_EQ(second->GetCells(1).Size(), 12);
  ZEOMathBox box;
  EXPECT_EQ(second->GetBoundingBox(box), S_OK);
  EXPECT_DOUBLE_EQ(box.Volume(), 8);

  // The shell isn't removed with the body, and can be used in another one.
  EXPECT_EQ(factory->Remove(second, 0), S_OK);
  ZEOBody* third = factory->CreateBody();
  EXPECT_EQ(third->AddDomain(*shell), S_OK);
  EXPECT_EQ(factory->Remove(third, 1), S_OK);
  // The third body was the last user of the shell, so this time the shell, its cells and their
  // geometry went with it.
  EXPECT_EQ(factory->GetNbObjects(), atStart);

  // An object that a caller gave to an operator isn't removed with its last user, but only by a call of its own.
  for (const bool isCallers : {false, true}) {
    ZEOPlane* plane = factory->CreatePlane(ZEOMathPlane());
    if (isCallers) plane->KeepForCaller();
    ZEOFace* face = factory->CreateFace();
    face->SetGeometry(plane);
    EXPECT_EQ(factory->Remove(face), S_OK);
    EXPECT_EQ(plane->IsRemoved(), !isCallers);
    // If the plane went with the face, there is nothing left to remove, which gives S_FALSE and
    // not an error.
    EXPECT_EQ(factory->Remove(plane), isCallers ? S_OK : S_FALSE);
  }
}

TEST(KernelConventions, RemovedObjects) {
  Factory factory;
  ZEOBody* body = MakeBody(factory, MakeCube(2));
  // The pointers have to be fetched before the removal, since afterwards the body and its cells no
  // longer lead to each other.
  ZEOFace* face = ZEOKVXCast<ZEOFace>(body->GetCells(2)[1]);
  ZEOEdge* edge = ZEOKVXCast<ZEOEdge>(body->GetCells(1)[1]);
  ZEOVertex* vertex = edge->GetStartVertex();
  ZEOGeoPolyCurve* curve = edge->GetPolyCurve();
  ZEODomain* loop = face->GetDomain(1);
  const unsigned int tag = face->GetTag();
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
  // The journal is written out only after the removal, so the name and the tag of the face have to
  // outlast it.
  journal->ReportKeeping(face);
  ASSERT_EQ(factory->Remove(body, 1), S_OK);

  ZEOUnicodeString text;
  ZEOKVXOutput out(text);
  journal->Dump(out);
  EXPECT_THAT(text.CStr(), HasSubstr("ZEOFace#" + std::to_string(tag)));

  // A removed object still knows its tag, type and dimension, and casts still work. Only the
  // factory no longer finds it by its tag.
  EXPECT_EQ(face->GetTag(), tag);
  EXPECT_STREQ(face->GetTypeName(), "ZEOFace");
  EXPECT_TRUE(face->IsATypeOf(ZEOCell::TypeId));
  EXPECT_EQ(face->GetDimension(), 2);
  EXPECT_EQ(ZEOKVXCast<ZEOCell>(static_cast<ZEOIKVXObject*>(face)), face);
  EXPECT_EQ(factory->GetObjectFromTag(tag), nullptr);
  EXPECT_EQ(factory->Remove(face), S_FALSE);
  // The place of a removed object isn't used again yet, so an old pointer can't suddenly lead to a
  // new object.
  EXPECT_NE(static_cast<void*>(factory->CreateFace()), face);

  ZEOMathPoint point;
  ZEOMathBox box;
  ZEOCrvParam param, other;
  ZEOVertex *first, *last;
  ZEOListPtrZEOCell cells;
  // What a removed object referred to is gone. Questions about it are answered with null, 0 or a
  // failure, and it can't be put into a new object or extended.
  EXPECT_FALSE(body->IsUsable());
  EXPECT_EQ(body->GetDomain(1), nullptr);
  EXPECT_EQ(face->GetGeometry(), nullptr);
  EXPECT_EQ(face->GetNbDomains(), 0);
  EXPECT_EQ(face->GetBoundingBox(box), S_FALSE);
  EXPECT_EQ(face->GetBoundedTopObjects(body, nullptr, nullptr, 0), 0);
  EXPECT_EQ(face->AddDomain(*factory->CreateLoop(), ZEOLocationOuter), E_FAIL);
  EXPECT_EQ(loop->GetNbCells(), 0);
  EXPECT_EQ(ZEOKVXCast<ZEOLoop>(loop)->GetExtremities(first, last), 0);
  EXPECT_EQ(edge->GetStartVertex(), nullptr);
  EXPECT_EQ(edge->GetLength(), 0);
  EXPECT_EQ(edge->GetParams(param, other), E_FAIL);
  EXPECT_EQ(vertex->GetPoint(point), E_FAIL);
  EXPECT_EQ(curve->GetNbPoints(), 0);
  EXPECT_EQ(curve->EvalPoint(param, point), E_FAIL);
  ZEOShell* shell = factory->CreateShell();
  EXPECT_EQ(shell->AddCell(*face, 1), E_FAIL);

  // From here on, the old pointers must not be followed any more. The next line only compares an
  // address: the new body takes the place of the old one.
  EXPECT_EQ(factory->ForgetRemoved(), S_OK);
  EXPECT_EQ(factory->CreateBody(), body) << "in its place";
}

TEST(KernelConventions, Locations) {
  Factory factory;
  // The cases return different classes, so the lambda has to name their common base as its result.
  const auto make = [&factory](ZEOKVXKind kind) -> ZEODomain* {
    switch (kind) {
      case ZEOKVXKind::Shell:
        return factory->CreateShell();
      case ZEOKVXKind::Wire:
        return factory->CreateWire();
      case ZEOKVXKind::Loop:
        return factory->CreateLoop();
      case ZEOKVXKind::VertexInFace:
        return factory->CreateVertexInFace();
      default:
        return factory->CreateVertexInVolume();
    }
  };
  struct Case {
    ZEOTopObject* holder;
    ZEOKVXKind domain;
    int given;
    short read;
  };
  // Shells in volumes and loops in faces keep 1, -1 or 2 as given. For wires and single vertices
  // there, 2 is read whatever was given, and a body gives 3.
  const Case cases[] = {
      {factory->CreateBody(), ZEOKVXKind::Shell, 3, 3},
      {factory->CreateBody(), ZEOKVXKind::Wire, 10, 3},
      {factory->CreateVolume(), ZEOKVXKind::Shell, 1, 1},
      {factory->CreateVolume(), ZEOKVXKind::Shell, -1, -1},
      {factory->CreateVolume(), ZEOKVXKind::Shell, 2, 2},
      {factory->CreateVolume(), ZEOKVXKind::Wire, 1, 2},
      {factory->CreateVolume(), ZEOKVXKind::VertexInVolume, 1, 2},
      {factory->CreateFace(), ZEOKVXKind::Loop, 1, 1},
      {factory->CreateFace(), ZEOKVXKind::Loop, -1, -1},
      {factory->CreateFace(), ZEOKVXKind::Loop, 2, 2},
      {factory->CreateFace(), ZEOKVXKind::VertexInFace, 4, 2},
  };
  for (const Case& c : cases) {
    ZEODomain* domain = make(c.domain);
    ASSERT_EQ(c.holder->AddDomain(*domain, c.given), S_OK);
    short location = 0;
    // Each case has a holder of its own, so the new domain is its first.
    EXPECT_EQ(c.holder->GetDomain(1, &location), domain);
    EXPECT_EQ(location, c.read) << domain->GetTypeName() << " in " << c.holder->GetTypeName() << ": " << c.given;
    EXPECT_EQ(domain->GetLocation(), c.read);
  }

  // If border loops get their edges after they were added, the longest loop becomes the outer one.
  ZEOFace* face = factory->CreateFace();
  const double lengths[] = {1, 5, 2};
  // The loops are still empty here. The second one is given another location than the others, but
  // the lengths of the edges decide.
  for (const int given : {4, 10, 4}) face->AddDomain(*factory->CreateLoop(), given);
  for (int rank = 1; rank <= 3; ++rank) {
    ZEOEdge* edge = factory->CreateEdge();
    // Loop 1 is the longest until loop 2 gets its edge of length 5, so the first choice can't be
    // final.
    edge->SetGeometry(MakeCurve(factory, {{0, 0, 0}, {lengths[rank - 1], 0, 0}}));
    face->AddEdge(*edge, 1, *ZEOKVXCast<ZEOLoop>(face->GetDomain(rank)), nullptr);
  }
  for (int rank = 1; rank <= 3; ++rank) {
    short location = 0;
    face->GetDomain(rank, &location);
    EXPECT_EQ(location, rank == 2 ? 1 : -1);
  }
}

TEST(KernelConventions, InsertionOrder) {
  // Lists the tags of cells in the order in which queries return them. They are taken relative to
  // the tag of the body, as a second body in the same factory gets other tags. Tags are unsigned,
  // so they are converted before the subtraction, which may give a negative number.
  const auto readTags = [](ZEOGeoFactory& factory) {
    const ZEOBody* body = MakeBody(factory, MakeCylinder(1, 2, 12));
    std::vector<int> tags;
    const auto add = [&](const ZEOIKVXObject& object) {
      tags.push_back(static_cast<int>(object.GetTag()) - static_cast<int>(body->GetTag()));
    };
    for (int dimension = 0; dimension <= 3; ++dimension) {
      for (const ZEOCell* cell : body->GetCells(dimension)) {
        add(*cell);
        ZEOListPtrZEOCell above;
        // The order of the cells around a cell counts as well, not just that of the cells in the
        // body.
        cell->GetBoundedCells(*body, above, dimension + 1);
        for (const ZEOCell* bounded : above) add(*bounded);
      }
    }
    return tags;
  };
  Factory factory;
  const std::vector<int> tags = readTags(factory);
  // The second body consists of new objects at other addresses. An order that came from addresses
  // could differ between the two.
  EXPECT_EQ(readTags(factory), tags);
  // Two empty lists would be equal as well.
  EXPECT_THAT(tags, SizeIs(Gt(10u)));
}
