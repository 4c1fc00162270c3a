/*
 * Writes the content of one definition as plain bytes to _Out, with a layout fixed by the order of
 * the calls alone. Describe picks the Put method by the definition's type, and other objects
 * appear in a record only as references made by Refer. Rows start with a count, and optional
 * values follow a byte that tells whether they are there. The reader's Make and Fill methods take
 * the same values in the same order, so a change on one side needs the same change on the other.
 * What a cell lies on goes to _OpenLinks instead of into its record.
 */
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOKVXObjectWriter.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBytes.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyProxyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyStreamPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

// The casts are static, so the type must fit the object exactly. Parts are taken from `part`,
// everything else from `object`. Types without a case of their own end up as topology, so a new
// type of geometry or part needs a case here.
void ZEOKVXObjectWriter::Describe(const Definition& definition) {
  const ZEOIKVXObject* object = definition.object;
  const ZEOPolyRefCounted* part = definition.part;
  switch (definition.type) {
    case ZEOKVXDefinition::Factory:
      return PutFactory(static_cast<const ZEOGeoFactory&>(*object));
    case ZEOKVXDefinition::Mesh:
      return PutMesh(static_cast<const ZEOIPolyMesh&>(*part));
    case ZEOKVXDefinition::ProxyMesh:
      return PutProxyMesh(static_cast<const ZEOPolyProxyMesh&>(*part));
    case ZEOKVXDefinition::SubMesh:
      return PutSubMesh(static_cast<const ZEOPolySubMesh&>(*part));
    case ZEOKVXDefinition::PolyLine:
      return PutPolyLine(static_cast<const ZEOIPolyCurve&>(*part));
    case ZEOKVXDefinition::VertexLine:
      return PutVertexLine(static_cast<const ZEOPolySurfaceVertexLine&>(*part));
    case ZEOKVXDefinition::MeshCurve:
      return PutMeshCurve(static_cast<const ZEOPolyMeshCurve&>(*part));
    case ZEOKVXDefinition::PolyBody:
      return PutPolyBody(static_cast<const ZEOPolyBody&>(*part));
    case ZEOKVXDefinition::Point:
      return PutPoint(static_cast<const ZEOPoint&>(*object));
    case ZEOKVXDefinition::PointOnCurve:
      return PutPointOnCurve(static_cast<const ZEOPointOnCurve&>(*object));
    case ZEOKVXDefinition::PointOnSurface:
      return PutPointOnSurface(static_cast<const ZEOPoint&>(*object));
    case ZEOKVXDefinition::MacroPoint:
      return PutMacroPoint(static_cast<const ZEOMacroPoint&>(*object));
    case ZEOKVXDefinition::ExactGeometry:
      return PutExactGeometry(*object);
    case ZEOKVXDefinition::EdgeCurve:
      return PutEdgeCurve(static_cast<const ZEOEdgeCurve&>(*object));
    case ZEOKVXDefinition::PolyCurve:
      return PutPolyCurve(static_cast<const ZEOGeoPolyCurve&>(*object));
    case ZEOKVXDefinition::CurveOnPolySurface:
      return PutCurveOnPolySurface(static_cast<const ZEOGeoPolyCurve&>(*object));
    case ZEOKVXDefinition::CurveOnPlane:
      return PutCurveOnPlane(static_cast<const ZEOGeoPolyCurveOnPlane&>(*object));
    case ZEOKVXDefinition::CouplingCurve:
      return PutCouplingCurve(static_cast<const ZEOGeoPolyCouplingCurve&>(*object));
    case ZEOKVXDefinition::PolySurface:
      return PutPolySurface(static_cast<const ZEOGeoPolySurface&>(*object));
    case ZEOKVXDefinition::GeoPolyBody:
      // The record is nothing but a reference, because the polyhedral body has a definition of its
      // own among the parts.
      return Refer(static_cast<const ZEOGeoPolyBody&>(*object).GetPolyBody());
    case ZEOKVXDefinition::CurveOnExactSurface:
      return PutCurveOnExactSurface(static_cast<const ZEOCurveOnSurface&>(*object));
    default:
      return PutTopology(static_cast<const ZEOTopology&>(*object));
  }
}

