/*
 * Builds a few bodies that share cells, and turns such objects into text, so that two copies can
 * be compared as strings. The box comes first, because the sheet and the wire take cells, meshes
 * and curves from it; the exact body stands on its own. The text names objects by type and tag,
 * not by address, so it doesn't depend on the process. Tags follow from creation, so the order of
 * the factory calls shows in it.
 */
#include "RecordedScene.h"

#include <sstream>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyProxyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

namespace {

ZEOVertex* MakeVertex(ZEOGeoPolyFactory& factory, const ZEOMathPoint& position) {
  ZEOVertex* vertex = factory.CreateVertex();
  vertex->SetGeometry(factory.CreatePoint(*ZEORef(ZEOPolyPoint::New(position))));
  return vertex;
}

// Makes a sheet of the box's first face, a face with the reversed mesh of the second one, and half of the third one.
ZEOBody* MakeSheet(ZEOGeoPolyFactory& factory, const ZEOBody& box) {
  const ZEOListPtrZEOCell faces = box.GetCells(2);
  ZEOBody* sheet = factory.CreateBody();
  ZEOShell* shell = factory.CreateShell();
  // Lists count from 1, so this is the box's first face. The cell itself goes into the shell, not
  // a copy, and thus belongs to both bodies; the -1 lets the sheet use it in reverse.
  shell->AddCell(*faces[1], -1);

  const ZEORef<ZEOPolyProxyMesh> turned(
      ZEOPolyProxyMesh::New(static_cast<ZEOFace*>(faces[2])->GetPolySurface()->GetMesh()));
  turned->SetFlipped(1, 1);
  auto* plane = new ZEOPolyMathPlaneSurface(ZEOMathPoint(1, 2, 3), ZEOMathI, ZEOMathJ);
  turned->SetMathSupport(ZEORef(ZEOPolyMathSurfaceSupport::New(plane)).Get());
  ZEOFace* alone = factory.CreateFace();
  // The last -1 is the orientation of the face on its surface, which DescribeCells prints after
  // the surface's tag.
  alone->SetGeometry(factory.CreateSurface(*turned, factory.CreatePlane(ZEOMathPlane()), -1), -1);
  shell->AddCell(*alone, 1);

  const ZEOListPtrZEOCell vertices = faces[3]->GetCells(0);
  ZEOIPolyMesh* mesh = static_cast<ZEOFace*>(faces[3])->GetPolySurface()->GetMesh();
  ZEOFace* part = factory.CreateFace();
  const ZEORef<ZEOPolySubMesh> half(ZEOPolySubMesh::New(mesh, {mesh->GetView().GetTriangleId(0)}));
  part->SetGeometry(factory.CreateSurface(*half, nullptr, 0));
  ZEOVertexInFace* isolated = factory.CreateVertexInFace();
  // The vertex is one of the box's third face, so the sheet shares a vertex with the box as well.
  // AddVertex fills the one-vertex domain, and AddDomain then places it inside the face.
  part->AddVertex(static_cast<ZEOVertex&>(*vertices[1]), *isolated, nullptr);
  part->AddDomain(*isolated, ZEOLocationInside);
  shell->AddCell(*part, 1);

  sheet->AddDomain(*shell);
  // The name has letters outside ASCII, so a loss in its encoding shows up in the text of
  // Describe.
  ZEOBodyPutName(sheet, "Größe");
  sheet->SetLabel(ZEOTopology::GeometricLabel, 1);
  shell->SetLabel(ZEOTopology::TopologicalLabel, 0);
  sheet->SetFrozen(1);
  return sheet;
}

// Two edges: the first lies across a face of the box, the second on one of its edges.
ZEOBody* MakeLyingWire(ZEOGeoPolyFactory& factory, const ZEOBody& box) {
  ZEOListPtrZEOCell faces, edges;
  box.GetCells(faces, 2);
  faces[1]->GetCells(edges, 1);
  ZEOGeoPolySurface* surface = static_cast<ZEOFace*>(faces[1])->GetPolySurface();
  auto& border = static_cast<ZEOEdge&>(*edges[1]);
  ZEOGeoPolyCurve* borderCurve = border.GetPolyCurve();
  const ZEOPolyMeshView view = surface->GetMesh()->GetView();
  const int triangle = view.GetTriangleId(0);
  const std::array<int, 3> corners = view.GetVertices(triangle);

  // From the middle of a triangle to a corner of it.
  ZEOPolyMeshPointDef middle, corner;
  // The weights add up to 1 and none is 0, so the point lies inside the triangle, pulled towards
  // its third corner.
  const double weights[3] = {0.25, 0.25, 0.5};
  middle.SetTriangle(triangle, corners.data(), weights);
  corner.SetVertex(corners[0]);
  const ZEORef<ZEOPolyMeshCurve> across(ZEOPolyMeshCurve::New(surface->GetMesh()));
  across->Append(middle);
  across->Append(corner);
  const ZEORef<ZEOPolyMeshPoint> meshPoint(ZEOPolyMeshPoint::New(surface->GetMesh()));
  meshPoint->SetDef(middle);
  ZEOMathPoint start, end;
  // Computing the positions from the mesh definitions makes the vertices in space agree with the
  // points on the mesh that they are linked to below.
  surface->GetMesh()->ComputePosition(middle, start);
  surface->GetMesh()->ComputePosition(corner, end);

  ZEOVertex* vertices[3] = {MakeVertex(factory, start), MakeVertex(factory, end),
                            MakeVertex(factory, end + ZEOMathVector(0.1, 0.2, 0.3))};
  vertices[0]->SetLyingOn(*faces[1], factory.CreatePointOnSurface(*meshPoint, *surface));
  const ZEORef<ZEOPolySurfaceVertex> meshVertex(ZEOPolySurfaceVertex::New(surface->GetMesh(), corners[0]));
  vertices[1]->SetLyingOn(*faces[1], factory.CreatePointOnSurface(*meshVertex, *surface));
  // The same vertex lies on two supports. The border gets no geometry for it, which DescribeCells
  // prints as a tag of 0.
  vertices[1]->SetLyingOn(border, nullptr);

  ZEOWire* wire = factory.CreateWire();
  ZEOEdge* lying[2];
  // Edge k runs from vertex k to vertex k + 1, so both edges share vertices[1].
  for (int k = 0; k < 2; ++k) {
    ZEOMathPoint points[2];
    vertices[k]->GetPoint(points[0]);
    vertices[k + 1]->GetPoint(points[1]);
    const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine({points[0], points[1]}));
    lying[k] = factory.CreateEdge();
    lying[k]->SetGeometry(k == 0 ? factory.CreateCurve(*line, factory.CreateLine(points[0], points[1]))
                                 : factory.CreateCurve(*line, ZEOMathVector(1, 0, 0), ZEOMathVector(0, 1, 0)));
    lying[k]->SetVertex(*vertices[k], 1);
    lying[k]->SetVertex(*vertices[k + 1], -1);
    wire->AddCell(*lying[k], 1);
  }
  lying[0]->SetLyingOn(*faces[1], factory.CreateCurveOnSurface(*across, *surface));
  // Each list starts with two empty entries, because GetEndParams writes to places 1 and 2, which
  // have to exist. The loop above must have run, since it makes the curve whose ends are read
  // here.
  ZEOListValZEOCrvParam onLying{{}, {}}, onBorder{{}, {}};
  lying[1]->GetPolyCurve()->GetEndParams(onLying[1], onLying[2]);
  borderCurve->GetEndParams(onBorder[1], onBorder[2]);
  lying[1]->SetLyingOn(border,
                       factory.CreateCouplingCurve(*lying[1]->GetPolyCurve(), *borderCurve, 1, onLying, onBorder));

