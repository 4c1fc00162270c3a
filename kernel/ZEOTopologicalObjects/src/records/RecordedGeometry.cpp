// Points, polyhedral curves and surfaces in records: each function that writes is followed by the one that reads the
// same.

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOKVXObjectReader.h"
#include "ZEOKVXObjectWriter.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurvePoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurveVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

void ZEOKVXObjectWriter::PutParam(const ZEOCrvParam& param) {
  _Out.Put<std::int32_t>(param.GetArcNumber());
  _Out.Put(param.GetLocalParam());
}

// Reads what PutParam has written. The curve must be known by then, because the valid arc numbers
// depend on it. After a failure the result is an empty parameter, so callers have to test
// HasFailed before they use it.
ZEOCrvParam ZEOKVXObjectReader::GetParam(ZEOByteReader& in, const ZEOGeometry& curve) {
  const auto arc = in.Get<std::int32_t>();
  const double local = in.GetFinite();
  const auto* polyCurve = ZEOKVXCast<ZEOGeoPolyCurve>(&curve);
  // On a polyline with four points the arc number may be 1 to 4, and the local parameter must not
  // be negative. On any other curve the arc number has to be 1, and the local parameter may have
  // either sign.
  if (arc < 1 || arc > (polyCurve ? polyCurve->GetNbPoints() : 1) || (polyCurve && local < 0.0)) in.Fail();
  return in.HasFailed() ? ZEOCrvParam() : ZEOCrvParam(&curve, arc, local);
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeGeometry(ZEOKVXDefinition type, ZEOByteReader& in) {
  switch (type) {
    case ZEOKVXDefinition::Point:
      return MakePoint(in);
    case ZEOKVXDefinition::PointOnCurve:
      return MakePointOnCurve(in);
    case ZEOKVXDefinition::PointOnSurface:
      return MakePointOnSurface(in);
    case ZEOKVXDefinition::MacroPoint:
      return MakeMacroPoint(in);
    case ZEOKVXDefinition::ExactGeometry:
      return MakeExactGeometry(in);
    case ZEOKVXDefinition::EdgeCurve:
      return MakeEdgeCurve(in);
    case ZEOKVXDefinition::PolyCurve:
      return MakePolyCurve(in);
    case ZEOKVXDefinition::CurveOnPolySurface:
      return MakeCurveOnPolySurface(in);
    case ZEOKVXDefinition::CurveOnPlane:
      return MakeCurveOnPlane(in);
    case ZEOKVXDefinition::CouplingCurve:
      return MakeCouplingCurve(in);
    case ZEOKVXDefinition::PolySurface:
      return MakePolySurface(in);
    case ZEOKVXDefinition::GeoPolyBody: {
      // The record holds just a reference to the body, which is a part of its own. Without that
      // part nothing is created.
      auto* body = GetPart<ZEOPolyBody>(in);
      return body ? _Factory->CreateGeoPolyBody(*body) : nullptr;
    }
    case ZEOKVXDefinition::CurveOnExactSurface:
      return MakeCurveOnExactSurface(in);
    default:
      return nullptr;
  }
}

void ZEOKVXObjectWriter::PutPoint(const ZEOPoint& point) {
  ZEOMathPoint position;
  point.GetPoint(position);
  // The mark is 1 for a polyhedral point and 0 for any other, as the reader has two ways to create
  // a point from the same coordinates.
  _Out.Put<std::uint8_t>(point.GetKind() == ZEOKVXKind::GeoPolyPoint);
  _Out.PutCoordinates(position);
}

ZEOIKVXObject* ZEOKVXObjectReader::MakePoint(ZEOByteReader& in) {
  const bool isPolyhedral = in.Get<std::uint8_t>() != 0;
  const auto position = in.GetCoordinates<ZEOMathPoint>();
  if (in.HasFailed()) return nullptr;
  if (!isPolyhedral) return _Factory->CreateCartesianPoint(position);
  // The temporary ZEORef holds the new polyhedral point while the factory creates the geometric
  // point from it.
  return _Factory->CreatePoint(*ZEORef(ZEOPolyPoint::New(position)));
}

void ZEOKVXObjectWriter::PutPointOnCurve(const ZEOPointOnCurve& point) {
  Refer(point.GetCurve());
  PutParam(point.GetParam());
}

ZEOIKVXObject* ZEOKVXObjectReader::MakePointOnCurve(ZEOByteReader& in) {
  ZEOGeometry* curve = GetCurve(in);
  // GetParam takes the curve by reference, so this test has to come first.
  if (!curve) return nullptr;
  const ZEOCrvParam param = GetParam(in, *curve);
  if (in.HasFailed()) return nullptr;
  auto* polyCurve = ZEOKVXCast<ZEOGeoPolyCurve>(curve);
  // For other curves the parameter is enough. On a polyline the factory also needs a point object
  // that lies on the line, which is made below.
  if (!polyCurve) return _Factory->CreatePointOnCurve(param);

  ZEOIPolyCurve& line = *polyCurve->GetPolyCurve();
  const int rank = param.GetArcNumber();
  // A local parameter of exactly 0 means that the point is the vertex itself, so it is tied to the
  // rank of the vertex instead of to a ratio on a bar.
  if (param.GetLocalParam() == 0.0) {
    return _Factory->CreatePointOnCurve(*ZEORef(ZEOPolyCurveVertex::New(&line, rank)), *polyCurve, param);
  }
  const ZEORef<ZEOPolyCurvePoint> point(ZEOPolyCurvePoint::New(&line));
  // The local parameter is a length from the start of the bar, but SetCurvePoint takes the share
  // of the bar that is left after the point. With vertices at lengths 20 and 30 and a local
  // parameter of 2.5, that is (10 - 2.5) / 10 = 0.75.
  const double length = line.GetVertexLength(rank + 1) - line.GetVertexLength(rank);
  if (point->SetCurvePoint(rank, (length - param.GetLocalParam()) / length) < 0) return nullptr;
  return _Factory->CreatePointOnCurve(*point, *polyCurve, param);
}

void ZEOKVXObjectWriter::PutPointOnSurface(const ZEOPoint& point) {
  if (const auto* onMesh = ZEOKVXCast<ZEOGeoPolyPointOnSurface>(&point)) {
    Refer(onMesh->GetSurface());
    // The mark after the surface tells the reader which form follows: 1 for a position on the
    // mesh, 0 for the parameters u and v.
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

ZEOIKVXObject* ZEOKVXObjectReader::MakePointOnSurface(ZEOByteReader& in) {
  auto* surface = GetObject<ZEOGeometry>(in);
  const bool isOnMesh = in.Get<std::uint8_t>() != 0;
  if (!isOnMesh) {
    const double u = in.GetFinite(), v = in.GetFinite();
    return in.HasFailed() ? nullptr : _Factory->CreatePointOnSurface(ZEOSurParam(u, v, surface));
  }
  auto* polySurface = ZEOKVXCast<ZEOGeoPolySurface>(surface);
  if (!polySurface) return nullptr;
  ZEOIPolyMesh& mesh = *polySurface->GetMesh();
  // GetMeshPoint also marks the reader as failed if the position isn't on this mesh, so the test
  // below covers more than a record that ends too early.
  const ZEOPolyMeshPointDef place = GetMeshPoint(in, mesh);
  if (in.HasFailed()) return nullptr;
  // The type is the number of vertices that define the position. With one vertex, its id is all
  // that is needed; with two or three, the weights matter too and a ZEOPolyMeshPoint takes the
  // whole definition.
  if (place.GetType() == 1) {
    return _Factory->CreatePointOnSurface(*ZEORef(ZEOPolySurfaceVertex::New(&mesh, place.GetVertexId(0))),
                                          *polySurface);
  }
  const ZEORef<ZEOPolyMeshPoint> point(ZEOPolyMeshPoint::New(&mesh));
  return point->SetDef(place) < 0 ? nullptr : _Factory->CreatePointOnSurface(*point, *polySurface);
}

void ZEOKVXObjectWriter::PutMacroPoint(const ZEOMacroPoint& point) {
  _Out.PutCount(point.GetNbEnds());
  for (int rank = 1; rank <= point.GetNbEnds(); ++rank) {
    short end = 0;
    Refer(point.GetEnd(rank, end));
    _Out.Put<std::int16_t>(end);
  }
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeMacroPoint(ZEOByteReader& in) {
  ZEOMacroPoint* point = _Factory->CreateMacroPoint();
  // An entry consists of a reference and a short, which gives the size passed to GetCount.
  for (std::uint32_t left = in.GetCount(Id + Short); left > 0; --left) {
    auto* curve = GetObject<ZEOEdgeCurve>(in);
    const short end = in.Get<std::int16_t>();
    // One curve that is missing or refused by AddEnd makes the whole point fail, rather than
    // leaving it with fewer ends than were written.
    if (!curve || point->AddEnd(*curve, end) < 0) return nullptr;
  }
  return point;
}

void ZEOKVXObjectWriter::PutPolyCurve(const ZEOGeoPolyCurve& curve) {
  ZEOMathVector start, end;
  const unsigned char withTangents = curve.GetEndTangents(start, end);
  Refer(curve.GetPolyCurve());
  Refer(curve.GetReferenceCurve());
  _Out.Put(withTangents);
  // Both tangents are written even if the curve has none, so that the record has the same layout
  // either way. The reader consumes them and then ignores them if the mark is 0.
  _Out.PutCoordinates(start);
  _Out.PutCoordinates(end);
}

ZEOIKVXObject* ZEOKVXObjectReader::MakePolyCurve(ZEOByteReader& in) {
  auto* line = GetPart<ZEOIPolyCurve>(in);
  auto* reference = GetObject<ZEOCurve>(in);
  const bool withTangents = in.Get<std::uint8_t>() != 0;
  const auto start = in.GetCoordinates<ZEOMathVector>(), end = in.GetCoordinates<ZEOMathVector>();
  if (in.HasFailed()) return nullptr;
  // The line comes from another record and is checked vertex by vertex before a curve is built on
  // it. One vertex out of reach is enough to refuse it.
  for (int rank = 1; rank <= line->GetNbVertices(); ++rank) {
    ZEOMathPoint place;
    if (line->GetVertexPosition(rank, place) < 0 || !IsWithinReach(place)) return nullptr;
  }
  // The reference curve is passed on even if it is null.
  return withTangents ? _Factory->CreateCurve(*line, start, end, reference) : _Factory->CreateCurve(*line, reference);
}

void ZEOKVXObjectWriter::PutCurveOnPolySurface(const ZEOGeoPolyCurve& curve) {
  const auto* onBars = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(&curve);
  Refer(curve.GetPolyCurve());
  Refer(onBars ? onBars->GetSurface() : static_cast<const ZEOGeoPolyMeshCurve&>(curve).GetSurface());
  const ZEOMathDirection* start = onBars ? onBars->GetEndNormal(1) : nullptr;
  const ZEOMathDirection* end = onBars ? onBars->GetEndNormal(-1) : nullptr;
  // Bit 1 stands for a normal at the start and bit 2 for one at the end, so both together give 3.
  // A curve that doesn't run along the bars has no end normals here and gives 0. Default
  // directions fill the places of missing ones to keep the layout fixed.
  _Out.Put<std::uint8_t>((start ? 1 : 0) | (end ? 2 : 0));
  _Out.PutCoordinates(start ? *start : ZEOMathDirection());
  _Out.PutCoordinates(end ? *end : ZEOMathDirection());
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeCurveOnPolySurface(ZEOByteReader& in) {
  auto* line = GetPart<ZEOIPolyCurve>(in);
  auto* surface = GetObject<ZEOGeoPolySurface>(in);
  const auto marks = in.Get<std::uint8_t>();
  const auto start = in.GetDirection<ZEOMathDirection>(), end = in.GetDirection<ZEOMathDirection>();
  // The line and the surface are separate references, and nothing else in the record ensures that
  // they belong together. The vertex ids of the line are therefore looked up in the mesh of this
  // surface.
  if (!surface || in.HasFailed() || !IsOnMesh(*line, *surface->GetMesh())) return nullptr;
  if (ZEOPolySurfaceVertexLine* onBars = line->CastToSurfaceVertexLine()) {
    return _Factory->CreateCurveOnSurface(*onBars, *surface, marks & 1 ? &start : nullptr, marks & 2 ? &end : nullptr);
  }
  // A line that neither follows bars nor crosses the mesh, such as a plain polyline, has no place
  // on a surface and gives null.
  ZEOPolyMeshCurve* across = line->CastToMeshCurve();
  return across ? _Factory->CreateCurveOnSurface(*across, *surface) : nullptr;
}

void ZEOKVXObjectWriter::PutCurveOnPlane(const ZEOGeoPolyCurveOnPlane& curve) {
  ZEOSurface* planar = nullptr;
  ZEOPlane* plane = nullptr;
  // GetSupports returns two surfaces, but just the first is stored; the reader creates the curve
  // from that one.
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

ZEOIKVXObject* ZEOKVXObjectReader::MakeCurveOnPlane(ZEOByteReader& in) {
  auto* reference = GetObject<ZEOGeoPolyCurve>(in);
  auto* planar = GetObject<ZEOSurface>(in);
  ZEOListValZEOMathPoint2D points;
  for (std::uint32_t left = in.GetCount(2 * sizeof(double)); left > 0; --left) {
    const double u = in.GetFinite(), v = in.GetFinite();
    points.Append(ZEOMathPoint2D(u, v));
  }
  // The points are read completely before this test, so one check covers the references and all
  // coordinates.
  return reference && planar && !in.HasFailed() ? _Factory->CreateCurveOnPlane(*reference, *planar, points) : nullptr;
}

void ZEOKVXObjectWriter::PutCouplingCurve(const ZEOGeoPolyCouplingCurve& curve) {
  ZEOListValZEOCrvParam onReference, onOther;
  curve.GetPairs(onReference, onOther);
  Refer(curve.GetReferenceCurve3D());
  Refer(curve.GetOtherCurve());
  _Out.Put<std::int16_t>(curve.GetOrientation());
  _Out.PutCount(onReference.Size());
  // The lists are parallel: the entries with the same index, counted from 1, form a pair. They are
  // written alternately, and the reader depends on the one for the reference curve coming first.
  for (int k = 1; k <= onReference.Size(); ++k) {
    PutParam(onReference[k]);
    PutParam(onOther[k]);
  }
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeCouplingCurve(ZEOByteReader& in) {
  auto* reference = GetObject<ZEOGeoPolyCurve>(in);
  auto* other = GetObject<ZEOGeoPolyCurve>(in);
  const short orientation = GetOrientation(in, 1);
  // The loop below dereferences both curves to check the parameters, so neither may be null from
  // here on.
  if (!reference || !other) return nullptr;
  ZEOListValZEOCrvParam onReference, onOther;
  for (std::uint32_t left = in.GetCount(2 * Param); left > 0; --left) {
    // Each parameter is checked against its own curve, as the two may have different numbers of
    // points.
    onReference.Append(GetParam(in, *reference));
    onOther.Append(GetParam(in, *other));
  }
  if (in.HasFailed()) return nullptr;
  return _Factory->CreateCouplingCurve(*reference, *other, orientation, onReference, onOther);
}

void ZEOKVXObjectWriter::PutPolySurface(const ZEOGeoPolySurface& surface) {
  short orientation = 0;
  const ZEOSurface* reference = surface.GetReferenceSurface(&orientation);
  Refer(surface.GetMesh());
  Refer(reference);
  _Out.Put<std::int16_t>(orientation);
}

ZEOIKVXObject* ZEOKVXObjectReader::MakePolySurface(ZEOByteReader& in) {
  auto* mesh = GetPart<ZEOIPolyMesh>(in);
  auto* reference = GetObject<ZEOSurface>(in);
  const short orientation = GetOrientation(in, 1);
  ZEOMathBox box;
  ZEOMathPoint low, high;
  if (in.HasFailed()) return nullptr;
  // The two extreme corners of the box are tested in place of the single vertices. If the mesh
  // gives no box, this test is skipped.
  if (mesh->GetBoundingBox(box) == S_OK && box.GetExtremities(low, high) >= 0) {
    if (!IsWithinReach(low) || !IsWithinReach(high)) return nullptr;
  }
  return _Factory->CreateSurface(*mesh, reference, orientation);
}