// Takes 12 bytes, 4 for the arc and 8 for the local parameter, which the reader counts on as
// Param. The curve is not named here; it has to be clear from the record around it.
void ZEOKVXObjectWriter::PutParam(const ZEOCrvParam& param) {
  _Out.Put<std::int32_t>(param.GetArcNumber());
  _Out.Put(param.GetLocalParam());
}

// All seven values are written even for a place on a bar or a vertex, so each point takes 4 * 4 +
// 3 * 8 = 40 bytes. The reader tells the three cases apart by which vertex numbers are zero.
void ZEOKVXObjectWriter::PutMeshPoint(const ZEOPolyMeshPointDef& place) {
  for (int k = 0; k < 3; ++k) _Out.Put<std::uint32_t>(place.GetVertexId(k));
  _Out.Put<std::uint32_t>(place.GetTriangleId());
  for (int k = 0; k < 3; ++k) _Out.Put(place.GetWeight(k));
}

void ZEOKVXObjectWriter::PutFactory(const ZEOGeoFactory& factory) {
  _Out.Put(factory.GetTolerance().GetResolution());
  _Out.Put(factory.GetTolerance().ModelSize());
}

// Parts

void ZEOKVXObjectWriter::PutMesh(const ZEOIPolyMesh& mesh) {
  // These marks come first because the reader must know the class of the mesh, and whether it has
  // normals and UVs, before it can make the mesh that the rest is read into.
  _Out.Put<std::uint8_t>((mesh.HasVertexNormals() ? WithNormals : 0) | (mesh.HasVertexUVs() ? WithUVs : 0) |
                         (mesh.IsEditable() ? 0 : NotEditable));
  ZEOPolyPutSupport(_Out, mesh);
  ZEOPolyPutMesh(_Out, mesh);
}

// Only the source, the two flips and the proxy's own support are written. Vertices and triangles
// stay in the definition of the source mesh.
void ZEOKVXObjectWriter::PutProxyMesh(const ZEOPolyProxyMesh& mesh) {
  unsigned char triangles = 0, normals = 0;
  mesh.GetFlipped(triangles, normals);
  Refer(mesh.GetProxySource());
  _Out.Put(triangles);
  _Out.Put(normals);
  ZEOPolyPutSupport(_Out, mesh);
}

// The triangles keep the numbers they have in the parent mesh, so the parent is needed to make
// sense of them. The count written first must equal the number of steps that the iterator takes.
void ZEOKVXObjectWriter::PutSubMesh(const ZEOPolySubMesh& mesh) {
  Refer(mesh.GetParent());
  _Out.PutCount(mesh.GetNbTriangles());
  for (ZEOIPolyMeshTriangleIterator it(&mesh); !it.End(); ++it) _Out.Put<std::uint32_t>(it.GetTriangleId());
}

void ZEOKVXObjectWriter::PutPolyLine(const ZEOIPolyCurve& line) {
  const bool withTangents = line.HasVertexTangents();
  // One byte decides for the whole line: a vertex takes 24 bytes without tangents and 48 with
  // them. The reader uses it to work out the size of an item before it takes the count.
  _Out.Put<std::uint8_t>(withTangents);
  ZEOPolyPutSupport(_Out, line);
  _Out.PutCount(line.GetNbVertices());
  for (int rank = 1; rank <= line.GetNbVertices(); ++rank) {
    ZEOMathPoint position;
    line.GetVertexPosition(rank, position);
    _Out.PutCoordinates(position);
    if (!withTangents) continue;
    ZEOMathVector tangent;
    line.GetVertexTangent(rank, tangent);
    _Out.PutCoordinates(tangent);
  }
}