  ZEOBody* body = factory.CreateBody();
  body->AddDomain(*wire);
  return body;
}

// A straight edge, an unbounded line, and one surface of each kind.
ZEOBody* MakeExactBody(ZEOGeoFactory& factory) {
  ZEOBody* body = factory.CreateBody();
  ZEOWire* wire = factory.CreateWire();
  ZEOLine* line = factory.CreateLine(ZEOMathPoint(1, 2, 3), ZEOMathPoint(4, 6, 3));
  ZEOCrvLimits limits;
  line->GetLimits(limits);
  ZEOEdgeCurve* curve = factory.CreateEdgeCurve(*line, limits, -1);
  ZEOEdge* edge = factory.CreateEdge();
  edge->SetGeometry(curve, -1);
  for (short end : {1, -1}) {
    ZEOMacroPoint* point = factory.CreateMacroPoint();
    point->AddEnd(*curve, end);
    ZEOVertex* vertex = factory.CreateVertex();
    vertex->SetGeometry(point);
    edge->SetVertex(*vertex, end);
  }
  ZEOEdge* unbounded = factory.CreateEdge();
  // A direction as second argument gives an unbounded line, where a second point gives a segment.
  // This edge and the circle get no vertices.
  unbounded->SetGeometry(factory.CreateLine(ZEOMathPoint(1, 2, 3), ZEOMathDirection(1, 2, 3)));
  ZEOEdge* round = factory.CreateEdge();
  round->SetGeometry(factory.CreateCircle(ZEOMathPlane(ZEOMathPoint(1, 2, 3), ZEOMathVector(1, 2, 3)), 5));
  for (ZEOEdge* each : {edge, unbounded, round}) wire->AddCell(*each, 1);
  body->AddDomain(*wire);

  ZEOShell* shell = factory.CreateShell();
  const ZEOMathAxis axis = ZEOMathPlane(ZEOMathPoint(3, 2, 1), ZEOMathVector(3, 1, 2)).GetAxis();
  // Initializers in braces run from left to right, so the surfaces get their tags in a fixed
  // order. Arguments of a call would not give that.
  ZEOSurface* const surfaces[] = {factory.CreateCylinder(axis, 2, -1, 3, 0, ZEOPI), factory.CreateSphere(axis, 3),
                                  factory.CreateCone(axis, 2, 0.5, 0, 1, -1, 1),
                                  factory.CreateTorus(axis, 5, 0, 1, 2, 0, 3)};
  for (ZEOSurface* surface : surfaces) {
    ZEOFace* face = factory.CreateFace();
    face->SetGeometry(surface, 1);
    shell->AddCell(*face, 1);
  }
  body->AddDomain(*shell);
  ZEOVertexInVolume* isolated = factory.CreateVertexInVolume();
  // The point on the line refers to the same line as the edge curve above. The array of surfaces
  // counts from 0, unlike the lists, so surfaces[1] is the sphere.
  ZEOGeometry* const points[] = {factory.CreateCartesianPoint(ZEOMathPoint(7, 8, 9)),
                                 factory.CreatePointOnCurve(ZEOCrvParam(line, 1, 0.5)),
                                 factory.CreatePointOnSurface(ZEOSurParam(0.5, 0.25, surfaces[1]))};
  for (ZEOGeometry* point : points) {
    ZEOVertex* vertex = factory.CreateVertex();
    vertex->SetGeometry(point);
    isolated->AddCell(*vertex, 1);
  }
  body->AddDomain(*isolated);
  return body;
}