void ZEOKVXObjectWriter::PutVertexLine(const ZEOPolySurfaceVertexLine& line) {
  Refer(line.GetMesh());
  ZEOPolyPutSupport(_Out, line);
  _Out.PutCount(line.GetNbVertices());
  // Positions are left out, since the vertex numbers lead to them through the mesh.
  for (int rank = 1; rank <= line.GetNbVertices(); ++rank) _Out.Put<std::uint32_t>(line.GetVertexId(rank));
}

void ZEOKVXObjectWriter::PutMeshCurve(const ZEOPolyMeshCurve& curve) {
  Refer(curve.GetMesh());
  ZEOPolyPutSupport(_Out, curve);
  _Out.PutCount(curve.GetNbVertices());
  for (int rank = 1; rank <= curve.GetNbVertices(); ++rank) {
    ZEOPolyMeshPointDef place;
    curve.GetMeshPoint(rank, place);
    PutMeshPoint(place);
  }
}

void ZEOKVXObjectWriter::PutPolyBody(const ZEOPolyBody& body) {
  std::string content;
  ZEOPolyWriteBody(const_cast<ZEOPolyBody&>(body), content);
  // No length goes before the content. The reader takes all the bytes left in the record, so
  // nothing may be written after it.
  _Out.PutBytes(content.data(), content.size());
}

// Geometry

void ZEOKVXObjectWriter::PutPoint(const ZEOPoint& point) {
  ZEOMathPoint position;
  point.GetPoint(position);
  // Tells a polyhedral point from a Cartesian one. Both have the same coordinates, but the reader
  // makes them with different calls of the factory.
  _Out.Put<std::uint8_t>(point.GetKind() == ZEOKVXKind::GeoPolyPoint);
  _Out.PutCoordinates(position);
}

void ZEOKVXObjectWriter::PutPointOnCurve(const ZEOPointOnCurve& point) {
  // The curve goes before the parameter because the reader checks the arc number against that
  // curve.
  Refer(point.GetCurve());
  PutParam(point.GetParam());
}

void ZEOKVXObjectWriter::PutPointOnSurface(const ZEOPoint& point) {
  // Two classes share this type of definition. A point that is not on a mesh is taken for a
  // ZEOPointOnSurface without another test, and the byte after the surface tells the reader which
  // form follows.
  if (const auto* onMesh = ZEOKVXCast<ZEOGeoPolyPointOnSurface>(&point)) {
    Refer(onMesh->GetSurface());
    _Out.Put<std::uint8_t>(1);
    PutMeshPoint(onMesh->GetParam().GetMeshPoint());
  } else {
    const auto& onSurface = static_cast<const ZEOPointOnSurface&>(point);
    Refer(onSurface.GetSurface());
    _Out.Put<std::uint8_t>(0);
    _Out.Put(onSurface.GetParam().GetU());
    _Out.Put(onSurface.GetParam().GetV());
  }
}

void ZEOKVXObjectWriter::PutMacroPoint(const ZEOMacroPoint& point) {
  _Out.PutCount(point.GetNbEnds());
  for (int rank = 1; rank <= point.GetNbEnds(); ++rank) {
    short end = 0;
    // GetEnd fills `end` while it returns the curve, so the reference has to be written before the
    // number.
    Refer(point.GetEnd(rank, end));
    _Out.Put<std::int16_t>(end);
  }
}

// The numbers that the factory takes to make the same curve or surface again.
namespace {

// Exact geometry as a record has it: a kind and a row of numbers.
class ExactNumbers {
 public:
  // The last branch takes whatever is left for a surface of revolution, and within it whatever is
  // left for a torus. Only the seven kinds handled here may be passed in.
  explicit ExactNumbers(const ZEOIKVXObject& object) {
    if (const auto* line = ZEOKVXCast<ZEOLine>(&object)) {
      kind = ZEOKVXExactKind::Line;
      AddLine(*line);
    } else if (const auto* circle = ZEOKVXCast<ZEOCircle>(&object)) {
      kind = ZEOKVXExactKind::Circle;
      AddPlane(circle->GetPlane());
      Add({circle->GetRadius()});
    } else if (const auto* plane = ZEOKVXCast<ZEOPlane>(&object)) {
      kind = ZEOKVXExactKind::Plane;
      AddPlane(plane->GetPlane());
    } else {
      AddRevolutionSurface(static_cast<const ZEOSurface&>(object));
    }
  }

  // Has no initial value; each branch of the constructor, or of AddRevolutionSurface, sets it.
  ZEOKVXExactKind kind;
  std::vector<double> numbers;

 private:
  void Add(std::initializer_list<double> more) { numbers.insert(numbers.end(), more); }
  // The comma fold runs from left to right, so the triples land in `numbers` in the order of the
  // arguments.
  template <class... Triples>
  void AddCoordinates(const Triples&... triples) {
    (Add({triples.GetX(), triples.GetY(), triples.GetZ()}), ...);
  }
  // Nine numbers, without the normal. A circle thus has 10 numbers with its radius, and a plane
  // has 9.
  void AddPlane(const ZEOMathPlane& plane) {
    AddCoordinates(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection());
  }

  void AddLine(const ZEOLine& line) {
    // A bounded line has 6 numbers, origin and end point. An unbounded one has 7, and the reader
    // tells the two apart by this count alone; the value of the seventh is not used.
    if (!line.IsUnbounded()) return AddCoordinates(line.GetLine().GetOrigin(), line.GetEndPoint());
    AddCoordinates(line.GetLine().GetOrigin(), line.GetLine().GetDirection());
    Add({1.0});  // A direction, not an end point.
  }

  // The axis gives the first 12 numbers, so a sphere has 13 in all, a cylinder 17, and a cone or
  // torus 18. The limits after it follow the order of the factory's arguments, which differs from
  // kind to kind: the cylinder has v before u, the cone u before v.
  void AddRevolutionSurface(const ZEOSurface& surface) {
    ZEOMathAxis axis;
    surface.GetAxis(axis);
    AddCoordinates(axis.GetOrigin(), axis.GetFirstDirection(), axis.GetSecondDirection(), axis.GetThirdDirection());
    ZEOSurLimits limits;
    surface.GetLimits(limits);
    if (const auto* cylinder = ZEOKVXCast<ZEOCylinder>(&surface)) {
      kind = ZEOKVXExactKind::Cylinder;
      Add({cylinder->GetRadius(), limits.vmin, limits.vmax, limits.umin, limits.umax});
    } else if (const auto* sphere = ZEOKVXCast<ZEOSphere>(&surface)) {
      kind = ZEOKVXExactKind::Sphere;
      Add({sphere->GetRadius()});
    } else if (const auto* cone = ZEOKVXCast<ZEOCone>(&surface)) {
      kind = ZEOKVXExactKind::Cone;
      Add({cone->GetRadius(), cone->GetAngle(), limits.umin, limits.umax, limits.vmin, limits.vmax});
    } else {
      const auto& torus = static_cast<const ZEOTorus&>(surface);
      kind = ZEOKVXExactKind::Torus;
      // Each radius goes with its own pair of limits: the main radius with u, the second with v.
      Add({torus.GetMainRadius(), limits.umin, limits.umax, torus.GetSecondRadius(), limits.vmin, limits.vmax});
    }
  }
};

}  // namespace

void ZEOKVXObjectWriter::PutExactGeometry(const ZEOIKVXObject& object) {
  const ExactNumbers exact(object);
  _Out.Put(static_cast<std::uint8_t>(exact.kind));
  _Out.PutCount(exact.numbers.size());
  // The numbers are copied as they lie in memory, in one piece. The reader wants exactly count * 8
  // bytes after the count, for example 80 for a circle.
  _Out.PutBytes(exact.numbers.data(), exact.numbers.size() * sizeof(double));
}

void ZEOKVXObjectWriter::PutEdgeCurve(const ZEOEdgeCurve& curve) {
  Refer(curve.GetCurve());
  _Out.Put(curve.GetStart());
  _Out.Put(curve.GetEnd());
  _Out.Put<std::int16_t>(curve.GetOrientation());
}