// Writes one line for each cell: its geometry, an inner point if there is one, its domains and its
// supports. In a domain, each bounding cell is given as tag, orientation and tag of its geometry
// on the face, so 12:-1/0 means that cell 12 is used in reverse and has no such geometry.
void DescribeCells(const ZEOTopology& topology, std::ostream& out) {
  for (const ZEOCell* cell : topology.GetCells()) {
    out << "  " << cell->GetTypeName() << cell->GetTag();
    // 9 is no orientation, so a call that leaves the value unset shows in the text.
    short orientation = 9;
    if (const ZEOGeometry* geometry = cell->GetGeometry(&orientation)) {
      out << " on " << geometry->GetTypeName() << geometry->GetTag() << ":" << orientation;
    }
    ZEOMathPoint point;
    if (cell->GetInnerPoint(point) == S_OK) out << " at " << point.GetX() << "," << point.GetY() << "," << point.GetZ();
    for (const auto& [domain, location] : cell->GetLocatedDomains()) {
      out << " (" << domain->GetTypeName() << domain->GetTag() << ":" << location;
      for (int k = 1; k <= domain->GetNbCells(); ++k) {
        const ZEOCell* bound = domain->GetCell(k, &orientation);
        const ZEOGeometry* onFace = domain->GetUse(k).geometryOnFace.Get();
        out << " " << bound->GetTag() << ":" << orientation << "/" << (onFace ? onFace->GetTag() : 0);
      }
      out << ")";
    }
    ZEOListPtrZEOCell supports;
    ZEOListPtrZEOGeometry geometries;
    cell->GetSupports(supports, geometries);
    for (int k = 1; k <= supports.Size(); ++k) {
      out << " lies on " << supports[k]->GetTag() << "/" << (geometries[k] ? geometries[k]->GetTag() : 0);
    }
    out << "\n";
  }
}

}  // namespace

ZEOListPtrZEOIKVXObject MakeRecordedScene(ZEOGeoFactory& factory) {
  auto& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(&factory);
  factory.Remove(factory.CreateVertex());  // leaves a gap in the tags
  ZEOBody* box = support::MakeBody(factory, support::MakeBox(ZEOMathPoint(0, 0, 0), ZEOMathPoint(1, 2, 3)));
  ZEOBody* sheet = MakeSheet(polyFactory, *box);
  ZEOBody* wire = MakeLyingWire(polyFactory, *box);
  ZEOBody* exact = MakeExactBody(factory);
  const ZEORef<ZEOPolyBody> polyBody = support::MakePolyBody(support::MakeCube(1));
  // The wire is in the list twice and a null stands between objects, so repeats and gaps have to
  // survive as well as the order. The sheet precedes the box whose cells it uses, so a reader
  // meets shared cells before it gets to the box.
  return {sheet, nullptr, wire, box, exact, polyFactory.CreateGeoPolyBody(*polyBody), wire};
}

std::string Describe(const ZEOListPtrZEOIKVXObject& objects) {
  std::ostringstream out;
  // 17 significant digits tell any two doubles apart, so equal text means equal coordinates.
  out.precision(17);
  for (const ZEOIKVXObject* object : objects) {
    if (!object) {
      out << "null\n";
      continue;
    }
    out << object->GetTypeName() << object->GetTag() << "\n";
    const auto* body = ZEOKVXCast<ZEOBody>(object);
    // Other objects give just the line with type and tag.
    if (!body) continue;
    int label = 9;
    const unsigned char hasLabel = body->GetLabel(ZEOTopology::GeometricLabel, label);
    out << body->GetName().CStr() << (hasLabel ? " labelled " : " not labelled ") << label
        << (body->IsFrozen() ? " frozen\n" : "\n");
    for (const ZEODomain* domain : body->GetDomains()) {
      out << " " << domain->GetTypeName() << domain->GetTag() << ":";
      for (const auto& [cell, orientation] : domain->GetOrientedCells()) {
        out << " " << cell->GetTag() << ":" << orientation;
      }
      out << "\n";
    }
    DescribeCells(*body, out);
  }
  return out.str();
}