void ZEOKVXObjectWriter::PutPolyCurve(const ZEOGeoPolyCurve& curve) {
  ZEOMathVector start, end;
  // Both vectors are written even when there are no end tangents, so the layout stays the same and
  // the mark alone tells whether they mean anything.
  const unsigned char withTangents = curve.GetEndTangents(start, end);
  Refer(curve.GetPolyCurve());
  Refer(curve.GetReferenceCurve());
  _Out.Put(withTangents);
  _Out.PutCoordinates(start);
  _Out.PutCoordinates(end);
}

void ZEOKVXObjectWriter::PutCurveOnPolySurface(const ZEOGeoPolyCurve& curve) {
  const auto* onBars = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(&curve);
  Refer(curve.GetPolyCurve());
  // Serves two classes: curves along the bars of a mesh and curves across it. No mark tells them
  // apart, as the reader sees it from the class of the referenced part.
  Refer(onBars ? onBars->GetSurface() : static_cast<const ZEOGeoPolyMeshCurve&>(curve).GetSurface());
  const ZEOMathDirection* start = onBars ? onBars->GetEndNormal(1) : nullptr;
  const ZEOMathDirection* end = onBars ? onBars->GetEndNormal(-1) : nullptr;
  // Bit 1 stands for a normal at the start and bit 2 for one at the end, so 3 means both. A
  // missing normal is null and leaves a default direction in its place, which the reader skips
  // over.
  _Out.Put<std::uint8_t>((start ? 1 : 0) | (end ? 2 : 0));
  _Out.PutCoordinates(start ? *start : ZEOMathDirection());
  _Out.PutCoordinates(end ? *end : ZEOMathDirection());
}

void ZEOKVXObjectWriter::PutCurveOnPlane(const ZEOGeoPolyCurveOnPlane& curve) {
  ZEOSurface* planar = nullptr;
  ZEOPlane* plane = nullptr;
  // Fills both supports, but only `planar` is written, as the reader makes the curve from that
  // surface and the 2D points.
  curve.GetSupports(planar, plane);
  ZEOListValZEOMathPoint2D points;
  curve.GetPoints2D(&points);
  Refer(curve.GetReferenceCurve3D());
  Refer(planar);
  _Out.PutCount(points.Size());
  for (const ZEOMathPoint2D& point : points) {
    _Out.Put(point.GetX());
    _Out.Put(point.GetY());
  }
}

void ZEOKVXObjectWriter::PutCouplingCurve(const ZEOGeoPolyCouplingCurve& curve) {
  ZEOListValZEOCrvParam onReference, onOther;
  curve.GetPairs(onReference, onOther);
  Refer(curve.GetReferenceCurve3D());
  Refer(curve.GetOtherCurve());
  _Out.Put<std::int16_t>(curve.GetOrientation());
  _Out.PutCount(onReference.Size());
  // The pairs are interleaved, first the reference curve and then the other one. The count comes
  // from the first list, so both must be equally long. These lists count from 1.
  for (int k = 1; k <= onReference.Size(); ++k) {
    PutParam(onReference[k]);
    PutParam(onOther[k]);
  }
}

void ZEOKVXObjectWriter::PutPolySurface(const ZEOGeoPolySurface& surface) {
  short orientation = 0;
  const ZEOSurface* reference = surface.GetReferenceSurface(&orientation);
  Refer(surface.GetMesh());
  Refer(reference);
  _Out.Put<std::int16_t>(orientation);
}

void ZEOKVXObjectWriter::PutCurveOnExactSurface(const ZEOCurveOnSurface& curve) {
  const ZEOSurLimits& limits = curve.GetSurfaceLimits();
  Refer(curve.GetCurve());
  Refer(curve.GetSurface());
  for (double limit : {limits.umin, limits.umax, limits.vmin, limits.vmax}) _Out.Put(limit);
}

// Topology

void ZEOKVXObjectWriter::PutTopology(const ZEOTopology& topology) {
  int geometric, topological;
  const bool hasGeometric = topology.GetLabel(ZEOTopology::GeometricLabel, geometric);
  const bool hasTopological = topology.GetLabel(ZEOTopology::TopologicalLabel, topological);
  // The labels have no value unless GetLabel returned true, so they are written only together with
  // their mark.
  _Out.Put<std::uint8_t>((topology.IsMadePolyhedral() ? MadePolyhedral : 0) | (topology.IsFrozen() ? Frozen : 0) |
                         (hasGeometric ? WithGeometricLabel : 0) | (hasTopological ? WithTopologicalLabel : 0));
  if (hasGeometric) _Out.Put<std::int32_t>(geometric);
  if (hasTopological) _Out.Put<std::int32_t>(topological);

  // What is neither a cell nor a domain is taken for a body.
  if (const auto* cell = ZEOKVXCast<ZEOCell>(&topology)) return PutCell(*cell);
  if (const auto* domain = ZEOKVXCast<ZEODomain>(&topology)) return PutDomain(*domain);
  PutBody(static_cast<const ZEOBody&>(topology));
}

// The fields depend on the dimension. A vertex has just its geometry; an edge adds the orientation
// and two end vertices; a face has geometry, orientation and domains; a volume has domains only.
void ZEOKVXObjectWriter::PutCell(const ZEOCell& cell) {
  const short dimension = cell.GetDimension();
  short orientation = 1;
  const ZEOGeometry* geometry = cell.GetGeometry(&orientation);
  if (dimension < 3) Refer(geometry);
  if (dimension == 1 || dimension == 2) _Out.Put<std::int16_t>(orientation);
  if (const auto* edge = ZEOKVXCast<ZEOEdge>(&cell)) {
    Refer(edge->GetStartVertex());
    Refer(edge->GetEndVertex());
  }
  if (dimension >= 2) PutDomainsOf(cell);

  ZEOListPtrZEOCell supports;
  ZEOListPtrZEOGeometry geometries;
  cell.GetSupports(supports, geometries);
  // A support may have no definition yet when the cell is written, and a record may only name
  // earlier ones. These links are therefore kept for later, and the reader takes them after all
  // definitions.
  for (int k = 1; k <= supports.Size(); ++k) _OpenLinks.push_back({&cell, supports[k], geometries[k]});
}

void ZEOKVXObjectWriter::PutDomain(const ZEODomain& domain) {
  // Only uses in a loop or a vertex in a face have geometry on the face. The reader makes the same
  // test to know whether a use takes two values or three.
  const bool inFace = ZEOKVXCast<ZEOLoop>(&domain) || ZEOKVXCast<ZEOVertexInFace>(&domain);
  _Out.PutCount(domain.GetNbCells());
  for (int rank = 1; rank <= domain.GetNbCells(); ++rank) {
    const ZEOCellUse& use = domain.GetUse(rank);
    Refer(use.cell.Get());
    _Out.Put<std::int16_t>(use.orientation);
    if (inFace) Refer(use.geometryOnFace.Get());
  }
}

void ZEOKVXObjectWriter::PutBody(const ZEOBody& body) {
  // The length has to fit into 16 bits, so a longer name is cut: 70000 bytes become 65535.
  const std::string_view name = std::string_view(body.GetName().CStr()).substr(0, UINT16_MAX);
  _Out.Put(static_cast<std::uint16_t>(name.size()));
  _Out.PutBytes(name.data(), name.size());
  PutDomainsOf(body);
}

// Shared by faces, volumes and bodies. The location is written with each domain, since it belongs
// to the place in the holder.
void ZEOKVXObjectWriter::PutDomainsOf(const ZEOTopObject& holder) {
  _Out.PutCount(holder.GetNbDomains());
  for (int rank = 1; rank <= holder.GetNbDomains(); ++rank) {
    short location = 0;
    Refer(holder.GetDomain(rank, &location));
    _Out.Put<std::int16_t>(location);
  }
}
